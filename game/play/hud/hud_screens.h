// Functions that open the screens of the HUD, and one that ends a visit.
#pragma once

#include <functional>
#include <string>

namespace game {
void ShowPopulationInfo();
void ShowOfflineEarnings(const std::string& cityId);  // what the city has earned while the player was away
// Collects the winnings of a minigame, which starts its pause until the next game.
void ShowMinigameWinnings(const std::string& cityId, const std::string& minigame, std::function<void()> collected);
void LeaveVisit();  // from a neighbour's city, behind clouds
}  // namespace game
