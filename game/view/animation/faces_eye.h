// Rotates an object around the vertical axis towards the board's camera, so that signs are readable.
#pragma once

#include "engine/draw/camera.h"
#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class FacesEye final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // runs after the camera has moved
  void onStarted() override { onLateUpdate(); }
  void onLateUpdate() override;
  float lean = 0;  // sideways tilt in degrees
};

}  // namespace game

AUTHORED(FacesEye);
