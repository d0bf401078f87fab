// Handles building that arrives late. The player may have built on another device since, so some tiles have changed:
// what is there now stays. The rest of the plan is carried out, except where a building would be lost or duplicated. A
// building that is not placed is not paid for.
#pragma once

#include <vector>

#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/turn.h"

namespace game {

// The changes that can still be made, with their new tiles. On the first run of the action these are all of them, and
// this sets their `Over` to the tiles it finds: later runs compare them with what is there then.
std::vector<ModifyCityAction> FindPossibleChanges(Turn& turn, const CityData& cityData,
                                                  std::vector<ModifyCityAction>& planned);

}  // namespace game
