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
  void to(double time) {
    now = seconds(time);
    Update();
  }
};

class SchedulerTest : public testing::Test {
 protected:
  std::function<void()> note(std::string name) {
    return [this, name] { log += name; };
  }
  HandClock scheduler;
  std::string log;
};

TEST_F(SchedulerTest, RunsWhatIsDueInOrderOfSchedulingAndSkipsMissedRepeats) {
  scheduler.now = seconds(1);
  EXPECT_EQ(scheduler.Schedule({seconds(1), note("now ")}), ScheduleResult::Executed);
  EXPECT_EQ(scheduler.Schedule({seconds(10), seconds(5), note("repeat ")}), ScheduleResult::Scheduled);
  EXPECT_EQ(scheduler.Schedule({seconds(3), note("once ")}), ScheduleResult::Scheduled);
  scheduler.to(2.9);
  EXPECT_EQ(log, "now ");
  scheduler.to(23);  // periods at 15 and 20 are missed
  EXPECT_EQ(log, "now repeat once ");
  scheduler.to(24.9);
  EXPECT_EQ(log, "now repeat once ");
  scheduler.to(25);
  EXPECT_EQ(log, "now repeat once repeat ");
  EXPECT_EQ(scheduler.Schedule({seconds(1), seconds(10), note("late ")}), ScheduleResult::ExecutedAndScheduled);
  scheduler.to(29);
  EXPECT_EQ(log, "now repeat once repeat late ");
}

TEST_F(SchedulerTest, CancelsByValueUntilTheFirstRepeat) {
  const ScheduledAction once{seconds(5), note("once ")}, again{seconds(6), seconds(2), note("again ")};
  scheduler.Schedule(once);
  scheduler.Schedule(again);
  EXPECT_EQ(scheduler.Cancel(once), CancelResult::Cancelled);
  EXPECT_EQ(scheduler.Cancel(once), CancelResult::WasNotScheduled);
  scheduler.to(5);
  EXPECT_EQ(log, "");
  scheduler.to(6);
  EXPECT_EQ(log, "again ");
  EXPECT_EQ(scheduler.Cancel(again), CancelResult::WasNotScheduled);
}

TEST_F(SchedulerTest, CallbacksMayChangeTheSchedule) {
  std::optional<ScheduledAction> self, victim;
  victim.emplace(seconds(2), note("victim "));
  self.emplace(seconds(1), seconds(1), [&] {
    log += "self ";
    scheduler.Schedule({seconds(9), note("later ")});
    scheduler.Cancel(*victim);
    EXPECT_EQ(scheduler.Cancel(*self), CancelResult::Cancelled);
  });
  scheduler.Schedule(*self);
  scheduler.Schedule(*victim);
  scheduler.to(3);
  EXPECT_EQ(log, "self ");
  scheduler.to(9);
  EXPECT_EQ(log, "self later ");

  // What is destroyed with an action may schedule others.
  const auto scheduleMore = [&] {
    for (int i = 0; i < 20; ++i) scheduler.Schedule({seconds(20), note("x")});
  };
  scheduler.Schedule({seconds(10), [held = std::make_shared<base::Hold>(scheduleMore)] {}});
  scheduler.to(10);
  scheduler.to(20);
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
  scheduler.Schedule({seconds(1), note("other ")});
  EXPECT_THROW(scheduler.to(1), base::BadOperation);
  EXPECT_THROW(scheduler.to(1), base::BadOperation);
  EXPECT_EQ(tries, 2);
  scheduler.to(1);
  EXPECT_EQ(log, "other ");
  EXPECT_THROW(scheduler.to(2), base::BadOperation);
  EXPECT_EQ(tries, 3);
}

TEST_F(SchedulerTest, AnActionThatUpdatesDoesNotRunWithinItself) {
  int runs = 0;
  scheduler.Schedule({seconds(1), seconds(1), [&] {
                        if (++runs < 5) scheduler.Update();
                      }});
  scheduler.to(1);
  EXPECT_EQ(runs, 1);
}

TEST_F(SchedulerTest, RefusesWhatCannotRun) {
  EXPECT_THROW(ScheduledAction(seconds(1), nullptr), base::BadArgument);
  EXPECT_THROW(ScheduledAction(seconds(1), TimeSpan(), note("")), base::BadArgument);
}

TEST_F(SchedulerTest, AStopwatchRunsOnlyOnceStarted) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  StopwatchScheduler stopwatch(false);
  stopwatch.Schedule({seconds(3), note("ran ")});
  clock->advance(10);
  stopwatch.Update();
  EXPECT_EQ(stopwatch.Elapsed(), TimeSpan());
  stopwatch.Start();
  clock->advance(3);
  stopwatch.Update();
  EXPECT_EQ(log, "ran ");
}

}  // namespace
