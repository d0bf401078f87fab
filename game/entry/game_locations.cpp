/*
 * Creates the one set of locations on first use and shares it by reference.
 */
#include "game/entry/game_locations.h"

namespace game {

GameLocations& GameLocations::Current() {
  static GameLocations locations;
  return locations;
}

}  // namespace game
