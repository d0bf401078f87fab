#include "game/ui/pickups/reward_run.h"

#include <gtest/gtest.h>

namespace game {
namespace {

// They begin one by one, swell, and end one by one.
TEST(RewardRun, SendsItsIconsInWaves) {
  using Waves = std::vector<int32_t>;
  EXPECT_EQ(GetNumDoobersPerSpawnForDooberAmount(0), Waves());
  EXPECT_EQ(GetNumDoobersPerSpawnForDooberAmount(3), (Waves{1, 1, 1}));
  EXPECT_EQ(GetNumDoobersPerSpawnForDooberAmount(10), (Waves{1, 1, 3, 2, 2, 1}));
  EXPECT_EQ(GetNumDoobersPerSpawnForDooberAmount(20), (Waves{1, 1, 3, 3, 3, 3, 3, 1, 1}));
}

}  // namespace
}  // namespace game
