// Soft colours on the ground of the city: each tile has its own, and they run into each other.
//
//   colors.Show(board.root, {{park.index, {150, 205, 90, 140}}, {factory.index, {120, 105, 160, 140}}});
#pragma once

#include <map>

#include "engine/draw/mesh.h"
#include "engine/scene/object.h"
#include "game/view/tween/tween.h"

namespace game {

class GroundColors {
 public:
  using Colors = std::map<int32_t, engine::Color32>;  // by tile; alpha is the strength
  ~GroundColors() { Hide(); }
  void Show(engine::SceneObject& board, const Colors& colors);
  void Hide();

 private:
  engine::Ref<engine::SceneObject> sheet_;
  Sequence fadeIn_;
};

}  // namespace game
