// A thing of the board answers a touch: it ducks, swells and stands still again.
#pragma once

#include <glm/vec3.hpp>

#include "engine/scene/component.h"
#include "game/view/shown_board.h"

namespace game {

class Bounce final : public engine::Component {
 public:
  static void Begin(engine::SceneObject& object);
  void onUpdate() override;

 private:
  glm::vec3 rest_{1};
  float elapsed_ = -1;
};

// Whatever stands on the tile bounces, with the sound of its kind.
void AnswerTouch(const ShownBoard& board, const BoardModels& models, TileCoordinates tile);

}  // namespace game

template <>
struct base::Fields<game::Bounce> {
  static constexpr std::span<const Entry> list{};
};
