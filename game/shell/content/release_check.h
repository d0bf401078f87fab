// A release can be complete and undamaged, and still lack something: its publisher may have forgotten a model or a
// text. The city would then have gaps without any error message.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "base/data/value.h"

namespace game {

// What is damaged or missing in a release, from all of its files on the device; null if it can be used. Any thread.
// `isWhole`: whether its files for later have come in, too; otherwise, models may be missing.
// `builtIn`: the paths of all assets that are part of the game itself.
base::OptText FindReleaseFault(const std::vector<std::string>& files, bool isWhole,
                               const std::set<std::string>& builtIn);

}  // namespace game
