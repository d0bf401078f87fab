// Which neighbours of a tile are roads, and where two junctions face each other without a connection.
#pragma once

#include "game/city/board/tile_getter.h"

namespace game {

class BoardTiles;

// Bit 3 stands for direction 0 of TileCoordinates::CardinalNeighbors, bit 0 for direction 3.
int32_t RoadMask(const BoardTiles& board, int32_t tileIndex);
int32_t RoadMask(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates tile);  // also works for a plan

// Junctions of two parallel roads that touch, but cannot be crossed from one road to the other. {7, 2, 13}: a tile with
// roads in directions 1, 2 and 3 (0111 in bits), whose neighbour in direction 2 has them in directions 0, 1 and 3
// (1101).
struct SeparatedJunctions {
  int32_t mask, direction, other;
};
inline constexpr SeparatedJunctions kSeparatedJunctions[] = {{7, 2, 13}, {11, 3, 14}, {13, 0, 7}, {14, 1, 11}};

// True if two road tiles with these masks touch without being connected. `direction` leads from the first to the other.
constexpr bool AreSeparated(int32_t mask, int32_t direction, int32_t other) {
  for (const SeparatedJunctions& junction : kSeparatedJunctions) {
    if (junction.mask == mask) return junction.direction == direction && junction.other == other;
  }
  return false;
}

}  // namespace game
