/*
 * Converts a position in the city to the place on the interface where it is seen, by way of screen
 * coordinates, and keeps a component there on each late update.
 */
#include "game/ui/context/viewport_follower.h"

#include "engine/ui/canvas.h"
#include "game/ui/context/ui_context.h"

namespace game {

using engine::SceneObject;
using glm::vec3;

glm::vec3 PositionOnInterface(const SceneObject& object, const vec3& offset) {
  // Added before projection, so the offset is measured in the target's world and its size on
  // screen changes with the city camera's zoom.
  const vec3 position = object.transform().position() + offset;
  const UIContext& context = UIContext::Instance();
  const bool isInside = context.UICamera && engine::cameraOf(object) == context.UICamera.get();
  // Objects that the UI camera shows are already in interface coordinates. Without both cameras no
  // conversion is possible, and the plain position is returned.
  if (isInside || !context.UICamera || !context.CityCamera) return position;
  const vec3 screen = context.CityCamera->worldToScreen(position);
  // The depth from the city camera is dropped, as it means nothing to the UI camera.
  return vec3(glm::vec2(context.UICamera->screenToWorld(vec3(glm::vec2(screen), 0))), 0);
}

bool ViewportFollower::UpdatePosition() {
  const UIContext& context = UIContext::Instance();
  if (!target || !context.UICamera || !context.CityCamera) return false;
  // myOffset comes after the conversion and so stays the same in interface units.
  vec3 position = PositionOnInterface(*target, theirOffset) + myOffset;
  // Needed for targets on the interface, whose position comes back with its own z.
  position.z = 0;
  transform().setPosition(position);
  return true;
}

}  // namespace game
