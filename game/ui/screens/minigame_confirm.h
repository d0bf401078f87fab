#pragma once

#include <functional>
#include <string>

namespace game {

void ShowMinigameConfirm(const std::string& minigame, std::function<void()> play);

}  // namespace game
