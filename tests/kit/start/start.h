// The game as a player starts it: from its first scene on, with the content that comes with it. Only its sounds are
// silent.
//
//   kit::Start start;
//   game::ModelRoot& root = start.play();
#pragma once

#include "base/io/files.h"
#include "base/io/idle.h"
#include "engine/ui/widgets/interface_steps.h"
#include "game/entry/game_locations.h"
#include "game/shell/model_root.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/wait.h"

namespace kit {

class Start {
 public:
  explicit Start(const base::LocalAddress& services = {});
  ~Start();
  void begin();             // a new start on the same device
  void end();               // the player closes the game
  game::ModelRoot& play();  // until the player has a city
  // The game may restart by itself. If the test does not expect that, `run` throws, as the test's references are
  // invalid.
  void expectRestart() { expectedRoot_ = nullptr; }
  game::ModelRoot& waitForCity();  // after that restart
  template <class Until>
  void run(Until until, Place place = Place::current()) {
    // The realtime connection has no answers to wait for, but must not seem dead while messages are on their way. On a
    // busy machine each pause takes long, so there are few.
    constexpr int kFramesAtOnce = 10;
    for (const WaitLimit limit(place, describeScreen); !until(); limit.check()) {
      base::waitUntilIdle();
      stage.frame(0.01);
      if (expectedRoot_ && expectedRoot_ != game::ModelRoot::Current())
        throw base::BadOperation("The game has restarted unexpectedly.");
      if (locations.services && ++frames_ % kFramesAtOnce == 0)
        std::this_thread::sleep_for(std::chrono::microseconds(500) * kFramesAtOnce);
    }
  }

  static std::string describeScreen();  // names the open screen, for errors

  // ---- the dialog on top: these wait until it has what they need ----
  engine::SceneObject& awaitWidget(std::string_view path, Place place = Place::current());
  void awaitWords(std::string_view words, Place place = Place::current());  // in its text
  void press(std::string_view button, Place place = Place::current());
  void fillIn(std::string_view field, const std::string& text, Place place = Place::current());

  bool acceptedTerms = true;  // the terms are accepted before the player is asked
  Stage stage;
  std::optional<engine::InterfaceSteps> interface;
  base::TempFolder player;
  game::GameLocations locations;

 private:
  int frames_ = 0;
  const game::ModelRoot* expectedRoot_ = nullptr;  // used by the test
};

}  // namespace kit
