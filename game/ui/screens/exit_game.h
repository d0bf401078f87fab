#pragma once

namespace game {

void ShowExitGame();  // asks whether to leave; for the back key in the open city

}  // namespace game
