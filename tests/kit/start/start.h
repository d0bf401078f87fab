// The game as a player starts it: from its first scene on, with the content that comes with it.
//
//   kit::Start start;
//   game::ModelRoot& root = start.play();
#pragma once

#include "base/io/files.h"
#include "base/io/quiet.h"
#include "engine/ui/widgets/interface_steps.h"
#include "game/entry/game_component.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/wait.h"

namespace kit {

class Start {
 public:
  explicit Start(int servicesPort = 0);
  ~Start();
  void begin();             // a new start on the same device
  void end();               // the player closes the game
  game::ModelRoot& play();  // until the player has his city
  template <class Until>
  void run(Until until, Place place = Place::current()) {
    const auto step = [this] {
      base::awaitQuiet();
      stage.frame(0.01);
      // The realtime line has no answers to wait for; it must not seem dead while its words are on their way.
      if (places.servicesPort != 0) std::this_thread::sleep_for(std::chrono::microseconds(500));
    };
    waitUntil(until, step, place);
  }

  bool agreed = true;  // he has accepted the terms before he is asked
  Stage stage;
  std::optional<engine::InterfaceSteps> interface;
  base::TempFolder player;
  game::Places places;
};

}  // namespace kit
