/*
 * Gives one tile a new palette and counts it for the daily tasks. A late action leaves the tile as
 * it is but still counts.
 */
#include "game/transactions/actions/paint_building.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome PaintBuilding::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  const int32_t tileIndex = TileCoordinates::Index(X, Z);
  const auto before = TileDataAt(*cityData, tileIndex);
  // The text holds both id and palette, such as "BuildingShop_0 palette_shop_sunny", so another
  // building or another colour makes it differ. It is empty if there is no tile.
  const bool isLate =
      turn.RecordOrCheckLate(before ? before->Id.value_or("") + " " + before->PaletteId.value_or("") : std::string());
  turn.Checkpoint();
  if (!isLate) ChangeTile(*cityData, tileIndex, [&](TileData& tileData) { tileData.PaletteId = PaletteId; });
  DailyTaskHelper::Paint(turn.ProtoDB, turn.Blob, 1);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(PaintBuilding, field<&T::CityId>("CityId").wire(3), field<&T::X>("X").wire(4), field<&T::Z>("Z").wire(5),
           field<&T::PaletteId>("PaletteId").wire(6));
