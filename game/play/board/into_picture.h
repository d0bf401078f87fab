// Moves the camera to a building that is cut off by the edge of the screen or covered by a button.
#pragma once

#include "game/data/records/tile_coordinates.h"

namespace game {

struct ModelRoot;

// Takes the shortest way to show the whole building. Does nothing if it is far from what the player is looking at,
// unless `byHand` is set: then the player has chosen it.
void BringIntoPicture(const ModelRoot& root, TileCoordinates tile, float roof, bool byHand = false);

}  // namespace game
