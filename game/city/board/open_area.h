// Ground for a building whose footprint covers more than one tile.
#pragma once

#include <functional>
#include <optional>

#include "game/data/records/tile_coordinates.h"

namespace game {

// Where a free area of this size begins that has `corner` as a corner, on the far side of it as seen from the road.
std::optional<TileCoordinates> FindOpenArea(const std::function<bool(TileCoordinates)>& isOpen, TileCoordinates corner,
                                            TileCoordinates fromRoad, int32_t sizeX, int32_t sizeY);

}  // namespace game
