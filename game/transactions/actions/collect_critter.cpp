/*
 * Gives a critter's experience to the park on a tile, marks the critter as discovered and advances
 * the daily tasks. The building's seed is recorded with the action, so that a late action can
 * still find its park after a move.
 */
#include "game/transactions/actions/collect_critter.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/turn.h"

namespace game {

namespace {
// A building keeps its seed when it is moved or upgraded; empty for plots.
std::string seedOn(const TilePtr& tileData) {
  // Only the tile at offset O speaks for a building; its other tiles give an empty text, as plots
  // do.
  const bool isBuilding = tileData && tileData->Offset == TileReference::O && !tileData->IsEmptyPlot();
  return isBuilding ? std::to_string(tileData->Seed) : "";
}
std::optional<int32_t> indexOfSeed(const CityData& cityData, const std::string& seed) {
  for (const auto& [tileIndex, tileData] : cityData.TileDict) {
    // Without the test for an empty seed, the search would match the first plot.
    if (!seed.empty() && seedOn(tileData) == seed) return tileIndex;
  }
  return {};
}
}  // namespace

Outcome CollectCritter::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  const auto* critter = turn.ProtoDB.GetDataByTypeAndId<ProtoCritter>(CritterId);
  if (!critter) return TransactionResultType::UnknownCritter;
  std::optional<int32_t> tileIndex = TileCoordinates::Index(X, Z);
  const auto tileData = TileDataAt(*cityData, *tileIndex);
  // Older versions stored the building's id.
  const bool isLate = turn.RecordOrCheckLate(seedOn(tileData)) && !(tileData && turn.Found() == tileData->Id);
  // Becomes empty if no building has the seed any more, and then no tile is changed.
  if (isLate) tileIndex = indexOfSeed(*cityData, turn.Found());  // the park may be elsewhere by now, or stored
  turn.Checkpoint();
  const auto welcome = [&](TileData& park) {
    park.Xp += critter->Xp;
    if (UpdateVisuals) park.CritterId = CritterId;
  };
  const bool wasFound = tileIndex && ChangeTile(*cityData, *tileIndex, welcome);
  // A late action still counts the discovery when its park is gone; otherwise a missing tile
  // prevents it.
  if (wasFound || isLate) turn.Blob.DiscoveredIds.Add(CritterId);
  // Advances the daily tasks even if no park was found.
  DailyTaskHelper::CollectCritters(turn.ProtoDB, turn.Blob, 1, CritterId);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(CollectCritter, field<&T::CityId>("CityId").wire(3), field<&T::X>("X").wire(4), field<&T::Z>("Z").wire(5),
           field<&T::CritterId>("CritterId").wire(6), field<&T::UpdateVisuals>("UpdateVisuals").wire(7));
