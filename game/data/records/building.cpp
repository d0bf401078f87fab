/*
 * Describes the building records field by field: a name, a wire number and, where a plain string
 * or integer means more than its type says, a fact about it. The facts mark strings that hold the
 * id of another record and integers that are sets of bits. ProtoBuilding comes last and takes in
 * the construction, zone, outing and routing parts described before it. A new field needs both its
 * member in building.h and an entry here, with a wire number not yet used in the same table.
 */
#include "game/data/records/building.h"

#include "game/data/records/agents.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/sound.h"
#include "game/data/records/zones.h"

// UpgradeTo and UpgradeFrom hold ids of buildings, not nested records, so a chain of levels is
// spread over separate records that have to agree. Levels are counted along UpgradeFrom alone.
CITY_TABLE(ProtoBuildingConstruction, field<&T::X>("X").wire(1), field<&T::Z>("Z").wire(2),
           field<&T::Cost>("Cost").wire(3), field<&T::ConstructionSeconds>("ConstructionSeconds").wire(4),
           field<&T::BuildingAssetPath>("BuildingAssetPath").wire(5),
           field<&T::UpgradeTo>("UpgradeTo").wire(6).about(&kRefersTo<ProtoBuilding>),
           field<&T::UpgradeFrom>("UpgradeFrom").wire(7).about(&kRefersTo<ProtoBuilding>),
           field<&T::UpgradeXp>("UpgradeXp").wire(8), field<&T::Celebrate>("Celebrate").wire(9),
           field<&T::UpgradeXpProgression>("UpgradeXpProgression").wire(10),
           field<&T::UpgradeSound>("UpgradeSound").wire(11).about(&kRefersTo<ProtoSound>));

// The numbers 1, 4, 6, 7 and 10 have gaps, so a field goes by its number and not by its place in
// this list.
CITY_TABLE(ProtoBuildingZone, field<&T::Type>("Type").wire(1), field<&T::Rule>("Rule").wire(4),
           field<&T::Weight>("Weight").wire(6), field<&T::RequiresTap>("RequiresTap").wire(7),
           field<&T::SubType>("SubType").wire(10));

CITY_TABLE(ProtoBuildingOuting, field<&T::OutingTarget>("OutingTarget").wire(1),
           field<&T::MaxCrowd>("MaxCrowd").wire(2), field<&T::LootDrops>("LootDrops").wire(5),
           field<&T::LocKeyOut>("LocKeyOut").wire(6), field<&T::LocKeyBack>("LocKeyBack").wire(7));

// TargetTag is a set of RoutingTag bits to be tested against the MyTags of other buildings. For
// example, a TargetTag of 6 and a MyTags of 4 share the bit 4, so that building is a target.
CITY_TABLE(ProtoBuildingRouting, field<&T::TargetTag>("TargetTag").wire(2).about(&kFlagsOf<RoutingTag>),
           field<&T::Type>("Type").wire(3), field<&T::MinTargets>("MinTargets").wire(4),
           field<&T::MaxTargets>("MaxTargets").wire(5), field<&T::LootDepart>("LootDepart").wire(6),
           field<&T::LootArrive>("LootArrive").wire(7), field<&T::LootReturn>("LootReturn").wire(8),
           field<&T::AutoSpawnSeconds>("AutoSpawnSeconds").wire(9), field<&T::LootArriveCar>("LootArriveCar").wire(10),
           field<&T::PauseSeconds>("PauseSeconds").wire(11), field<&T::InteractionPrefab>("InteractionPrefab").wire(12),
           field<&T::LocKeyOut>("LocKeyOut").wire(13), field<&T::LocKeyBack>("LocKeyBack").wire(14));

CITY_TABLE(ProtoBuildingReward, field<&T::BuildingId>("BuildingId").wire(1).about(&kRefersTo<ProtoBuilding>),
           field<&T::Amount>("Amount").wire(2));

// HappinessRange is marked as signed, which no other integer of this table is. MyTags uses the
// same flag type as the TargetTag of a route, and the two can be compared only while that stays
// so.
CITY_TABLE(ProtoBuilding, field<&T::Reference>("Reference").wire(1).about(&kRefersTo<ProtoBuilding>),
           field<&T::ConstructionData>("ConstructionData").wire(2), field<&T::ZoneData>("ZoneData").wire(3),
           field<&T::NumCars>("NumCars").wire(6), field<&T::CarType>("CarType").wire(7).about(&kRefersTo<ProtoCar>),
           field<&T::OutingData>("OutingData").wire(9), field<&T::RoutingData>("RoutingData").wire(11),
           field<&T::CityScore>("CityScore").wire(12),
           field<&T::TapSound>("TapSound").wire(13).about(&kRefersTo<ProtoSound>),
           field<&T::CarsPerHour>("CarsPerHour").wire(14), field<&T::HappinessBoost>("HappinessBoost").wire(15),
           field<&T::HappinessRange>("HappinessRange").wire(16).about(&kSigned),
           field<&T::MyTags>("MyTags").wire(19).about(&kFlagsOf<RoutingTag>), field<&T::Home>("Home").wire(20),
           field<&T::Shipping>("Shipping").wire(21), field<&T::Emergency>("Emergency").wire(22),
           field<&T::Shop>("Shop").wire(23), field<&T::Park>("Park").wire(24), field<&T::Office>("Office").wire(25),
           field<&T::Factory>("Factory").wire(26));
