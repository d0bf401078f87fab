// Reports what the player does with a building of their city to the statistics.
#pragma once

#include "base/text/text.h"

namespace game {

struct ModelRoot;

void TrackBuildingUse(const ModelRoot& root, const std::string& buildingId, const char* action,
                      const base::OptText& family = {}, int64_t value = 1);

}  // namespace game
