// What the player does with a building of his city, for the statistics.
#pragma once

#include "base/text/text.h"

namespace game {

struct ModelRoot;

void CountOnBuilding(const ModelRoot& root, const std::string& buildingId, const char* what,
                     const base::OptText& how = {}, int64_t value = 1);

}  // namespace game
