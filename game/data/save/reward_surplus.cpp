/*
 * Collects coins that found no room in the purse under one flag of the PlayerBlob, where they stay
 * until Forget.
 */
#include "game/data/save/reward_surplus.h"

#include <algorithm>

#include "base/data/saturating_add.h"
#include "game/data/save/player_blob.h"

namespace game {

static constexpr const char* kSurplusFlag = "RewardRest";

void RewardSurplus::Add(PlayerBlob& blob, int32_t reward, int32_t added) {
  // Of a reward of 50 with 20 added, 30 are left over; if -10 were added, all 50 are.
  const int32_t surplus = reward - std::max(added, 0);  // a purse above its limit is cut to it
  if (surplus > 0) blob.Flags.Set(kSurplusFlag, base::saturatingAdd(Of(blob), surplus));
}

int32_t RewardSurplus::Of(const PlayerBlob& blob) { return blob.GetFlag(kSurplusFlag); }

void RewardSurplus::Forget(PlayerBlob& blob) {
  if (Of(blob) != 0) blob.Flags.Remove(kSurplusFlag);
}

}  // namespace game
