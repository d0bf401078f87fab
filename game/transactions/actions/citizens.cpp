/*
 * Reads an errand's two parallel lists: the position of a level in Levels selects the amount in
 * LootAmounts.
 */
#include "game/transactions/actions/citizens.h"

#include "game/data/records/agents.h"
#include "game/data/records/setting.h"

#include <algorithm>

namespace game {

int32_t LevelPosition(const ProtoCitizenAction& errand, int32_t level) {
  const std::vector<int32_t> levels = ProtoSetting::ParseStringToIntArray(errand.Levels, errand.id + ".Levels");
  // With levels 1, 3 and 5, level 2 is sought as 3 and gives position 1.
  const auto found = std::find(levels.begin(), levels.end(), level + 1);
  return found == levels.end() ? -1 : static_cast<int32_t>(found - levels.begin());
}

std::optional<int32_t> LootAmount(const ProtoCitizenAction& errand, int32_t level) {
  const int32_t position = LevelPosition(errand, level);
  const std::vector<int32_t> amounts =
      ProtoSetting::ParseStringToIntArray(errand.LootAmounts, errand.id + ".LootAmount");
  // Covers an unlisted level as well as a list of amounts that is shorter than the levels.
  if (position < 0 || position >= static_cast<int32_t>(amounts.size())) return std::nullopt;
  return amounts[position];
}

}  // namespace game
