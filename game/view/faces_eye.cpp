/*
 * Copies the main camera's heading instead of aiming at its position: a forward of (1, 0, 0) gives
 * 90 degrees.
 */
#include "game/view/faces_eye.h"

#include <cmath>
#include <glm/trigonometric.hpp>

#include "engine/scene/object.h"

namespace game {

void FacesEye::onLateUpdate() {
  const engine::Camera* camera = engine::Camera::main();
  if (!camera) return;
  const glm::vec3 ahead = camera->transform().forward();
  transform().setEuler({0, glm::degrees(std::atan2(ahead.x, ahead.z)), lean});
}

}  // namespace game
