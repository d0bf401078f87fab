// Why something did not work, told where the finger is. Without a city on show one only hears it.
#pragma once

#include <string>

#include "game/data/records/tile_coordinates.h"

namespace game {

struct ShownBoard;

void SayNo(const ShownBoard* city, TileCoordinates tile, std::string textKey, int32_t amount = 0);

}  // namespace game
