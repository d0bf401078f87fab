// Keeps a piece of the interface over a thing of the city.
#pragma once

#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

// Where a thing of the city, or of the interface, is seen on the interface.
glm::vec3 placeOnInterface(const engine::SceneObject& object, const glm::vec3& offset = glm::vec3(0));

class ViewportFollower : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // the camera has moved by then
  engine::Ref<engine::SceneObject> target;
  glm::vec3 theirOffset{0}, myOffset{0};  // from the thing, in the city; from where it is seen, on the interface
  virtual bool UpdatePosition();          // false: the thing or a camera has gone
  void onLateUpdate() override { UpdatePosition(); }
};

}  // namespace game

AUTHORED(ViewportFollower, target, theirOffset, myOffset);
