// Finds ground for a building of more than one tile.
#pragma once

#include <functional>
#include <optional>

#include "game/data/records/tile_coordinates.h"

namespace game {

// Returns the first tile of a free area of this size that has `corner` as a corner and extends away from the road. Null
// if there is none.
std::optional<TileCoordinates> FindOpenArea(const std::function<bool(TileCoordinates)>& isOpen, TileCoordinates corner,
                                            TileCoordinates fromRoad, int32_t sizeX, int32_t sizeY);

}  // namespace game
