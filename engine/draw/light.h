// The scene's light and everything else that all shaders may read.
#pragma once

#include "base/data/field_table.h"
#include "base/data/ordered.h"
#include "engine/draw/values.h"
#include "engine/motion/color.h"
#include "engine/scene/component.h"

namespace engine {

// The sun, which shines along its object's forward direction. This component only holds the authored values; the code
// that sets the look of the scene turns them into global values.
class Light : public Component {
 public:
  Color color;
  float intensity = 1;
};

// Global values that belong to a scene: its haze, its sky. Set when the component is switched on.
class SceneValues : public Component {
 public:
  base::OrderedMap<std::string, glm::vec4> values;
  void onEnabled() override;
};

// Values that hold for every shader of the frame. They begin as the evening light of the board.
ValueBlock& globalValues();

}  // namespace engine

CITY_FIELDS_OF(engine, SceneValues);

CITY_FIELDS_OF(engine, Light);
