/*
 * Drives the game on a manual clock and keeps what must outlive the process in a shared
 * RehearsalState. Frames pass through advance, which lets pending work finish, moves the clock,
 * plays the frame, then updates the state and the sound log. passTime gathers short ticks into
 * frames, leaveFor jumps the clock without frames, and screenshots draw with zero time. The
 * constructor applies the saved state again, so a new process continues where the last one
 * stopped.
 */
#include "app/rehearsal/rehearsed_game.h"

#include <cstdio>
#include <iostream>
#include <thread>

#include "app/game_with_services.h"
#include "base/data/random.h"
#include "base/io/files.h"
#include "base/io/idle.h"
#include "engine/device/console.h"
#include "engine/device/facts.h"
#include "engine/device/screen.h"
#include "engine/ui/text/glyph_atlas.h"
#include "game/performance/frame_rate.h"
#include "game/shell/model_root.h"
#include "game/social/compliance/consent.h"
#include "sdk/device/console_appender.h"

namespace app {

namespace {

base::Date beginning() { return base::Date::of(2026, 6, 1, 16, 0, 0, 0, base::DateKind::Utc); }

// A fault in the scene ends only its hook, and the game continues. The line says "ERROR" so that main.cpp counts it.
base::Subscription printFaults() {
  // Entries whose trace starts with the appender's name are left out, even if they are errors.
  return engine::consoleWritten().on([](const std::string& text, const std::string& trace, engine::ConsoleKind kind) {
    const bool isFault = kind == engine::ConsoleKind::Exception || kind == engine::ConsoleKind::Error;
    if (isFault && !trace.starts_with(sdk::KilnConsoleAppender::FullName)) std::cerr << "ERROR " << text << std::endl;
  });
}

}  // namespace

RehearsedGame::RehearsedGame(const Options& options, const std::string& content, const RehearsalSetup& setup,
                             RehearsalState& state)
    : state_(state),
      frameSeconds_(setup.frameSeconds),
      pictures_(setup.pictures),
      clock_(std::make_shared<base::ManualClock>(beginning())),
      clockHold_(base::useClock(clock_)),
      run_(options) {
  // Comes before the services are made, so that after a restart they begin at the time reached and
  // not at the beginning.
  clock_->advance(base::TimeSpan{state.clock});
  base::random() = base::Random(kRandomSeed);
  game::AcceptsTermsUnasked() = !state.isNew;
  engine::deviceFacts().touchScreen = true;
  engine::deviceFacts().graphics = "Rehearsal";  // pictures show what good phones show, whatever draws them here
  // A notch of 90 pixels gives 30 at the bottom; the division drops the remainder, so 100 gives
  // 33.
  if (setup.notch > 0) engine::screen().setInsets({0, setup.notch / 3, 0, setup.notch});
  if (!setup.language.empty()) pseudoLocalization_.emplace(setup.language, content);
  consoleSubscription_ = printFaults();
  services_ = std::make_unique<GameWithServices>(run_.app(), options, content);
  if (state.offline) setOffline(true);
  // Named by the step at which this process starts, so a restart does not overwrite earlier sound:
  // a restart at index 4 leaves the step at 5, which gives tape5.wav.
  if (setup.recordedSeconds > 0 && savesPictures())
    wavRecorder_.emplace(base::joinPath(pictures_, "tape" + std::to_string(state.step) + ".wav"),
                         setup.recordedSeconds);
  if (state.answerDelaySeconds > 0) delayAnswers(state.answerDelaySeconds);
}

RehearsedGame::~RehearsedGame() {
  if (wavRecorder_)
    std::cout << "Loudest moment: " << wavRecorder_->peak() << " dBFS, lowered by " << wavRecorder_->lowered() << " dB"
              << std::endl;
}

void RehearsedGame::setOffline(bool offline) {
  state_.offline = offline;
  services_->setOffline(offline);
}

void RehearsedGame::delayAnswers(double seconds) {
  state_.answerDelaySeconds = seconds;
  // Stays ahead of the line for "content", which makes an exception to what is set here for all.
  services_->causeFault("all", "delay", seconds > 0 ? -1 : 0, seconds);
  services_->causeFault("content", "delay", 0);  // threads wait for its files, and time would wait for them
}

void RehearsedGame::advance(double seconds, Picture picture) {
  if (!services_->isPlayable()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  // Work begun in the last frame finishes at that frame's time, before the clock moves on.
  base::waitUntilIdle();
  clock_->advance(seconds);
  const game::ModelRoot* root = game::ModelRoot::Current();
  // With frames of 1/60 s the limit is 0.02 s, so the 0.1 s steps of a long passTime are ignored.
  if (root && root->FrameRateSystem && seconds > frameSeconds_ * 1.2)
    root->FrameRateSystem->IgnoreThisFrame();  // a long step is not a slow frame
  if (wavRecorder_) wavRecorder_->advance(seconds);
  run_.frame(seconds, picture);
  ++state_.frames;
  if (pseudoLocalization_) pseudoLocalization_->applyTexts();
  // Stored before GameEnded can be thrown below, so a restart after it resumes at the right time.
  state_.clock = clock_->steady().ticks;
  sounds_.listen(state_.clock);
  if (run_.leaving()) throw GameEnded();
}

double RehearsedGame::runFrame() {
  runFrame(frameSeconds_);
  return frameSeconds_;
}

void RehearsedGame::runFrame(double seconds) {
  // passTime hands over this very field; `seconds` is a copy, so the reset does not lose the
  // length.
  secondsSinceFrame_ = 0;
  advance(seconds, Picture::Skipped);
  secondsSinceFilmPicture_ += seconds;
  if (filmIntervalSeconds_ > 0 && secondsSinceFilmPicture_ >= filmIntervalSeconds_) takeFilmPicture();
}

void RehearsedGame::passTime(double seconds) {
  constexpr double kRoundingSeconds = 1e-6;
  // Long waits take coarse steps: a minute needs about 600 frames instead of 3600.
  const double step = seconds > 20 ? 0.1 : kTickSeconds;
  for (double passedSeconds = 0; passedSeconds < seconds; passedSeconds += step) {
    secondsSinceFrame_ += step;
    // The tolerance catches sums that land just below a frame: at 1/30 s a frame is due after two
    // ticks, not three.
    if (secondsSinceFrame_ > frameSeconds_ - kRoundingSeconds) runFrame(secondsSinceFrame_);
  }
}

void RehearsedGame::leaveFor(double seconds) {
  run_.app().setPaused(true);
  base::waitUntilIdle();  // lets requests already sent be answered
  // No frame sees this time pass; state_.clock catches up with the first frame of passTime below.
  clock_->advance(seconds);
  run_.app().setPaused(false);
  passTime(0.1);
}

// Draws until no letters are missing: after steps without drawing, many are new and need several frames.
void RehearsedGame::saveScreenshot(const std::string& name) {
  const engine::GlyphAtlas& letters = engine::GlyphAtlas::shared();
  uint32_t missingBefore = 0;
  // Stops once a draw leaves the count unchanged, or after 20 draws. If it goes from 0 to 12 and
  // stays at 12, two draws were enough.
  for (int tries = 0; tries == 0 || (tries < 20 && missingBefore != letters.missingLetters()); ++tries) {
    missingBefore = letters.missingLetters();
    advance(0, Picture::Drawn);
  }
  if (savesPictures()) run_.saveScreenshot(base::joinPath(pictures_, name + ".png"));
}

void RehearsedGame::film(double intervalSeconds) {
  filmIntervalSeconds_ = intervalSeconds;
  secondsSinceFilmPicture_ = 0;
}

// Each picture is named by the second in which it was taken.
void RehearsedGame::takeFilmPicture() {
  // Starts again from zero instead of carrying a remainder, so one long frame gives one picture,
  // not several.
  secondsSinceFilmPicture_ = 0;
  char name[32];
  // Zeros pad the number to seven characters, so names sort by time: 83.5 s gives film_0083.50.
  std::snprintf(name, sizeof name, "film_%07.2f", static_cast<double>(state_.clock) / base::TimeSpan::kSecond);
  if (savesPictures()) saveScreenshot(name);
}

void RehearsedGame::saveSoundReport() const {
  if (savesPictures()) sounds_.writeReport(pictures_);
}

}  // namespace app
