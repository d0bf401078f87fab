// Raises an event whenever an interval has passed, checked at each heartbeat. Missed updates are skipped.
#pragma once

#include <memory>
#include <optional>

#include "sdk/tasks/heart_beat.h"

namespace sdk {

enum class PeriodicJobSchedulerState { Stopped, Running };

struct PeriodicJobSchedulerSettings {
  base::TimeSpan Interval = {60 * base::TimeSpan::kSecond};

  struct Builder {
    base::TimeSpan Interval = {60 * base::TimeSpan::kSecond};
    std::shared_ptr<PeriodicJobSchedulerSettings> Build() const;  // null unless the interval is positive
  };
};

class PeriodicJobScheduler {
 public:
  PeriodicJobScheduler(std::shared_ptr<IHeartBeat> heartBeat, std::shared_ptr<PeriodicJobSchedulerSettings> settings);
  PeriodicJobScheduler(const PeriodicJobScheduler&) = delete;

  // The first event comes at the next beat, or after the delay. False when it runs already.
  bool Start(std::optional<base::TimeSpan> initialDelay = std::nullopt);
  bool Stop();
  void Dispose();
  PeriodicJobSchedulerState State() const {
    return tickSubscription_ ? PeriodicJobSchedulerState::Running : PeriodicJobSchedulerState::Stopped;
  }
  base::TimeSpan Interval() const;
  void SetInterval(base::TimeSpan value);

  base::Event<PeriodicJobScheduler&> OnUpdate;

 private:
  void tick();

  std::shared_ptr<IHeartBeat> heartBeat_;
  std::shared_ptr<PeriodicJobSchedulerSettings> settings_;  // shared with the caller
  base::Date lastRunAt_;
  std::optional<base::TimeSpan> firstDelay_;                        // in place of the interval until the first event
  std::shared_ptr<bool> updating_ = std::make_shared<bool>(false);  // shared, as a handler may destroy the scheduler
  bool isDisposed_ = false;
  base::Subscription tickSubscription_;
};

}  // namespace sdk
