// Coins of rewards that did not fit into the purse since the last of them were left at a building, where they wait for
// a tap.
//
// The device leaves them there by an action of its own. When that runs again, the player may have used another device:
// the reward may have been collected there, or the purse may have had room for all of it. Then nothing is left over.
#pragma once

#include <cstdint>

namespace game {

class PlayerBlob;

struct RewardSurplus {
  // `added`: how much of the reward went into the purse.
  static void Add(PlayerBlob& blob, int32_t reward, int32_t added);
  static int32_t Of(const PlayerBlob& blob);
  static void Forget(PlayerBlob& blob);  // it waits at a building now
};

}  // namespace game
