#include <gtest/gtest.h>

#include "game/city/agents/citizen.h"
#include "game/data/records/building.h"
#include "tests/kit/town/town.h"

namespace game {
namespace {

using kit::Town;

// What the bank is told an hour, and what really comes.
TEST(LivingCity, EarnsWhatTheBankReckonsAndNeverStops) {
  Town town(80);
  town.LiveUntilRatesAreKnown();
  const int32_t rate = town.board.City()->AverageCurrencyPerHour.Items().valueOr("Coin", 0);
  ASSERT_GT(rate, 1000);
  const int64_t before = town.Collected("Coin");
  size_t most = 0, waiting = 0;
  for (int minute = 0; minute < 60; ++minute) {
    town.Live(60);
    most = std::max(most, town.sim.Agents().size());
    waiting = std::max(waiting, town.sim.Traffic.Queued());
  }
  const auto earned = static_cast<double>(town.Collected("Coin") - before);

  EXPECT_NEAR(earned / rate, 0.96, 0.08);
  EXPECT_LT(most, 60u);
  EXPECT_LT(waiting, 80u);
}

}  // namespace
}  // namespace game
