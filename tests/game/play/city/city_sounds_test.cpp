/*
 * Raises events of a small city by hand and compares the ids of the requested sounds, in their
 * order, with a list. Both subscriptions must live until then, and the music comes first because
 * the board is reloaded first.
 */
#include "game/play/city/city_sounds.h"

#include <gtest/gtest.h>

#include "game/shell/sound.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

TEST(CitySounds, EachEventOfTheCityHasItsSound) {
  kit::District city({"H#"});
  std::vector<std::string> sounds;
  const base::Subscription listening =
      AudioRaised().on([&](const AudioRequest& sound) { sounds.emplace_back(sound.id); });
  const base::Subscriptions subscriptions = PlayCitySounds(city.systems);
  city.reloadBoard();
  city.board.MilestoneReached.raise();
  city.plan.Upgraded.raise({});
  city.sim.Walkers.LeftTruck.raise(0, 0);
  EXPECT_EQ(sounds,
            (std::vector<std::string>{"MainTheme", "PopulationMilestoneReady", "ParkLevelUp", "PopulationBurst"}));
}

}  // namespace
}  // namespace game
