// Why something did not work, told where the finger is.
#pragma once

#include <string>

#include "game/data/records/tile_coordinates.h"

namespace game {

void SayNo(TileCoordinates tile, std::string textKey, int32_t amount = 0);

}  // namespace game
