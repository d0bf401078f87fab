#pragma once

#include <functional>

namespace game {

// Changes cannot be saved, as the device is full or refuses to write them. They stay in memory.
void ShowLocalSaveFailure(bool isDiskFull = true);
void ShowCityReturned();  // the server still had the old city, which has replaced the new one
void ShowSaveMended();    // it was damaged; the last good one has replaced it
void ShowSaveLost();
void ShowAccountLost(std::function<void()> accept);  // the services have lost it; `accept` makes a new one

}  // namespace game
