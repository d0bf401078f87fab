// Calls functions by name, for templates, widgets and the native side: every component of the object that has such a
// function in its table is called. It is fine if there is none.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/any.h"
#include "engine/scene/ref.h"

namespace engine {

class SceneObject;

// With one argument or none; numbers are converted. Returns how many functions were called.
int callByName(const Ref<SceneObject>& object, std::string_view function, const base::Any& argument = {});
// The same, with an argument created for each function's parameter type; an empty one skips that function.
int callByNameWith(const Ref<SceneObject>& object, std::string_view function,
                   const std::function<base::Any(const base::Type&)>& argument);
// Calls after `seconds` of game time, even while the object is switched off; dropped if the object is destroyed.
void callByNameLater(const Ref<SceneObject>& object, std::string_view function, double seconds,
                     base::Any argument = {});

// `from` as a value of `type`: the same, or a number that fits. Empty when it cannot be one.
base::Any convertedTo(const base::Any& from, const base::Type& type);

class DelayedCalls {
 public:
  // With an empty function name the object is destroyed.
  void add(const Ref<SceneObject>& object, std::string_view function, double due, base::Any argument);
  void runDue();

 private:
  struct Call {
    Ref<SceneObject> object;
    std::string function;
    double due;
    base::Any argument;
  };
  std::vector<Call> calls_;
};

}  // namespace engine
