/*
 * Compares our serializer with protobuf as an independent peer. Protobuf fills a message of each
 * record kind and writes it, our reader turns the bytes into a record, and our writer must give
 * the same bytes back. A second test fixes the place of subtypes, the handling of defaults and the
 * errors for missing subtypes. RegisterRecords runs before any record is read or written.
 */
#include <gtest/gtest.h>

#include "base/data/hash.h"
#include "definitions.pb.h"
#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/loot.h"
#include "game/data/records/proto_data.h"
#include "game/data/records/register_records.h"
#include "game/data/wire/generated_serializer.h"
#include "tests/kit/wire/filled.h"

namespace {

using namespace game;

// The part that turns a drop or an effect into a subtype.
bool isSubtype(const google::protobuf::FieldDescriptor& field) {
  return field.number() >= 400 && field.containing_type()->name() != "ProtoData";
}

// Every record class, filled by protobuf from a schema of its own, survives our reader and writer byte for byte.
TEST(RecordsOnTheWire, EveryFieldHasTheNumberThatTheContentUses) {
  RegisterRecords();
  const google::protobuf::Descriptor* kinds = peer::ProtoData::descriptor();
  // A new record kind changes this count, so it cannot be added to the schema unnoticed.
  ASSERT_EQ(kinds->field_count(), 41);
  for (int i = 0; i < kinds->field_count(); ++i) {
    const google::protobuf::FieldDescriptor* kind = kinds->field(i);
    SCOPED_TRACE(kind->name());
    peer::ProtoData envelope;
    kit::fill(*envelope.GetReflection()->MutableMessage(&envelope, kind));
    // The subtype parts need a place of their own in the order, which sorting by field number
    // would not give them.
    const std::string bytes = kit::inOrder(envelope, isSubtype);
    const std::unique_ptr<ProtoData> record = GeneratedSerializer::Deserialize<ProtoData>(bytes);
    // Drops the five letters of Proto: ProtoCar has to arrive in the field aCar.
    EXPECT_EQ("a" + std::string(record->TypeName().substr(5)), kind->name());
    EXPECT_EQ(base::hex(GeneratedSerializer::Serialize(*record)), base::hex(bytes));
  }
}

TEST(RecordsOnTheWire, SubtypesAndDefaultsFollowTheirClass) {
  RegisterRecords();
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

  // Without scores in the input the seven defaults of the class remain. Scores that are read
  // replace them and are not appended.
  EXPECT_EQ(GeneratedSerializer::Deserialize<ProtoCitizenRarity>(base::fromHex("aa1c021002"))->CityScore.size(), 7u);
  EXPECT_EQ(GeneratedSerializer::Deserialize<ProtoCitizenRarity>(base::fromHex("aa1c0418011802"))->CityScore,
            (std::vector<int32_t>{1, 2}));
  // Empty input names no subtype, so there is nothing to tell that it is a car.
  EXPECT_THROW(GeneratedSerializer::Deserialize<ProtoCar>(""), base::WrongType);
  // A tile effect without its subtype: the whole record is unreadable.
  EXPECT_THROW(GeneratedSerializer::Deserialize<ProtoBuff>(base::fromHex("8217043a021803")), base::WrongType);
}

}  // namespace
