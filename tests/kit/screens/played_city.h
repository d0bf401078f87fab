// A player's city on the screen, with all its counters, tools and screens: the session runs without a network.
#pragma once

#include "game/shell/model_root.h"
#include "tests/kit/start/start.h"

namespace kit {

struct PlayedCity : Start {
  // `story`: whoever speaks first is still there.
  explicit PlayedCity(bool story = false);
  void HearOut();                                    // until nobody has anything to say
  engine::SceneObject* find(std::string_view path);  // below the interface's roots

  game::ModelRoot* root = nullptr;
};

}  // namespace kit
