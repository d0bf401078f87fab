// An object may consist of many models. This sets a value on all of them, including hidden ones:
//
//   setValue(house, "_Bare", 1.0f);  // shows it unpainted
#pragma once

#include "engine/draw/mesh_renderer.h"
#include "engine/scene/object.h"

namespace engine {

template <class T>
void setValue(const SceneObject& object, std::string_view name, const T& value) {
  const PropertyId id = propertyId(name);
  ValueBlock values;
  object.each<MeshRenderer>(
      [&](MeshRenderer& part) {
        part.read(values);
        values.set(id, value);
        part.write(values);
      },
      Search::All);
}

inline void disableShadows(const SceneObject& object) {
  object.each<MeshRenderer>([](MeshRenderer& part) { part.throwsShadow = false; }, Search::All);
}

}  // namespace engine
