// Restricts what the player can touch while a screen or hint is open. To restrict input, set a function here; an empty
// function, or one that returns null, restricts nothing.
#pragma once

#include <functional>
#include <vector>

#include "engine/ui/pointer/pointer_handlers.h"

namespace game {

enum class InputRole { Press, Release, Click, AntiClick, Hold, DragStart, DragMove, DragStop, TwistPinch, TiltPeek };

struct InputLimits {
  using Roots = std::vector<engine::Ref<engine::SceneObject>>;  // these objects and everything below them

  std::function<const Roots*()> ScreenUI;  // touchable parts of the top screen
  std::function<const Roots*()> HintUI;    // touchable parts named by quest hints
  // Set by the top screen.
  std::function<bool(InputRole role, engine::SceneObject& object)> Filter;

  const Roots* ScreenObjects() const { return ScreenUI ? ScreenUI() : nullptr; }
  const Roots* HintObjects() const { return HintUI ? HintUI() : nullptr; }
};

}  // namespace game
