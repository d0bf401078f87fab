#pragma once

#include <functional>
#include <string>

namespace game {

class IProtoDatabase;

// Changes cannot be saved, as the device is full or refuses to write them. They stay in memory.
void ShowLocalSaveFailure(bool isDiskFull = true);
// The server still had a city for this player, which has replaced the new one. After the deletion of an account, it may
// be a guest's.
void ShowCityReturned(const std::string& owner);
void ShowSaveMended();  // it was damaged; the last good one has replaced it
void ShowSaveLost();
void ShowAccountLost(std::function<void()> accept);  // the services have lost it; `accept` makes a new one

// Whether players are told that the server rejected much of their progress.
bool IsServerRollbackMessageEnabled(const IProtoDatabase& db);
void ShowServerRollback(const IProtoDatabase& db);  // if the definitions enable it

}  // namespace game
