// The tiles of the board, or of the board with a plan applied.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/data/save/tile_data.h"

namespace game {

using TileSet = base::OrderedSet<int32_t>;  // packed indices in order of insertion

class ITileGetter {
 public:
  virtual ~ITileGetter() = default;
  // Null outside the city. The board returns this very tile, a plan the first tile of the building that covers it.
  virtual TilePtr Get(int32_t tileIndex) const = 0;
  TilePtr Get(TileCoordinates tile) const { return Get(tile.index); }
};

// The next tile towards the building's first tile; the same tile if it is the first.
constexpr TileCoordinates TowardsOrigin(TileCoordinates tile, TileReference part) {
  const auto bits = static_cast<int32_t>(part);
  return {tile.x - (bits & 1), tile.y - (bits >> 1 & 1)};
}

constexpr bool IsBuilt(const TileData& tileData) { return tileData.ConstructionTime == base::OffsetDate(); }

}  // namespace game
