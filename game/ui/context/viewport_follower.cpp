#include "game/ui/context/viewport_follower.h"

#include "engine/ui/canvas.h"
#include "game/ui/context/ui_context.h"

namespace game {

using engine::SceneObject;
using glm::vec3;

glm::vec3 placeOnInterface(const SceneObject& object) {
  const vec3 at = object.transform().position();
  const UIContext& context = UIContext::Instance();
  const bool inside = context.UICamera && engine::cameraOf(object) == context.UICamera.get();
  return inside ? at : placeOnInterface(at);
}

vec3 placeOnInterface(const vec3& inCity) {
  const UIContext& context = UIContext::Instance();
  if (!context.UICamera || !context.CityCamera) return inCity;
  const vec3 screen = context.CityCamera->worldToScreen(inCity);
  return vec3(glm::vec2(context.UICamera->screenToWorld(vec3(glm::vec2(screen), 0))), 0);
}

bool ViewportFollower::UpdatePosition() {
  const UIContext& context = UIContext::Instance();
  if (!target || !context.UICamera || !context.CityCamera) return false;
  vec3 place = placeOnInterface(*target) + myOffset;
  place.z = 0;
  transform().setPosition(place);
  return true;
}

}  // namespace game
