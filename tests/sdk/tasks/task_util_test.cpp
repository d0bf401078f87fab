/*
 * Tests task combinators, delays and time-limited waits with hand-driven time. Sources end their
 * tasks by hand, and a manual clock moves only through advance, so no test sleeps. A due delay
 * still has to pass through a dispatcher or the main-thread queue before its task ends, which is
 * why tests advance first, then pump, then check. The dispatcher given to one call stays in effect
 * for later calls, so the fixture resets it after each test.
 */
#include "sdk/tasks/task_util.h"

#include <thread>

#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using base::Outcome;
using base::TimeSpan;

namespace {

class TaskUtils : public testing::Test {
 protected:
  void SetUp() override { base::MainThread::adopt(); }
  // Both the remembered dispatcher and the main-thread queue outlive a fixture object; without
  // this, leftovers would reach the next test.
  void TearDown() override {
    TaskUtil::Cleanup();
    base::MainThread::queue()->clear();
  }

  std::shared_ptr<base::ManualClock> clock_ = std::make_shared<base::ManualClock>();
  // Must stay below clock_: members initialise in declaration order, and this one reads it.
  const base::Hold usesClock_ = base::useClock(clock_);
  LogRecorder log_;
};

const auto kBroken = std::make_exception_ptr(base::BadOperation("broken"));

}  // namespace

TEST_F(TaskUtils, WaitsForAllOrTheFirst) {
  TaskSource<int> a, b, c;
  const auto all = TaskUtil::WhenAll(std::vector{a.task(), b.task(), c.task()});
  const auto any = TaskUtil::WhenAny(std::vector{a.task(), b.task(), c.task()});
  b.tryFault(kBroken);
  // The first task to end wins even when it ended by a fault; the result is the task itself, not
  // its value.
  EXPECT_EQ(any.value(), b.task());
  c.tryCancel();
  // One fault and one cancellation don't cut the wait short while a is pending.
  EXPECT_FALSE(all.ended());
  a.tryDone(1);
  // The fault outranks the cancellation, which adds no error of its own.
  ASSERT_EQ(all.errors().size(), 1u);
  EXPECT_EQ(TaskUtil::WhenAll(std::vector{base::finished(1), base::finished(2)}).value(), (std::vector{1, 2}));
  EXPECT_EQ(TaskUtil::WhenAll(std::vector{base::finished(1), base::cancelled<int>()}).outcome(), Outcome::Cancelled);
  // Waiting for all of nothing succeeds at once, but nothing can be the first of none, so WhenAny
  // throws.
  EXPECT_TRUE(TaskUtil::WhenAll(std::vector<Task<>>()).succeeded());
  EXPECT_THROW(TaskUtil::WhenAny(std::vector<Task<>>()), base::BadArgument);
  EXPECT_THROW(TaskUtil::WhenAll(std::vector{Task<>()}), base::BadArgument);
}

TEST_F(TaskUtils, DelayEndsOnItsDispatcher) {
  const auto main = std::make_shared<ManualThreadDispatcher>(false);
  const auto delay = TaskUtil::Delay(TimeSpan::seconds(2), {}, main);
  clock_->advance(2);
  EXPECT_FALSE(delay.ended());
  main->ProcessQueue();
  EXPECT_TRUE(delay.succeeded());
  base::CancelSource source;
  const auto cancelled = TaskUtil::Delay(TimeSpan::seconds(2), source.token());  // the dispatcher is remembered
  source.cancel();
  main->ProcessQueue();
  EXPECT_EQ(cancelled.outcome(), Outcome::Cancelled);
}

TEST_F(TaskUtils, DelayEndsOnTheDispatcherOfThatMoment) {
  const auto first = std::make_shared<ManualThreadDispatcher>(false);
  const auto second = std::make_shared<ManualThreadDispatcher>(false);
  const auto delay = TaskUtil::Delay(TimeSpan::seconds(5), {}, first);
  // Replaces first as the current dispatcher, so the earlier five-second delay ends through
  // second.
  TaskUtil::Delay(TimeSpan::seconds(1), {}, second);
  clock_->advance(5);
  first->ProcessQueue();
  EXPECT_FALSE(delay.ended());
  second->ProcessQueue();
  EXPECT_TRUE(delay.succeeded());
}

TEST_F(TaskUtils, DelayOutlivesItsDispatcherButKeepsToTheMainThread) {
  const auto delay = TaskUtil::Delay(TimeSpan::seconds(5), {}, std::make_shared<ManualThreadDispatcher>(false));
  TaskUtil::Cleanup();
  // Advancing on another thread shows that, with no dispatcher left, the end is queued for the
  // main thread rather than run on the caller's.
  std::thread([&] { clock_->advance(5); }).join();
  EXPECT_FALSE(delay.ended());
  base::MainThread::queue()->run();
  EXPECT_TRUE(delay.succeeded());
}

TEST_F(TaskUtils, BoundedWaitNeverTouchesTheTask) {
  const auto main = std::make_shared<ManualThreadDispatcher>(true);
  std::vector<std::string> outcomes;
  const auto hear = [&](const Task<int>& task, bool timedOut) {
    outcomes.push_back((timedOut ? "late " : "in time ") + std::to_string(static_cast<int>(task.outcome())));
  };
  TaskSource<int> never, quick, faulty, forced;
  const auto late = CallbackWithTimeout(never.task(), hear, TimeSpan::seconds(1), main);
  const auto intime = CallbackWithTimeout(quick.task(), hear, TimeSpan::seconds(1), main);
  quick.tryDone(5);
  EXPECT_EQ(intime.value(), 5);
  clock_->advance(1);
  EXPECT_EQ(late.outcome(), Outcome::Cancelled);
  // Ending after the limit must not call hear again.
  never.tryDone(1);
  const auto unlimited = CallbackWithTimeout(
      faulty.task(),
      [hear, owned = std::make_shared<int>(0)](const Task<int>& task, bool timedOut) {
        // Dereferences null if the captures were moved away before the call.
        ++*owned;
        hear(task, timedOut);
      },
      TimeSpan());
  // A zero limit means no limit here, so even 100 seconds don't time out.
  clock_->advance(100);
  faulty.tryFault(kBroken);
  EXPECT_TRUE(unlimited.succeeded());  // the callback has received the error
  base::CancelSource force;
  const auto stopped = CallbackWithTimeout(forced.task(), hear, TimeSpan::seconds(1), main, force.token());
  force.cancel();
  EXPECT_EQ(stopped.outcome(), Outcome::Cancelled);
  clock_->advance(5);
  // The digit is the task's own outcome: 0 while pending, 1 done, 3 faulted. Forcing counts as
  // late and leaves the task at 0.
  EXPECT_EQ(outcomes, (std::vector<std::string>{"in time 1", "late 0", "in time 3", "late 0"}));
  EXPECT_THROW(CallbackWithTimeout(Task<int>(), hear, TimeSpan::seconds(1)), base::NoObject);
}

TEST_F(TaskUtils, WithTimeoutGivesTheValueOrNothing) {
  // WithTimeout takes no dispatcher, so this call sets the one it will use.
  TaskUtil::Delay({}, {}, std::make_shared<ManualThreadDispatcher>(true));
  const auto valueOf = [&](const auto& task) {
    base::MainThread::queue()->run();
    return task.value();
  };
  TaskSource<int> slow, quick;
  base::CancelSource producer, other;
  const auto late = WithTimeout(slow.task(), TimeSpan::seconds(1), producer);
  const auto intime = WithTimeout(quick.task(), TimeSpan::seconds(1), other);
  quick.tryDone(3);
  clock_->advance(1);
  EXPECT_EQ(valueOf(late), std::nullopt);
  EXPECT_TRUE(producer.token().cancelled());
  EXPECT_EQ(valueOf(intime), 3);
  EXPECT_FALSE(other.token().cancelled());
  EXPECT_EQ(WithTimeout(quick.task(), TimeSpan()).value(), 3);
  // Unlike in CallbackWithTimeout, zero means don't wait: an ended task gives its value, a pending
  // one nothing.
  EXPECT_EQ(WithTimeout(slow.task(), TimeSpan()).value(), std::nullopt);
  EXPECT_EQ(base::messageOf(WithTimeout(slow.task(), TimeSpan::seconds(-1)).errors()[0]), "wrong timeout: -00:00:01");
  // An empty task gives a faulted result here, whereas CallbackWithTimeout throws.
  EXPECT_EQ(WithTimeout(Task<int>(), TimeSpan()).outcome(), Outcome::Faulted);
}
