// A building's reaction to a touch: it shrinks, swells and settles. When new residents move in, it pops up with a
// flash.
#pragma once

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class Bounce final : public engine::Component {
 public:
  static void Begin(engine::SceneObject& object);
  static void Welcome(engine::SceneObject& object);
  void onUpdate() override;

 private:
  float elapsedSeconds_ = -1;
  bool isWelcome_ = false;
};

}  // namespace game

AUTHORED(Bounce);
