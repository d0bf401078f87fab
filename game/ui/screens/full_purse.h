#pragma once

#include <cstdint>

namespace game {

// True: a gift of so many coins does not fit, and the player has been told.
bool ShowPurseFullFor(int32_t coins);

}  // namespace game
