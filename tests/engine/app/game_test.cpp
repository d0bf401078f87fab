/*
 * Runs whole games for a few frames and checks what they leave behind: their time, their picture,
 * their planned reminders and their saved settings. A test hands runGame a callback that
 * subscribes to the end of each frame, where it moves a manual clock, posts input or raises a
 * signal. The clock, the input, the device facts and the environment are shared by the whole
 * process, so tests put back what they change for the next one. The last test needs no run and
 * pauses the device of a stage.
 */
#include "engine/app/game.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

#include <csignal>
#include <cstdlib>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/preferences.h"
#include "engine/device/reminder_timers.h"
#include "engine/draw/camera.h"
#include "engine/sound/audio_source.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

// The number of frames ends the run, so a test cannot hang. Player data goes into a temporary
// folder, and the content path is relative to the root of the project.
GameOptions offscreenOptions(const base::TempFolder& player, int frames) {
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
  double realTime = 0;
  // Declared outside the callback, because a subscription ends with its object and the callback
  // returns before the first frame.
  base::Subscription sleeps;
  runGame(offscreenOptions(player, 4), [&](App& app) {
    sleeps = app.at(Phase::After).on([&] {
      realTime = app.time().realNow;
      clock->advance(app.time().frame == 2 ? 3600 : 0.05);
    });
  });
  // Three steps of the clock come before the last reading: two of 0.05 seconds and the hour of
  // sleep, which must add nothing.
  EXPECT_NEAR(realTime, 0.1, 0.01);
}

TEST(Game, NeedsFewFramesWithoutTheFocusOrAfterAMinuteWithoutATouch) {
  const base::TempFolder player;
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  const base::Hold restores([] { deviceFacts().focused = true; });
  // Counts as a touch at the very start, so that the minute begins with the first frame.
  input().post({.kind = InputEvent::Kind::MouseMove});
  std::string watched;
  base::Subscription subscription;
  runGame(offscreenOptions(player, 15), [&](App& app) {
    subscription = app.at(Phase::After).on([&] {
      watched += app.time().isWatched ? 'x' : '.';
      clock->advance(9);
      if (watched.size() == 9) input().post({.kind = InputEvent::Kind::MouseMove});
      deviceFacts().focused = watched.size() < 11;
    });
  });
  // Frames are 9 seconds apart. The seventh comes at 54 seconds and the eighth at 63, past the
  // minute. The move after the ninth wakes the game for two frames, and after the eleventh the
  // focus is gone, so the recent touch no longer helps.
  EXPECT_EQ(watched, "xxxxxxx..xx....");
}

TEST(Game, ShowsWhatItsCamerasSee) {
  const base::TempFolder player;
  GameOptions options = offscreenOptions(player, 2);
  // The run writes what it has drawn into this file, which is read back below.
  options.picture = player.file("seen.png");
  runGame(options, [](App&) { makeObject("Eye").add<Camera>().background = {1, 0, 0, 1}; });
  const Image image = readImage(options.picture);
  EXPECT_EQ(image.at(9, 9)[0], 255);
  EXPECT_EQ(image.at(9, 9)[1], 0);
  EXPECT_GT(deviceFacts().largestTexture, 0) << "decides how many letters fit into one";
  EXPECT_GT(deviceFacts().graphicsMemoryMb, 0) << "decides about the quality";
}

TEST(Game, IsClosedProperlyWhenTheSystemEndsIt) {
  const base::TempFolder player;
  // As on a desktop, but without a display.
  const std::pair<const char*, std::string> desktop[] = {
      {"SDL_VIDEODRIVER", "offscreen"}, {"SDL_AUDIODRIVER", "dummy"}, {"XDG_CONFIG_HOME", player.path()}};
  for (const auto& [name, value] : desktop) setenv(name, value.c_str(), 1);
  const base::Hold restores([&] {
    for (const auto& [name, value] : desktop) unsetenv(name);
  });
  // An empty script stands in for systemctl, first in the PATH, so the game cannot start timers in
  // the session of whoever runs the test.
  base::writeFile(player.file("systemctl"), "#!/bin/sh\n");
  ASSERT_EQ(chmod(player.file("systemctl").c_str(), 0700), 0);
  const std::string path = std::getenv("PATH");
  setenv("PATH", (player.path() + ":" + path).c_str(), 1);
  const auto reminders = emulateReminders("com.example.Notification");
  // Plans a reminder far in the future, so that it is still waiting when the game ends.
  NativeBridge::current()
      .findClass("com.example.Notification")
      .call("_QueueLocalNotification", {NativeObject(), std::string(R"({"firedateunixts": "9000000000"})")});
  int frames = 0;
  base::Subscription subscription;
  GameOptions options = offscreenOptions(player, 100);
  // Takes the path of a game with a window. The SDL drivers named above make that possible without
  // a display.
  options.offscreen = false;
  runGame(options, [&](App& app) {
    subscription = app.at(Phase::After).on([&] {
      if (++frames == 1) std::raise(SIGTERM);
    });
  });
  // Of the 100 frames allowed, at most one more may follow the signal.
  EXPECT_LE(frames, 2);
  EXPECT_TRUE(reminders->planned().empty()) << "the desktop shows them from now on";
  EXPECT_EQ(base::listFiles(player.file("systemd/user")).size(), 2u) << "a timer, and what it starts";
  setenv("PATH", path.c_str(), 1);
  NativeBridge::current().remove("com.example.Notification");
}

// A phone may end a paused game at any time.
TEST(Game, IsSilentAndKeepsTheSettingsWhilePaused) {
  struct : SoundOutput {
    void play(std::span<const VoiceState>) override {}
    void setPaused(bool paused) override { isPaused = paused; }
    bool isPaused = false;
  } output;
  const base::TempFolder player;
  kit::Stage stage;
  openPreferences(player.file("preferences.json"));
  setSoundOutput(&output);
  // Declared after the output and the stage, so it runs before they are destroyed, and the sound
  // system never holds a dead pointer.
  const base::Hold cleanup([] {
    setSoundOutput(nullptr);
    openPreferences({});
  });
  preferences().set("music", 1);
  for (const bool paused : {true, false}) {
    stage.device->setPaused(paused);
    EXPECT_EQ(output.isPaused, paused);
    // Nothing here saves the setting explicitly, so the file must come from the pause itself.
    EXPECT_TRUE(base::fileExists(player.file("preferences.json")));
  }
}

}  // namespace
}  // namespace engine
