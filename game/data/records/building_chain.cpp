/*
 * Finds the place of each building in its chain of upgrades and answers from it what level a
 * building has, what it grew from, whether it is premium and which building fills a zone.
 * BuildingChains does the work once per content: it follows UpgradeFrom down to the base of every
 * building, then picks the heaviest base building of each zone. The methods of ProtoBuilding fetch
 * that result through db.Derived. ZoneBuildings instead scans its list of buildings on each call,
 * to find the first of a level or to draw one by weight.
 */
#include <algorithm>
#include <unordered_map>

#include "base/text/text.h"
#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/zone_buildings.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {

// Null means the base of a chain. The pointer leads into the record itself, so it is good only as
// long as the record is.
const std::string* upgradeFrom(const ProtoBuilding& building) {
  const std::string& id = building.ConstructionData.UpgradeFrom;
  return id.empty() ? nullptr : &id;
}

// Chains and zones, calculated once per content.
struct BuildingChains {
  struct Place {
    int32_t level = 0;
    // A base building points to itself, so this is never null once placeOf has filled it.
    const ProtoBuilding* base = nullptr;
  };
  // Keyed by the address of the record, not its id, so a copy of a building is not found here even
  // though its id is the same.
  std::unordered_map<const ProtoBuilding*, Place> places;
  std::unordered_map<ZoneType, const ProtoBuilding*> zoneToolBuildings;  // base building that the zoning tool places

  explicit BuildingChains(const IProtoDatabase& db) {
    const Records<ProtoBuilding> buildings = db.GetDataByType<ProtoBuilding>();
    for (const ProtoBuilding& building : buildings) places[&building] = placeOf(db, building, buildings.size());
    // Needs a second pass, because the test for level 0 reads the places that the first one
    // filled.
    for (const ProtoBuilding& building : buildings) {
      if (!building.ZoneData || places[&building].level != 0) continue;
      // A reference into the map: a zone seen for the first time starts as null, and the
      // assignment below stores the choice. As only a greater weight replaces it, the first of
      // equals stays: of the weights 5, 8 and 8, the second building wins.
      const ProtoBuilding*& common = zoneToolBuildings[building.ZoneData->Type];
      if (!common || building.ZoneData->Weight > common->ZoneData->Weight) common = &building;
    }
  }

  static Place placeOf(const IProtoDatabase& db, const ProtoBuilding& building, size_t count) {
    Place place{0, &building};
    while (const std::string* from = upgradeFrom(*place.base)) {
      // A sound chain of `count` buildings takes at most count - 1 steps, so reaching `count`
      // proves a loop. With 3 buildings of which A and B name each other, the walk from A stops at
      // B with level 3, after logging the error.
      if (static_cast<size_t>(place.level) >= count) {
        sdk::Log<ProtoBuilding>::Error("The levels of {0} form a loop.", building.id);
        break;
      }
      // An id that the content lacks leads to "BuildingEmpty", which then becomes the base and
      // still counts as a level.
      place.base = &ProtoBuilding::Find(db, *from);
      ++place.level;
    }
    return place;
  }

  Place of(const IProtoDatabase& db, const ProtoBuilding& building) const {
    const auto found = places.find(&building);
    // A building without a place is a copy, or from older content.
    return found != places.end() ? found->second : placeOf(db, building, places.size() + 1);
  }
};

}  // namespace

const ProtoBuilding& ProtoBuilding::Find(const IProtoDatabase& db, std::string_view id) {
  // An empty id goes straight to the fallback without a lookup.
  if (const ProtoBuilding* building = id.empty() ? nullptr : db.GetDataByTypeAndId<ProtoBuilding>(id)) return *building;
  if (const ProtoBuilding* empty = db.GetDataByTypeAndId<ProtoBuilding>("BuildingEmpty")) return *empty;
  throw base::NotFound("The content has no \"BuildingEmpty\".");
}

int32_t ProtoBuilding::Level(const IProtoDatabase& db) const {
  return db.Derived<BuildingChains>()->of(db, *this).level;
}
const ProtoBuilding* ProtoBuilding::GetBase(const IProtoDatabase& db) const {
  return db.Derived<BuildingChains>()->of(db, *this).base;
}

const ProtoBuilding* ProtoBuilding::GetUpgradeFrom(const IProtoDatabase& db) const {
  // Null means that no lower level is named; a named one that is missing gives "BuildingEmpty"
  // instead, so callers cannot take non-null as proof that the id exists.
  return ConstructionData.UpgradeFrom.empty() ? nullptr : &Find(db, ConstructionData.UpgradeFrom);
}
const ProtoBuilding* ProtoBuilding::GetUpgradeTo(const IProtoDatabase& db) const {
  return ConstructionData.UpgradeTo.empty() ? nullptr : &Find(db, ConstructionData.UpgradeTo);
}

bool ProtoBuilding::IsDescendantOf(const IProtoDatabase& db, std::string_view other) const {
  if (other.empty()) return false;
  const ProtoBuilding* building = this;
  // The level limits the walk, which would not end in a loop of upgrades. From level 2 it compares
  // three buildings: the building itself, level 1 and the base.
  for (int32_t left = Level(db); building; building = building->GetUpgradeFrom(db), --left) {
    if (building->id == other) return true;
    if (left <= 0) break;
  }
  return false;
}

bool ProtoBuilding::IsPremium(const IProtoDatabase& db) const {
  const auto chains = db.Derived<BuildingChains>();
  const ProtoBuilding* base = chains->of(db, *this).base;
  if (!base->ZoneData) return true;
  const auto common = chains->zoneToolBuildings.find(base->ZoneData->Type);
  // Compares ids rather than addresses, since the base of a copied base building is the copy
  // itself.
  return common == chains->zoneToolBuildings.end() || common->second->id != base->id;
}

std::string ProtoBuilding::GetZoneTrackingName() const {
  // Buildings without a zone take FROSTING here, which falls to the default and is reported as
  // "recreation".
  const ZoneType type = ZoneData ? ZoneData->Type : ZoneType::FROSTING;
  switch (type) {
    case ZoneType::HOME:
    case ZoneType::SHOP:
    case ZoneType::OFFICE:
    case ZoneType::FACTORY:
    case ZoneType::ROAD:
      return base::lowerInvariant(base::nameOf(type));
    case ZoneType::EMPTY:
    case ZoneType::HOLE:
      return "empty";
    default:
      return "recreation";
  }
}

const ProtoBuilding* ProtoBuilding::GetCake2(const IProtoDatabase& db, ZoneType type, int32_t level) {
  return ZoneBuildings{db, db.GetDataByType<ProtoBuilding>()}.First(type, level);
}

const ProtoBuilding* ProtoBuilding::GetCakeRandom(const IProtoDatabase& db, ZoneType type, int32_t density,
                                                  int32_t random, bool onlyCommons) {
  // The commonest building of level 0 is already known from the chains, so `random` plays no part
  // and the list need not be scanned.
  if (!onlyCommons || density != 0)
    return ZoneBuildings{db, db.GetDataByType<ProtoBuilding>()}.Random(type, density, random, onlyCommons);
  const auto chains = db.Derived<BuildingChains>();
  const auto common = chains->zoneToolBuildings.find(type);
  return common == chains->zoneToolBuildings.end() ? nullptr : common->second;
}

const ProtoBuilding* ZoneBuildings::First(ZoneType type, int32_t level) const {
  for (const ProtoBuilding& building : buildings) {
    if (building.ZoneData && building.ZoneData->Type == type && building.Level(db) == level) return &building;
  }
  return nullptr;
}

const ProtoBuilding* ZoneBuildings::Random(ZoneType type, int32_t level, int32_t random, bool onlyCommons) const {
  const auto chains = db.Derived<BuildingChains>();
  std::vector<const ProtoBuilding*> candidates;
  const ProtoBuilding* common = nullptr;
  // Weights below 0 count as 0, or they would lower the sum and upset the draw.
  const auto weight = [](const ProtoBuilding* building) { return std::max(0, building->ZoneData->Weight); };
  int32_t sum = 0;
  for (const ProtoBuilding& building : buildings) {
    if (!building.ZoneData || building.ZoneData->Type != type || chains->of(db, building).level != level) continue;
    candidates.push_back(&building);
    sum += weight(&building);
    if (!common || building.ZoneData->Weight > common->ZoneData->Weight) common = &building;
  }
  // Null when no building of the zone has this level, as `common` was then never set.
  if (candidates.empty() || onlyCommons) return common;
  // Without positive weights all candidates are equally likely; this also avoids a division by
  // zero below. The unsigned cast keeps a negative `random` from giving a negative index.
  if (sum < 1) return candidates[static_cast<uint32_t>(random) % candidates.size()];
  int32_t left = static_cast<int32_t>(static_cast<uint32_t>(random) % static_cast<uint32_t>(sum));
  for (const ProtoBuilding* building : candidates) {
    // Each candidate owns a stretch as long as its weight. With weights 3, 0 and 2, a `random` of
    // 13 leaves 3: the first takes off 3, the second cannot match 0 < 0, and the third is drawn.
    if (left < weight(building)) return building;
    left -= weight(building);
  }
  return candidates.back();
}

}  // namespace game
