// How cars use crossings. Where streets lie side by side, a crossing has several tiles.
#pragma once

#include "game/city/traffic/route.h"

namespace game {

class BoardTiles;

bool isCrossing(const BoardTiles& board, TileCoordinates tile);

// Of all ways around the same blocks, takes the one with the fewest turns, so that cars cross in one curve. Places of
// stops and waypoints stay.
void straighten(const BoardTiles& board, Route& route);

}  // namespace game
