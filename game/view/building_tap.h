// The own reaction of a building, a sign or a piece of locked land to a tap, tried before the city's default one. A
// component of its template, for minigames to play and land to open.
#pragma once

#include "game/data/records/tile_coordinates.h"

namespace game {

class IBuildingAction {
 public:
  virtual ~IBuildingAction() = default;
  virtual void StartForGameboard() = 0;               // called when it is placed on the player's own board
  virtual bool HandleTap(TileCoordinates coord) = 0;  // true: the tap is handled
};

}  // namespace game
