// The whole interface with the shipped templates, records and texts, without a city behind it. Screens open and close
// as they do in the game:
//
//   kit::Screens shown;
//   ShowOutOfCurrency(100);
//   EXPECT_EQ(shown.text("Title"), "Not enough coins");
#pragma once

#include "engine/ui/widgets/interface_steps.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/schedule/timeline.h"
#include "game/shell/model_root.h"
#include "game/shell/texts.h"
#include "game/ui/screens/screen_systems.h"
#include "tests/kit/scene/faults.h"
#include "tests/kit/scene/stage.h"

namespace kit {

struct Screens {
  Screens();

  engine::SceneObject* dialog() const;            // the one on top
  std::string text(std::string_view path) const;  // of a label in it

  Stage stage;
  std::string content;  // made by the build
  Faults faults;
  std::optional<engine::InterfaceSteps> steps;
  std::optional<game::GameTexts> texts;
  game::ProtoDatabase db;
  game::ModelRoot root;
  game::Timeline realtime, bog;
  std::optional<game::ScreenSystems> systems;
  engine::SceneObject* canvas = nullptr;
};

}  // namespace kit
