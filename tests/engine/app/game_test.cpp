#include "engine/app/game.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

#include <csignal>
#include <cstdlib>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/device/preferences.h"
#include "engine/device/reminder_timers.h"
#include "engine/sound/audio_source.h"
#include "tests/kit/scene/stage.h"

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
  base::writeFile(player.file("systemctl"), "#!/bin/sh\n");
  ASSERT_EQ(chmod(player.file("systemctl").c_str(), 0700), 0);
  const std::string path = std::getenv("PATH");
  setenv("PATH", (player.path() + ":" + path).c_str(), 1);
  const auto reminders = emulateReminders("com.example.Notification");
  NativeBridge::current()
      .findClass("com.example.Notification")
      .call("_QueueLocalNotification", {NativeObject(), std::string(R"({"firedateunixts": "9000000000"})")});
  int frames = 0;
  base::Subscription ends;
  runGame(unseen(player, 100), [&](App& app) {
    setReminderTimers(std::make_shared<ReminderTimers>(player.file("units"), "city"));
    ends = app.at(Phase::After).on([&] {
      if (++frames == 1) std::raise(SIGTERM);
    });
  });
  EXPECT_LE(frames, 2);
  EXPECT_TRUE(reminders->planned().empty()) << "the desktop shows them from now on";
  setenv("PATH", path.c_str(), 1);
  NativeBridge::current().remove("com.example.Notification");
}

// A phone may end a paused game at any time.
TEST(Game, IsSilentAndKeepsTheSettingsWhilePaused) {
  struct : SoundOutput {
    void play(std::span<const VoiceState>) override {}
    void pause(bool paused) override { isPaused = paused; }
    bool isPaused = false;
  } output;
  const base::TempFolder player;
  kit::Stage stage;
  openPreferences(player.file("preferences.json"));
  setSoundOutput(&output);
  const base::Hold ended([] {
    setSoundOutput(nullptr);
    openPreferences({});
  });
  preferences().set("music", 1);
  for (const bool paused : {true, false}) {
    stage.device->pause(paused);
    EXPECT_EQ(output.isPaused, paused);
    EXPECT_TRUE(base::fileExists(player.file("preferences.json")));
  }
}

}  // namespace
}  // namespace engine
