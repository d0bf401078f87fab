// The shipped board, ball after ball.
#include "base/data/random.h"
#include "tests/kit/fair/fair.h"

namespace game {
namespace {

// FAIR_BALLS=1000000 plays enough balls to rule out chance.
TEST(Fair, EveryBallEndsAndEveryDoorIsWorthAiming) {
  kit::Fair fair;
  base::Random random(7);
  const char* asked = std::getenv("FAIR_BALLS");
  const int balls = asked ? std::atoi(asked) : 2000;
  std::map<std::string, int> doors;
  double coins = 0;
  for (int i = 0; i < balls; ++i) {
    const auto ball = fair.play(random.between(0.0f, 2.0f));
    ++doors[ball.pocket];
    coins += ball.won.valueOr("Coin", 0) * ball.factor;
    ASSERT_LT(ball.seconds, 20);
    ASSERT_TRUE(!ball.pocket.empty() || ball.won.valueOr("Coin", 0) == 0) << "the ball stopped next to a pocket";
  }
  EXPECT_LT(doors[""], balls / 7) << "too many balls win nothing";
  EXPECT_GT(doors["middle"], balls / 10);
  EXPECT_GT(doors["inner"], doors["middle"]);
  EXPECT_NEAR(coins / balls, 2150, 430);
}

}  // namespace
}  // namespace game
