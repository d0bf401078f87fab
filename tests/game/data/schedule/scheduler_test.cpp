/*
 * Checks when a scheduler runs its actions, what it reports, and what happens when callbacks
 * cancel, add, update or throw. HandClock lets a test set the time and then calls Update, so
 * nothing waits for real time. The fixture's actions append words to a shared log, whose text
 * shows which of them ran and in what order. A StopwatchScheduler, driven by a manual clock, is
 * tested last.
 */
#include "game/data/schedule/scheduler.h"

#include <gtest/gtest.h>

#include "base/data/hold.h"
#include "base/error/error.h"

namespace {

using namespace game;
using base::TimeSpan;

TimeSpan seconds(double value) { return TimeSpan::exactSeconds(value); }

class HandClock : public UnsortedListScheduler {
 public:
  TimeSpan now;
  TimeSpan Elapsed() const override { return now; }
  // Sets the time before updating, because Update decides by Elapsed what is due. Calling it again
  // with the same time gives actions that are still due another chance.
  void advanceTo(double time) {
    now = seconds(time);
    Update();
  }
};

class SchedulerTest : public testing::Test {
 protected:
  std::function<void()> logAppender(std::string name) {
    return [this, name] { log += name; };
  }
  HandClock scheduler;
  std::string log;
};

TEST_F(SchedulerTest, RunsWhatIsDueInOrderOfSchedulingAndSkipsMissedRepeats) {
  scheduler.now = seconds(1);
  EXPECT_EQ(scheduler.Schedule({seconds(1), logAppender("now ")}), ScheduleResult::Executed);
  EXPECT_EQ(scheduler.Schedule({seconds(10), seconds(5), logAppender("repeat ")}), ScheduleResult::Scheduled);
  EXPECT_EQ(scheduler.Schedule({seconds(3), logAppender("once ")}), ScheduleResult::Scheduled);
  scheduler.advanceTo(2.9);
  EXPECT_EQ(log, "now ");
  // Both actions are due, and the one scheduled first runs first although its time, 10, is later
  // than 3. It runs once and then waits for 25, the next time on its grid of 10, 15, 20.
  scheduler.advanceTo(23);  // periods at 15 and 20 are missed
  EXPECT_EQ(log, "now repeat once ");
  scheduler.advanceTo(24.9);
  EXPECT_EQ(log, "now repeat once ");
  scheduler.advanceTo(25);
  EXPECT_EQ(log, "now repeat once repeat ");
  // Its first time has passed, so it runs within Schedule itself and is then kept for its repeats.
  EXPECT_EQ(scheduler.Schedule({seconds(1), seconds(10), logAppender("late ")}), ScheduleResult::ExecutedAndScheduled);
  scheduler.advanceTo(29);
  EXPECT_EQ(log, "now repeat once repeat late ");
  // Comes before the waiting repeat at 30, so the scheduler must notice an addition that is due
  // sooner than what it already waits for.
  scheduler.Schedule({seconds(29.5), logAppender("sooner ")});
  scheduler.advanceTo(29.5);
  EXPECT_EQ(log, "now repeat once repeat late sooner ");
}

TEST_F(SchedulerTest, CancelsByValueUntilTheFirstRepeat) {
  const ScheduledAction once{seconds(5), logAppender("once ")}, again{seconds(6), seconds(2), logAppender("again ")};
  scheduler.Schedule(once);
  scheduler.Schedule(again);
  EXPECT_EQ(scheduler.Cancel(once), CancelResult::Cancelled);
  EXPECT_EQ(scheduler.Cancel(once), CancelResult::WasNotScheduled);
  const auto clear = base::handler<&std::string::clear>(&log);
  scheduler.Schedule({seconds(7), {}, clear});
  // An equal action built anew is enough to cancel. The empty braces mean no period, unlike a
  // period of zero, which is refused.
  EXPECT_EQ(scheduler.Cancel({seconds(7), {}, clear}), CancelResult::Cancelled);
  scheduler.advanceTo(5);
  EXPECT_EQ(log, "");
  scheduler.advanceTo(6);
  EXPECT_EQ(log, "again ");
  // After its run at 6 the action waits for 8, and the value it was scheduled with no longer finds
  // it.
  EXPECT_EQ(scheduler.Cancel(again), CancelResult::WasNotScheduled);
}

TEST_F(SchedulerTest, CallbacksMayChangeTheSchedule) {
  // Optionals allow the callback to refer to its own action, which does not exist yet when the
  // callback is written.
  std::optional<ScheduledAction> self, victim;
  victim.emplace(seconds(2), logAppender("victim "));
  self.emplace(seconds(1), seconds(1), [&] {
    log += "self ";
    scheduler.Schedule({seconds(9), logAppender("later ")});
    // At time 3 the victim is already due in the same update, and cancelling it must still keep it
    // from running.
    scheduler.Cancel(*victim);
    EXPECT_EQ(scheduler.Cancel(*self), CancelResult::Cancelled);
  });
  scheduler.Schedule(*self);
  scheduler.Schedule(*victim);
  scheduler.advanceTo(3);
  EXPECT_EQ(log, "self ");
  scheduler.advanceTo(9);
  EXPECT_EQ(log, "self later ");

  // What is destroyed with an action may schedule others.
  const auto scheduleMore = [&] {
    for (int i = 0; i < 20; ++i) scheduler.Schedule({seconds(20), logAppender("x")});
  };
  // The action owns the hold, which calls scheduleMore when its last owner is gone. That happens
  // while the scheduler drops the finished action, so its list must be in order by then. Copies
  // share one hold, hence exactly 20 additions.
  scheduler.Schedule({seconds(10), [held = std::make_shared<base::Hold>(scheduleMore)] {}});
  scheduler.advanceTo(10);
  scheduler.advanceTo(20);
  EXPECT_EQ(log, "self later " + std::string(20, 'x'));
}

TEST_F(SchedulerTest, AnErrorStopsNeitherTheOthersNorLaterRepeats) {
  int tries = 0;
  scheduler.Schedule({seconds(1), [&] {
                        ++tries;
                        throw base::BadOperation("once");
                      }});
  scheduler.Schedule({seconds(1), seconds(1), [&] {
                        ++tries;
                        throw base::BadOperation("again");
                      }});
  scheduler.Schedule({seconds(1), logAppender("other ")});
  // Each update passes on one error and leaves the rest due: the first call fails with "once", the
  // second with "again", and the third reaches the last action. A failed action is not tried again
  // for the same time.
  EXPECT_THROW(scheduler.advanceTo(1), base::BadOperation);
  EXPECT_THROW(scheduler.advanceTo(1), base::BadOperation);
  EXPECT_EQ(tries, 2);
  scheduler.advanceTo(1);
  EXPECT_EQ(log, "other ");
  EXPECT_THROW(scheduler.advanceTo(2), base::BadOperation);
  EXPECT_EQ(tries, 3);
}

TEST_F(SchedulerTest, AnActionThatUpdatesDoesNotRunWithinItself) {
  int runs = 0;
  scheduler.Schedule({seconds(1), seconds(1), [&] {
                        // The limit of 5 only ends the recursion if the rule is broken. When it
                        // holds, the inner Update finds the action already moved on to 2.
                        if (++runs < 5) scheduler.Update();
                      }});
  scheduler.advanceTo(1);
  EXPECT_EQ(runs, 1);
}

TEST_F(SchedulerTest, RefusesWhatCannotRun) {
  EXPECT_THROW(ScheduledAction(seconds(1), nullptr), base::BadArgument);
  EXPECT_THROW(ScheduledAction(seconds(1), TimeSpan(), logAppender("")), base::BadArgument);
}

TEST_F(SchedulerTest, AStopwatchRunsOnlyOnceStarted) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  StopwatchScheduler stopwatch(false);
  stopwatch.Schedule({seconds(3), logAppender("ran ")});
  clock->advance(10);
  stopwatch.Update();
  // The 10 seconds before Start do not count, so the action is due 3 seconds after Start and not
  // at once.
  EXPECT_EQ(stopwatch.Elapsed(), TimeSpan());
  stopwatch.Start();
  clock->advance(3);
  stopwatch.Update();
  EXPECT_EQ(log, "ran ");
}

}  // namespace
