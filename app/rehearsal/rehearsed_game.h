// The real game with its services, as a rehearsal runs it: without a display, and with a clock that only the script
// moves. Records what a player would see and hear.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "app/options.h"
#include "app/rehearsal/pseudo_localization.h"
#include "app/rehearsal/sound_log.h"
#include "app/rehearsal/wav_recorder.h"
#include "base/error/error.h"
#include "base/tasks/clock.h"
#include "engine/app/game.h"

namespace app {

class GameWithServices;

// What survives a restart of the program.
struct RehearsalState {
  size_t step = 0;                     // index of the next step
  int64_t randomTouchesEndAt = 0;      // when the current random touches end, by `clock`; they continue after a restart
  int64_t clock = 0;                   // ticks that have passed since the beginning
  bool scriptAnswersSpeakers = false;  // the script itself answers people who speak to the player
  bool isNew = false;                  // the terms are not accepted yet
  bool offline = false;                // no phone reaches the services
  double answerDelaySeconds = 0;       // how long the services take for each answer
  int phone = 0;                       // the device in use; each has its own files, the services are shared
  std::atomic<uint64_t> frames{0};     // frames played; the watching process checks that it rises
};

constexpr double kTickSeconds = 1.0 / 60;  // fingers move this often, however slowly the game draws

// What the rehearsal shows and records.
struct RehearsalSetup {
  std::string pictures;        // folder for screenshots; empty: none are saved
  std::string language;        // "german" or "arabic", see pseudo_localization.h; empty: English
  double recordedSeconds = 0;  // length of the sound file to save with the screenshots
  int notch = 0;               // height of a camera notch in pixels; the home bar at the bottom gets a third of it
  double frameSeconds = kTickSeconds;
};

// The game has been asked to end, for instance by the back key.
struct GameEnded : base::Error {
  GameEnded() : Error("the game has ended") {}
};

class RehearsedGame {
 public:
  static constexpr uint64_t kRandomSeed = 7;  // the same in every rehearsal

  RehearsedGame(const Options& options, const std::string& content, const RehearsalSetup& setup, RehearsalState& state);
  ~RehearsedGame();

  // Until the game has drawn its next frame; returns its length in seconds. Throws GameEnded.
  double runFrame();
  void passTime(double seconds = kTickSeconds);  // may end between two frames; the next one sees all touches since then
  void leaveFor(double seconds);                 // puts the game in the background

  bool savesPictures() const { return !pictures_.empty(); }
  void saveScreenshot(const std::string& name);  // without a folder for it, only draws
  void film(double intervalSeconds);             // saves screenshots from now on; 0: no more
  SoundLog& sounds() { return sounds_; }
  void saveSoundReport() const;

  const GameWithServices& services() const { return *services_; }
  void setOffline(bool offline);
  void delayAnswers(double seconds);  // applies to all services

 private:
  using Picture = engine::GameRun::Picture;
  void advance(double seconds, Picture picture);
  void runFrame(double seconds);
  void takeFilmPicture();

  RehearsalState& state_;
  const double frameSeconds_;
  double secondsSinceFrame_ = 0;
  const std::string pictures_;
  double filmIntervalSeconds_ = 0;
  double secondsSinceFilmPicture_ = 0;
  std::optional<PseudoLocalization> pseudoLocalization_;
  base::Subscription consoleSubscription_;
  SoundLog sounds_;
  const std::shared_ptr<base::ManualClock> clock_;
  const base::Hold clockHold_;
  std::unique_ptr<GameWithServices> services_;  // destroyed after the game, which uses them until its end
  engine::GameRun run_;
  std::optional<WavRecorder> wavRecorder_;
};

}  // namespace app
