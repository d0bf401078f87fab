#include "game/view/camera/gameboard_camera_settings.h"

#include <algorithm>
#include <glm/common.hpp>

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

glm::vec2 GameboardCameraSettings::ClampFocusPoint(const glm::vec2& newFocus, float inside) const {
  const glm::vec2 middle = (Min + Max) * 0.5f, half = glm::max(glm::abs(Max - Min) * 0.5f - inside, 0.0f);
  return glm::clamp(newFocus, middle - half, middle + half);
}

}  // namespace game
