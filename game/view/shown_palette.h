// The colours in which the city shows a building.
#pragma once

#include <string>

#include "game/data/records/tile_coordinates.h"

namespace game {

struct ModelRoot;

// The palette's id; for a building that was never painted, that of its model. Empty if no palette matches.
std::string ShownPalette(const ModelRoot& root, TileCoordinates tile);

}  // namespace game
