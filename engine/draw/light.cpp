/*
 * Keeps a single block of shader values for the whole process, built with the evening light on
 * first use and overwritten name by name when a SceneValues is enabled.
 */
#include "engine/draw/light.h"

#include "engine/draw/frame.h"

namespace engine {

void SceneValues::onEnabled() {
  for (const auto& [name, value] : values) globalValues().set(propertyId(name), value);
}

ValueBlock& globalValues() {
  static ValueBlock values = [] {
    ValueBlock result;
    setEveningLight(result);
    return result;
  }();
  return values;
}

}  // namespace engine

CITY_TABLE_OF(engine, SceneValues, field<&T::values>("values"));
CITY_TABLE_OF(engine, Light, field<&T::color>("color"), field<&T::intensity>("intensity"));
