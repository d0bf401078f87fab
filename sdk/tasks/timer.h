// One-shot delayed actions that can be cancelled and started anew. A timer ends with its last handle.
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
  virtual void RestartWithTime(base::TimeSpan newTime) = 0;  // the same action, the whole time again
};

// Counts real time; the action runs on the pool.
class ThreadedTimer : public ITimer {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.ThreadedTimer";
  // `deliver` brings what is due to another thread. A timer that is cancelled on its way there does not fire any more.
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

// Moved by hand, for tests. Fires at every step beyond its delay until it is cancelled or restarted.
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
