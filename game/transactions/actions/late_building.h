// Building that arrives late. The player may have built on another device since, so some of the tiles are no longer as
// they were: what stands there now stays. The rest of the plan is carried out as far as no building is lost or doubled
// by it. A building that is not placed is not paid for.
#pragma once

#include <vector>

#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/turn.h"

namespace game {

// The changes that can still be made, with their new tiles. On the first run of the action these are all of them.
std::vector<ModifyCityAction> stillPossible(Turn& turn, const CityData& city, std::vector<ModifyCityAction>& planned);

}  // namespace game
