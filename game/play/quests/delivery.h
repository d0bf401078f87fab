// Deliveries for the neighbours. Each one counts as a good deed, and good deeds win the contest.
#pragma once

#include <cstdint>

namespace game {

struct Deliveries {
  static bool Open();  // the player knows the neighbours
  static int32_t QuestsUntilOpen();
  static bool WishWaits();  // there is a new wish that the player has not seen
  static void Thanked();    // starts the pause until the next wish
};

}  // namespace game
