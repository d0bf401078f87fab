// Deletes everything that the game keeps of a player: his city, his account, his settings. Whoever else has played on
// this device keeps the key to his own city, and the next start finds him.
#pragma once

#include <string>

#include "sdk/net/player_ids.h"

namespace game {

// The running game may still write; what it leaves is deleted by the next start.
void ErasePlayer(const std::string& folder, sdk::Pid player);
void FinishErasing(const std::string& folder);  // before anything there is read

}  // namespace game
