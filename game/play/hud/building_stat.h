// Reports what the player does with a building of their city to the statistics.
#pragma once

#include "base/text/text.h"

namespace game {

struct CitySession;

void TrackBuildingUse(const CitySession& session, const std::string& buildingId, const char* action,
                      const base::OptText& family = {}, int64_t value = 1);

}  // namespace game
