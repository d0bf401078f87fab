#include "game/transactions/actions/citizens.h"

#include "game/data/records/agents.h"
#include "game/data/records/setting.h"

#include <algorithm>

namespace game {

int32_t LevelPosition(const ProtoCitizenAction& action, int32_t level) {
  const std::vector<int32_t> levels = ProtoSetting::ParseStringToIntArray(action.Levels, action.id + ".Levels");
  const auto found = std::find(levels.begin(), levels.end(), level + 1);
  return found == levels.end() ? -1 : static_cast<int32_t>(found - levels.begin());
}

std::optional<int32_t> LootAmount(const ProtoCitizenAction& action, int32_t level) {
  const int32_t position = LevelPosition(action, level);
  const std::vector<int32_t> amounts =
      ProtoSetting::ParseStringToIntArray(action.LootAmounts, action.id + ".LootAmount");
  if (position < 0 || position >= static_cast<int32_t>(amounts.size())) return std::nullopt;
  return amounts[position];
}

}  // namespace game
