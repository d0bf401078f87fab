// A running game without window, sound or clock: frames are stepped by hand, and the clock moves with them.
#pragma once

#include <memory>

#include "base/tasks/clock.h"
#include "base/tasks/thread_queue.h"
#include "engine/app/steps/device_steps.h"
#include "engine/device/input.h"
#include "engine/device/preferences.h"

namespace kit {

class Stage {
 public:
  Stage() {
    base::MainThread::adopt();
    engine::input().reset();
    engine::openPreferences({});
    restart();
  }
  ~Stage() {
    device.reset();
    app.reset();
    base::MainThread::queue()->clear();
  }

  void restart() {
    device.reset();
    app.reset();
    app.emplace();
    device.emplace(*app);
  }

  // Coroutines that wait for a worker or a timer continue inside, in their phase.
  void frame(double seconds = 1.0 / 60) {
    clock->advance(seconds);
    app->frame(seconds);
  }
  void frames(int count, double seconds = 1.0 / 60) {
    for (int i = 0; i < count; ++i) frame(seconds);
  }

  std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  base::Hold clockHold = base::useClock(clock);
  std::optional<engine::App> app;
  std::optional<engine::DeviceSteps> device;
};

}  // namespace kit
