#include "sdk/tasks/timer.h"

#include "sdk/core/preconditions.h"

namespace sdk {

ThreadedTimer::ThreadedTimer(base::TimeSpan delay, std::function<void()> action)
    : action_(std::make_shared<const std::function<void()>>(std::move(action))) {
  RestartWithTime(delay);
}

void ThreadedTimer::Cancel() {
  const std::lock_guard guard(lock_);
  timer_.stop();
}

void ThreadedTimer::RestartWithTime(base::TimeSpan newTime) {
  const std::lock_guard guard(lock_);
  // The action may outlive this timer while it runs, and must not take down the pool.
  timer_ = base::Timer::after(newTime, [action = action_] {
    try {
      (*action)();
    } catch (...) {
      Log<ThreadedTimer>::Error(std::current_exception(), "Exception thrown during execution");
    }
  });
}

MockTimer::MockTimer(base::TimeSpan delay, std::function<void()> action) : action_(std::move(action)) {
  if (Preconditions::NotNull(action_, "action")) RestartWithTime(delay);
}

void MockTimer::RestartWithTime(base::TimeSpan newTime) {
  delay_ = newTime;
  elapsed_ = {};
}

void MockTimer::FakeUpdateDelay(base::TimeSpan elapsedTime) {
  if (!Preconditions::False(delay_ == kStopped, "timerStopped")) return;
  elapsed_ = elapsed_ + elapsedTime;
  if (elapsed_ > delay_) action_();
}

}  // namespace sdk
