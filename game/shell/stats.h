// What the game counts for its makers: taps on the purse, switches of the settings. Whoever sends it listens here.
#pragma once

#include <string>

#include "base/data/event.h"

namespace game {

struct StatCount {
  std::string counter, kingdom, phylum, klass, family, genus, milestone;
  int64_t value = 1;
};

base::Event<const StatCount&>& Counted();
inline void TrackCount(const StatCount& count) { Counted().raise(count); }

}  // namespace game
