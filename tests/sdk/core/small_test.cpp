// Values, times, generators, compact numbers, patches and the like.
#include "base/data/hash.h"
#include "base/error/error.h"
#include "base/tasks/clock.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/events_util.h"
#include "sdk/core/json.h"
#include "sdk/core/json_patch.h"
#include "sdk/core/random_number_generator.h"
#include "sdk/core/time_util.h"
#include "sdk/core/vlq.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using base::Value;

namespace {

// Serves only as the type argument that picks a logger in the event test.
struct Bank {};

}  // namespace

TEST(CollectionsUtil, ConvertsLooselyTypedValues) {
  const Value dict = Json::Deserialize(
      R"({"half":2.5,"text":"12","point":"12.0","yes":" TRUE ","no":"yes","null":null,"big":3e10,"map":{},"list":[1,"2","x",null,3.5]})");
  // Each row holds what the four readers give for one key. The number readers get 9 as their
  // fallback, so a 9 marks a refused conversion: "12.0" is no int but reads as the double 12, and
  // 3e10 doesn't fit into 32 bits.
  const struct {
    const char* key;
    int32_t number;
    bool flag;
    double real;
    std::string text;
  } cases[] = {
      {"half", 2, true, 2.5, "2.5"},         {"text", 12, false, 12, "12"}, {"point", 9, false, 12, "12.0"},
      {"yes", 9, true, 9, " TRUE "},         {"no", 9, false, 9, "yes"},    {"null", 9, false, 9, "default"},
      {"big", 9, true, 3e10, "30000000000"}, {"map", 9, false, 9, "{}"},    {"missing", 9, false, 9, "default"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(CollectionsUtil::GetInt(dict, c.key, 9), c.number) << c.key;
    // Text is true only as the word itself, whatever its case and outer spaces: " TRUE " passes,
    // while "yes" and "12" don't. The number 3e10 is true although it is too big for an int.
    EXPECT_EQ(CollectionsUtil::GetBool(dict, c.key), c.flag) << c.key;
    EXPECT_EQ(CollectionsUtil::GetDouble(dict, c.key, 9), c.real) << c.key;
    EXPECT_EQ(CollectionsUtil::GetString(dict, c.key, "default"), c.text) << c.key;
  }
  // Five entries give four numbers: "2" is parsed, 3.5 becomes 4, and of "x" and null one is
  // dropped and the other turns into 0. With 2.5 read as 2 above, this fits rounding halves to the
  // even number.
  EXPECT_EQ(CollectionsUtil::GetList<int>(dict, "list"), (std::vector{1, 2, 0, 4}));
  int sum = 0;
  CollectionsUtil::SafeForEach<int>(dict["list"], [&](int v) { sum += v; });
  EXPECT_EQ(sum, 7);
  const Value mixed = Json::Deserialize(R"({"rows":[{"a":1},5,null,"x",[2]]})");
  // Entries of another kind are skipped, so of the five rows one is left as a map here and one as
  // a list below.
  EXPECT_EQ(CollectionsUtil::GetListOrDefault<base::ValueMap>(mixed, "rows").size(), 1u);
  EXPECT_EQ(CollectionsUtil::GetListOrDefault<base::ValueList>(mixed, "rows").size(), 1u);
  // The values that quietly fell back to 9 above throw here, with a different error for bad text,
  // for a number out of range and for a wrong kind.
  EXPECT_THROW(CollectionsUtil::GetIntOrThrow(dict, "point"), base::BadFormat);
  EXPECT_THROW(CollectionsUtil::GetIntOrThrow(dict, "big"), base::Overflow);
  EXPECT_THROW(CollectionsUtil::GetIntOrThrow(dict, "map"), base::WrongType);
  const struct {
    const char* key;
    const char* message;
  } errors[] = {{"missing", "The given dictionary does not have an entry for missing"},
                {"null", "The value for null in the dictionary was null."},
                {"text", "The value for text is not of type map: 12, actual type: text"}};
  for (const auto& e : errors) {
    try {
      CollectionsUtil::GetDictionaryOrThrow(dict, e.key);
      // Reached only if nothing was thrown; without it a reader that stopped throwing would pass
      // the test.
      ADD_FAILURE();
    } catch (const base::Error& error) {
      EXPECT_EQ(error.message(), e.message);
    }
  }
  EXPECT_EQ(CollectionsUtil::GetContentsAsString(Json::Deserialize(R"({"a":[1,null],"b":{}})")),
            "{ a = [ 1, null ], b = {  } }");
}

TEST(TimeUtil, RoundsAndStopsAtTheLimits) {
  LogRecorder log;
  const auto utc = [](const char* text) {
    base::Date date;
    base::parse(text, date);
    return date;
  };
  EXPECT_EQ(TimeUtil::DateTimeToTimestamp(utc("1970-01-01T00:00:00.9Z")), 0);
  // This is 0.9 seconds before 1970 and still gives 0: the fraction is cut towards zero, where
  // rounding down would give -1.
  EXPECT_EQ(TimeUtil::DateTimeToTimestamp(utc("1969-12-31T23:59:59.1Z")), 0);
  // Half a millisecond is rounded away from zero on both sides of 1970: 1000.5 becomes 1001 and
  // -1000.5 becomes -1001.
  EXPECT_EQ(TimeUtil::MillisecondsTimestampToDateTime(1000.5), utc("1970-01-01T00:00:01.001Z"));
  EXPECT_EQ(TimeUtil::MillisecondsTimestampToDateTime(-1000.5), utc("1969-12-31T23:59:58.999Z"));
  EXPECT_EQ(TimeUtil::TimestampToDateTime(0).kind, base::DateKind::Utc);
  EXPECT_TRUE(log.take().empty());
  // Times past the last date are held at kMaxTicks and logged, one line for each of these two
  // calls.
  EXPECT_EQ(TimeUtil::TimestampToDateTime(1e15).ticks, base::Date::kMaxTicks);
  EXPECT_EQ(TimeUtil::TimestampToDateTime(253402300800).ticks, base::Date::kMaxTicks);  // the year 10000
  EXPECT_EQ(log.take().size(), 2u);
  // The lower end isn't held in the same way: about 25,000 years before 1970 lies ahead of the
  // first date and throws.
  EXPECT_THROW(TimeUtil::MillisecondsTimestampToDateTime(-8e14), base::OutOfRange);
}

TEST(Vlq, WritesExactBytes) {
  // The first byte holds a continuation bit, a sign bit and the low 6 bits, and later bytes hold 7
  // bits each. 300 is 4 * 64 + 44, so 44 with the continuation bit gives ac, followed by 04. A
  // negative number is stored as its complement: -300 becomes 299, which gives eb 04.
  const struct {
    int64_t value;
    std::string bytes;
  } cases[] = {{0, "00"},
               {63, "3f"},
               {-1, "40"},
               {-64, "7f"},
               {64, "8001"},
               {-65, "c001"},
               {300, "ac04"},
               {-300, "eb04"},
               {INT32_MAX, "bfffffff0f"},
               {INT32_MIN, "ffffffff0f"},
               {INT64_MIN, ""},
               {INT64_MAX, ""}};
  for (const auto& c : cases) {
    std::string bytes;
    WriteVLQ(bytes, c.value);
    // Rows without bytes are checked only by reading the value back.
    EXPECT_TRUE(base::hex(bytes) == c.bytes || c.bytes.empty()) << base::hex(bytes);
    std::string_view rest = bytes;
    EXPECT_EQ(ReadVLQInt64(rest), c.value);
    EXPECT_TRUE(rest.empty());
  }
  // The first one puts a bit at position 31, one more than a positive int32 can hold. The second
  // promises another byte and then ends.
  std::string_view wide("\x80\x80\x80\x80\x10", 5), cut("\x80");
  EXPECT_THROW(ReadVLQInt32(wide), base::Overflow);
  EXPECT_THROW(ReadVLQInt32(cut), base::OutOfRange);
  // The large one decodes to 113 * 64 + 4 * 8192 = 40000, which is over the int16 limit of 32767.
  std::string_view small("\xAC\x04"), large("\x80\xF1\x04");
  EXPECT_EQ(ReadVLQInt16(small), 300);
  EXPECT_THROW(ReadVLQInt16(large), base::Overflow);
  std::string text;
  // All three go into one buffer and must be read in the same order; null has to stay different
  // from empty text.
  for (const base::OptText& value : {base::OptText(), base::OptText(""), base::OptText("né")})
    WriteNullableString(text, value);
  std::string_view rest = text;
  EXPECT_EQ(ReadNullableString(rest), std::nullopt);
  EXPECT_EQ(ReadNullableString(rest), "");
  EXPECT_EQ(ReadNullableString(rest), "né");
}

TEST(Xorshift, GivesTheSameDiceEverywhere) {
  // The numbers that follow fix the sequence for this seed. A change to the algorithm would alter
  // every roll that is meant to be repeatable.
  Xorshift1024Star random(uint64_t{0});
  EXPECT_EQ(random.NextValue(), 13887690797103501541u);
  EXPECT_EQ(random.NextValue(), 4404287491646679744u);
  EXPECT_EQ(random.NextValue(), 564350323800485952u);
  Xorshift1024Star dice(uint64_t{0});
  std::vector<int> rolls;
  // The rolls follow each number's share of the 64-bit range, times ten: the first number above is
  // about 0.753 of it and gives 7, the second 0.239 and gives 2, the third 0.031 and gives 0.
  for (int i = 0; i < 10; ++i) rolls.push_back(dice.Range(0, 10));
  EXPECT_EQ(rolls, (std::vector{7, 2, 0, 6, 1, 9, 4, 1, 9, 1}));

  std::string state = dice.WriteInternalState();
  // Sixteen numbers of 8 bytes and a 4-byte index make 132.
  EXPECT_EQ(state.size(), 132u);
  const uint64_t next = dice.NextValue();
  std::string_view bytes = state;
  // Puts the other generator, which has drawn a different count of numbers, at exactly the point
  // where the state was written.
  random.ReadInternalState(bytes);
  EXPECT_TRUE(bytes.empty());
  // If this took a number from the sequence, the comparison below would be one step off.
  EXPECT_EQ(random.Range(5, 6), 5);  // draws nothing
  EXPECT_EQ(random.NextValue(), next);
  state.replace(128, 4, {15, 0, 0, 0});  // the last of its 16 numbers
  bytes = state;
  EXPECT_NO_THROW(random.ReadInternalState(bytes));
  // Index 16 is just past the end, and four FF bytes are -1 or a huge number depending on the
  // sign. Both must be refused on reading, before they can select a number.
  for (const auto& index : {std::string{16, 0, 0, 0}, std::string(4, '\xFF')}) {
    state.replace(128, 4, index);
    bytes = state;
    EXPECT_THROW(random.ReadInternalState(bytes), base::OutOfRange);
  }
  // A negative int seed is widened with its sign, so -1 becomes 64 set bits.
  EXPECT_EQ(Xorshift1024Star(-1).NextValue(), Xorshift1024Star(UINT64_MAX).NextValue());
}

TEST(EventsUtil, AFailingHandlerDoesNotStopTheOthers) {
  LogRecorder log;
  base::Event<int> event;
  std::string ran;
  base::Subscriptions subscriptions;
  subscriptions += event.on([&](int v) { ran += std::to_string(v); });
  // Stands between two working handlers, so "12" proves that the ones before and after it both
  // ran.
  subscriptions += event.on([&](int) { throw base::BadOperation("broken"); });
  subscriptions += event.on([&](int v) { ran += std::to_string(v + 1); });
  EventsUtil::SafeInvoke(event, Log<Bank>::Instance(), 1);
  EXPECT_EQ(ran, "12");
  const auto lines = log.take();
  ASSERT_EQ(lines.size(), 1u);
  // The logged line must lead to the handler that failed, here a lambda defined in the test of
  // this name.
  EXPECT_NE(lines[0].find("AFailingHandlerDoesNotStopTheOthers"), std::string::npos) << lines[0];
}

TEST(JsonPatch, ReadsAndWritesOperations) {
  // Writing uses a fixed member order and drops unknown members, so the texts may differ: "path"
  // before "op" is swapped, 2.50 loses its zero and é is escaped. The long number is beyond what a
  // double holds exactly, so it has to stay an integer all the way.
  const struct {
    const char* text;
    const char* written;
  } cases[] = {
      {R"([{"op":"add","path":"/a","value":{"b":[1,true,null]}}])",
       R"([{"op":"add","path":"/a","value":{"b":[1,true,null]}}])"},
      {R"([{"path":"/x","op":"remove","extra":[1,2]}])", R"([{"op":"remove","path":"/x"}])"},
      {R"([{"op":"move","path":"/b","from":"/a"}])", R"([{"op":"move","from":"/a","path":"/b"}])"},
      {R"([{"op":"test","path":"/t","value":638397650456000123}])",
       R"([{"op":"test","path":"/t","value":638397650456000123}])"},
      {R"([{"op":"replace","path":"/t","value":[2.50,"é"]}])",
       R"([{"op":"replace","path":"/t","value":[2.5,"\u00e9"]}])"},
      {"[]", "[]"},
  };
  for (const auto& c : cases) {
    std::vector<JsonPatchOperation> operations;
    const auto read = JsonPatchOperationUtil::Parse(c.text);
    for (const auto& operation : *read) operations.push_back(*operation);
    EXPECT_EQ(JsonPatchOperationUtil::ToJson(operations).ToString(), c.written);
  }
  // A null document gives no list at all, while a null entry in a list still counts as one.
  EXPECT_EQ(JsonPatchOperationUtil::Parse("null"), std::nullopt);
  EXPECT_EQ(JsonPatchOperationUtil::Parse("[null]")->size(), 1u);
  EXPECT_THROW(JsonPatchOperationUtil::Parse(R"([{"op":"ADD","path":"/a"}])"), base::BadFormat);
  EXPECT_THROW(JsonPatchOperationUtil::Parse(R"([{"op":"add","path":null}])"), base::NoObject);
}
