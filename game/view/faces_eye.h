// Turns about the vertical towards the board's camera, for signs that want to be read.
#pragma once

#include "engine/draw/camera.h"
#include "engine/scene/component.h"

namespace game {

class FacesEye final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // the camera has moved by then
  void onStarted() override { onLateUpdate(); }
  void onLateUpdate() override;
  float lean = 0;  // degrees, to its side
};

}  // namespace game

template <>
struct base::Fields<game::FacesEye> {
  static constexpr std::span<const Entry> list{};
};
