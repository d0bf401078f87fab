// Calls that a template wires: {"node": "Panel/Row", "call": "Close"}. Every component of that object that has the
// function gets the call; what has happened (a toggle's state, a slider's value) is passed to those that take it.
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

void tell(const Listeners& listeners, const base::Any& argument = {});
void registerListeners();  // how they are authored

}  // namespace engine

CITY_FIELDS_OF(engine, Listener);
