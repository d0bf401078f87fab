// Deliveries for the neighbours. Each one counts as a good deed, and good deeds win the contest.
#pragma once

#include <cstdint>

namespace game {

struct ModelRoot;

struct Deliveries {
  static bool IsUnlocked(const ModelRoot& root);  // the player knows the neighbours
  static int32_t QuestsUntilUnlocked(const ModelRoot& root);
  static bool HasNewDelivery(const ModelRoot& root);  // one that the player has not seen
  static void StartPause();                           // until the next delivery
};

}  // namespace game
