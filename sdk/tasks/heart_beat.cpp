/*
 * Raises HeartBeat events, either directly from Pump or from timers that pass each tick to a
 * dispatcher.
 */
#include "sdk/tasks/heart_beat.h"

#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

void ManualHeartBeat::Pump() {
  try {
    HeartBeat.raise();
  } catch (...) {
    Log<ManualHeartBeat>::Error("Encountered exception in event handler: {0}.", std::current_exception());
  }
}

std::shared_ptr<TimerHeartBeat> TimerHeartBeat::Start(std::weak_ptr<ThreadDispatcherBase> threadDispatcher,
                                                      base::TimeSpan delay) {
  auto heart = std::make_shared<TimerHeartBeat>();
  // The heart owns the timers and they own this closure, so a strong pointer here would be a cycle
  // that never ends. A tick already queued checks again, since the heart may be gone by then.
  const auto tick = [weak = std::weak_ptr(heart), dispatcher = std::move(threadDispatcher)] {
    const auto to = dispatcher.lock();
    if (!to || to->IsDisposed() || weak.expired()) return;
    to->Invoke([weak] {
      if (const auto heart = weak.lock()) heart->HeartBeat.raise();
    });
  };
  heart->first_ = base::Timer::after({}, tick);
  heart->timer_ = base::Timer::every(delay, tick);
  return heart;
}

}  // namespace sdk
