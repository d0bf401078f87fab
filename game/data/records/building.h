// Everything that can be on a tile; each record is one level of a building.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/loot.h"
#include "game/data/records/proto_data.h"
#include "game/data/records/zones.h"

namespace game {

enum class BuildingXPProgression : int32_t { NONE, CRITTER };
enum class RoutingType : int32_t { ENTER, ADJACENT };

class IProtoDatabase;
class PlayerBlob;

struct ProtoBuildingConstruction {
  int32_t X = 0;     // footprint size in tiles along x (a quarter turn swaps X and Z)
  int32_t Z = 0;     // footprint size in tiles along z
  int32_t Cost = 0;  // cost of this level before buffs
  float ConstructionSeconds = 0;
  std::string BuildingAssetPath;
  std::string UpgradeTo;    // id of the next level's building; empty at the top level
  std::string UpgradeFrom;  // id of the previous level's building; empty at the base level
  int32_t UpgradeXp = 0;    // experience needed to reach the next level
  bool Celebrate = false;   // celebrate when this level is reached
  BuildingXPProgression UpgradeXpProgression = BuildingXPProgression::NONE;  // how the experience is earned
  std::string UpgradeSound;
};

struct ProtoBuildingZone {
  ZoneType Type = ZoneType::EMPTY;           // the zone the building belongs to
  AdjacencyRule Rule = AdjacencyRule::FREE;  // placement rule towards roads
  int32_t Weight = 0;                        // weight among the base buildings of the zone
  bool RequiresTap = false;
  int32_t SubType = 0;  // picks among the colour palettes of the zone: ProtoColorPalette.SubType
};

struct ProtoBuildingOuting {
  bool OutingTarget = false;  // the building is a destination of outings
  int32_t MaxCrowd = 0;
  std::vector<ProtoCityLootDrop> LootDrops;  // loot handed out by an outing
  std::string LocKeyOut;
  std::string LocKeyBack;
};

struct ProtoBuildingRouting {
  int32_t TargetTag = 0;  // RoutingTag bits; buildings whose MyTags shares a bit are targets
  RoutingType Type = RoutingType::ENTER;
  int32_t MinTargets = 0;  // fewest targets of one trip
  int32_t MaxTargets = 0;  // most targets of one trip
  std::vector<ProtoCityLootDrop> LootDepart;
  std::vector<ProtoCityLootDrop> LootArrive;
  std::vector<ProtoCityLootDrop> LootReturn;
  float AutoSpawnSeconds = 0;
  std::vector<ProtoCityLootDrop> LootArriveCar;
  float PauseSeconds = 0;         // pause at each target
  std::string InteractionPrefab;  // id of the object template shown at the target
  std::string LocKeyOut;
  std::string LocKeyBack;
};

struct ProtoBuildingReward {
  std::string BuildingId;
  int32_t Amount = 0;
};

struct ProtoBuilding : ProtoData {
  std::string Reference;  // id of another building, looked up when the building is first found
  ProtoBuildingConstruction ConstructionData;
  std::optional<ProtoBuildingZone> ZoneData;  // absent for buildings that belong to no zone
  int32_t NumCars = 0;
  std::string CarType;
  ProtoBuildingOuting OutingData;
  std::optional<ProtoBuildingRouting> RoutingData;  // absent for buildings without delivery routes
  int32_t CityScore = 0;
  std::string TapSound;
  float CarsPerHour = 0;
  float HappinessBoost = 0;    // above 0 marks the building as affected by happiness
  int32_t HappinessRange = 0;  // reach of the building's happiness effect
  int32_t MyTags = 0;          // RoutingTag bits: the kinds of route target the building is
  bool Home = false;
  bool Shipping = false;
  bool Emergency = false;
  bool Shop = false;
  bool Park = false;
  bool Office = false;
  bool Factory = false;

  // The building with this id, else "BuildingEmpty"; throws NotFound when the content lacks that too.
  static const ProtoBuilding& Find(const IProtoDatabase& db, std::string_view id);

  bool AffectedByHappiness() const { return HappinessBoost > 0; }
  bool HasLevels() const { return !ConstructionData.UpgradeFrom.empty() || !ConstructionData.UpgradeTo.empty(); }
  int32_t Level(const IProtoDatabase& db) const;
  const ProtoBuilding* GetUpgradeFrom(const IProtoDatabase& db) const;
  const ProtoBuilding* GetUpgradeTo(const IProtoDatabase& db) const;
  const ProtoBuilding* GetBase(const IProtoDatabase& db) const;
  bool IsDescendantOf(const IProtoDatabase& db, std::string_view other) const;  // true for the same building, too
  // True for every chain except the one that the zoning tool builds.
  bool IsPremium(const IProtoDatabase& db) const;
  std::string GetZoneTrackingName() const;  // "home", "recreation", "empty"

  // The value of the building including all levels below, and the cost of the next level. They depend on the player's
  // buffs, so they are implemented in game/data/progress.
  int32_t GetCost(const IProtoDatabase& db, const PlayerBlob& blob) const;
  int32_t GetBaseCost(const IProtoDatabase& db, const PlayerBlob& blob) const;
  int32_t GetUpgradeCost(const IProtoDatabase& db, const PlayerBlob& blob) const;

  // The building that fills land of a zone: the first one of that level, or one drawn by weight (`GetCakeRandom`, where
  // `density` is the level).
  static const ProtoBuilding* GetCake2(const IProtoDatabase& db, ZoneType type, int32_t level);
  static const ProtoBuilding* GetCakeEmpty(const IProtoDatabase& db) { return GetCake2(db, ZoneType::EMPTY, 0); }
  static const ProtoBuilding* GetCakeHole(const IProtoDatabase& db) { return GetCake2(db, ZoneType::HOLE, 0); }
  static const ProtoBuilding* GetCakeRoads(const IProtoDatabase& db) { return GetCake2(db, ZoneType::ROAD, 0); }
  static const ProtoBuilding* GetCakeRandom(const IProtoDatabase& db, ZoneType type, int32_t density, int32_t random,
                                            bool onlyCommons = true);
};

}  // namespace game

CITY_FIELDS(ProtoBuildingConstruction);
CITY_FIELDS(ProtoBuildingZone);
CITY_FIELDS(ProtoBuildingOuting);
CITY_FIELDS(ProtoBuildingRouting);
CITY_FIELDS(ProtoBuildingReward);
CITY_FIELDS_DERIVED(ProtoBuilding, ProtoData, 400);

template <>
struct base::Names<game::BuildingXPProgression> {
  using enum game::BuildingXPProgression;
  static constexpr EnumName list[] = {{"NONE", NONE}, {"CRITTER", CRITTER}};
};
template <>
struct base::Names<game::RoutingType> {
  using enum game::RoutingType;
  static constexpr EnumName list[] = {{"ENTER", ENTER}, {"ADJACENT", ADJACENT}};
};
