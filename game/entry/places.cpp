/*
 * Creates the one `Places` on first use and returns it each time.
 */
#include "game/entry/places.h"

namespace game {

Places& Places::Current() {
  static Places places;
  return places;
}

}  // namespace game
