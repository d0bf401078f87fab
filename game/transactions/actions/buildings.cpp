/*
 * Keeps the placed counts, the discoveries and the highest numbers ever placed in step with the
 * tiles of a city, and answers small questions from the building definitions. RecountPlaced
 * rebuilds the counts of one city from its tiles and hands each counted id to RaiseMaxPlaced,
 * which sums the stored counts of all cities.
 */
#include "game/transactions/actions/buildings.h"

#include "game/data/records/building.h"
#include "game/transactions/actions/turn.h"

namespace game {

const ProtoBuilding& EmptyPlotIn(const IProtoDatabase& db) {
  const ProtoBuilding* empty = ProtoBuilding::GetCakeEmpty(db);
  if (!empty) throw base::NotFound("The definitions have no building for an empty plot.");
  return *empty;
}

void RaiseMaxPlaced(PlayerBlob& blob, const std::string& buildingId) {
  int32_t total = 0;
  for (const auto& [id, city] : blob.Cities) total += city->Placed.Items().valueOr(buildingId, 0);
  // The record never falls: with 3 and 2 placed in two cities, a record of 4 becomes 5, and a
  // record of 6 stays.
  if (blob.MaxPlaced.Items().valueOr(buildingId, 0) < total) blob.MaxPlaced.Set(buildingId, total);
}

void RecountPlaced(Turn& turn, CityData& cityData) {
  PlayerBlob& blob = turn.Blob;
  base::OrderedMap<std::string, int32_t> counts;
  for (const auto& [tileIndex, tileData] : cityData.TileDict) {
    if (!tileData || tileData->Offset != TileReference::O) continue;
    const std::string id = tileData->Id.value_or("");
    if (tileData->CritterId && !tileData->CritterId->empty()) blob.DiscoveredIds.Add(*tileData->CritterId);
    if (id.empty()) continue;
    ++counts[id];
    // A building under construction counts as placed, but is discovered only once it is finished.
    if (tileData->ConstructionTime.isNone()) blob.DiscoveredIds.Add(id);
  }
  // Must come before the loop below, as RaiseMaxPlaced reads these stored counts and would
  // otherwise sum the old ones.
  cityData.Placed.ReplaceWith(counts);
  for (const auto& [id, count] : counts) RaiseMaxPlaced(blob, id);
}

int32_t StartingPopulation(const IProtoDatabase& db, std::string_view buildingId) {
  const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(buildingId);
  if (!building || !building->ZoneData || building->ZoneData->Type != ZoneType::HOME) return 0;
  return db.SettingAsInt(building->IsPremium(db) ? "StartingPopulationHomePremium" : "StartingPopulationHomeStandard");
}

bool BelongsInStorage(const IProtoDatabase& db, std::string_view buildingId) {
  const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(buildingId);
  // An id without a definition also counts as belonging in storage.
  return !building || !building->ZoneData || building->ZoneData->Type == ZoneType::FROSTING;
}

bool IsUnknown(const IProtoDatabase& db, const TileData& tileData) {
  const std::string id = tileData.Id.value_or("");
  return !id.empty() && !tileData.IsEmptyPlot() && !db.GetDataByTypeAndId<ProtoBuilding>(id);
}

}  // namespace game
