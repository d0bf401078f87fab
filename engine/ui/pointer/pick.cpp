#include "engine/ui/pointer/pick.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/scene/object.h"

namespace engine {

Active<PickBox>& PickBox::all() {
  static Active<PickBox> boxes;
  return boxes;
}
void PickBox::onEnabled() { all().add(*this); }
void PickBox::onDisabled() { all().remove(*this); }

std::optional<float> PickBox::distance(const Ray& ray) const {
  // In the object's own space the box is axis-aligned, and distances along the ray keep their scale.
  const glm::mat4 toLocal = transform().inverse();
  const glm::vec3 from = glm::vec3(toLocal * glm::vec4(ray.from, 1)) - centre,
                  along = toLocal * glm::vec4(ray.direction, 0);
  float enter = 0, leave = 1e9f;
  for (int axis = 0; axis < 3; ++axis) {
    const float half = std::abs(size[axis]) / 2;
    if (std::abs(along[axis]) < 1e-12f) {
      if (std::abs(from[axis]) > half) return std::nullopt;
      continue;
    }
    const float a = (-half - from[axis]) / along[axis], b = (half - from[axis]) / along[axis];
    enter = std::max(enter, std::min(a, b));
    leave = std::min(leave, std::max(a, b));
  }
  return enter <= leave ? std::optional(enter) : std::nullopt;
}

}  // namespace engine

CITY_TABLE_OF(engine, PickBox, field<&T::centre>("centre"), field<&T::size>("size"));
