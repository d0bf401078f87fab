// The files in which the board finds the look of a building: for each building of the records an asset with its
// variations, and for each look an object to copy.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "content/looks_tool/look_cache.h"

namespace content {

void addBuildingFiles(const LookBook& book, LookCache& looks, std::vector<std::pair<std::string, std::string>>& files);

}  // namespace content
