/*
 * Describes the records of cars, citizens and critters to CITY_TABLE, giving each field its
 * member, its text name and its wire number. Where a plain string holds an id, or an integer holds
 * bits, `about` names the record or enum behind it.
 */
#include "game/data/records/agents.h"

#include "game/data/records/building.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/loot.h"
#include "game/data/records/zones.h"

// The wire numbers have gaps, so they don't follow from a field's place in the list; a new field
// needs one that its record doesn't use yet.
CITY_TABLE(ProtoCar, field<&T::Type>("Type").wire(1), field<&T::Prefab>("Prefab").wire(2),
           field<&T::RouteCurvesPath>("RouteCurvesPath").wire(3), field<&T::Length>("Length").wire(7),
           field<&T::Acceleration>("Acceleration").wire(8), field<&T::MaxSpeed>("MaxSpeed").wire(9),
           field<&T::TapSound>("TapSound").wire(10), field<&T::DepartIcon>("DepartIcon").wire(11),
           field<&T::ArriveIcon>("ArriveIcon").wire(12));

// Wire numbers count only within their record: 11 is TargetTag here, but DepartIcon in ProtoCar.
CITY_TABLE(ProtoCitizen, field<&T::Type>("Type").wire(1), field<&T::Prefab>("Prefab").wire(2),
           field<&T::RouteCurvesPath>("RouteCurvesPath").wire(3),
           field<&T::MainBuilding>("MainBuilding").wire(4).about(&kRefersTo<ProtoBuilding>),
           field<&T::ZoneType>("ZoneType").wire(5),
           field<&T::RarityId>("RarityId").wire(6).about(&kRefersTo<ProtoCitizenRarity>),
           field<&T::Acceleration>("Acceleration").wire(8), field<&T::MaxSpeed>("MaxSpeed").wire(9),
           field<&T::TapSound>("TapSound").wire(10),
           field<&T::TargetTag>("TargetTag").wire(11).about(&kFlagsOf<RoutingTag>),
           field<&T::Family>("Family").wire(12));

CITY_TABLE(ProtoCitizenRarity, field<&T::Order>("Order").wire(2), field<&T::CityScore>("CityScore").wire(3));

// LootItem is a plain string in the struct; the entry here ties it to ProtoCityItem.
CITY_TABLE(ProtoCitizenAction, field<&T::CitizenId>("CitizenId").wire(1).about(&kRefersTo<ProtoCitizen>),
           field<&T::Levels>("Levels").wire(2), field<&T::Rarity>("Rarity").wire(3),
           field<&T::Weight>("Weight").wire(4), field<&T::Type>("Type").wire(6),
           field<&T::TargetBuilding>("TargetBuilding").wire(7).about(&kRefersTo<ProtoBuilding>),
           field<&T::TargetTag>("TargetTag").wire(9).about(&kFlagsOf<RoutingTag>),
           field<&T::Duration>("Duration").wire(12),
           field<&T::LootItem>("LootItem").wire(13).about(&kRefersTo<ProtoCityItem>),
           field<&T::LootAmounts>("LootAmounts").wire(14));

// A reward has no ProtoData base. It exists only as an element of a critter's Rewards, but still
// needs a table for its own fields.
CITY_TABLE(ProtoCritterReward, field<&T::RewardId>("RewardId").wire(1).about(&kRefersTo<ProtoCityItem>),
           field<&T::RewardParam1>("RewardParam1").wire(2), field<&T::RewardParam2>("RewardParam2").wire(3));

// CritterAbilities is a set of bits, not a single CritterAbility: the value 1 means CanFly, and 0
// means no ability.
CITY_TABLE(ProtoCritter, field<&T::Prefab>("Prefab").wire(2), field<&T::SpawnWeight>("SpawnWeight").wire(3),
           field<&T::CritterType>("CritterType").wire(4),
           field<&T::CritterAbilities>("CritterAbilities").wire(5).about(&kFlagsOf<CritterAbility>),
           field<&T::NumTaps>("NumTaps").wire(6), field<&T::Xp>("Xp").wire(9), field<&T::SpawnSfx>("SpawnSfx").wire(10),
           field<&T::TapSfx>("TapSfx").wire(11), field<&T::Rewards>("Rewards").wire(15));
