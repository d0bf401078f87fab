// What a removed bubble leaves behind: its picture, which shrinks away over the same place in the city.
//
//   LeavingBubble::Begin(bubble, place);
#pragma once

#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class LeavingBubble final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;   // the camera has moved by then
  static constexpr float kSeconds = 0.2f, kSecondsWithScreen = 0.1f;  // alone; when a screen opens or closes

  // Removes the behaviour of `bubble` at once, as what it shows may no longer exist; only the graphics stay.
  static void Begin(engine::SceneObject& bubble, const glm::vec3& position, float seconds = kSeconds);
  void onLateUpdate() override;

 private:
  static std::optional<glm::vec3> screenPositionOf(const glm::vec3& position);
  glm::vec3 place_{0}, offset_{0}, scale_{1};  // `offset_`: from the place to the bubble, in interface units
  float seconds_ = kSeconds, shareLeft_ = 1;
};

}  // namespace game

AUTHORED(LeavingBubble);
