/*
 * Replaces a building by its next level and takes the experience for it from the tile. The
 * building's id serves as the recorded state, so an upgrade made elsewhere in the meantime is not
 * repeated. After the tile has changed, the counts, the discovered ids and the daily tasks are
 * brought in line with it.
 */
#include "game/transactions/actions/upgrade_building.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/buildings.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome UpgradeBuilding::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  const int32_t tileIndex = TileCoordinates::Index(X, Z);
  const auto tileData = TileDataAt(*cityData, tileIndex);
  // Outside of the city: the caller's fault, so the result is `Exception`, not a refusal.
  if (!tileData) throw base::NoObject("There is no tile to upgrade.");
  if (!tileData->Id) return TransactionResultType::UnknownTileId;

  // A copy, because the tile gets a new id below while the counts and the daily task still need
  // the former one.
  const std::string old = *tileData->Id;
  if (turn.RecordOrCheckLate(old)) return TransactionResultType::Success;
  const ProtoBuildingConstruction& construction = ProtoBuilding::Find(turn.ProtoDB, old).ConstructionData;
  const std::string upgraded = construction.UpgradeTo;
  if (construction.UpgradeXpProgression == BuildingXPProgression::NONE || construction.UpgradeXp < 1 ||
      upgraded.empty()) {
    return TransactionResultType::InvalidTileId;
  }
  // With 120 points and a price of 100, 20 remain. With 80 the rest is -20: a new upgrade is
  // refused, but one that the device has accepted goes through and leaves 0.
  const int32_t remainingXp = tileData->Xp - construction.UpgradeXp;
  if (remainingXp < 0 && !turn.WasAccepted()) return TransactionResultType::XPInvalidLevel;
  turn.Checkpoint();

  ChangeTile(*cityData, tileIndex, [&](TileData& changed) {
    changed.Id = upgraded;
    changed.Xp = std::max(remainingXp, 0);
  });
  // Only one building has changed, so only its two kinds are counted again.
  PlayerBlob& blob = turn.Blob;
  // A missing count is 0. A change that would make it negative is dropped, so taking 1 from 0
  // writes nothing.
  const auto add = [](auto& counts, const std::string& id, int32_t amount) {
    const int32_t count = counts.Items().valueOr(id, 0);
    if (count + amount >= 0) counts.Set(id, count + amount);
  };
  // The two kinds are checked separately, since one may belong in storage and the other not.
  if (BelongsInStorage(turn.ProtoDB, old)) add(blob.Storage, old, -1);
  if (BelongsInStorage(turn.ProtoDB, upgraded)) add(blob.Storage, upgraded, 1);
  add(cityData->Placed, old, -1);
  add(cityData->Placed, upgraded, 1);
  RaiseMaxPlaced(blob, upgraded);
  blob.DiscoveredIds.Add(upgraded);
  // Gets the id from before the upgrade.
  DailyTaskHelper::UpgradeBuilding(turn.ProtoDB, blob, 1, old);
  DailyTaskHelper::GainCityScore(turn.ProtoDB, blob);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(UpgradeBuilding, field<&T::CityId>("CityId").wire(3), field<&T::X>("X").wire(4), field<&T::Z>("Z").wire(5));
