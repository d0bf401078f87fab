// One-shot timers that can be cancelled and restarted. A timer ends with its last reference.
#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "base/tasks/clock.h"

namespace sdk {

class ITimer {
 public:
  virtual ~ITimer() = default;
  virtual void Cancel() = 0;
  virtual void RestartWithTime(base::TimeSpan newTime) = 0;  // the same action, with the full time
};

// Uses real time; the action runs on the thread pool.
class ThreadedTimer : public ITimer {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.ThreadedTimer";
  // `deliver` passes the action to another thread. If the timer is cancelled before it runs there, it does not run.
  using Deliver = std::function<void(std::function<void()>)>;
  ThreadedTimer(base::TimeSpan delay, std::function<void()> action, Deliver deliver = nullptr);
  ~ThreadedTimer() override { Cancel(); }
  void Cancel() override;
  void RestartWithTime(base::TimeSpan newTime) override;

 private:
  struct Work;
  const std::shared_ptr<Work> work_;
  std::mutex lock_;
  base::Timer timer_;
};

// For tests: advanced by hand. Fires at every step after its delay until it is cancelled or restarted.
class MockTimer : public ITimer {
 public:
  MockTimer(base::TimeSpan delay, std::function<void()> action);
  void Cancel() override { delay_ = kStopped; }
  void RestartWithTime(base::TimeSpan newTime) override;
  void FakeUpdateDelay(base::TimeSpan elapsedTime);

 private:
  static constexpr base::TimeSpan kStopped{-base::TimeSpan::kMillisecond};
  std::function<void()> action_;
  base::TimeSpan delay_ = kStopped, elapsed_;
};

}  // namespace sdk
