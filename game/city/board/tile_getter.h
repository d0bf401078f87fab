// Tiles of the board, or of the board as a plan would leave it.
#pragma once

#include <memory>

#include "game/data/records/tile_coordinates.h"
#include "game/data/save/tile_data.h"

namespace game {

using TilePtr = std::shared_ptr<TileData>;
using TileSet = base::OrderedSet<int32_t>;  // by packed index, in the order in which the tiles came

class ITileGetter {
 public:
  virtual ~ITileGetter() = default;
  virtual TilePtr Get(int32_t index) const = 0;  // null outside the city
  TilePtr Get(TileCoordinates tile) const { return Get(tile.index); }
};

// The next tile on the way to the one where the building begins; the same one when it begins here.
constexpr TileCoordinates towardsOrigin(TileCoordinates tile, TileReference part) {
  const auto bits = static_cast<int32_t>(part);
  return {tile.x - (bits & 1), tile.y - (bits >> 1 & 1)};
}

constexpr bool isBuilt(const TileData& tile) { return tile.ConstructionTime == base::OffsetDate(); }

}  // namespace game
