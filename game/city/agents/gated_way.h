// Lets trips begin and end at buildings that can be entered. A park or a square has no wall with a gate: whoever goes
// there, or comes from there, uses the gate of a neighbour.
#pragma once

#include <functional>

#include "game/city/traffic/route.h"

namespace game {

class BoardTiles;

// Whether a car, or a person, can enter the building on `plot` from `road`. False for open land.
using HasGate = std::function<bool(TileCoordinates road, TileCoordinates plot, bool drives)>;

void leadThroughGates(const BoardTiles& board, const HasGate& hasGate, bool drives, Route& route);

}  // namespace game
