/*
 * Keeps the list of enabled pick boxes and measures how far along a ray each one is hit.
 */
#include "engine/ui/pointer/pick.h"

#include <glm/common.hpp>

#include "engine/draw/mesh.h"
#include "engine/scene/object.h"

namespace engine {

ActiveList<PickBox>& PickBox::all() {
  static ActiveList<PickBox> boxes;
  return boxes;
}
void PickBox::onEnabled() { all().add(*this); }
void PickBox::onDisabled() { all().remove(*this); }

std::optional<float> PickBox::distance(const Ray& ray) const {
  // The absolute value keeps the low corner below the high one even for a negative size.
  const glm::vec3 half = glm::abs(size) / 2.0f;
  return ray.in(transform()).distanceTo({centre - half, centre + half});
}

}  // namespace engine

CITY_TABLE_OF(engine, PickBox, field<&T::centre>("centre"), field<&T::size>("size"));
