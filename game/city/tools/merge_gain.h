// What a merge changes in the city's earnings, before the player pays for it.
#pragma once

#include <vector>

#include "game/city/rates/city_sim_fast.h"

namespace game {

// Coins an hour that the city gains if these buildings merge; negative for a loss. The better ones take the places of
// the first in the group, as in HeldBuilding::MergeTargets.
int32_t MergeGain(const IProtoDatabase& db, const ITileGetter& board, const CitySimFast& rates,
                  const std::vector<int32_t>& group);

}  // namespace game
