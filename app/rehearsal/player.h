// Plays the real game by a script: it moves the time, looks for what the script names, and touches it with fingers that
// take the way of real ones. It touches only what a person could: what is covered, moves or lies off the screen is
// none.
#pragma once

#include <atomic>
#include <glm/vec2.hpp>
#include <memory>
#include <optional>

#include "app/options.h"
#include "app/rehearsal/ear.h"
#include "app/rehearsal/practice_words.h"
#include "app/rehearsal/script.h"
#include "base/tasks/clock.h"
#include "engine/app/game.h"
#include "engine/device/input.h"

namespace engine {
class SceneObject;
}

namespace app {

class Product;

class Player {
 public:
  // What the player keeps between two starts of the program.
  struct Life {
    size_t step = 0;       // the next one of the script
    int64_t rompEnds = 0;  // on that clock; a child that has found the way out comes back
    int64_t clock = 0;     // ticks that have passed since the beginning
    bool started = false;
    bool listens = false;             // the script itself answers the people of the town
    bool isNew = false;               // he has not agreed to anything yet
    bool offline = false;             // no phone reaches the services
    int phone = 0;                    // in his hand; each has its own files, the services are the same for all
    std::atomic<uint64_t> frames{0};  // that have been played; another process looks whether there are more
  };

  // How it shall look.
  struct Look {
    std::string pictures;  // the folder for them; empty: none are kept
    std::string words;     // of another language, see practice_words.h; empty: English
    int notch = 0;         // pixels at the top that belong to a camera; below, a third of them belong to the system
  };

  Player(const Options& options, const std::string& content, const Look& look, Life& life);
  ~Player();

  // Until the script ends, or wants the program to end. Throws what could not be done.
  enum class End { Script, Restart, Kill };
  End play(const std::vector<Step>& script);

 private:
  struct Place {
    glm::vec2 point;                        // pixels from the bottom-left
    engine::SceneObject* object = nullptr;  // none: the ground
  };

  static constexpr double kPatience = 5;  // seconds of the game

  void does(const Step& step);
  void hearOut();
  void follow(const std::string& quest, double seconds);
  void frame(double seconds = 1.0 / 60, bool drawn = false);
  void pass(double seconds);
  void film(double seconds);
  void keepPicture(const std::string& name);
  void leaveFor(double seconds);
  void agree();
  void stand(const std::string& building, const std::string& tile);
  void check(const std::string& building, const std::string& tile) const;

  // ---- fingers.cpp ----
  bool touches(const Step& step);                       // false: it is no step for fingers
  std::optional<Place> look(const Step::Word& word);    // as it is now
  Place find(const Step::Word& word, double patience);  // waits until it is there and stands still
  std::optional<std::string> covered(const Place& place) const;
  void letPass(const Place& place);
  void moveTowards(glm::vec2 point);
  void bring(const std::string& tile, float edge = 0, bool holds = false);
  void tap(const Place& place);
  void drag(glm::vec2 from, glm::vec2 to, double hold, double rest = 0);
  void catchMoving(const std::string& name);
  void pinch(float factor);
  void press(engine::Key key);
  void romp(double seconds, uint64_t luck);
  void post(engine::InputEvent::Kind kind, glm::vec2 at, int finger = 0);

  bool hearing_ = false;
  double filmsEach_ = 0, filmed_ = 0;  // seconds; 0: no film is kept
  bool drags_ = false;                 // what the finger has taken by the roof is led by the roof
  glm::vec3 grip_{0};                  // the ground that it covers then, from the middle of the tile
  glm::vec2 finger_{0};                // of the steps down, to and up
  Life& life_;
  const std::string pictures_;
  const bool notched_;
  std::optional<PracticeWords> words_;
  Ear ear_;
  const std::shared_ptr<base::ManualClock> clock_;
  const base::Hold clockHold_;
  std::unique_ptr<Product> product_;  // its services outlive the game that talks to them
  engine::GameRun run_;
};

}  // namespace app
