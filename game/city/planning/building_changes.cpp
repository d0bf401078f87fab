/*
 * Turns requests about finished buildings into actions for the session's processor. Each method
 * reads the tile from the board, gives up if the request is empty or would change nothing, and
 * hands an action to `CommitDetached`. The board's tiles are not written here. Events for the view
 * are raised before the action is committed, so listeners still find the old building on the
 * board.
 */
#include "game/city/planning/building_changes.h"

#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/upgrade_building.h"
#include "game/transactions/processor/detached.h"

namespace game {

void BuildingChanges::Merge(std::vector<int32_t> mergeTargets, Done callback) {
  const TilePtr first = mergeTargets.empty() ? nullptr : board_.Get(mergeTargets.front());
  if (!first) return callback ? callback() : void();  // the caller must continue in any case
  // Earnings are banked first, while the merging buildings are still on the board.
  board_.BankEarnings();
  const std::string id = first->Id.value_or("");
  const ProtoBuilding* merged = ProtoBuilding::Find(db_, id).GetUpgradeTo(db_);
  // The discovery is looked up before the merge is committed, so this merge cannot make its own
  // result count as known already.
  if (merged && merged->ConstructionData.Celebrate && !session_.LocalBlob.DiscoveredIds.Contains(merged->id))
    Discovered.raise(TileCoordinates(mergeTargets.front()), *merged);
  CommitDetached(session_.Processor, std::make_shared<MergeTiles>(board_.CityId.Value(), id, mergeTargets),
                 std::move(callback));
}

void BuildingChanges::ChangeBuildingPalette(TileCoordinates tile, const std::string& paletteId) {
  const TilePtr tileData = board_.Get(tile);
  if (!tileData || paletteId.empty() || tileData->PaletteId == paletteId) return;
  // An unpainted building already shows its default palette, so painting it with that changes
  // nothing. A painted one skips this check and can go back to the default.
  if (tileData->PaletteId.value_or("").empty() && IsDefaultPalette && IsDefaultPalette(tile, paletteId)) return;
  CommitDetached(session_.Processor, std::make_shared<PaintBuilding>(board_.CityId.Value(), tile.x, tile.y, paletteId));
}

void BuildingChanges::ChangeBuildingCritter(TileCoordinates tile, const std::string& critterId) {
  const TilePtr tileData = board_.Get(tile);
  if (!tileData || critterId.empty() || tileData->CritterId == critterId) return;
  // The critter is set on a copy, which the action carries to the tile's coordinates.
  const auto changed = tileData->Clone();
  changed->CritterId = critterId;
  CommitDetached(
      session_.Processor,
      std::make_shared<ModifyCity>(board_.CityId.Value(), std::vector{ModifyCityAction{tile.x, tile.y, changed}}));
}

void BuildingChanges::AddCritterXP(TileCoordinates tile, const std::string& critterId, bool updateCritterVisual) {
  if (critterId.empty() || !board_.Get(tile)) return;
  CommitDetached(session_.Processor, std::make_shared<CollectCritter>(board_.CityId.Value(), tile.x, tile.y, critterId,
                                                                      updateCritterVisual));
}

void BuildingChanges::UpgradeBuildingLevel(TileCoordinates tile) {
  const TilePtr tileData = board_.Get(tile);
  if (!tileData) return;
  const ProtoBuildingConstruction& construction = tileData->Building(db_).ConstructionData;
  // Reaching the threshold is enough: if 10 XP are needed, 9 return here and 10 upgrade.
  if (construction.UpgradeTo.empty() || tileData->Xp < construction.UpgradeXp) return;
  Upgraded.raise(tile);
  CommitDetached(session_.Processor, std::make_shared<UpgradeBuilding>(board_.CityId.Value(), tile.x, tile.y));
}

}  // namespace game
