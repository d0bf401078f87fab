/*
 * Keeps actions in an unsorted list and compares their times with Elapsed(). Schedule runs an
 * action that is already due and stores what still has to run; Update scans the list unless the
 * cached earliest time lies ahead. As callbacks may change the list during the scan, finished
 * entries are only marked, and removeDone erases them once no update is running.
 */
#include "game/data/schedule/scheduler.h"

#include <algorithm>

#include "base/error/error.h"

namespace game {

using base::TimeSpan;

ScheduledAction::ScheduledAction(TimeSpan time, std::optional<TimeSpan> autoRepeatPeriod, std::function<void()> action)
    : dueAt_(time), period_(autoRepeatPeriod) {
  // GetNextRepeatTime divides by the period, so 0 must not get through.
  if (period_ && period_->ticks <= 0) {
    throw base::BadArgument("autoRepeatPeriod must be either null or greater than zero. (autoRepeatPeriod)");
  }
  if (!action) throw base::BadArgument("Value cannot be null. (action)");
  // Copies share this function object, so operator== can tell a copy by its pointer.
  action_ = std::make_shared<const std::function<void()>>(std::move(action));
}

std::optional<TimeSpan> ScheduledAction::GetNextRepeatTime(TimeSpan after) const {
  if (!period_) return {};
  // Repetitions stay in step with the first time, and missed ones are skipped: due at 10 with a
  // period of 5, a call at 22 gives 10 + 5 * (12 / 5 + 1) = 25.
  return TimeSpan{dueAt_.ticks + period_->ticks * ((after.ticks - dueAt_.ticks) / period_->ticks + 1)};
}

ScheduleResult UnsortedListScheduler::Schedule(ScheduledAction action) {
  const TimeSpan now = Elapsed();
  ScheduleResult result = ScheduleResult::Scheduled;
  // The action is not in the list while it runs here. If it throws, neither it nor its repetitions
  // are stored.
  if (now >= action.dueAt_) {
    (*action.action_)();
    const auto next = action.GetNextRepeatTime(now);
    if (!next) return ScheduleResult::Executed;
    action.dueAt_ = *next;
    result = ScheduleResult::ExecutedAndScheduled;
  }
  if (!earliestTime_ || action.dueAt_ < *earliestTime_) earliestTime_ = action.dueAt_;
  entries_.push_back({std::move(action)});
  return result;
}

CancelResult UnsortedListScheduler::Cancel(const ScheduledAction& action) {
  const auto found = std::find_if(entries_.begin(), entries_.end(),
                                  [&](const Entry& entry) { return !entry.isDone && entry.action == action; });
  if (found == entries_.end()) return CancelResult::WasNotScheduled;
  found->isDone = true;
  removeDone();
  return CancelResult::Cancelled;
}

void UnsortedListScheduler::Update() {
  if (entries_.empty()) return;
  const TimeSpan now = Elapsed();
  if (earliestTime_ && now < *earliestTime_) return;
  struct Updating {
    UnsortedListScheduler& scheduler;
    explicit Updating(UnsortedListScheduler& scheduler) : scheduler(scheduler) { ++scheduler.updates_; }
    ~Updating() {
      --scheduler.updates_;
      scheduler.removeDone();
    }
  } updating(*this);
  // Actions added by callbacks wait for a later update.
  for (size_t i = 0, count = entries_.size(); i < count; ++i) {
    const Entry& entry = entries_[i];
    // `isRunning` keeps a nested Update from starting the callback that called it again.
    if (!entry.isDone && !entry.isRunning && now >= entry.action.dueAt_) run(i, now);
  }
}

void UnsortedListScheduler::run(size_t index, TimeSpan now) {
  const ScheduledAction action = entries_[index].action;  // copied, as the list may be reallocated while it runs
  const auto next = action.GetNextRepeatTime(now);
  entries_[index].isRunning = true;
  if (!next) entries_[index].isDone = true;  // set before running, so that an action that throws does not run again
  struct Running {
    std::vector<Entry>& list;
    size_t index;
    std::optional<TimeSpan> next;
    // Happens after an exception, too. The entry is reached by its index, as the callback may have
    // reallocated the list. Until now it had its old time, so a repeating callback could cancel
    // itself with an equal action.
    ~Running() {
      list[index].isRunning = false;
      if (next) list[index].action.dueAt_ = *next;
    }
  } running{entries_, index, next};
  (*action.action_)();
}

void UnsortedListScheduler::removeDone() {
  std::vector<Entry> endedEntries;  // destroyed after the list is in order, as their destructors may change it
  if (updates_ == 0)
    std::erase_if(entries_,
                  [&](Entry& entry) { return entry.isDone && (endedEntries.push_back(std::move(entry)), true); });
  earliestTime_.reset();
  for (const Entry& entry : entries_) {
    if (!entry.isDone && (!earliestTime_ || entry.action.dueAt_ < *earliestTime_)) earliestTime_ = entry.action.dueAt_;
  }
}

}  // namespace game
