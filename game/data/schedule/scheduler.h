// Runs callbacks at a given time, once or repeatedly. The owner calls Update once per frame:
//
//   scheduler.Schedule({scheduler.Elapsed() + TimeSpan::seconds(5), TimeSpan::seconds(5), [] { autosave(); }});
//
// Callbacks may schedule, cancel and throw. After an exception, the remaining callbacks run in the next update.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "base/data/event.h"
#include "base/tasks/clock.h"
#include "base/text/date.h"

namespace game {

// Two actions are equal if their times are the same, and one is a copy of the other or both call the same method. A
// repeating action is stored with its next time, so the original value can cancel it only before its first repetition.
class ScheduledAction {
 public:
  ScheduledAction(base::TimeSpan time, std::function<void()> action) : ScheduledAction(time, {}, std::move(action)) {}
  // Throws BadArgument for a missing action or a period of 0 or less.
  ScheduledAction(base::TimeSpan time, std::optional<base::TimeSpan> autoRepeatPeriod, std::function<void()> action);
  // A method of an object, so that a second action made of the same values can cancel the first:
  // {time, period, base::handler<&City::Save>(this)}.
  ScheduledAction(base::TimeSpan time, std::optional<base::TimeSpan> autoRepeatPeriod, base::Handler<> method)
      : ScheduledAction(time, autoRepeatPeriod, [method] { method.call(method.object); }) {
    method_ = method;
  }

  base::TimeSpan Time() const { return dueAt_; }
  std::optional<base::TimeSpan> AutoRepeatPeriod() const { return period_; }
  const std::function<void()>& Action() const { return *action_; }
  // The first repetition after `after`; empty for actions that run once.
  std::optional<base::TimeSpan> GetNextRepeatTime(base::TimeSpan after) const;

  friend bool operator==(const ScheduledAction& a, const ScheduledAction& b) {
    return a.dueAt_ == b.dueAt_ && a.period_ == b.period_ && a.method_ == b.method_ &&
           (a.method_.call || a.action_ == b.action_);
  }

 private:
  friend class UnsortedListScheduler;
  base::TimeSpan dueAt_;
  std::optional<base::TimeSpan> period_;
  std::shared_ptr<const std::function<void()>> action_;
  base::Handler<> method_;  // of which the action was made, if any
};

enum class ScheduleResult : int32_t { Executed, Scheduled, ExecutedAndScheduled };
enum class CancelResult : int32_t { Cancelled, WasNotScheduled };

class Scheduler {
 public:
  virtual ~Scheduler() = default;
  virtual base::TimeSpan Elapsed() const = 0;
  // An action that is already due runs at once, within this call.
  virtual ScheduleResult Schedule(ScheduledAction scheduledAction) = 0;
  virtual CancelResult Cancel(const ScheduledAction& scheduledAction) = 0;
  virtual void Update() = 0;
};

// Actions due in the same update run in the order in which they were added, whatever their times.
class UnsortedListScheduler : public Scheduler {
 public:
  ScheduleResult Schedule(ScheduledAction scheduledAction) override;
  CancelResult Cancel(const ScheduledAction& scheduledAction) override;
  void Update() override;

 private:
  struct Entry {
    ScheduledAction action;
    bool isRunning = false;
    bool isDone = false;  // removed when no update is running
  };
  void run(size_t index, base::TimeSpan now);
  void removeDone();

  std::vector<Entry> entries_;
  std::optional<base::TimeSpan> earliestTime_;  // the earliest time in the list
  int updates_ = 0;                             // nested updates: a callback may call Update
};

class StopwatchScheduler : public UnsortedListScheduler {
 public:
  explicit StopwatchScheduler(bool startImmediately) {
    if (startImmediately) Start();
  }
  void Start() {
    if (!startedAt_) startedAt_ = base::steadyNow();
  }
  base::TimeSpan Elapsed() const override { return startedAt_ ? base::steadyNow() - *startedAt_ : base::TimeSpan(); }

 private:
  std::optional<base::TimeSpan> startedAt_;
};

}  // namespace game
