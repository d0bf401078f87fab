// Joins the interface to the frame: touches go out once the device has told of them, and everything finds its place
// before the picture is drawn.
#pragma once

#include "base/data/event.h"
#include "engine/scene/app.h"

namespace engine {

class InterfaceSteps {
 public:
  explicit InterfaceSteps(App& app);

 private:
  base::Subscriptions steps_;
};

}  // namespace engine
