/*
 * Keeps the planned tiles as a layer over the board: reads look into changes_ first and fall back
 * to the board, which is never modified here. Set, Erase and Revert work on whole buildings, with
 * one entry for each tile of the footprint, and notify the views around every tile they touch.
 * Costs and counts come from comparing the entries with the board. Restore and ClearPlanning
 * replace the whole layer at once.
 */
#include "game/city/planning/build_mode_model.h"

#include "base/data/random.h"
#include "game/city/board/footprint.h"
#include "game/transactions/actions/modify_city.h"

namespace game {

namespace {
constexpr int32_t kNeighbourhoodTiles = 2;
}  // namespace

// Gives the tile's own data, which for a part of a larger building is only a reference. Get
// resolves such a part to the origin first.
TilePtr BuildModeModel::GetInternal(int32_t tileIndex) const {
  const TilePtr* planned = changes_.find(tileIndex);
  return planned ? *planned : board_.Get(tileIndex);
}

// Each step of the search reads through the plan, so a planned building hides the one on the board
// beneath it.
TileCoordinates BuildModeModel::plannedOriginOf(TileCoordinates tile) const {
  return FindOrigin(tile, [this](TileCoordinates part) { return GetInternal(part.index); });
}

TilePtr BuildModeModel::Get(int32_t index) const { return GetInternal(plannedOriginOf(TileCoordinates(index)).index); }

// Palette, construction time and the Moved flag do not count as differences. A planned rebuild
// always does, and so does a tile the board has no data for.
bool BuildModeModel::AreTilesEqual(const TileData& planned, const TileData* onBoard) {
  return onBoard && planned.Id == onBoard->Id && planned.Rotation == onBoard->Rotation && !planned.Rebuild &&
         planned.Offset == onBoard->Offset;
}

// A plan with entries may still change nothing, for example after a building was put back in its
// old place with its old rotation.
bool BuildModeModel::AnyPlanningChanges() const {
  return std::ranges::any_of(
      changes_, [&](const auto& change) { return !AreTilesEqual(*change.second, board_.Get(change.first).get()); });
}

int32_t BuildModeModel::costOf(const TileData* before, const TileData* after) const {
  return ModifyCity::GetCost(db_, session_.LocalBlob, before, after);
}

int32_t BuildModeModel::GetPlanningCost() const {
  int32_t cost = 0;
  for (const auto& [tileIndex, planned] : changes_) cost += costOf(board_.Get(tileIndex).get(), planned.get());
  return cost;
}

int32_t BuildModeModel::GetPlanningCount(const base::OptText& id) const {
  return static_cast<int32_t>(std::ranges::count_if(changes_, [&](const auto& change) {
    // Counting origins only makes a building of several tiles count once. A null id counts the
    // origins of every kind.
    return change.second->Offset == TileReference::O && (!id || change.second->Id == id);
  }));
}

int32_t BuildModeModel::GetExactZoneCount(std::string_view id) const {
  const TileSet* currentTiles = board_.GetTilesById(id);
  int32_t count = board_.GetExactZoneCount(id);
  for (const auto& [tileIndex, planned] : changes_) {
    const bool wasCounted = currentTiles && currentTiles->contains(tileIndex),
               willCount = planned->Offset == TileReference::O && planned->Id == id;
    // Each planned tile adds 1, 0 or -1 to the board's count. With 3 on the board, a plan that
    // replaces one and places two others gives 3 - 1 + 2 = 4.
    count += willCount - wasCounted;
  }
  return count;
}

int32_t BuildModeModel::GetZoneCount(ZoneType type) const {
  int32_t count = 0;
  for (const ProtoBuilding& building : db_.GetDataByType<ProtoBuilding>()) {
    if (building.ZoneData && building.ZoneData->Type == type) count += GetExactZoneCount(building.id);
  }
  return count;
}

bool BuildModeModel::WouldStompTiles() const {
  return std::ranges::any_of(changes_, [&](const auto& change) {
    const TilePtr tileData = board_.Get(change.first);
    // A tile without board data counts as occupied, so planning something on it returns true.
    return change.second->ZoneType(db_) != ZoneType::EMPTY && (!tileData || tileData->ZoneType(db_) != ZoneType::EMPTY);
  });
}

// Reports the 5 by 5 tiles around the changed one, each with its distance in steps: 0 for the tile
// itself, 4 for the corners.
void BuildModeModel::notify(TileCoordinates tile) const {
  for (int32_t dx = -kNeighbourhoodTiles; dx <= kNeighbourhoodTiles; ++dx) {
    for (int32_t dy = -kNeighbourhoodTiles; dy <= kNeighbourhoodTiles; ++dy)
      OnChanged.raise(tile + TileCoordinates(dx, dy), std::abs(dx) + std::abs(dy));
  }
}

std::vector<BuildModeModel::Part> BuildModeModel::partsOf(TileCoordinates origin, const TileData& building) const {
  const std::string id = building.Id.value_or("");
  // A tile without an id gets an empty footprint and therefore no parts.
  const Footprint ground = id.empty() ? Footprint() : Footprint(ProtoBuilding::Find(db_, id), building.Rotation);
  std::vector<Part> parts;
  for (int32_t i = 0; i < ground.size(); ++i) parts.push_back({origin + ground.OffsetAt(i), ground.PartAt(i)});
  return parts;
}

// Collects the neighbouring roads as bits, one for each of the four directions. The search starts
// at a random direction, so that a corner plot does not always face the same road. If no direction
// yields a rotation, the random one stays.
int32_t BuildModeModel::rotationToRoad(TileCoordinates tile) const {
  int32_t roads = 0;
  for (int32_t i = 0; i < 4; ++i) {
    const TilePtr neighbour = ITileGetter::Get(tile + TileCoordinates::CardinalNeighbors[static_cast<size_t>(i)]);
    if (neighbour && neighbour->ZoneType(db_) == ZoneType::ROAD) roads |= 1 << i;
  }
  const int32_t first = base::random().between(0, 4);
  for (int32_t i = 0; i < 4; ++i) {
    if (const int32_t rotation = TileData::PickRotation(roads, first + i); rotation >= 0) return rotation;
  }
  return first;
}

std::shared_ptr<TileData> BuildModeModel::makePlot(const ProtoBuilding* kind, int32_t tileIndex) const {
  return std::make_shared<TileData>(kind ? kind->id : TileData::kEmptyPlotId, tileIndex);
}

// Plans a building with its origin on this tile. The object is stored, not copied, and its
// rotation may be filled in here.
void BuildModeModel::Set(TileCoordinates tile, std::shared_ptr<TileData> building) {
  if (EnabledTiles && !EnabledTiles->contains(tile.index)) return;
  // The rotation has to be settled before partsOf, because the footprint depends on it.
  if (building->Rotation < 0) building->Rotation = rotationToRoad(tile);
  const bool isFreeOfCharge = costOf(makePlot(ProtoBuilding::GetCakeEmpty(db_), tile.index).get(), building.get()) < 1;
  for (const Part& part : partsOf(tile, *building)) {
    // Read before the entry is overwritten, since Demolish must tell whether something stood here.
    const TilePtr before = ITileGetter::Get(part.tile);
    // The origin shares the caller's object, while the other tiles get small references with the
    // id and their part.
    changes_.set(part.tile.index,
                 part.part == TileReference::O ? building : std::make_shared<TileData>(*building->Id, part.part));
    notify(part.tile);
    if (before && before->ZoneType(db_) != ZoneType::EMPTY) Demolish.raise(part.tile, isFreeOfCharge);
  }
  AnyPlanning.SetValue(AnyPlanningChanges());
  TilesChanged.raise();
}

// With effects the building gives way to empty plots, without them to holes.
void BuildModeModel::Erase(TileCoordinates tile, bool doVfx) {
  const TilePtr* planned = changes_.find(tile.index);
  // A planned hole no longer says what stood there, so the building and its origin are taken from
  // the board. Removing the hole's entries below then brings that building back.
  const bool isHole = planned && (*planned)->ZoneType(db_) == ZoneType::HOLE;
  const TileCoordinates origin = isHole ? board_.GetOriginTile(tile) : plannedOriginOf(tile);
  const TilePtr building = isHole ? board_.Get(origin) : GetInternal(origin.index);
  if (!building || building->ZoneType(db_) == ZoneType::EMPTY) return;
  const ProtoBuilding* replacement = doVfx ? ProtoBuilding::GetCakeEmpty(db_) : ProtoBuilding::GetCakeHole(db_);
  const bool isFreeOfCharge = costOf(makePlot(replacement, origin.index).get(), building.get()) < 1;
  for (const Part& part : partsOf(origin, *building)) {
    // A tile that already has a plan only loses it and shows the board again. Just tiles without a
    // plan get a replacement.
    if (!changes_.remove(part.tile.index)) {
      const auto now = makePlot(replacement, part.part == TileReference::O ? origin.index : 0);
      if (!doVfx) now->Offset = part.part;  // the hole keeps the building's shape
      changes_.set(part.tile.index, now);
    }
    notify(part.tile);
    if (doVfx) Demolish.raise(part.tile, isFreeOfCharge);
  }
  TilesChanged.raise();
}

void BuildModeModel::Revert(TileCoordinates tile, bool doVfx) {
  const TileCoordinates origin = plannedOriginOf(tile);
  const TilePtr building = GetInternal(origin.index);
  if (!building) return;
  const std::vector<Part> parts = partsOf(origin, *building);
  // All or nothing: a building is reverted only if each of its tiles has changes, so that no half
  // of it remains.
  if (!std::ranges::all_of(parts, [&](const Part& part) { return AnyChanges(part.tile); })) return;
  const bool isFreeOfCharge = costOf(board_.Get(origin).get(), building.get()) < 1;
  for (const Part& part : parts) {
    changes_.remove(part.tile.index);
    notify(part.tile);
    if (doVfx) Demolish.raise(part.tile, isFreeOfCharge);
  }
  TilesChanged.raise();
}

void BuildModeModel::ClearPlanning() {
  // The tiles are copied first, because the plan must be empty by the time the listeners read it.
  const std::vector<int32_t> tiles = changes_.keys();
  changes_.clear();
  for (const int32_t tileIndex : tiles) notify(TileCoordinates(tileIndex));
  AnyPlanning.SetValue(false);
  if (!tiles.empty()) TilesChanged.raise();
}

// Swaps in another plan and notifies only the tiles that differ. From tiles 1 and 2 to tiles 2 and
// 3, with the same object on 2, it reports 1 and 3.
void BuildModeModel::Restore(Changes changes) {
  const Changes before = std::exchange(changes_, std::move(changes));
  const auto differs = [](const Changes& other, int32_t tileIndex, const TilePtr& value) {
    const TilePtr* found = other.find(tileIndex);
    // Compares pointers, not contents, so an equal tile in a new object still counts as different.
    return !found || *found != value;
  };
  for (const auto& [tileIndex, value] : before) {
    if (differs(changes_, tileIndex, value)) notify(TileCoordinates(tileIndex));
  }
  for (const auto& [tileIndex, value] : changes_) {
    // Tiles that were in both plans have been handled by the first loop, so only new ones are
    // left.
    if (!before.contains(tileIndex)) notify(TileCoordinates(tileIndex));
  }
  AnyPlanning.SetValue(AnyPlanningChanges());
  TilesChanged.raise();
}

}  // namespace game
