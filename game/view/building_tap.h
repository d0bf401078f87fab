// What a building does about a tap on itself, before the city's ordinary answer. A component of its template: games to
// play, signs to open.
#pragma once

#include "game/data/records/tile_coordinates.h"

namespace game {

class IBuildingAction {
 public:
  virtual ~IBuildingAction() = default;
  virtual void StartForGameboard() = 0;               // it stands on the player's own board now
  virtual bool HandleTap(TileCoordinates coord) = 0;  // true: nobody else gets the tap
};

}  // namespace game
