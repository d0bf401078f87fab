#include "engine/ui/opacity_group.h"

#include <glm/common.hpp>

#include "engine/scene/object.h"

namespace engine {

Box Mask::visible() const {
  Box area{glm::vec2(-1e9f), glm::vec2(1e9f)};
  for (const SceneObject* ancestor = &object(); ancestor; ancestor = ancestor->parent()) {
    const Mask* mask = ancestor->get<Mask>();
    const Rect* rect = mask && mask->enabled() ? ancestor->get<Rect>() : nullptr;
    if (!rect) continue;
    const auto corners = rect->corners();
    area.low = glm::max(area.low, glm::vec2(glm::min(corners[0], corners[2])));
    area.high = glm::min(area.high, glm::vec2(glm::max(corners[0], corners[2])));
  }
  area.high = glm::max(area.low, area.high);
  return area;
}

}  // namespace engine

CITY_TABLE_OF(engine, OpacityGroup, field<&T::alpha>("alpha"), field<&T::takesTouches>("takesTouches"));
