// A component of a template: how this building, sign or piece of locked land reacts to a tap. If it does not handle the
// tap, the city's default reaction follows. Used to open minigames and to unlock land.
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
