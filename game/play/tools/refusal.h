// Tells the player at the touched tile why something did not work. Only plays the sound if no city is shown.
#pragma once

#include <string>

#include "game/data/records/tile_coordinates.h"

namespace game {

struct ShownBoard;
enum class Refusal : uint8_t;

void ShowRefusal(const ShownBoard* shown, TileCoordinates tile, std::string textKey, int32_t amount = 0);
void ShowRefusal(const ShownBoard* shown, TileCoordinates tile, Refusal refusal);

}  // namespace game
