/*
 * Gives an object the compass direction of the main camera's view, ignoring the camera's pitch.
 */
#include "game/view/animation/faces_eye.h"

#include <cmath>
#include <glm/trigonometric.hpp>

#include "engine/scene/object.h"

namespace game {

void FacesEye::onLateUpdate() {
  const engine::Camera* camera = engine::Camera::main();
  if (!camera) return;
  const glm::vec3 forward = camera->transform().forward();
  // A camera looking along +x gives 90 degrees.
  transform().setEuler({0, glm::degrees(std::atan2(forward.x, forward.z)), lean});
}

}  // namespace game
