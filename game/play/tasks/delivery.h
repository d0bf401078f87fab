// Deliveries for the neighbours. Each one counts as a good deed, and good deeds win the contest.
#pragma once

#include <cstdint>

namespace game {

class CitySystems;

struct Deliveries {
  static bool IsUnlocked(const CitySystems& systems);  // the player knows the neighbours
  static int32_t QuestsUntilUnlocked(const CitySystems& systems);
  static bool HasNewDelivery(const CitySystems& systems);  // one that the player has not seen
  static void StartPause();                                // until the next delivery
};

}  // namespace game
