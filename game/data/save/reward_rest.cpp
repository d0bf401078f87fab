/*
 * Sums the parts of rewards that did not fit into the purse in one flag of the player, until
 * Forget removes it.
 */
#include "game/data/save/reward_rest.h"

#include <algorithm>

#include "base/data/sum.h"
#include "game/data/save/player_blob.h"

namespace game {

static constexpr const char* kRestFlag = "RewardRest";

void RewardRest::Add(PlayerBlob& blob, int32_t reward, int32_t rise) {
  // A reward of 100 with a rise of 30 leaves 70; a rise of -20 counts as 0 and leaves 100.
  const int32_t rest = reward - std::max(rise, 0);  // a purse above its limit is cut to it
  if (rest > 0) blob.Flags.Set(kRestFlag, base::sum(Of(blob), rest));
}

int32_t RewardRest::Of(const PlayerBlob& blob) { return blob.Flags.Items().valueOr(kRestFlag, 0); }

void RewardRest::Forget(PlayerBlob& blob) {
  if (Of(blob) != 0) blob.Flags.Remove(kRestFlag);
}

}  // namespace game
