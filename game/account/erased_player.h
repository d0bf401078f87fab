// Deletes everything that the game keeps of a player: city, account and settings. Other players of this device keep the
// keys to their cities, and the next start finds them.
#pragma once

#include <string>

#include "sdk/net/player_ids.h"

namespace game {

// The running game may still write files; the next start deletes them.
void ErasePlayer(const std::string& folder, sdk::Pid player);
void FinishErasing(const std::string& folder);  // call before anything in the folder is read

}  // namespace game
