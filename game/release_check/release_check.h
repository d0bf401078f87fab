// A release can be complete and undamaged, and still lack something: its publisher may have forgotten a model or a
// text, or removed a quest that players have just finished. The city would then have gaps without any error message.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "base/data/value.h"

namespace game {

struct CheckedRelease {
  std::vector<std::string> files;  // paths on this device
  bool isWhole = true;             // its files for later have come in, too; otherwise, models may be missing
  std::string definitionsInUse;    // bytes: what players have now, and their saves name; may be empty
};

// What is damaged or missing in the release; null if it can be used. Throws IoError if a file cannot be read. Any
// thread.
// `builtIn`: the paths of all assets that are part of the game itself.
base::OptText FindReleaseFault(const CheckedRelease& release, const std::set<std::string>& builtIn);

}  // namespace game
