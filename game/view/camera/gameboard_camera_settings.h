// Settings of the board's camera, authored in the scene. Zoom goes from 0, the whole board, to 1, a single street.
#pragma once

#include <glm/vec2.hpp>

#include "engine/motion/curve.h"
#include "engine/scene/component.h"

namespace game {

class GameboardCameraSettings final : public engine::Component {
 public:
  glm::vec2 Min{0}, Max{0};  // corners of the land that can be looked at
  glm::vec2 Shore{0};        // tiles by which the zoomed-out view moves towards the sea
  float minZoomFov = 0, maxZoomFov = 180;
  engine::Curve fovCurve;
  float minPitch = 10, maxPitch = 90;  // degrees downwards
  float pitchSpeed = 1;                // for tilting with two fingers
  engine::Curve pitchByZoom;           // degrees, before the player's own tilt. Empty: zooming does not tilt
  float minZoomDistance = 100, maxZoomDistance = 100;
  engine::Curve distanceCurve;
  float StartingZoom = 0.5f, StartingYaw = 0;

  float GetPitch(float percent) const;  // 0: looking straight down
  float GetPitchPercent(float pitch) const;
  float GetFOV(float zoom) const;
  float GetDistance(float zoom) const;
  float GetSpan(float zoom) const;  // half the height of the picture at the focus, in tiles
  // Zoom at which things look `times` as large as at `zoom`, within the limits.
  float ZoomToSee(float zoom, float times) const;
  glm::vec2 ClampFocusPoint(const glm::vec2& newFocus, float inside = 0) const;  // `inside`: tiles from the border
  glm::vec2 TowardsShore(float zoom) const;
};

}  // namespace game

template <>
struct base::Fields<game::GameboardCameraSettings> {
  using S = game::GameboardCameraSettings;
  static constexpr Entry list[] = {field<&S::Min>("Min"),
                                   field<&S::Max>("Max"),
                                   field<&S::Shore>("Shore"),
                                   field<&S::minZoomFov>("minZoomFov"),
                                   field<&S::maxZoomFov>("maxZoomFov"),
                                   field<&S::fovCurve>("fovCurve"),
                                   field<&S::minPitch>("minPitch"),
                                   field<&S::maxPitch>("maxPitch"),
                                   field<&S::pitchSpeed>("pitchSpeed"),
                                   field<&S::pitchByZoom>("pitchByZoom"),
                                   field<&S::minZoomDistance>("minZoomDistance"),
                                   field<&S::maxZoomDistance>("maxZoomDistance"),
                                   field<&S::distanceCurve>("distanceCurve"),
                                   field<&S::StartingZoom>("StartingZoom"),
                                   field<&S::StartingYaw>("StartingYaw")};
};
