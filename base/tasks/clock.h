// The only place that asks the system for the time. Tests replace it with a ManualClock and advance that by hand.
#pragma once

#include <functional>
#include <memory>

#include "base/data/hold.h"
#include "base/tasks/cancel.h"
#include "base/tasks/job.h"
#include "base/tasks/task.h"
#include "base/text/date.h"

namespace base {

class Clock {
 public:
  virtual ~Clock() = default;
  virtual TimeSpan steady() const = 0;  // monotonic; continues while the device sleeps
  virtual Date system() const = 0;      // the device's clock, in UTC
  virtual bool manual() const { return false; }
};

TimeSpan steadyNow();

// Read from the system at start and at each `syncUtc` (on resume), advanced by the steady clock in between: changing
// the device's clock neither drops connections nor stops timers.
Date utcNow();
inline OffsetDate offsetNow() { return OffsetDate::utc(utcNow()); }
void syncUtc();

// Replaces the global clock while the hold lives.
Hold useClock(std::shared_ptr<Clock> clock);

class ManualClock : public Clock {
 public:
  // Starts at 2024-01-02 03:04:05 UTC unless told otherwise.
  explicit ManualClock(Date start = Date::of(2024, 1, 2, 3, 4, 5, 0, DateKind::Utc)) : start_(start) {}
  TimeSpan steady() const override { return {passed_.load()}; }
  Date system() const override { return {start_.ticks + passed_.load() + deviceChange_.load(), DateKind::Utc}; }
  bool manual() const override { return true; }
  void advance(TimeSpan span);  // due timers run inside the call, each at its own time
  void advance(double seconds) { advance(TimeSpan::exactSeconds(seconds)); }
  // As a player can in the device's settings.
  void changeDeviceClock(TimeSpan span) { deviceChange_ += span.ticks; }

 private:
  Date start_;
  std::atomic<int64_t> passed_{0}, deviceChange_{0};
};

// Blocks the calling thread, for loops that keep a pace. With a manual clock it returns at once.
void sleepFor(double seconds);

// Calls once or repeatedly until it is destroyed. Runs on the pool; with a manual clock, inside `advance`.
class [[nodiscard]] Timer {
 public:
  Timer() = default;
  static Timer after(TimeSpan delay, std::function<void()> call);
  static Timer every(TimeSpan period, std::function<void()> call);
  Timer(Timer&& other) noexcept : entry_(std::move(other.entry_)) {}
  Timer& operator=(Timer&& other) noexcept {
    stop();
    entry_ = std::move(other.entry_);
    return *this;
  }
  ~Timer() { stop(); }
  void stop();
  void detach() { entry_.reset(); }  // keeps running without this handle
  struct Entry;

 private:
  std::shared_ptr<Entry> entry_;
};

// Ends after the span, or cancelled with its token.
Task<> delay(TimeSpan span, CancelToken token = {});
inline Task<> delay(double seconds, CancelToken token = {}) {
  return delay(TimeSpan::exactSeconds(seconds), std::move(token));
}

}  // namespace base
