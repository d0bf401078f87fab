/*
 * Turns a zoom value and the authored limits into pitch, field of view, distance and the visible
 * span. Nothing is stored here: GetSpan combines GetDistance with GetFOV, and ZoomToSee searches
 * along GetSpan. GetDistance reads the screen size on each call, so the same zoom can give another
 * result after a resize.
 */
#include "game/view/camera/gameboard_camera_settings.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/trigonometric.hpp>

#include "engine/device/screen.h"
#include "engine/draw/camera.h"

namespace game {

// On a wide screen the town would be a small spot between forests, so there the camera goes nearer to the streets.
constexpr float kWideScreen = 1.6f, kStreetZoom = 0.6f, kWideDistance = 0.65f;

static float between(float from, float to, float share) { return from + (to - from) * share; }

float GameboardCameraSettings::GetPitch(float percent) const {
  return between(maxPitch, minPitch, std::clamp(percent, 0.0f, 1.0f));
}

// Inverse of GetPitch: with limits 10 and 90, a pitch of 70 gives (70 - 90) / (10 - 90) = 0.25.
// Equal limits would divide by zero.
float GameboardCameraSettings::GetPitchPercent(float pitch) const {
  return minPitch == maxPitch ? 0 : std::clamp((pitch - maxPitch) / (minPitch - maxPitch), 0.0f, 1.0f);
}

float GameboardCameraSettings::GetFOV(float zoom) const { return between(minZoomFov, maxZoomFov, fovCurve.at(zoom)); }

float GameboardCameraSettings::GetDistance(float zoom) const {
  const float distance = between(minZoomDistance, maxZoomDistance, distanceCurve.at(zoom));
  const glm::vec2 screen(engine::screenSize());
  // 0 up to a square screen, 1 from 1.6 on. At 1.3 it is 0.5, so a distance of 100 becomes 82.5
  // near the streets.
  const float wide = glm::smoothstep(1.0f, kWideScreen, screen.x / std::max(screen.y, 1.0f));
  return distance * between(1, kWideDistance, wide * glm::smoothstep(0.0f, kStreetZoom, zoom));
}

float GameboardCameraSettings::GetSpan(float zoom) const {
  return GetDistance(zoom) * std::tan(glm::radians(GetFOV(zoom)) / 2);
}

float GameboardCameraSettings::ZoomToSee(float zoom, float times) const {
  constexpr float kZoomStep = 0.005f;
  // Searched in small steps, as the curves have no simple inverse. With `times` at 1 or below, the
  // zoom stays as it is.
  const float wantedSpan = GetSpan(zoom) / times, nearest = std::max(1.0f, distanceCurve.lastTime());
  while (zoom < nearest && GetSpan(zoom) > wantedSpan) zoom += kZoomStep;
  return zoom;
}

glm::vec2 GameboardCameraSettings::ClampFocusPoint(const glm::vec2& newFocus, float inside) const {
  // Accepts the corners in either order. If `inside` exceeds half the land, the range shrinks to
  // its middle.
  const glm::vec2 middle = (Min + Max) * 0.5f, half = glm::max(glm::abs(Max - Min) * 0.5f - inside, 0.0f);
  return glm::clamp(newFocus, middle - half, middle + half);
}

// Zero near the streets.
glm::vec2 GameboardCameraSettings::TowardsShore(float zoom) const {
  constexpr float kShoreEndsZoom = 0.2f;
  return Shore * (1 - glm::smoothstep(0.0f, kShoreEndsZoom, zoom));
}

}  // namespace game
