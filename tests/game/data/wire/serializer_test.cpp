/*
 * Checks the game's binary format against Protobuf itself and against exact bytes written as hex.
 * A record with edge values in its fields is written by GeneratedSerializer, parsed by the
 * Protobuf class peer::Everything, written again by Protobuf and read back. Further tests fix what
 * is left out, how repeated fields and subtypes are read, and that damaged input ends in an error
 * while unknown fields are skipped. Subtypes are registered once for the whole suite, before the
 * first test.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "base/data/hash.h"
#include "game/data/expressions/variant.h"
#include "game/data/wire/generated_serializer.h"
#include "game/data/wire/proto_reader.h"
#include "shapes.pb.h"
#include "tests/game/data/wire/shapes.h"
#include "tests/kit/error_message.h"

namespace {

using game::GeneratedSerializer;
using namespace shapes;

class Serializer : public testing::Test {
 protected:
  // Leaves out Unknown on purpose: AnObjectGetsTheClassThatItsBytesName expects writing one to
  // fail.
  static void SetUpTestSuite() { game::wire::RegisterSubtypes<Paint, Timed, Visit>(); }

  template <class T>
  static T readHex(std::string_view hexBytes) {
    return GeneratedSerializer::Deserialize<T>(base::fromHex(hexBytes));
  }
  template <class T>
  static std::string bytes(const T& value) {
    return base::hex(GeneratedSerializer::Serialize(value));
  }
};

// Fills the fields with values that are easily lost: a NaN, an empty but present text, a present
// point of zeros, zeros within a list, the smallest integers and a negative offset. As a NaN never
// equals itself, tests have to check that field with isnan.
Everything makeFilledRecord() {
  Everything everything;
  everything.flag = true;
  everything.number = -1;
  everything.large = std::numeric_limits<int64_t>::min();
  everything.single = 1.5f;
  everything.precise = std::nan("");
  everything.text = "Größe 🏙";
  everything.maybe = "";
  everything.raw = {0, 255, 128};
  everything.color = static_cast<Color>(77);
  everything.point = {3, -4};
  everything.lost = Point{};
  everything.numbers = {0, 5, 0, std::numeric_limits<int32_t>::min()};
  everything.texts = {"", "a", std::string(300, 'x')};
  everything.points = {{1, 1}, {}, {-2, 1LL << 40}};
  everything.names = {"b", "a"};
  everything.places = {{"zoo", {1, 2}}, {"", {}}};
  everything.date = base::OffsetDate::of(637'134'336'000'000'000, -300);
  everything.span = {-5};
  base::Guid::parse("00112233-4455-6677-8899-aabbccddeeff", everything.id);
  everything.drops.resize(2);
  everything.drops[0].item = "plain";
  everything.drops[1].item = "heavy";
  everything.drops[1].weighted = Weighted{2, "g"};
  auto visit = std::make_shared<Visit>();
  visit->number = 12;
  visit->when = base::OffsetDate::utc(99);
  visit->checksum = 300;
  everything.action = visit;
  return everything;
}

TEST_F(Serializer, ProtobufReadsWhatWeWriteAndWeReadWhatItWrites) {
  const std::string ours = GeneratedSerializer::Serialize(makeFilledRecord());
  peer::Everything theirs;
  ASSERT_TRUE(theirs.ParseFromString(ours));
  EXPECT_TRUE(theirs.flag());
  EXPECT_EQ(theirs.number(), -1);
  EXPECT_EQ(theirs.large(), std::numeric_limits<int64_t>::min());
  EXPECT_EQ(theirs.single(), 1.5f);
  EXPECT_TRUE(std::isnan(theirs.precise()));
  EXPECT_EQ(theirs.text(), "Größe 🏙");
  EXPECT_TRUE(theirs.has_maybe());
  EXPECT_EQ(theirs.raw(), std::string("\0\xFF\x80", 3));
  EXPECT_EQ(theirs.color(), 77);
  EXPECT_EQ(theirs.point().far(), -4);
  EXPECT_TRUE(theirs.has_lost());
  EXPECT_EQ(theirs.numbers_size(), 4);
  EXPECT_EQ(theirs.texts(2).size(), 300u);
  EXPECT_EQ(theirs.points(2).far(), 1LL << 40);
  EXPECT_EQ(theirs.names(0), "b");
  EXPECT_EQ(theirs.places().at("zoo").far(), 2);
  EXPECT_EQ(theirs.date().offset(), -300);
  // The first three groups of the identifier have their bytes reversed, so 00112233 becomes
  // 33221100, while the last eight bytes keep their order.
  EXPECT_EQ(base::hex(theirs.id().bytes()), "33221100554477668899aabbccddeeff");
  EXPECT_EQ(theirs.drops(1).weighted().group(), "g");
  EXPECT_EQ(theirs.action().timed().visit().number(), 12);
  EXPECT_EQ(theirs.action().checksum(), 300);
  EXPECT_EQ(theirs.ByteSizeLong(), ours.size());  // no unknown fields

  // Protobuf writes base fields before a subtype with a larger number; the game's own writer never does.
  theirs.clear_drops();
  // Both cleared fields hold subtypes, so they are checked below only in what was read from our
  // own bytes.
  theirs.clear_action();
  const auto fromTheirs = GeneratedSerializer::Deserialize<Everything>(theirs.SerializeAsString());
  const auto fromOurs = GeneratedSerializer::Deserialize<Everything>(ours);
  for (const Everything* result : {&fromTheirs, &fromOurs}) {
    const Everything expected = makeFilledRecord();
    EXPECT_EQ(result->number, expected.number);
    EXPECT_EQ(result->large, expected.large);
    EXPECT_TRUE(std::isnan(result->precise));
    EXPECT_EQ(result->text, expected.text);
    EXPECT_EQ(result->maybe, expected.maybe);
    EXPECT_EQ(result->raw, expected.raw);
    EXPECT_EQ(result->color, expected.color);
    EXPECT_EQ(result->point, expected.point);
    EXPECT_EQ(result->lost, expected.lost);
    EXPECT_EQ(result->numbers, expected.numbers);
    EXPECT_EQ(result->texts, expected.texts);
    EXPECT_EQ(result->points, expected.points);
    EXPECT_EQ(result->names, expected.names);
    EXPECT_EQ(result->places, expected.places);
    EXPECT_EQ(result->date.offset, -300);
    EXPECT_EQ(result->date, expected.date);
    EXPECT_EQ(result->span, expected.span);
    EXPECT_EQ(result->id, expected.id);
    // Nothing here sets this field, so the 5 has to come from the constructor.
    EXPECT_EQ(result->memory, 5);
  }
  EXPECT_EQ(fromOurs.drops[0].weighted.has_value(), false);
  EXPECT_EQ(fromOurs.drops[1].weighted->group, "g");
  EXPECT_EQ(fromOurs.drops[1].item, "heavy");
  const auto* visit = dynamic_cast<const Visit*>(fromOurs.action.get());
  ASSERT_TRUE(visit);
  EXPECT_EQ(visit->number, 12);
  EXPECT_EQ(visit->when.ticks, 99);
  EXPECT_EQ(visit->checksum, 300);
}

TEST_F(Serializer, SmallValuesTravelAlone) {
  // 08 is the header of field 1 as a varint. Signed values are stored in zigzag form, so 3 becomes
  // 6, and the 7 of the variant below becomes 0e.
  EXPECT_EQ(bytes(base::TimeSpan{3}), "0806");
  EXPECT_EQ(readHex<base::TimeSpan>("0806"), base::TimeSpan{3});
  EXPECT_EQ(readHex<base::OffsetDate>(""), base::OffsetDate());
  EXPECT_EQ(bytes(game::Variant(7)), "0802180e");
}

TEST_F(Serializer, ZerosAreLeftOutAndComeBackAsTheConstructorSetsThem) {
  Everything everything;
  // Negative zero equals zero and is left out like it. Point and numbers have to be cleared by
  // hand, because the constructor gives them other values.
  everything.single = -0.0f;
  everything.point = {};
  everything.numbers = {};
  // Only the values that are always written: point, date, span and id.
  EXPECT_EQ(bytes(everything),
            "5200"
            "8a0100"
            "920100"
            "9a01120a10" +
                std::string(32, '0'));
  const auto result = readHex<Everything>("");
  EXPECT_EQ(result.point.x, 7);
  // An empty list leaves no bytes, so reading cannot tell it from a missing field and keeps the 1,
  // 2, 3 of the constructor. The point avoids this by always being written, if only as 5200.
  EXPECT_EQ(result.numbers, (std::vector<int32_t>{1, 2, 3}));
  EXPECT_EQ(readHex<Everything>("5200").point.x, 0);  // a nested message starts from its defaults
}

// Entries in a row are collected, but another field in between ends the run: 1 and 2 are followed
// by the flag, so the 3 starts the list again. In the set, the second "a" changes nothing.
TEST_F(Serializer, ALaterRunOfARepeatedFieldReplacesTheEarlier) {
  EXPECT_EQ(readHex<Everything>("6001"
                                "6002"
                                "0801"
                                "6003")
                .numbers,
            std::vector<int32_t>{3});
  EXPECT_EQ(readHex<Everything>("7a0161"
                                "7a0162"
                                "7a0161")
                .names.items(),
            (std::vector<std::string>{"a", "b"}));
}

TEST_F(Serializer, ASubtypeResetsItsObject) {
  // item "C" before the subtype is lost, amount 1 after it stays
  const auto drops = readHex<WeightedOnly>(
      "e21210"
      "0a0143"
      "82190525"
      "00000040"
      "15"
      "0000803f");
  ASSERT_EQ(drops.drops.size(), 1u);
  EXPECT_EQ(drops.drops[0].item, "");
  EXPECT_EQ(drops.drops[0].amount, 1);
  EXPECT_EQ(drops.drops[0].weighted->weight, 2);
  // The same list refuses a drop whose bytes name no subtype.
  EXPECT_THROW(readHex<WeightedOnly>("e21203"
                                     "0a0143"),
               base::WrongType);

  const auto paint =
      GeneratedSerializer::Deserialize<Action>(base::fromHex("1005"
                                                             "921a030a0162"
                                                             "1006"));
  // The checksum 5 before the subtype is replaced by the 6 after it.
  EXPECT_EQ(dynamic_cast<Paint&>(*paint).color, "b");
  EXPECT_EQ(paint->checksum, 6);
}

TEST_F(Serializer, AnObjectGetsTheClassThatItsBytesName) {
  Paint paint;
  paint.color = "c1";
  paint.checksum = 5;
  EXPECT_EQ(bytes(paint), "921a040a0263311005");
  // The bytes depend on the class of the object, not on the type it is passed as. The header 921a
  // stands for the subtype and wraps its own fields, and the checksum of the base class follows
  // outside.
  EXPECT_EQ(bytes<Action>(paint), "921a040a0263311005");
  const std::string painted = GeneratedSerializer::Serialize(paint);
  EXPECT_EQ(GeneratedSerializer::Deserialize<Paint>(painted)->color, "c1");
  EXPECT_THROW(GeneratedSerializer::Deserialize<Visit>(painted), base::WrongType);
  // Without any bytes there is no subtype to create, so the result is null and not an error.
  // Callers have to check for it.
  EXPECT_EQ(GeneratedSerializer::Deserialize<Action>(""), nullptr);
  EXPECT_EQ(GeneratedSerializer::Deserialize<Action>(base::fromHex("b21900")), nullptr);  // "timed" without its content
  EXPECT_EQ(kit::errorMessageOf([] { GeneratedSerializer::Serialize<Action>(Unknown()); }),
            "Invalid type! No RegisterSubtypes names Unknown.");
}

// Bytes that no writer produces must cause an error, whatever they declare.
TEST_F(Serializer, DamagedBytesAreRefused) {
  std::string deepGroups(200, '\x7b'), nested;
  for (int i = 0; i < 300; ++i) nested = "b219" + std::string(nested.size() / 2 < 0x80 ? "00" : "ffff7f") + nested;
  // Lengths are the main subject. In 328080808008 the text claims 8 * 2^28 = 2^31 bytes, one more
  // than a signed 32-bit length can hold. In 5202 the length of 2 ends the message after 08ff, in
  // the middle of a number that goes on behind it.
  const struct {
    const char* what;
    std::string bytes;
  } cases[] = {
      {"a varint without end", "10ffffffffffffffffffffff01"},
      {"cut within a number", "10ff"},
      {"cut within a float", "250000"},
      {"cut within a header", "e2"},
      {"a text longer than the input",
       "32ffffffff07"
       "41"},
      {"a text of 2^31 bytes", "328080808008"},
      {"a nested message longer than the input",
       "5205"
       "0801"},
      {"a field that runs past its message",
       "5202"
       "08ff"
       "ffff01"},
      {"a nested message longer than the one around it",
       "e21204"
       "82197f25"
       "00000000000000"},
      {"a zero byte for a header",
       "0801"
       "00"
       "0801"},
      {"field number 0",
       "0801"
       "05"
       "0801"},
      {"an unfinished group",
       "7b"
       "0801"},
      {"groups without end", base::hex(deepGroups)},
      {"an identifier of 3 bytes", "9a01050a03010203"},
      {"a date after the last year", "8a010a08feffffffffffffffff01"},
      {"a place without a key", "82010412020801"},
      {"the same place twice",
       "8201050a01611200"
       "8201050a01611200"},
  };
  for (const auto& [name, bytes] : cases) {
    SCOPED_TRACE(name);
    EXPECT_THROW(readHex<Everything>(bytes), base::Error);
  }
  // One byte above the limit is refused. The bytes are passed directly, not through readHex.
  EXPECT_THROW(GeneratedSerializer::Deserialize<Everything>(std::string(game::ProtoReader::kSizeLimit + 1, '\x08')),
               base::BadFormat);
}

TEST_F(Serializer, UnknownFieldsOfEveryKindAreSkipped) {
  // numbers 30 to 34: varint, eight bytes, text, a group with a field in it, four bytes
  const auto everything = readHex<Everything>(
      "f001ff7f"
      "f9010102030405060708"
      "82020141"
      "8b02"
      "0801"
      "8c02"
      "950201020304"
      "1007");
  EXPECT_EQ(everything.number, 7);
  // The group holds 0801, which outside of it would set the flag. It has to be skipped together
  // with its group, and the number after the unknown fields must still be read.
  EXPECT_FALSE(everything.flag);
}

}  // namespace
