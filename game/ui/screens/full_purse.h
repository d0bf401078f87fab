#pragma once

#include <cstdint>

namespace game {

// True if a gift of this many coins does not fit; the player has then been told.
bool TellIfPurseFull(int32_t coins);

}  // namespace game
