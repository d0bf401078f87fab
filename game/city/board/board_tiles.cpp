/*
 * Indexes the tiles of the current city, so that others can ask for roads, empty plots, targets or
 * buildings by id without a search. `follow` clears all counts and fills them from every tile;
 * from then on each change to a tile passes through `onTileChanged` and `applyTileChange`, which
 * update the counts and raise the events. `updateCounts` serves both ways and remembers what it
 * counted for a tile, so counting the same tile again does not add it twice. `unfollow` must run
 * while the old city is still the current one.
 */
#include "game/city/board/board_tiles.h"

#include "game/city/board/footprint.h"
#include "game/data/records/building.h"

namespace game {

namespace {
constexpr int kRandomNumbers = 65536;

void addOrRemove(TileSet& set, int32_t tileIndex, bool belongs) {
  if (belongs)
    set.add(tileIndex);
  else
    set.remove(tileIndex);
}

// Collected once for the content.
struct BuildingIdsByZone {
  explicit BuildingIdsByZone(const IProtoDatabase& db) {
    // A building without `ZoneData` is in no zone's list, so `GetZoneCount` and `GetTilesByType`
    // do not find it.
    for (const ProtoBuilding& building : db.GetDataByType<ProtoBuilding>()) {
      if (building.ZoneData) ids[building.ZoneData->Type].push_back(building.id);
    }
  }
  base::OrderedMap<ZoneType, std::vector<std::string>> ids;
};
const std::vector<std::string>& buildingIdsOf(const IProtoDatabase& db, ZoneType type) {
  // A lasting empty list, so that a zone without buildings can also return a reference.
  static const std::vector<std::string> noIds;
  const auto* ids = db.Derived<BuildingIdsByZone>()->ids.find(type);
  return ids ? *ids : noIds;
}
}  // namespace

TilePtr BoardTiles::Get(int32_t tileIndex) const {
  const Tiles* tiles = AllTiles();
  const TilePtr* tileData = tiles ? tiles->TryGetValue(tileIndex) : nullptr;
  return tileData ? *tileData : nullptr;
}

const ProtoBuilding& BoardTiles::BuildingAt(TileCoordinates tile) const {
  const TilePtr tileData = Get(tile);
  return tileData ? tileData->Building(db_) : ProtoBuilding::Find(db_, "");
}

TileCoordinates BoardTiles::GetOriginTile(TileCoordinates tile) const {
  return FindOrigin(tile, [this](TileCoordinates part) { return Get(part); });
}

TilePtr BoardTiles::GetWithOffsets(TileCoordinates tile) const {
  const TilePtr origin = Get(GetOriginTile(tile));
  // The search may end at a tile that is not the first tile of a building. That gives null, so
  // callers get either a real first tile or nothing.
  return origin && origin->Offset == TileReference::O ? origin : nullptr;
}

// Sorts the set on first use and keeps the result until `countTargets` resets it after a change of
// membership. The order then depends only on which tiles are in the set, not on how they were
// added.
const std::vector<int32_t>& BoardTiles::sorted(const TileSet& set, std::optional<std::vector<int32_t>>& list) {
  if (!list) {
    list.emplace();
    for (const int32_t tileIndex : set) list->push_back(tileIndex);
    std::ranges::sort(*list);
  }
  return *list;
}

bool BoardTiles::AnyBuildings() const {
  // True if at least one tile is neither empty nor road: with 100 tiles, 60 of them empty and 30
  // roads, 90 is less than 100.
  return AllTiles() && empty.size() + roads.size() < static_cast<size_t>(AllTiles()->Count());
}

std::optional<TileCoordinates> BoardTiles::TryFindBuilding(std::string_view id) const {
  if (!AllTiles()) return std::nullopt;
  for (const auto& [tileIndex, tileData] : *AllTiles()) {
    // Any part of the building may match first, so the result is led back to its origin.
    if (tileData->Id == id) return GetOriginTile(TileCoordinates(tileIndex));
  }
  return std::nullopt;
}

std::optional<TileCoordinates> BoardTiles::TryFindBuildingByZoneType(int32_t zoneBits) const {
  if (!AllTiles()) return std::nullopt;
  for (const auto& [tileIndex, tileData] : *AllTiles()) {
    // Each zone is one bit in `zoneBits`, at the position of its enum value: a zone with value 3
    // matches if the bit worth 8 is set.
    if (!tileData->IsEmptyPlot() && ((1 << static_cast<int32_t>(tileData->ZoneType(db_))) & zoneBits) != 0)
      return GetOriginTile(TileCoordinates(tileIndex));
  }
  return std::nullopt;
}

int32_t BoardTiles::GetExactZoneCount(std::string_view id) const {
  const TileSet* tiles = GetTilesById(id);
  // The set holds only first tiles, so a building that covers four tiles counts once.
  return tiles ? static_cast<int32_t>(tiles->size()) : 0;
}

int32_t BoardTiles::GetZoneCount(ZoneType type) const {
  int32_t count = 0;
  for (const std::string& id : buildingIdsOf(db_, type)) count += GetExactZoneCount(id);
  return count;
}

TileSet BoardTiles::GetTilesByType(ZoneType type) const {
  TileSet result;
  for (const std::string& id : buildingIdsOf(db_, type)) {
    if (const TileSet* tiles = GetTilesById(id)) {
      for (const int32_t tileIndex : *tiles) result.add(tileIndex);
    }
  }
  return result;
}

TileSet BoardTiles::GetDeliveryTargets(int32_t targetTags) const {
  TileSet result;
  for (const auto& [tag, tiles] : routingTargets_) {
    // The tags are bits, and one shared bit is enough. A tile with several matching tags still
    // appears once, as the result is a set.
    if (!(targetTags & static_cast<int32_t>(tag))) continue;
    for (const int32_t tileIndex : tiles) result.add(tileIndex);
  }
  return result;
}

std::string BoardTiles::GetDeliveryTargetName(int32_t targetTags) {
  std::string name = "RoutingTag_";
  for (const base::EnumName& tag : base::EnumTable(base::Names<RoutingTag>::list)) {
    if (targetTags & tag.value) name += tag.name;
  }
  return name;
}

void BoardTiles::NotifyNeighborhoodChanged(TileCoordinates tile, int32_t radius) const {
  // Covers the square around the tile, itself included: 9 places for radius 1 and 25 for radius 2.
  for (int32_t x = tile.x - radius; x <= tile.x + radius; ++x) {
    for (int32_t y = tile.y - radius; y <= tile.y + radius; ++y) OnChanged.raise({x, y});
  }
}

GameboardRandom BoardTiles::GetRNG(int32_t tileIndex) const {
  const TilePtr tileData = Get(tileIndex);
  return GameboardRandom(tileData ? tileData->Seed : tileIndex, randomData_);
}

GameboardRandom BoardTiles::GetRNG(const TileData& building) const {
  return GameboardRandom(building.Seed, randomData_);
}

GameboardRandom BoardTiles::GetRNG() {
  static const std::vector<int32_t> table = [] {
    SubtractiveRandom random(3);
    std::vector<int32_t> numbers(5);
    for (int32_t& number : numbers) number = random.Next();
    return numbers;
  }();
  return GameboardRandom(0, table);
}

void BoardTiles::unfollow() {
  if (!AllTiles()) return;
  // Ended first, so no further change of the old city is counted. Then each of its tiles is
  // reported as changed, which also reaches places that the next city does not have.
  tilesSubscription_.end();
  for (const int32_t tileIndex : AllTiles()->Keys()) OnChanged.raise(TileCoordinates(tileIndex));
}

void BoardTiles::follow() {
  for (TileSet* set : {&roads, &empty, &happinessSources, &blightSources, &happinessTargets, &carSources,
                       &outingTargets, &outingSources, &constructing}) {
    set->clear();
  }
  routingTargets_.clear();
  std::ranges::fill(zones_, kNoTile);
  buildingCount_ = 0;
  tilesById_.clear();
  countedIds_.clear();
  outingTargetsList_.reset();
  outingSourcesList_.reset();
  // Clear the values of tiles that this city does not have.
  scoreByTile_.clear();
  peopleByTile_.clear();
  scoreTotal_ = people_ = 0;

  // Filled before the first event below, as listeners may ask for random numbers while the tiles
  // are counted.
  SubtractiveRandom random = current_.City()->GetRNG();
  randomData_.resize(kRandomNumbers);
  for (int32_t& number : randomData_) number = random.Next();

  tilesSubscription_ =
      AllTiles()->CollectionModified.on([this](const Tiles::ModifiedEventArgs& change) { onTileChanged(change); });
  // Comes after the clearing and before the counting, so that listeners can drop their own data
  // before `ParkCounted` arrives for each tile.
  TilesReset.raise();
  for (const auto& [tileIndex, tileData] : *AllTiles()) updateCounts(tileIndex, *tileData, Cause::Load);
  // Set once for the whole city, since `countScore` only adds up silently during a load.
  cityScoreBuildingTotal.SetValue(scoreTotal_);
}

void BoardTiles::onTileChanged(const Tiles::ModifiedEventArgs& change) {
  using enum DictionaryModification;
  if (change.Modification == Set) applyTileChange(change.Key, change.OldValue.get(), change.SingleValue.get());
  if (change.Modification == Add) applyTileChange(change.Key, nullptr, change.SingleValue.get());
  // For a removal `SingleValue` holds the tile that is gone, so it is passed as the state before.
  if (change.Modification == Remove) applyTileChange(change.Key, change.SingleValue.get(), nullptr);
  TilesChanged.raise();
}

// Rotation is left out on purpose of the comparison: turning a building does not replace it. A
// missing side, or a building that has just been finished, makes the two differ.
static bool isSameBuilding(const TileData* a, const TileData* b) {
  return a && b && a->Id == b->Id && a->Offset == b->Offset && a->Seed == b->Seed && IsBuilt(*a) == IsBuilt(*b);
}

void BoardTiles::applyTileChange(int32_t tileIndex, const TileData* before, const TileData* now) {
  const auto isZone = [&](const TileData* tileData, ZoneType zone) {
    return tileData && tileData->ZoneType(db_) == zone;
  };
  const bool changesRoads = isZone(before, ZoneType::ROAD) || isZone(now, ZoneType::ROAD);
  const bool changesOpenLand = changesRoads || isZone(before, ZoneType::EMPTY) || isZone(now, ZoneType::EMPTY);
  // Where roads or open land change, tiles two steps away are told as well. `OnChanged` goes out
  // before the counts below are updated.
  NotifyNeighborhoodChanged(TileCoordinates(tileIndex), changesOpenLand ? 2 : 1);
  if (now) updateCounts(tileIndex, *now, Cause::Change);
  // Whether people can go there depends on the first tile. When the building is finished, its other tiles do not
  // change, so count them here.
  if (before && now && now->Offset == TileReference::O && IsBuilt(*before) != IsBuilt(*now)) {
    const Footprint ground(now->Building(db_), now->Rotation);
    // Starts at 1, as `updateCounts` has just counted the first tile. For a building of four tiles
    // this visits the other three.
    for (int32_t i = 1; i < ground.size(); ++i) {
      const int32_t part = (TileCoordinates(tileIndex) + ground.OffsetAt(i)).index;
      if (Has(part)) countTargets(part, Get(part)->Building(db_));
    }
  }
  if (!now) countPeople(tileIndex, nullptr);
  if (!now && Has(tileIndex)) zones_[static_cast<size_t>(tileIndex)] = kNoTile;
  if (!isSameBuilding(before, now)) BuildingReplaced.raise(TileCoordinates(tileIndex), before, now);
  if (changesRoads) RoadsChanged.raise();
  // Unlike `BuildingReplaced`, the rates also depend on rotation. If only the number of residents
  // differs, listeners hear `OnlyResidents`. Starting to build on an empty plot raises nothing
  // here; finishing the building raises `Rates`, because `isSameBuilding` compares whether both
  // are built.
  const bool isSame = before && now && isSameBuilding(before, now) && before->Rotation == now->Rotation;
  if (changesRoads || isZone(now, ZoneType::EMPTY) || (now && IsBuilt(*now)))
    EconomyChanged.raise(isSame ? EconomyChange::OnlyResidents : EconomyChange::Rates);
}

void BoardTiles::updateCounts(int32_t tileIndex, const TileData& tileData, Cause cause) {
  // The cast turns a negative index into a huge number, so this one comparison rejects both ends
  // of the range.
  if (static_cast<size_t>(tileIndex) >= kTileCount) return;  // a save may hold anything
  const ProtoBuilding& building = tileData.Building(db_);
  countScore(tileIndex, tileData, building, cause);
  countPeople(tileIndex, &tileData);

  const ZoneType zone = tileData.ZoneType(db_);
  zones_[static_cast<size_t>(tileIndex)] = static_cast<uint8_t>(zone);
  addOrRemove(roads, tileIndex, zone == ZoneType::ROAD);
  // `PlotFilled` is raised only when the tile was in `empty` until now. While a city loads, the
  // set has just been cleared, so existing buildings do not raise it.
  if (zone == ZoneType::EMPTY)
    empty.add(tileIndex);
  else if (empty.remove(tileIndex))
    PlotFilled.raise(TileCoordinates(tileIndex));
  ParkCounted.raise(TileCoordinates(tileIndex),
                    building.ConstructionData.UpgradeXpProgression == BuildingXPProgression::CRITTER,
                    !tileData.CritterId.value_or("").empty());

  // The sign of the range separates the two sets: above 0 is a source of happiness, below 0 of
  // blight, and 0 is in neither.
  addOrRemove(happinessSources, tileIndex, building.HappinessRange > 0);
  addOrRemove(blightSources, tileIndex, building.HappinessRange < 0);
  addOrRemove(happinessTargets, tileIndex, building.HappinessBoost > 0);
  addOrRemove(carSources, tileIndex, building.NumCars > 0);
  addOrRemove(constructing, tileIndex, !IsBuilt(tileData));
  countTargets(tileIndex, building);

  const auto isBuilding = [&](const std::string& id) {
    const ProtoBuilding& kind = ProtoBuilding::Find(db_, id);
    // A kind without `ZoneData` is treated as `FROSTING` and so counts as a building.
    const ZoneType type = kind.ZoneData ? kind.ZoneData->Type : ZoneType::FROSTING;
    return type != ZoneType::EMPTY && type != ZoneType::ROAD && type != ZoneType::HOLE;
  };
  // Takes back what was counted here before, by the remembered id, since the old tile data is not
  // at hand. This must come before the return below: a tile that has become a further part of
  // another building still has to lose its old entry.
  if (const auto found = countedIds_.find(tileIndex); found != countedIds_.end()) {
    tilesById_[found->second].remove(tileIndex);
    buildingCount_ -= isBuilding(found->second);
    countedIds_.erase(found);
  }
  if (tileData.Offset != TileReference::O) return;
  const std::string id = tileData.Id.value_or("");
  tilesById_[id].add(tileIndex);
  countedIds_[tileIndex] = id;
  // Adds 1 or 0. When a road replaces a house, 1 is taken off above and 0 is added here.
  buildingCount_ += isBuilding(id);
}

// Books only the difference from what this tile last contributed: from 10 to 15 adds 5, and a
// repeated call adds nothing. Unfinished buildings and tiles other than the first contribute 0, so
// a building scores once, when it is finished.
void BoardTiles::countScore(int32_t tileIndex, const TileData& tileData, const ProtoBuilding& building, Cause cause) {
  int32_t& countedScore = scoreByTile_[tileIndex];
  const int32_t score = IsBuilt(tileData) && tileData.Offset == TileReference::O ? building.CityScore : 0;
  const int32_t change = score - countedScore;
  if (change == 0) return;
  countedScore = score;
  scoreTotal_ += change;
  if (cause == Cause::Load) return;
  // The total is set before `BuildingScored`, as its listeners report the score together with the
  // change.
  cityScoreBuildingTotal.SetValue(scoreTotal_);
  BuildingScored.raise(building, change);
}

void BoardTiles::countPeople(int32_t tileIndex, const TileData* tileData) {
  // Null stands for a removed tile and counts as 0, as does an unfinished building. If 4 people
  // were counted and 6 live here now, the total rises by 2; a removal then takes off 6.
  const int32_t now = tileData && IsBuilt(*tileData) ? tileData->Population : 0;
  const auto found = peopleByTile_.find(tileIndex);
  people_ += now - (found == peopleByTile_.end() ? 0 : found->second);
  if (now != 0)
    peopleByTile_[tileIndex] = now;
  else if (found != peopleByTile_.end())
    peopleByTile_.erase(found);
}

void BoardTiles::countTargets(int32_t tileIndex, const ProtoBuilding& building) {
  const auto update = [&](TileSet& set, std::optional<std::vector<int32_t>>& sortedList, bool belongs) {
    // Leaves the sorted list alone unless membership really changes, so most updates of a tile
    // need no new sort.
    if (set.contains(tileIndex) == belongs) return;
    addOrRemove(set, tileIndex, belongs);
    sortedList.reset();
  };
  // Looks up the first tile, because only that one tells whether the building is finished. The
  // lookup reads the tiles themselves, so it also works during a load, when the first tile may not
  // have been counted yet.
  const TilePtr origin = building.OutingData.OutingTarget ? GetWithOffsets(TileCoordinates(tileIndex)) : nullptr;
  update(outingTargets, outingTargetsList_, origin && IsBuilt(*origin));
  update(outingSources, outingSourcesList_, building.NumCars > 0 && !building.RoutingData);
  for (const base::EnumName& tag : base::EnumTable(base::Names<RoutingTag>::list)) {
    // Goes through every tag, not just those of the new building, so the tile also leaves the sets
    // that its former building belonged to.
    addOrRemove(routingTargets_[static_cast<RoutingTag>(tag.value)], tileIndex, (building.MyTags & tag.value) != 0);
  }
}

}  // namespace game
