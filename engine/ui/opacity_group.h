// Components that affect all graphics below their object.
#pragma once

#include "base/data/field_table.h"
#include "engine/scene/component.h"
#include "engine/ui/rect.h"

namespace engine {

// Opacity of the whole subtree.
class OpacityGroup : public Component {
 public:
  float alpha = 1;
  bool takesTouches = true;  // false: nothing below it takes touches
};

// Shows only what lies inside its rectangle, which should not be turned.
class Mask : public Component {};

}  // namespace engine

CITY_FIELDS_OF(engine, OpacityGroup);
CITY_FIELDS_OF(engine, Mask);
