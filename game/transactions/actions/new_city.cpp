/*
 * Builds a city from its record: the whole area is filled with empty plots, the starting buildings
 * replace some of them, a few are painted, and the buildings are counted at the end. Process puts
 * the result into the save, but CreateNewCity already writes the coins and the highest counts to
 * the player's blob itself.
 */
#include "game/transactions/actions/new_city.h"

#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/buildings.h"
#include "game/transactions/actions/turn.h"

namespace game {

namespace {

// Adds a new tile, rotated to the first road beside it; only roads added before are considered.
void placeBuilding(const IProtoDatabase& db, CityData& cityData, const TileCoordinates& coordinates,
                   const std::string& buildingId) {
  const auto tileData = std::make_shared<TileData>(buildingId, coordinates.index);
  int32_t roads = 0;
  // Bit i stands for a road at neighbour i, so roads at neighbours 0 and 2 give 1 + 4 = 5.
  for (size_t i = 0; i < TileCoordinates::CardinalNeighbors.size(); ++i) {
    const auto neighbour = TileDataAt(cityData, (coordinates + TileCoordinates::CardinalNeighbors[i]).index);
    if (neighbour && neighbour->ZoneType(db) == ZoneType::ROAD) roads |= 1 << i;
  }
  while (tileData->Rotation < 4 && TileData::PickRotation(roads, tileData->Rotation) < 0) ++tileData->Rotation;
  // If none of the four rotations fits, the loop ends at 4, which becomes 0 again here.
  tileData->Rotation %= 4;
  tileData->Population = StartingPopulation(db, buildingId);
  cityData.TileDict.Set(coordinates.index, tileData);
}

// Some of the first buildings have colours of their own.
struct Painted {
  int32_t x, z;
  const char *building, *palette;
};
constexpr Painted kPainted[] = {{-5, 2, "BuildingHomeBasic_0", "palette_home_basic_blue_light"},
                                {-3, 0, "BuildingHomeBasic_0", "palette_home_basic_violet"},
                                {-8, -2, "BuildingShop_0", "palette_shop_sunny"}};

// Tenths of a second since the start of the year, plus one day.
int32_t saltOf(const base::OffsetDate& time) {
  // Day 10 at 1:02:03.4 gives 4 + 30 + 1200 + 36000 + 8640000 = 8677234; even day 366 fits into
  // int32_t. The salt of city "0" is part of the seed for the daily tasks.
  const base::DateFields fields = time.fields();
  return fields.millisecond / 100 + fields.second * 10 + fields.minute * 600 + fields.hour * 36000 +
         fields.dayOfYear * 864000;
}

}  // namespace

Outcome NewCity::Process(Turn& turn) {
  turn.Checkpoint();
  PlayerBlob& blob = turn.Blob;
  // Repeating the action for an existing city succeeds and keeps its buildings and the player's
  // coins.
  if (blob.Cities.ContainsKey(CityId)) return TransactionResultType::Success;
  blob.Cities.Set(CityId, CreateNewCity(turn.ProtoDB, blob));
  for (const char* id :
       {"BuildingHomeBasic_0", "BuildingShop_0", "BuildingPark_0", "BuildingOffice_0", "BuildingFactory_0"}) {
    // RefreshDailyTasks counts items with `Celebrate` as known only if their ids are in this set.
    blob.DiscoveredIds.Add(id);
  }
  return turn.Done();
}

std::shared_ptr<CityData> NewCity::CreateNewCity(const IProtoDatabase& db, PlayerBlob& blob) const {
  const auto cityData = std::make_shared<CityData>();
  cityData->Salt = saltOf(Timestamp);
  const std::string empty = EmptyPlotIn(db).id;
  const std::string cityRecordId = CityData::GetCityProtoDataIdFromCityId(CityId);
  const auto* cityRecord = db.GetDataByTypeAndId<ProtoCity>(cityRecordId);
  if (!cityRecord) throw base::NotFound("There is no city \"" + cityRecordId + "\".");

  const auto area = cityRecord->GetDimensions();
  // Both bounds are included, so -2 to 2 gives five columns. The plots have to come before the
  // buildings, which they would otherwise overwrite.
  for (int32_t x = area.MinX; x <= area.MaxX; ++x) {
    for (int32_t z = area.MinZ; z <= area.MaxZ; ++z) placeBuilding(db, *cityData, TileCoordinates(x, z), empty);
  }
  for (const ProtoStartingBuilding& building : cityRecord->StartingBuildings) {
    const auto tile = building.Tile.value_or(ProtoTileCoordinate());
    placeBuilding(db, *cityData, TileCoordinates(tile.X, tile.Z), building.BuildingId);
  }
  // This replaces the number of coins and does not add to it.
  if (CityId == "0") blob.Inventory.Set(kCoin, 300);
  cityData->LastBankTime.SetValue(Timestamp);
  for (const Painted& painted : kPainted) {
    const int32_t tileIndex = TileCoordinates::Index(painted.x, painted.z);
    const auto tileData = TileDataAt(*cityData, tileIndex);
    // The table is tried for each new city, so a tile is painted only if the expected building
    // stands there.
    if (tileData && tileData->Id == painted.building)
      ChangeTile(*cityData, tileIndex, [&](TileData& changed) { changed.PaletteId = painted.palette; });
  }

  base::OrderedMap<std::string, int32_t> counts;
  for (const auto& [tileIndex, tileData] : cityData->TileDict) {
    if (tileData->Offset == TileReference::O && tileData->Id && !tileData->Id->empty()) ++counts[*tileData->Id];
  }
  for (const auto& [id, count] : counts) {
    // The highest count never falls: with three houses here, a recorded 5 stays and a recorded 2
    // becomes 3.
    if (blob.MaxPlaced.Items().valueOr(id, 0) < count) blob.MaxPlaced.Set(id, count);
  }
  cityData->Placed.ReplaceWith(counts);
  return cityData;
}

}  // namespace game

CITY_TABLE(NewCity, field<&T::CityId>("CityId").wire(3));
