// Keeps a piece of the interface over an object in the city.
#pragma once

#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

// The position on the interface at which an object of the city, or of the interface, is seen.
glm::vec3 PositionOnInterface(const engine::SceneObject& object, const glm::vec3& offset = glm::vec3(0));

class ViewportFollower : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // after the camera has moved
  engine::Ref<engine::SceneObject> target;
  glm::vec3 theirOffset{0}, myOffset{0};  // in the city, from the target; on the interface, from where that is seen
  virtual bool UpdatePosition();          // false: the target or a camera is gone
  void onLateUpdate() override { UpdatePosition(); }
};

}  // namespace game

AUTHORED(ViewportFollower, target, theirOffset, myOffset);
