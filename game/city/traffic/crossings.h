// How cars use crossings. Where streets lie side by side, a crossing has several tiles.
#pragma once

#include "game/city/traffic/route.h"

namespace game {

class BoardTiles;

bool IsCrossing(const BoardTiles& board, TileCoordinates tile);

// Replaces the route by the one with the fewest turns around the same blocks, so that cars cross in one curve. Stops
// and waypoints keep their places.
void Straighten(const BoardTiles& board, Route& route);

// Moves stops from crossings to the road before them. Where the way then turns back, it no longer enters the crossing.
void StopBeforeCrossings(const BoardTiles& board, Route& route);

}  // namespace game
