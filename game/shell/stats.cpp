/*
 * Holds the one event that TrackCount raises and listeners subscribe to.
 */
#include "game/shell/stats.h"

namespace game {

base::Event<const StatCount&>& Counted() {
  static base::Event<const StatCount&> counted;
  return counted;
}

}  // namespace game
