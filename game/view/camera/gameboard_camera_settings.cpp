#include "game/view/camera/gameboard_camera_settings.h"

#include <algorithm>

namespace game {

static float between(float from, float to, float share) { return from + (to - from) * share; }

float GameboardCameraSettings::GetPitch(float percent) const {
  return between(maxPitch, minPitch, std::clamp(percent, 0.0f, 1.0f));
}

float GameboardCameraSettings::GetPitchPercent(float pitch) const {
  return minPitch == maxPitch ? 0 : std::clamp((pitch - maxPitch) / (minPitch - maxPitch), 0.0f, 1.0f);
}

float GameboardCameraSettings::GetFOV(float zoom) const { return between(minZoomFov, maxZoomFov, fovCurve.at(zoom)); }

float GameboardCameraSettings::GetDistance(float zoom) const {
  return between(minZoomDistance, maxZoomDistance, distanceCurve.at(zoom));
}

glm::vec2 GameboardCameraSettings::ClampFocusPoint(const glm::vec2& newFocus) const {
  const auto [lowX, highX] = std::minmax(Min.x, Max.x);
  const auto [lowY, highY] = std::minmax(Min.y, Max.y);
  return {std::clamp(newFocus.x, lowX, highX), std::clamp(newFocus.y, lowY, highY)};
}

}  // namespace game
