/*
 * Finds the roads around a tile or building and judges whether they belong to the town. Nothing is
 * kept between calls. RoadsBeside yields starting points, FindConnectedRoads floods outward from
 * one of them, and LeadToTown compares that set with the board's roads.
 */
#include "game/city/board/road_access.h"

#include <algorithm>

namespace game {

bool HasRequiredNeighbour(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates tile,
                          AdjacencyRule rule) {
  return rule == AdjacencyRule::FREE || std::ranges::any_of(TileCoordinates::AllNeighbors, [&](TileCoordinates step) {
           const TilePtr other = tiles.Get(tile + step);
           // A neighbour outside the city counts as EMPTY, so it meets no rule but FREE.
           const ZoneType zone = other ? other->ZoneType(db) : ZoneType::EMPTY;
           return rule == AdjacencyRule::ROAD ? zone == ZoneType::ROAD : zone != ZoneType::EMPTY;
         });
}

std::vector<TileCoordinates> RoadsBeside(const BoardTiles& board, TileCoordinates tile, const Footprint& ground) {
  std::vector<TileCoordinates> roads;
  // The ring is one tile wide: a 2 by 1 footprint scans 4 × 3 tiles and skips the 2 it covers.
  for (int32_t x = -1; x <= ground.x; ++x) {
    for (int32_t z = -1; z <= ground.z; ++z) {
      const bool isCovered = x >= 0 && x < ground.x && z >= 0 && z < ground.z;
      const TileCoordinates beside = tile + TileCoordinates(x, z);
      if (!isCovered && board.IsRoad(beside)) roads.push_back(beside);
    }
  }
  return roads;
}

TileSet FindConnectedRoads(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates road) {
  TileSet found;
  std::vector<TileCoordinates> next{road};
  while (!next.empty()) {
    const TileCoordinates coordinates = next.back();
    next.pop_back();
    const TilePtr tileData = tiles.Get(coordinates);
    if (!tileData || tileData->ZoneType(db) != ZoneType::ROAD || !found.add(coordinates.index)) continue;
    for (const TileCoordinates& step : TileCoordinates::CardinalNeighbors) next.push_back(coordinates + step);
  }
  return found;
}

bool LeadToTown(const BoardTiles& board, const TileSet& streets) {
  const auto connected = std::ranges::count_if(board.roads, [&](int32_t road) { return streets.contains(road); });
  // Multiplying avoids rounding down: of 10 roads, 4 suffice (12 ≥ 10) but 3 do not (9).
  return 3 * static_cast<size_t>(connected) >= board.roads.size();
}

}  // namespace game
