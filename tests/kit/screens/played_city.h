// A player's city on the screen, with all its counters, tools and screens: the session runs without a network.
#pragma once

#include "base/io/files.h"
#include "engine/ui/widgets/interface_steps.h"
#include "game/shell/model_root.h"
#include "game/shell/texts.h"
#include "tests/kit/scene/stage.h"

namespace kit {

struct PlayedCity {
  PlayedCity();
  engine::SceneObject* find(std::string_view path);  // below the interface's roots

  Stage stage;
  engine::InterfaceSteps interface { *stage.app };
  base::TempFolder folder;
  std::optional<game::GameTexts> texts;
  game::ModelRoot* root = nullptr;
};

}  // namespace kit
