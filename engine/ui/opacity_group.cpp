#include "engine/ui/opacity_group.h"

#include <glm/common.hpp>

#include "engine/scene/object.h"

namespace engine {

Box Mask::visible() const {
  Box shown{glm::vec2(-1e9f), glm::vec2(1e9f)};
  for (const SceneObject* at = &object(); at; at = at->parent()) {
    const Mask* mask = at->get<Mask>();
    const Rect* rect = mask && mask->enabled() ? at->get<Rect>() : nullptr;
    if (!rect) continue;
    const auto corners = rect->corners();
    shown.low = glm::max(shown.low, glm::vec2(glm::min(corners[0], corners[2])));
    shown.high = glm::min(shown.high, glm::vec2(glm::max(corners[0], corners[2])));
  }
  shown.high = glm::max(shown.low, shown.high);
  return shown;
}

}  // namespace engine

CITY_TABLE_OF(engine, OpacityGroup, field<&T::alpha>("alpha"), field<&T::takesTouches>("takesTouches"));
