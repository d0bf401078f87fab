#include "engine/app/game.h"

#include <gtest/gtest.h>

#include <csignal>

#include "base/io/files.h"
#include "base/tasks/clock.h"

namespace engine {
namespace {

GameOptions unseen(const base::TempFolder& player, int frames) {
  GameOptions options;
  options.offscreen = true;
  options.frames = frames;
  options.contentFolders = {"content/templates"};
  options.dataFolder = player.path();
  return options;
}

// Something to read for a few seconds is still there when the laptop wakes up.
TEST(Game, ItsTimeStopsWhileTheComputerSleeps) {
  const base::TempFolder player;
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  double shown = 0;
  base::Subscription sleeps;
  runGame(unseen(player, 4), [&](App& app) {
    sleeps = app.at(Phase::After).on([&] {
      shown = app.time().realNow;
      clock->advance(app.time().frame == 2 ? 3600 : 0.05);
    });
  });
  EXPECT_NEAR(shown, 0.1, 0.01);
}

TEST(Game, IsClosedProperlyWhenTheSystemEndsIt) {
  const base::TempFolder player;
  int frames = 0;
  base::Subscription ends;
  runGame(unseen(player, 100), [&](App& app) {
    ends = app.at(Phase::After).on([&] {
      if (++frames == 1) std::raise(SIGTERM);
    });
  });
  EXPECT_LE(frames, 2);
}

}  // namespace
}  // namespace engine
