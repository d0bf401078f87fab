#pragma once

#include <functional>

namespace game {

// The device takes nothing, as it is full or lets nothing be written; what he does stays in memory.
void ShowLocalSaveFailure(bool full = true);
void ShowCityReturned();  // the server had it; one that was begun meanwhile has made way
void ShowSaveMended();    // the save was damaged; the last good one counts
void ShowSaveLost();
void ShowAccountLost(std::function<void()> logInAnew);  // the services have lost the player's account

}  // namespace game
