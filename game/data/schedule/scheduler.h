// Runs callbacks when a clock reaches their time, once or again and again. The owner calls Update, once a frame:
//
//   scheduler.Schedule({scheduler.Elapsed() + TimeSpan::seconds(5), TimeSpan::seconds(5), [] { autosave(); }});
//
// Callbacks may schedule, cancel and throw. One that throws is done for this time; the others run in the next update.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "base/tasks/clock.h"
#include "base/text/date.h"

namespace game {

// Two actions are equal when one is a copy of the other and their times are the same. An action that has repeated is
// kept with its next time, so the value first scheduled cancels it only until then.
class ScheduledAction {
 public:
  ScheduledAction(base::TimeSpan time, std::function<void()> action) : ScheduledAction(time, {}, std::move(action)) {}
  // Throws BadArgument for a missing action or a period of 0 or less.
  ScheduledAction(base::TimeSpan time, std::optional<base::TimeSpan> autoRepeatPeriod, std::function<void()> action);

  base::TimeSpan Time() const { return time_; }
  std::optional<base::TimeSpan> AutoRepeatPeriod() const { return period_; }
  // The first time of its grid behind `after`; none for actions that run once.
  std::optional<base::TimeSpan> GetNextRepeatTime(base::TimeSpan after) const;

  friend bool operator==(const ScheduledAction&, const ScheduledAction&) = default;

 private:
  friend class UnsortedListScheduler;
  base::TimeSpan time_;
  std::optional<base::TimeSpan> period_;
  std::shared_ptr<const std::function<void()>> action_;
};

enum class ScheduleResult : int32_t { Executed, Scheduled, ExecutedAndScheduled };
enum class CancelResult : int32_t { Cancelled, WasNotScheduled };

class Scheduler {
 public:
  virtual ~Scheduler() = default;
  virtual base::TimeSpan Elapsed() const = 0;
  // An action whose time has come runs at once, within the call.
  virtual ScheduleResult Schedule(ScheduledAction scheduledAction) = 0;
  virtual CancelResult Cancel(const ScheduledAction& scheduledAction) = 0;
  virtual void Update() = 0;
};

// Actions that are due together run in the order in which they were added, whatever their times.
class UnsortedListScheduler : public Scheduler {
 public:
  ScheduleResult Schedule(ScheduledAction scheduledAction) override;
  CancelResult Cancel(const ScheduledAction& scheduledAction) override;
  void Update() override;

 private:
  struct Kept {
    ScheduledAction action;
    bool running = false;
    bool done = false;  // goes when no update runs any more
  };
  void run(size_t index, base::TimeSpan now);
  void tidy();

  std::vector<Kept> list_;
  std::optional<base::TimeSpan> minimum_;  // the earliest time in the list
  int updates_ = 0;                        // under way: a callback may call Update
};

class StopwatchScheduler : public UnsortedListScheduler {
 public:
  explicit StopwatchScheduler(bool startImmediately) {
    if (startImmediately) Start();
  }
  void Start() {
    if (!started_) started_ = base::steadyNow();
  }
  base::TimeSpan Elapsed() const override { return started_ ? base::steadyNow() - *started_ : base::TimeSpan(); }

 private:
  std::optional<base::TimeSpan> started_;
};

}  // namespace game
