#pragma once

#include "engine/draw/camera.h"
#include "game/ui/context/ui_context.h"

namespace game {

// Where a point of the city is seen on the interface.
inline glm::vec3 boardPoint(const glm::vec3& inCity) {
  const UIContext& context = UIContext::Instance();
  if (!context.UICamera || !context.CityCamera) return inCity;
  const glm::vec3 screen = context.CityCamera->worldToScreen(inCity);
  return glm::vec3(glm::vec2(context.UICamera->screenToWorld(glm::vec3(glm::vec2(screen), 0))), 0);
}

}  // namespace game
