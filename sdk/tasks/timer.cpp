/*
 * Runs an action after a delay, in real time or in time that a test adds by hand. In
 * ThreadedTimer, a generation number shared with the pending callback decides whether it is still
 * wanted, so cancelling works even after the action was handed to another thread.
 */
#include "sdk/tasks/timer.h"

#include <atomic>

#include "sdk/core/preconditions.h"

namespace sdk {

struct ThreadedTimer::Work {
  std::function<void()> action;
  Deliver deliver;
  std::atomic<int> generation{0};  // incremented by each cancellation and restart
};

ThreadedTimer::ThreadedTimer(base::TimeSpan delay, std::function<void()> action, Deliver deliver)
    : work_(std::make_shared<Work>()) {
  work_->action = std::move(action);
  work_->deliver = std::move(deliver);
  RestartWithTime(delay);
}

void ThreadedTimer::Cancel() {
  base::Timer old;  // freed after the lock
  const std::lock_guard guard(lock_);
  ++work_->generation;
  old = std::move(timer_);
}

void ThreadedTimer::RestartWithTime(base::TimeSpan newTime) {
  base::Timer old;
  const std::lock_guard guard(lock_);
  old = std::move(timer_);
  // Example: the constructor makes it 1 and Cancel makes it 2; a callback that still holds 1 then
  // returns without acting.
  const int generation = ++work_->generation;
  // The running action may outlive this timer; an exception must not end the pool's thread.
  const auto fire = [work = work_, generation] {
    if (work->generation != generation) return;
    try {
      work->action();
    } catch (...) {
      Log<ThreadedTimer>::Error(std::current_exception(), "Exception thrown during execution");
    }
  };
  timer_ = base::Timer::after(newTime, [fire, work = work_] {
    if (work->deliver)
      work->deliver(fire);
    else
      fire();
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
  // Strictly later: with a delay of 2 s and steps of 1 s, the third step is the first to fire.
  if (elapsed_ > delay_) action_();
}

}  // namespace sdk
