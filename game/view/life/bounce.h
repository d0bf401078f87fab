// A thing of the board answers a touch: it ducks, swells and stands still again. When somebody moves in, it pops up with a
// flash. Whatever comes in between, it ends as large as it was.
#pragma once

#include <glm/vec3.hpp>

#include "engine/scene/component.h"
#include "game/view/shown_board.h"

namespace game {

class Bounce final : public engine::Component {
 public:
  static void Begin(engine::SceneObject& object);
  static void Welcome(engine::SceneObject& object);
  void onUpdate() override;

 private:
  static Bounce& of(engine::SceneObject& object);
  glm::vec3 rest_{1};
  engine::RoutineRef pop_;
  float elapsed_ = -1;
};

// Whatever stands on the tile bounces, with the sound of its kind.
void AnswerTouch(const ShownBoard& board, const BoardModels& models, TileCoordinates tile);

}  // namespace game

template <>
struct base::Fields<game::Bounce> {
  static constexpr std::span<const Entry> list{};
};
