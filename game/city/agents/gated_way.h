// Lets trips begin and end at buildings that can be entered. A park or a square has no wall with a gate: its guests
// use a neighbour's.
#pragma once

#include <functional>

#include "game/city/traffic/route.h"

namespace game {

class BoardTiles;

// From the edge of a plot to a wall that has a gate, at most. Agents continue until they are behind any such wall.
constexpr float kFarthestWallTiles = 0.36f;

// Whether a car, or a person, can enter the building on `plot` from `road`. False for open land.
using GateCheck = std::function<bool(TileCoordinates road, TileCoordinates plot, bool drives)>;

void LeadThroughGates(const BoardTiles& board, const GateCheck& canEnter, bool drives, Route& route);

}  // namespace game
