// Scene objects for the SDK's own components: created by code, they survive scene loads.
#pragma once

#include "engine/scene/world.h"

namespace sdk {

// Throws off the main thread and where no game runs, so that callers can do without the engine.
template <class T>
T& MakePersistentComponent(std::string_view name) {
  engine::SceneObject& object = engine::makeObject(name);
  object.setPersistent(true);
  return object.add<T>();
}

}  // namespace sdk
