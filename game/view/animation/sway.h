// What small things do when they are touched: lamps and trees sway, people and animals hop, and may also turn to the
// player:
//
//   {"name": "Duck", "use": "models/duck", "Sway": {"hop": 0.1, "turns": true, "sound": "TapAnimal"}}
#pragma once

#include <glm/gtc/quaternion.hpp>
#include <optional>
#include <string>

#include "engine/scene/component.h"

namespace game {

class Sway final : public engine::Component {
 public:
  float hop = 0;  // height in tiles; 0: it sways
  bool turns = false;
  std::string sound = "Knock";

  void onCreated() override { setUpdates(Updates::None); }
  void onUpdate() override;
  void Touch(const glm::vec3& cameraDirection);

 private:
  bool animateSway(float seconds);  // false when it has ended
  bool animateHop(float seconds);

  std::optional<float> touchedSeconds_;  // since the touch; empty: at rest
  glm::quat restRotation_{1, 0, 0, 0};
  glm::vec3 restPosition_{0}, cameraDirection_{0, 0, 1};
};

}  // namespace game

template <>
struct base::Fields<game::Sway> {
  using S = game::Sway;
  static constexpr Entry list[] = {field<&S::hop>("hop"), field<&S::turns>("turns"), field<&S::sound>("sound")};
};
