/*
 * Checks the daily draw that decides which minigame a host offers and which two currencies it
 * pays. Two tests turn a day and a host into a seed and hand that seed to the getters, so they
 * need no clock. The last one installs a manual clock instead and steps it across the moment when
 * the day number changes.
 */
#include "game/play/minigame/minigame_day.h"

#include <gtest/gtest.h>

#include "backend/game/neighbours.h"
#include "base/tasks/clock.h"

namespace game {
namespace {

TEST(MinigameDay, DrawsTheSameForEveryone) {
  struct Case {
    int32_t day;
    int64_t host;
    const char *game, *first, *second;
  };
  // The last two cases differ only in the upper 32 bits of the host and must still draw the same.
  for (const Case& test :
       {Case{0, 0, "PachinkoVisit", "EPWhite", "EPYellow"}, Case{0, 1000, "BasketballVisit", "EPYellow", "EPPink"},
        Case{1, 1000, "PachinkoVisit", "Coin", "EPYellow"},
        Case{1, (int64_t{7} << 32) + 1000, "PachinkoVisit", "Coin", "EPYellow"}}) {
    const int32_t seed = MinigameDay::Seed(test.day, test.host);
    EXPECT_EQ(MinigameDay::GetMinigameForPlayer(seed), test.game) << seed;
    EXPECT_EQ(MinigameDay::GetCurrenciesForPlayer(seed), (std::array<std::string, 2>{test.first, test.second})) << seed;
  }
}

TEST(MinigameDay, TheNeighboursOfferBothGamesEveryDay) {
  constexpr int32_t kYears = 20 * 365;
  for (int32_t day = 0; day < kYears; ++day) {
    std::set<std::string> games;
    for (const backend::Neighbour& neighbour : backend::neighbours()) {
      if (neighbour.hasStadium)
        games.insert(MinigameDay::GetMinigameForPlayer(MinigameDay::Seed(day, neighbour.player)));
    }
    ASSERT_EQ(games.size(), 2u) << "on day " << day;
  }
}

TEST(MinigameDay, BeginsAtFiveInTheAfternoon) {
  // Half a second before the change at 17:00 UTC, the remaining time must be rounded up to 1, not
  // down to 0.
  const auto clock =
      std::make_shared<base::ManualClock>(base::Date::of(2020, 1, 3, 16, 59, 59, 500, base::DateKind::Utc));
  const base::Hold hold = base::useClock(clock);
  base::syncUtc();
  EXPECT_EQ(MinigameDay::Today(), 0);
  EXPECT_EQ(MinigameDay::SecondsUntilTomorrow(), 1);
  clock->advance(0.5);
  EXPECT_EQ(MinigameDay::Today(), 1);
  EXPECT_EQ(MinigameDay::SecondsUntilTomorrow(), 86400);
}

}  // namespace
}  // namespace game
