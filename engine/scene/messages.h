// Functions called by name, as templates, widgets and the native side ask for them: every component of the object that
// lists such a function in its table gets the call. Nobody there is fine.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/any.h"
#include "engine/scene/ref.h"

namespace engine {

class SceneObject;

// Without or with one argument; numbers fit each other. Answers how many were called.
int send(const Ref<SceneObject>& object, std::string_view function, const base::Any& argument = {});
// The same for callers that make the argument as the function wants it; an empty one leaves that function alone.
int sendWith(const Ref<SceneObject>& object, std::string_view function,
             const std::function<base::Any(const base::Type&)>& argument);
// After so many seconds of game time. It belongs to the object and arrives also while that is switched off.
void sendLater(const Ref<SceneObject>& object, std::string_view function, double seconds, base::Any argument = {});

// `from` as a value of `type`: the same, or a number that fits. Empty when it cannot be one.
base::Any fitted(const base::Any& from, const base::Type& type);

class DelayedCalls {
 public:
  // Without a function the object is destroyed.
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
