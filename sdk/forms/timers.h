// Promised names of timers and schedulers, to derive from or create directly.
#pragma once

#include "sdk/core/preconditions.h"
#include "sdk/device/kiln_thread_dispatcher.h"
#include "sdk/tasks/periodic_job_scheduler.h"

namespace sdk::forms {

// Base class for custom timers. A subclass implements `StartTimer`, calls it in its constructor, and stops in `Cancel`.
class TimerBase : public ITimer {
 public:
  explicit TimerBase(std::function<void()> action) : action_(std::move(action)) {}
  const std::function<void()>& TimerAction() const { return action_; }
  virtual void StartTimer(base::TimeSpan delay) = 0;
  void Cancel() override { (void)Preconditions::False(disposed_, "disposed"); }
  void RestartWithTime(float seconds) { RestartWithTime(base::TimeSpan::seconds(seconds)); }
  void RestartWithTime(base::TimeSpan newTime) override {
    if (!Preconditions::False(disposed_, "disposed")) return;
    Cancel();
    StartTimer(newTime);
  }
  void Dispose() {
    if (!disposed_) Cancel();
    disposed_ = true;
  }

 private:
  const std::function<void()> action_;
  bool disposed_ = false;
};

// A dispatcher's timer under its promised name.
class KilnTimer : public ITimer {
 public:
  KilnTimer(base::TimeSpan delay, std::function<void()> action, ThreadDispatcherBase& dispatcher)
      : timer_(dispatcher.StartTimer(delay, std::move(action))) {}
  void Cancel() override {
    if (timer_) timer_->Cancel();
  }
  void RestartWithTime(float seconds) { RestartWithTime(base::TimeSpan::seconds(seconds)); }
  void RestartWithTime(base::TimeSpan newTime) override {
    if (timer_) timer_->RestartWithTime(newTime);
  }

 private:
  const std::shared_ptr<ITimer> timer_;  // null if the dispatcher is gone
};
using CustomKilnTimer = KilnTimer;
using CustomKilnThreadDispatcher = KilnThreadDispatcher;

struct MockTimer : sdk::MockTimer {
  using sdk::MockTimer::MockTimer;
  static constexpr base::TimeSpan TimerDisposed{-base::TimeSpan::kMillisecond};  // the delay of a stopped one
};

using PeriodicJobSchedulerBase = PeriodicJobScheduler;
struct PeriodicJobSchedulerSettings : sdk::PeriodicJobSchedulerSettings {
  struct Builder : sdk::PeriodicJobSchedulerSettings::Builder {
    Builder() = default;
    explicit Builder(const sdk::PeriodicJobSchedulerSettings& settings) { Interval = settings.Interval; }
  };
};

}  // namespace sdk::forms
