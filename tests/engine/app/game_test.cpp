#include "engine/app/game.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/tasks/clock.h"

namespace engine {
namespace {

// Something to read for a few seconds is still there when the laptop wakes up.
TEST(Game, ALongSleepIsNoTimeForIt) {
  const base::TempFolder player;
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  GameOptions options;
  options.offscreen = true;
  options.frames = 4;
  options.contentFolders = {"content/templates"};
  options.dataFolder = player.path();
  double shown = 0;
  base::Subscription sleeps;
  runGame(options, [&](App& app) {
    sleeps = app.at(Phase::After).on([&] {
      shown = app.time().realNow;
      clock->advance(app.time().frame == 2 ? 3600 : 0.05);
    });
  });
  EXPECT_NEAR(shown, 0.1, 0.01);
}

}  // namespace
}  // namespace engine
