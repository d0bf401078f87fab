// A flat shadow on the ground below an object in the air: it moves and rotates with the object, but never rises.
//
//   {"name": "Shade", "use": "models/shade", "ShadowController": {"Target": {"node": "Balloon"}, "MirrorScale": true}}
#pragma once

#include <glm/gtc/quaternion.hpp>

#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class ShadowController final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // runs after the target has moved
  engine::Ref<engine::SceneObject> Target;
  bool MirrorScale = false;  // also copy the target's scale

  void Follow(engine::SceneObject& target);  // starts from their current positions
  void onCreated() override;
  void onLateUpdate() override;

 private:
  struct Pose {
    glm::vec3 position{0};
    glm::quat rotation{1, 0, 0, 0};
    glm::vec3 scale{0};
    friend bool operator==(const Pose&, const Pose&) = default;
  };
  static Pose poseOf(const engine::Transform& transform);
  Pose initialPose_, initialTargetPose_, lastTargetPose_;
};

}  // namespace game

AUTHORED(ShadowController, Target, MirrorScale);
