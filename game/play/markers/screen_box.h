// The place of a building on the screen.
#pragma once

#include "engine/draw/box.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class BoardTiles;

// In interface units. Only the core of the footprint counts, so that neighbours may touch.
engine::Box ScreenBoxOf(const BoardTiles& board, TileCoordinates tile, float roofHeight);

}  // namespace game
