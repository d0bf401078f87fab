// Turns the plan into an action.
#include "base/tasks/clock.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/detached.h"

namespace game {

namespace {
constexpr double kRebuildSeconds = 3, kStaggerSeconds = 0.5;
}

// Only raises the event and does not record the id as discovered, so two buildings of one new id
// in a plan can both raise it.
void BuildModeModel::announce(TileCoordinates tile, const TileData& building) const {
  const std::string id = building.Id.value_or("");
  if (!session_.LocalBlob.DiscoveredIds.Contains(id)) Discovered.raise(tile, ProtoBuilding::Find(db_, id));
}

// The tile as it will be committed, with its finish time. Null if it would not change.
std::shared_ptr<TileData> BuildModeModel::prepareTile(int32_t tileIndex, const TileData& planned,
                                                      base::OrderedMap<std::string, int32_t>& newDecorations,
                                                      const base::OffsetDate& now, int32_t& siteCount,
                                                      const HowToApply& options) const {
  // The result is a new object, so the times and palette set below never alter the planned tile.
  // Holes and empty plots both become a fresh empty plot.
  const ZoneType zone = planned.ZoneType(db_);
  const auto tileData = zone == ZoneType::HOLE || planned.IsEmptyPlot() ? makePlot(nullptr, tileIndex)
                                                                        : std::make_shared<TileData>(planned);
  if (!options.skipEqualityCheck && AreTilesEqual(*tileData, board_.Get(tileIndex).get())) return nullptr;
  // Kept because the next steps overwrite the time, and preserveConstruction needs the planned one
  // back.
  const base::OffsetDate before = tileData->ConstructionTime;
  const ProtoBuilding& building = tileData->Building(db_);
  double seconds = 0;
  // Only the origin gets the building's construction time, so a building of several tiles is not
  // counted once per tile.
  if (tileData->Offset == TileReference::O && !tileData->IsEmptyPlot()) {
    // Construction time applies to decorations beyond the number ever placed, and to other buildings unless they were
    // only moved.
    const bool isNewlyBuilt =
        zone == ZoneType::FROSTING ? newDecorations.valueOr(building.id, 0) > 0 : !tileData->Moved;
    if (isNewlyBuilt) seconds = building.ConstructionData.ConstructionSeconds;
    // Each new decoration uses up one of the surplus. If at most 5 were ever placed and the plan
    // makes 7, two of the changed ones take time and the rest are finished at once.
    if (zone == ZoneType::FROSTING && isNewlyBuilt) --newDecorations[building.id];
  }
  if (tileData->Rebuild) seconds += kRebuildSeconds;
  const bool takesTime = seconds > 0;
  // Every site that takes time starts its finish half a second later than the one before: three
  // rebuilds end after 3, 3.5 and 4 seconds.
  if (takesTime)
    tileData->ConstructionTime = now.plus(base::TimeSpan::exactSeconds(seconds + kStaggerSeconds * siteCount++));
  // The order of these three lines sets the priority, since each may overwrite the one before. A
  // tile that takes no time gets the default date even with constructionComplete, and
  // preserveConstruction wins over both.
  if (options.constructionComplete) tileData->ConstructionTime = now;
  if (!takesTime || options.preBuilt) tileData->ConstructionTime = base::OffsetDate();
  if (options.preserveConstruction) tileData->ConstructionTime = before;
  // This check needs the final construction time, so it has to follow the lines above.
  if (!IsBuilt(*tileData) && building.ZoneData && RandomPalette) {
    if (const base::OptText palette = RandomPalette(zone, building.ZoneData->SubType); palette && !palette->empty())
      tileData->PaletteId = palette;
  }
  return tileData;
}

// Counts new decorations, prepares the tiles, empties the plan and commits what is left as one
// transaction.
void BuildModeModel::ApplyPlanning(Done callback, const HowToApply& options) {
  base::OrderedMap<std::string, int32_t> newDecorations;  // decorations by id beyond the highest number ever placed
  for (const auto& [tileIndex, planned] : changes_) {
    if (planned->Offset != TileReference::O || planned->ZoneType(db_) != ZoneType::FROSTING) continue;
    const std::string id = planned->Id.value_or("");
    // Must run while the plan still exists, because GetExactZoneCount includes planned tiles.
    // Several decorations of one id simply store the same number again.
    newDecorations.set(id, std::max(0, GetExactZoneCount(id) - session_.LocalBlob.MaxPlaced.Items().valueOr(id, 0)));
  }
  const base::OffsetDate now = base::offsetNow();
  std::vector<ModifyCityAction> actions;
  std::vector<int32_t> unchangedTiles;  // no action reports them, so the views must be notified here
  int32_t siteCount = 0;
  for (const auto& [tileIndex, planned] : changes_) {
    const auto tileData = prepareTile(tileIndex, *planned, newDecorations, now, siteCount, options);
    if (!tileData) {
      unchangedTiles.push_back(tileIndex);
      continue;
    }
    const TileCoordinates tile(tileIndex);
    actions.push_back({tile.x, tile.y, tileData});
    if (IsBuilt(*tileData) && tileData->Offset == TileReference::O && !tileData->IsEmptyPlot())
      announce(tile, *tileData);
  }
  // The plan is emptied before the views are notified, so that they read the board again and not
  // the old plan.
  changes_.clear();
  for (const int32_t tileIndex : unchangedTiles) notify(TileCoordinates(tileIndex));
  AnyPlanning.SetValue(false);
  // If nothing differs from the board, there is no transaction, and the callback runs right here.
  if (actions.empty()) return callback ? callback() : void();
  // Earnings are banked ahead of the commit, while the board still has its old buildings.
  board_.BankEarnings();
  CommitDetached(session_.Processor, std::make_shared<ModifyCity>(board_.CityId.Value(), std::move(actions)),
                 std::move(callback));
}

}  // namespace game
