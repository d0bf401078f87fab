// Where something is in interface units: a place of the city, and the point at which a hand touches an object.
#pragma once

#include "engine/draw/camera.h"
#include "engine/scene/object.h"
#include "engine/ui/rect.h"
#include "game/ui/context/ui_context.h"

namespace game {

// Converts a point of the city to interface units.
inline glm::vec3 CityToInterface(const glm::vec3& inCity) {
  const UIContext& context = UIContext::Instance();
  if (!context.UICamera || !context.CityCamera) return inCity;
  const glm::vec3 screen = context.CityCamera->worldToScreen(inCity);
  return glm::vec3(glm::vec2(context.UICamera->screenToWorld(glm::vec3(glm::vec2(screen), 0))), 0);
}

// Where a hand touches an object of the city or the interface without covering its text: in the lower part of a tall
// piece, and at the front of a wide one.
struct HandPose {
  glm::vec3 at;
  float turn = 0;  // degrees; the hand comes from the lower right, or from above if turned
};
inline HandPose HandPoseOn(const engine::SceneObject& piece) {
  const auto* rect = piece.get<engine::Rect>();
  if (!rect) return {CityToInterface(piece.transform().position())};
  const auto corners = rect->corners();
  const bool isWide = rect->size().x > 2 * rect->size().y;
  const glm::vec2 share = isWide ? glm::vec2(0.82f, 0.4f) : glm::vec2(0.5f, 0.6f);
  return {glm::mix(glm::mix(corners[0], corners[3], share.x), glm::mix(corners[1], corners[2], share.x), share.y),
          isWide ? 0.0f : 90.0f};
}

}  // namespace game
