/*
 * Places the camera from a focus on the ground, a distance and a yaw. zoom and lookAt set wishes
 * that onLateUpdate approaches, while drag moves focus and wish together, so that the ground does
 * not lag behind the finger; stand turns the values into a transform.
 */
#include "game/play/city_eye.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"

namespace game {

namespace {
constexpr float kGlide = 9;                       // of what is left, each second
constexpr float kNearPitch = 28, kFarPitch = 51;  // degrees down
}  // namespace

glm::vec3 CityEye::within(const glm::vec3& place) const {
  return {std::clamp(place.x, -bounds, bounds), 0, std::clamp(place.z, -bounds, bounds)};
}

void CityEye::onStarted() {
  camera_ = object().get<engine::Camera>();
  wished_ = focus = within(focus);
  wishedDistance_ = distance;
  stand();
}

std::optional<glm::vec3> CityEye::groundAt(const glm::vec2& screenPoint) const {
  if (!camera_) return std::nullopt;
  const engine::Ray ray = camera_->ray(screenPoint);
  if (ray.direction.y >= -0.001f) return std::nullopt;  // into the sky
  // The ground is the plane y = 0: from a height of 10 with a downward direction of -0.5, this
  // goes 20 along the ray.
  return ray.from - ray.direction * (ray.from.y / ray.direction.y);
}

void CityEye::drag(const glm::vec2& from, const glm::vec2& to) {
  const auto before = groundAt(from), after = groundAt(to);
  if (!before || !after) return;
  wished_ = focus = within(focus + *before - *after);
  stand();
}

void CityEye::zoom(float factor) { wishedDistance_ = std::clamp(wishedDistance_ * factor, nearest, farthest); }

void CityEye::onLateUpdate() {
  // The exponential makes the glide independent of the frame rate.
  const float share = 1 - std::exp(-kGlide * static_cast<float>(engine::frameTime().realDelta));
  focus += (wished_ - focus) * share;
  distance += (wishedDistance_ - distance) * share;
  stand();
}

void CityEye::stand() {
  const float height = std::clamp((distance - nearest) / (farthest - nearest), 0.0f, 1.0f);
  // At the default limits a distance of 26.25 gives a height of 0.25, a root of 0.5 and a pitch of
  // 39.5 degrees.
  const float pitch = kNearPitch + (kFarPitch - kNearPitch) * std::sqrt(height);
  transform().setEuler({pitch, yaw, 0});
  transform().setPosition(focus - transform().forward() * distance);
}

}  // namespace game
