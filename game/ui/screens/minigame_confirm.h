#pragma once

#include <functional>
#include <string>

namespace game {

// Asks whether to play now.
void ShowMinigameConfirm(const std::string& minigame, std::function<void()> play);

}  // namespace game
