// From plans to actions.
#include "base/tasks/clock.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/upgrade_building.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
constexpr double kRebuildSeconds = 3, kStaggerSeconds = 0.5;
}

// The callback comes whatever the outcome: screens wait for it before they close.
void BuildModeModel::commit(TransactionPtr action, Done callback) {
  ClientTransactionProcessor* processor = around_.TransactionProcessor();
  if (!processor) return callback ? callback() : void();
  const auto committing = processor->CommitAsync(action);
  committing.onEnd([committing, action, callback = std::move(callback)] {
    using Log = sdk::Log<BuildModeModel>;
    for (const std::exception_ptr& error : committing.errors())
      Log::Error(error, "{0} has failed.", action->ToString());
    if (committing.done() && !committing.value()->IsSuccess())
      Log::Warn("{0} was refused: {1}", action->ToString(), committing.value()->ToString());
    if (callback) callback();
  });
}

void BuildModeModel::announce(TileCoordinates tile, const TileData& building) const {
  const PlayerBlob* local = around_.LocalBlob();
  const std::string id = building.Id.value_or("");
  if (!local || local->DiscoveredIds.Contains(id)) return;
  if (ProtoBuilding::Find(db_, id).ConstructionData.Celebrate)
    around_.ShowDiscovery(id);
  else
    around_.ShowDiscoveryFlyoff(tile, id);
}

// The tile as it will be committed, with the time at which it is finished.
TilePtr BuildModeModel::prepared(int32_t index, const TilePtr& planned, base::OrderedMap<std::string, int32_t>& extra,
                                 const base::OffsetDate& now, int32_t& timed, bool preserveConstruction) const {
  const ZoneType zone = planned->ZoneType(db_);
  const TilePtr tile = zone == ZoneType::HOLE || planned->IsEmptyPlot() ? ground(nullptr, index) : planned;
  if (AreTilesEqual(*tile, board_.Get(index).get())) return nullptr;
  const base::OffsetDate before = tile->ConstructionTime;
  const ProtoBuilding& building = ProtoBuilding::Find(db_, tile->Id.value_or(""));
  double seconds = 0;
  if (tile->Offset == TileReference::O && !tile->IsEmptyPlot()) {
    // Decoration that only comes back goes up at once; so does what was moved.
    const bool newlyBuilt = zone == ZoneType::FROSTING ? extra.valueOr(building.id, 0) > 0 : !tile->Moved;
    if (newlyBuilt) seconds = building.ConstructionData.ConstructionSeconds;
    if (zone == ZoneType::FROSTING && newlyBuilt) --extra[building.id];
  }
  if (tile->Rebuild) seconds += kRebuildSeconds;
  tile->ConstructionTime =
      seconds > 0 ? now.plus(base::TimeSpan::exact(seconds + kStaggerSeconds * timed++)) : base::OffsetDate();
  if (preserveConstruction) tile->ConstructionTime = before;
  if (!isBuilt(*tile) && building.ZoneData && RandomPalette) {
    if (const base::OptText palette = RandomPalette(zone, building.ZoneData->SubType); palette && !palette->empty())
      tile->PaletteId = palette;
  }
  return tile;
}

void BuildModeModel::ApplyPlanning(Done callback, bool preserveConstruction) {
  const PlayerBlob* local = around_.LocalBlob();
  base::OrderedMap<std::string, int32_t> extra;  // more of a decoration than the player ever had
  for (const auto& [index, planned] : changes_) {
    if (planned->Offset != TileReference::O || planned->ZoneType(db_) != ZoneType::FROSTING) continue;
    const std::string id = planned->Id.value_or("");
    extra.set(id, std::max(0, GetExactZoneCount(id) - (local ? local->MaxPlaced.Items().valueOr(id, 0) : 0)));
  }
  const base::OffsetDate now = base::OffsetDate::utc(base::utcNow());
  std::vector<ModifyCityAction> actions;
  int32_t timed = 0;
  for (const auto& [index, planned] : changes_) {
    const TilePtr tile = prepared(index, planned, extra, now, timed, preserveConstruction);
    if (!tile) continue;
    const TileCoordinates at(index);
    actions.push_back({at.x, at.y, tile});
    if (isBuilt(*tile) && tile->Offset == TileReference::O && !tile->IsEmptyPlot()) announce(at, *tile);
  }
  changes_.clear();
  AnyPlanning.SetValue(false);
  if (actions.empty()) return callback ? callback() : void();
  around_.CollectAccumulatedGold();
  commit(std::make_shared<ModifyCity>(board_.CityId.Value(), std::move(actions)), std::move(callback));
}

void BuildModeModel::Merge(std::vector<int32_t> mergeTargets, Done callback) {
  if (mergeTargets.empty()) return;
  around_.CollectAccumulatedGold();
  const TilePtr first = board_.Get(mergeTargets.front());
  if (!first) return;
  const std::string id = first->Id.value_or("");
  const ProtoBuilding* merged = ProtoBuilding::Find(db_, id).GetUpgradeTo(db_);
  const PlayerBlob* local = around_.LocalBlob();
  if (merged && merged->ConstructionData.Celebrate && local && !local->DiscoveredIds.Contains(merged->id))
    around_.ShowDiscovery(merged->id);
  commit(std::make_shared<MergeTiles>(board_.CityId.Value(), id, mergeTargets), std::move(callback));
}

void BuildModeModel::ChangeBuildingPalette(TileCoordinates tile, const std::string& paletteId) {
  const TilePtr held = board_.Get(tile);
  if (!held || paletteId.empty() || held->PaletteId == paletteId) return;
  commit(std::make_shared<PaintBuilding>(board_.CityId.Value(), tile.x, tile.y, paletteId), nullptr);
}

void BuildModeModel::ChangeBuildingCritter(TileCoordinates tile, const std::string& critterId) {
  const TilePtr held = board_.Get(tile);
  if (!held || critterId.empty() || held->CritterId == critterId) return;
  const TilePtr changed = held->Clone();
  changed->CritterId = critterId;
  commit(std::make_shared<ModifyCity>(board_.CityId.Value(), std::vector{ModifyCityAction{tile.x, tile.y, changed}}),
         nullptr);
}

void BuildModeModel::AddCritterXP(TileCoordinates tile, const std::string& critterId, bool updateCritterVisual) {
  if (critterId.empty() || !board_.Get(tile)) return;
  commit(std::make_shared<CollectCritter>(board_.CityId.Value(), tile.x, tile.y, critterId, updateCritterVisual),
         nullptr);
}

void BuildModeModel::UpgradeBuildingLevel(TileCoordinates tile) {
  const TilePtr held = board_.Get(tile);
  if (!held) return;
  const ProtoBuildingConstruction& plan = ProtoBuilding::Find(db_, held->Id.value_or("")).ConstructionData;
  if (plan.UpgradeTo.empty() || held->Xp < plan.UpgradeXp) return;
  around_.RaiseAudio("ParkLevelUp");
  around_.ShowUpgrade(tile);
  commit(std::make_shared<UpgradeBuilding>(board_.CityId.Value(), tile.x, tile.y), nullptr);
}

}  // namespace game
