#include <google/protobuf/message.h>
#include <google/protobuf/util/message_differencer.h>
#include <gtest/gtest.h>

#include "base/data/hash.h"
#include "definitions.pb.h"
#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/loot.h"
#include "game/data/records/proto_data.h"
#include "game/data/records/register_records.h"
#include "game/data/wire/generated_serializer.h"

namespace {

using namespace game;
namespace pb = google::protobuf;

// Gives every field of a message a value that is not zero, and lists two elements.
void fill(pb::Message& message, int depth = 0) {
  static int next = 1;
  const pb::Reflection& facts = *message.GetReflection();
  for (int i = 0; i < message.GetDescriptor()->field_count(); ++i) {
    const pb::FieldDescriptor* field = message.GetDescriptor()->field(i);
    const int count = field->is_repeated() ? 2 : 1;
    for (int n = 0; n < count; ++n) {
      const int value = ++next % 2 ? next : -next;
#define SET(Kind, set, ...)                                              \
  case pb::FieldDescriptor::CPPTYPE_##Kind:                              \
    field->is_repeated() ? facts.Add##set(&message, field, __VA_ARGS__)  \
                         : facts.Set##set(&message, field, __VA_ARGS__); \
    break
      switch (field->cpp_type()) {
        SET(INT32, Int32, value);
        SET(INT64, Int64, value * 10'000'000'000);
        SET(FLOAT, Float, static_cast<float>(value) / 4);
        SET(DOUBLE, Double, value / 4.0);
        SET(BOOL, Bool, true);
        SET(STRING, String, "text " + std::to_string(next));
        case pb::FieldDescriptor::CPPTYPE_MESSAGE:
          fill(field->is_repeated() ? *facts.AddMessage(&message, field) : *facts.MutableMessage(&message, field),
               depth + 1);
          break;
        default:
          FAIL() << field->full_name();
      }
#undef SET
    }
  }
}

// Protobuf writes fields by number, the game a subtype before the fields of its base.
std::string inOrder(const pb::Message& message) {
  std::string bytes;
  const pb::Reflection& facts = *message.GetReflection();
  std::vector<const pb::FieldDescriptor*> fields;
  facts.ListFields(message, &fields);
  std::stable_partition(fields.begin(), fields.end(), [&](const pb::FieldDescriptor* field) {
    return field->number() >= 400 && message.GetDescriptor()->name() != "ProtoData";
  });
  const auto varint = [&](uint64_t value) {
    for (; value >= 0x80; value >>= 7) bytes += static_cast<char>(value | 0x80);
    bytes += static_cast<char>(value);
  };
  for (const pb::FieldDescriptor* field : fields) {
    if (field->cpp_type() != pb::FieldDescriptor::CPPTYPE_MESSAGE) {
      std::unique_ptr<pb::Message> alone(message.New());
      std::vector<const pb::FieldDescriptor*> others;
      alone->CopyFrom(message);
      for (const pb::FieldDescriptor* other : fields)
        if (other != field) facts.ClearField(alone.get(), other);
      bytes += alone->SerializeAsString();
      continue;
    }
    const int count = field->is_repeated() ? facts.FieldSize(message, field) : 1;
    for (int i = 0; i < count; ++i) {
      const std::string inner = inOrder(field->is_repeated() ? facts.GetRepeatedMessage(message, field, i)
                                                             : facts.GetMessage(message, field));
      varint(static_cast<uint64_t>(field->number()) << 3 | 2);
      varint(inner.size());
      bytes += inner;
    }
  }
  return bytes;
}

// Every record class, filled by protobuf from a schema of its own, survives our reader and writer byte for byte.
TEST(RecordsOnTheWire, EveryFieldOfEveryKindIsWhereTheContentHasIt) {
  registerRecords();
  const pb::Descriptor* kinds = peer::ProtoData::descriptor();
  ASSERT_EQ(kinds->field_count(), 41);
  for (int i = 0; i < kinds->field_count(); ++i) {
    const pb::FieldDescriptor* kind = kinds->field(i);
    SCOPED_TRACE(kind->name());
    peer::ProtoData envelope;
    fill(*envelope.GetReflection()->MutableMessage(&envelope, kind));
    const std::string theirs = inOrder(envelope);
    const std::unique_ptr<ProtoData> record = GeneratedSerializer::Deserialize<ProtoData>(theirs);
    EXPECT_EQ("a" + std::string(record->typeName().substr(5)), kind->name());
    EXPECT_EQ(base::hex(GeneratedSerializer::Serialize(*record)), base::hex(theirs));
  }
}

TEST(RecordsOnTheWire, SubtypesAndDefaultsFollowTheirClass) {
  registerRecords();
  ProtoBuffEffectGeneral effect;
  effect.Op = BuffOperation::MUL;
  effect.Type = BuffType::ZONE_COST;
  effect.Amount = 5;
  effect.Tile = ProtoBuffEffectTile{ZoneType::HOME};
  EXPECT_EQ(base::hex(GeneratedSerializer::Serialize(effect)),
            "fa1f022003"
            "080110021805");
  ProtoCityLootDrop drop;
  drop.Weighted = ProtoCityLootDropWeighted{2, ""};
  drop.ItemId = "C";
  drop.Amount = 1;
  EXPECT_EQ(base::hex(GeneratedSerializer::Serialize(drop)),
            "8219052500000040"
            "0a0143"
            "150000803f");

  EXPECT_EQ(GeneratedSerializer::Deserialize<ProtoCitizenRarity>(base::fromHex("aa1c021002"))->CityScore.size(), 7u);
  EXPECT_EQ(GeneratedSerializer::Deserialize<ProtoCitizenRarity>(base::fromHex("aa1c0418011802"))->CityScore,
            (std::vector<int32_t>{1, 2}));
  EXPECT_THROW(GeneratedSerializer::Deserialize<ProtoCar>(""), base::WrongType);
  // A tile effect without its subtype: the whole record is unreadable.
  EXPECT_THROW(GeneratedSerializer::Deserialize<ProtoBuff>(base::fromHex("8217043a021803")), base::WrongType);
}

}  // namespace
