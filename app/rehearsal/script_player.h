// Plays the real game from a script: it advances the time, finds what the script names, and touches it through the
// normal input. It touches only what a person could: things that are covered, moving or off the screen do not count.
#pragma once

#include <atomic>
#include <glm/vec2.hpp>
#include <memory>
#include <optional>
#include <string_view>
#include <unordered_map>

#include "app/options.h"
#include "app/rehearsal/pseudo_localization.h"
#include "app/rehearsal/script.h"
#include "app/rehearsal/sound_log.h"
#include "app/rehearsal/tape.h"
#include "base/tasks/clock.h"
#include "engine/app/game.h"
#include "engine/device/input.h"

namespace engine {
class SceneObject;
}

namespace app {

class GameWithServices;

class ScriptPlayer {
 public:
  // The player's state that survives a restart of the program.
  struct RehearsalState {
    size_t step = 0;       // index of the next step
    int64_t rompEnds = 0;  // when the current random touches end, by `clock`; they continue after a restart
    int64_t clock = 0;     // ticks that have passed since the beginning
    bool started = false;
    bool scriptAnswersSpeakers = false;  // the script itself answers people who speak to the player
    bool isNew = false;                  // the terms are not accepted yet
    bool offline = false;                // no phone reaches the services
    double answerDelaySeconds = 0;       // how long the services take for each answer
    int phone = 0;                       // the device in use; each has its own files, the services are shared
    std::atomic<uint64_t> frames{0};     // frames played; the watching process checks that it rises
  };

  // What the rehearsal shows and records.
  struct Setup {
    std::string pictures;  // folder for screenshots; empty: none are saved
    std::string words;     // of another language, see pseudo_localization.h; empty: English
    double tape = 0;       // seconds of sound to save beside them
    int notch = 0;         // height of a camera notch in pixels; the home bar at the bottom gets a third of it
  };

  ScriptPlayer(const Options& options, const std::string& content, const Setup& setup, RehearsalState& state);
  ~ScriptPlayer();

  // Plays until the script ends, or asks for a restart or kill. Throws if a step cannot be done.
  enum class End { Script, Restart, Kill };
  End play(const std::vector<Step>& script);

 private:
  struct Place {
    glm::vec2 point;                        // pixels from the bottom-left
    engine::SceneObject* object = nullptr;  // null: the ground
  };

  static constexpr double kPatienceSeconds = 5;  // in game seconds

  static const std::unordered_map<std::string_view, void (*)(ScriptPlayer&, const Step&)> kSteps;  // by their verb
  void runStep(const Step& step);
  void answerSpeakers();
  void follow(const std::string& quest, double seconds);
  void runFrame(double seconds = 1.0 / 60, bool drawn = false);
  void passTime(double seconds);
  void film(double seconds);
  void saveScreenshot(const std::string& name);
  void leaveFor(double seconds);
  void delayAnswers() const;
  void waitForEqualSaves();
  void placeBuilding(const std::string& building, const std::string& tile);
  void checkBuilding(const std::string& building, const std::string& tile) const;

  // ---- fingers.cpp ----
  bool runTouchStep(const Step& step);  // false: not a touch step
  std::optional<Place> findNow(const Step::Word& word);
  Place find(const Step::Word& word, double patience);  // waits until it is there and stands still
  std::optional<std::string> whatCovers(const Place& place) const;
  void waitForPassersby(const Place& place);
  void checkTouchSizes();
  void moveTowards(glm::vec2 point);
  void bringIntoView(const std::string& tile, float edge = 0, bool holds = false);
  void tap(const Place& place);
  void drag(glm::vec2 from, glm::vec2 to, double holdSeconds, double restSeconds = 0);
  void catchMoving(const std::string& name);
  void pinch(float factor);
  void press(engine::Key key);
  void romp(double seconds, uint64_t seed);
  void postTouch(engine::InputEvent::Kind kind, glm::vec2 position, int finger = 0);

  bool isAnswering_ = false;
  bool checksTouchSizes_ = false;   // each picture also checks the sizes of what can be touched
  double filmIntervalSeconds_ = 0;  // 0: no film
  double secondsSinceFilmPicture_ = 0;
  bool isDragging_ = false;      // a building is being dragged by its roof
  glm::vec3 grip_{0};            // where the finger then points on the ground, relative to the middle of the tile
  glm::vec2 fingerPosition_{0};  // its position during the steps down, to and up
  RehearsalState& state_;
  const std::string pictures_;
  const bool hasNotch_;
  std::optional<PseudoLocalization> pseudoLocalization_;
  base::Subscription faults_;
  SoundLog soundLog_;
  const std::shared_ptr<base::ManualClock> clock_;
  const base::Hold clockHold_;
  std::unique_ptr<GameWithServices> game_;  // destroyed last: its services must outlive the game
  engine::GameRun run_;
  std::optional<Tape> tape_;
};

}  // namespace app
