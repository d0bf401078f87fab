#pragma once

namespace game {

void ShowExitGame();

}  // namespace game
