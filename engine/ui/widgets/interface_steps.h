// Adds the interface to the frame: touches are distributed once the device has reported them, and layout runs before
// drawing.
#pragma once

#include "base/data/event.h"
#include "engine/scene/app.h"

namespace engine {

class InterfaceSteps {
 public:
  explicit InterfaceSteps(App& app);

 private:
  base::Subscriptions phaseSubscriptions_;
};

}  // namespace engine
