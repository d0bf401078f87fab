// Calls defined in templates: {"node": "Panel/Row", "call": "Close"}. Every component of that object with this function
// is called; functions with a parameter get the value, such as a toggle's state or a slider's value.
#pragma once

#include <string>
#include <vector>

#include "base/data/field_table.h"
#include "engine/scene/messages.h"
#include "engine/scene/object.h"

namespace engine {

struct Listener {
  Ref<SceneObject> node;
  std::string call;
  friend bool operator==(const Listener&, const Listener&) = default;
};
using Listeners = std::vector<Listener>;

void callAll(const Listeners& listeners, const base::Any& argument = {});
void registerListeners();  // lets templates contain them

}  // namespace engine

CITY_FIELDS_OF(engine, Listener);
