// Lets trips begin and end at buildings that can be entered. A park or a square has no wall with a gate: its guests
// use a neighbour's.
#pragma once

#include <functional>

#include "game/city/traffic/route.h"

namespace game {

class BoardTiles;

// Whether a car, or a person, can enter the building on `plot` from `road`. False for open land.
using HasGate = std::function<bool(TileCoordinates road, TileCoordinates plot, bool drives)>;
// Set by the view, as only that knows the walls. While it is empty, every building can be entered.
HasGate& shownGates();

void leadThroughGates(const BoardTiles& board, const HasGate& hasGate, bool drives, Route& route);

}  // namespace game
