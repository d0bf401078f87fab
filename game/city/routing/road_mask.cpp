#include "game/city/routing/road_mask.h"

namespace game {

int32_t roadMask(const ITileGetter& board, const IProtoDatabase& db, TileCoordinates tile) {
  int32_t mask = 0;
  for (const TileCoordinates& step : TileCoordinates::CardinalNeighbors) {
    const TilePtr neighbour = board.Get(tile + step);
    mask = mask << 1 | (neighbour && neighbour->ZoneType(db) == ZoneType::ROAD);
  }
  return mask;
}

}  // namespace game
