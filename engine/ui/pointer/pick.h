// Boxes that make objects of the scene tappable. They neither collide nor move anything.
#pragma once

#include <optional>

#include "base/data/field_table.h"
#include "engine/draw/camera.h"
#include "engine/scene/active.h"
#include "engine/scene/component.h"

namespace engine {

class PickBox final : public Component {
 public:
  glm::vec3 centre{0}, size{1};  // in its object's space
  // The distance along the ray to the hit, if any.
  std::optional<float> distance(const Ray& ray) const;
  void onEnabled() override;
  void onDisabled() override;
  static ActiveList<PickBox>& all();

 private:
  friend ActiveList<PickBox>;
  int activeIndex_ = -1;
};

}  // namespace engine

CITY_FIELDS_OF(engine, PickBox);
