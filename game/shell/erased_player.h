// Deletes everything that the game keeps of a player: his city, his accounts, his settings.
#pragma once

#include <string>

namespace game {

// The running game may still write; what it leaves is deleted by the next start.
void ErasePlayer(const std::string& folder);
void FinishErasing(const std::string& folder);  // before anything there is read

}  // namespace game
