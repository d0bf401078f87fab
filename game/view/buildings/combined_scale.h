// Combines the scales that several effects give a building, which may be touched, held, folded away and growing at the
// same time. Each effect sets its own scale; they are multiplied, and an effect that ends leaves nothing behind.
//
//   CombinedScale::Set(house, CombinedScale::Cause::Hold, {1, 1.08f, 1});
//   CombinedScale::Set(house, CombinedScale::Cause::Hold);  // as it was
#pragma once

#include <array>
#include <glm/vec3.hpp>

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class CombinedScale final : public engine::Component {
 public:
  enum class Cause : uint8_t { Growing, Merging, Hold, Touch, Folding, Importance };
  static void Set(engine::SceneObject& object, Cause cause, const glm::vec3& size = glm::vec3(1));
  static glm::vec3 Get(const engine::SceneObject& object, Cause cause);

 private:
  glm::vec3 baseScale_{1};
  std::array<glm::vec3, 6> sizes_{glm::vec3(1), glm::vec3(1), glm::vec3(1), glm::vec3(1), glm::vec3(1), glm::vec3(1)};
};

}  // namespace game

AUTHORED(CombinedScale);
