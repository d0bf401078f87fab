// Volumes in the scene that fingers can hit. They serve nothing else.
#pragma once

#include <optional>

#include "base/data/field_table.h"
#include "engine/draw/camera.h"
#include "engine/scene/active.h"
#include "engine/scene/component.h"

namespace engine {

class PickVolume : public Component {
 public:
  glm::vec3 centre{0};  // in the space of its object
  // How far along the ray it is hit.
  virtual std::optional<float> distance(const Ray& ray) const = 0;
  void onEnabled() override;
  void onDisabled() override;
  static Active<PickVolume>& all();

 private:
  friend Active<PickVolume>;
  int place_ = -1;
};

class PickBox : public PickVolume {
 public:
  glm::vec3 size{1};
  std::optional<float> distance(const Ray& ray) const override;
};

class PickSphere : public PickVolume {
 public:
  float radius = 0.5f;  // times the largest scale of its object
  std::optional<float> distance(const Ray& ray) const override;
};

}  // namespace engine

CITY_FIELDS_OF(engine, PickVolume);
CITY_FIELDS_UPON(engine, PickBox, engine::PickVolume);
CITY_FIELDS_UPON(engine, PickSphere, engine::PickVolume);
