#pragma once

#include <string>

namespace game {
void ShowPopulationInfo();
void ShowOfflineEarnings(const std::string& cityId);  // what the city has earned while the player was away
}  // namespace game
