#pragma once

#include <cstdint>

namespace game {

class Purse;

// True if a gift of this many coins does not fit; the player has then been told.
bool TellIfPurseFull(const Purse& purse, int32_t coins);

}  // namespace game
