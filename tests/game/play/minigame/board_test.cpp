// The shipped boards, ball after ball.
#include "base/data/random.h"
#include "tests/kit/fair/fair.h"

namespace game {
namespace {

// FAIR_BALLS=1000000 plays enough balls to rule out chance.
TEST(Fair, EveryBallEndsAndEveryPocketIsWorthAimingAt) {
  const char* setting = std::getenv("FAIR_BALLS");
  const int balls = setting ? std::atoi(setting) : 2000;
  for (const std::string game : {"Pachinko", "BasketballVisit"}) {
    kit::Fair fair(game);
    // Created inside the loop with a fixed seed, so both boards get the same throws and a failure
    // can be repeated.
    base::Random random(7);
    std::map<std::string, int> pockets;
    double coins = 0;
    for (int i = 0; i < balls; ++i) {
      const auto ball = fair.play(random.between(0.0f, 2.0f));
      ++pockets[ball.pocket];
      coins += ball.won.valueOr("Coin", 0) * ball.factor;
      ASSERT_LT(ball.seconds, 20);
      // An empty pocket name means the ball came to rest outside the pockets, which is only
      // accepted if it won no coins.
      ASSERT_TRUE(!ball.pocket.empty() || ball.won.valueOr("Coin", 0) == 0) << "the ball stopped next to a pocket";
    }
    // Integer division sets the limits: of 2000 balls, at most 284 may end without a pocket and at
    // least 201 must reach the middle.
    EXPECT_LT(pockets[""], balls / 7) << "too many balls win nothing in " << game;
    EXPECT_GT(pockets["middle"], balls / 10) << game;
    EXPECT_GT(pockets["inner"], pockets["middle"]) << game;
    EXPECT_NEAR(coins / balls, 25, 5) << game;
  }
}

}  // namespace
}  // namespace game
