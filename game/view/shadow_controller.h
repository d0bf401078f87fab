// A flat shade on the ground below something that hangs in the air: it goes along and turns with it, but never rises.
//
//   {"name": "Shade", "use": "models/shade", "ShadowController": {"Target": {"node": "Balloon"}, "MirrorScale": true}}
#pragma once

#include <glm/gtc/quaternion.hpp>

#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class ShadowController final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // it has moved by then
  engine::Ref<engine::SceneObject> Target;
  bool MirrorScale = false;  // as large as it, too

  void Follow(engine::SceneObject& target);  // from where both are now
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
  Pose own_, first_, last_;  // its own and the target's at the beginning; the target's as it was seen last
};

}  // namespace game

AUTHORED(ShadowController, Target, MirrorScale);
