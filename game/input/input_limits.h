// What screens and hints leave the player to touch. Whoever restricts input puts his function here; an empty one, or
// the answer "none", restricts nothing.
#pragma once

#include <functional>
#include <vector>

#include "engine/ui/pointer/roles.h"
#include "game/city/board/tile_getter.h"

namespace game {

enum class InputRole { Press, Release, Click, AntiClick, Hold, DragStart, DragMove, DragStop, TwistPinch, TiltPeek };

struct InputLimits {
  using Roots = std::vector<engine::Ref<engine::SceneObject>>;  // they and all below them

  std::function<const Roots*()> ScreenUI;  // of the screen on top
  std::function<const Roots*()> HintUI;    // of the hints of quests
  std::function<const TileSet*()> HintTiles;
  std::function<bool(InputRole role, engine::SceneObject& object)> Filter;  // of the screen on top

  const Roots* screenUI() const { return ScreenUI ? ScreenUI() : nullptr; }
  const Roots* hintUI() const { return HintUI ? HintUI() : nullptr; }
  const TileSet* hintTiles() const { return HintTiles ? HintTiles() : nullptr; }
};

}  // namespace game
