/*
 * Each overload shifts in one bit per cardinal neighbour, first direction first: roads in
 * directions 0 and 2 alone give 1010 in bits, or 10.
 */
#include "game/city/routing/road_mask.h"

#include "game/city/board/board_tiles.h"

namespace game {

int32_t RoadMask(const BoardTiles& board, int32_t tileIndex) {
  int32_t mask = 0;
  for (const int32_t step : TileCoordinates::CardinalNeighborIndices) mask = mask << 1 | board.IsRoad(tileIndex + step);
  return mask;
}

int32_t RoadMask(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates tile) {
  int32_t mask = 0;
  for (const TileCoordinates& step : TileCoordinates::CardinalNeighbors) {
    const TilePtr neighbour = tiles.Get(tile + step);
    // A missing neighbour counts as no road.
    mask = mask << 1 | (neighbour && neighbour->ZoneType(db) == ZoneType::ROAD);
  }
  return mask;
}

}  // namespace game
