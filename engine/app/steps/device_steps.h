// Connects device, motion and sound to the frame: native messages, touches and keys in the first phase, errors on the
// console, and everything stored before the system may freeze the program. Needs no window.
#pragma once

#include "engine/scene/app.h"

namespace engine {

class DeviceSteps {
 public:
  explicit DeviceSteps(App& app);
  ~DeviceSteps();
  DeviceSteps(const DeviceSteps&) = delete;

  void setPaused(bool paused);  // runs the pause hooks first, then writes the preferences to disk

 private:
  App& app_;
  bool hasResumed_ = false;
  base::Subscription inputSubscription_, motionSubscription_, soundSubscription_;
};

}  // namespace engine
