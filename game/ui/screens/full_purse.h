#pragma once

#include <cstdint>

namespace game {

class Purse;

// Call this before giving coins, as a full purse takes none. True if they do not fit: the player has been told why, and
// the gift has to wait.
bool TellIfPurseFull(const Purse& purse, int32_t coins);

}  // namespace game
