// A thing of the city is made of many models. This gives a value to all of them, also to those that are hidden now:
//
//   setValue(house, "_Bare", 1.0f);  // as if nobody had painted it yet
#pragma once

#include "engine/draw/mesh_renderer.h"
#include "engine/scene/object.h"

namespace game {

template <class T>
void setValue(const engine::SceneObject& thing, std::string_view name, const T& value) {
  const engine::PropertyId id = engine::propertyId(name);
  engine::ValueBlock values;
  thing.each<engine::MeshRenderer>(
      [&](engine::MeshRenderer& part) {
        part.read(values);
        values.set(id, value);
        part.write(values);
      },
      engine::Search::All);
}

inline void throwNoShadow(const engine::SceneObject& thing) {
  thing.each<engine::MeshRenderer>([](engine::MeshRenderer& part) { part.throwsShadow = false; }, engine::Search::All);
}

}  // namespace game
