/*
 * Tests tasks and the coroutines that await them, together with the owners, locks, timers, clocks
 * and pool they work with. The fixture makes the test's thread the main thread. A coroutine that
 * waits there goes on through the main thread's queue, so the test decides with runFrame when that
 * happens. Many tests collect events in a log and compare their order. Tests of time put a
 * ManualClock in place of the real one, where time passes only through advance.
 */
#include "base/tasks/task.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/tasks/clock.h"
#include "base/tasks/life.h"
#include "base/tasks/lock.h"
#include "base/tasks/pool.h"
#include "base/tasks/server_time.h"
#include "tests/kit/wait.h"

namespace base {
namespace {

// Logs its name when it is destroyed, which shows when a coroutine lets go of its locals. The log
// must outlive it, and a copy would log a second time.
struct Trace {
  std::vector<std::string>* log;
  std::string name;
  ~Trace() { log->push_back(name); }
};

class Tasks : public testing::Test {
 protected:
  void SetUp() override { MainThread::adopt(); }
  // Drops what a test has left in the queue, as it may refer to a log that is about to die.
  void TearDown() override { MainThread::queue()->clear(); }
  void runFrame() { MainThread::queue()->run(); }
  std::vector<std::string> log;
};

// With a value, the thread is logged first, then the locals die, and only then do those hear of it
// who wait for the result. A fault or a cancellation of the input skips the rest and becomes the
// outcome of this task.
Task<int> doubled(Task<int> input, std::vector<std::string>& log) {
  Trace trace{&log, "locals gone"};
  const int value = co_await input;
  log.push_back(MainThread::isCurrent() ? "on main" : "elsewhere");
  co_return value * 2;
}

TEST_F(Tasks, AWorkerCompletesATaskAndTheMainThreadResumesLater) {
  TaskSource<int> source;
  const Task<int> result = doubled(source.task(), log);
  result.onEnd([&] { log.push_back("ended"); });
  // The source is completed on another thread, and join makes sure that this is over. The log
  // stays empty all the same, since completion only queues the coroutine.
  std::thread([&] { source.tryDone(21); }).join();
  EXPECT_TRUE(log.empty());
  runFrame();
  EXPECT_EQ(result.value(), 42);
  EXPECT_EQ(log, (std::vector<std::string>{"on main", "locals gone", "ended"}));
  // A task ends only once, so a second try is refused.
  EXPECT_FALSE(source.tryDone(1));
}

TEST_F(Tasks, FaultsAndCancellationsPassThroughWaitingFunctions) {
  TaskSource<int> faulty, cancelled;
  const Task<int> a = doubled(faulty.task(), log), b = doubled(cancelled.task(), log);
  std::thread([&] {
    faulty.tryFault(std::make_exception_ptr(BadFormat("seven")));
    cancelled.tryCancel();
  }).join();
  runFrame();
  EXPECT_EQ(a.outcome(), Outcome::Faulted);
  EXPECT_EQ(messageOf(a.errors()[0]), "seven");
  EXPECT_THROW(a.value(), BadFormat);
  EXPECT_EQ(b.outcome(), Outcome::Cancelled);
  EXPECT_THROW(b.value(), Cancelled);
}

TEST_F(Tasks, DroppedSourceFreesTheWholeChainThatWaits) {
  auto source = std::make_unique<TaskSource<int>>();
  const Task<int> outer = doubled(doubled(source->task(), log), log);
  // Nothing can end the inner task any more. Both coroutines are freed, which logs twice, and the
  // outer task stays pending instead of getting a fault.
  std::thread([&] { source.reset(); }).join();
  EXPECT_TRUE(log.empty());  // not on the foreign thread
  runFrame();
  EXPECT_EQ(log, (std::vector<std::string>{"locals gone", "locals gone"}));
  EXPECT_EQ(outer.outcome(), Outcome::Pending);
}

TEST_F(Tasks, AnUnreadFaultIsReportedOnce) {
  std::vector<std::string> messages;
  const Subscription subscription =
      unseenFaults().on([&](std::exception_ptr error) { messages.push_back(messageOf(error)); });
  { const Task<> lost = faulted(BadFormat("lost")); }
  {
    // Looking at the errors counts as seeing them, so only the other task is reported when it
    // dies.
    const Task<> read = faulted(BadFormat("read"));
    (void)read.errors();
  }
  EXPECT_EQ(messages, std::vector<std::string>{"lost"});
}

TEST_F(Tasks, WaitingFunctionsDoNotDisturbEachOther) {
  std::vector<std::string> messages;
  const Subscription subscription =
      unseenFaults().on([&](std::exception_ptr error) { messages.push_back(messageOf(error)); });
  TaskSource<int> source;
  // Is registered before the coroutine and throws. The error must go to unseenFaults without
  // keeping the coroutine from its value.
  source.task().onEnd([] { throw BadFormat("a screen"); });
  const Task<int> result = doubled(source.task(), log);
  EXPECT_TRUE(source.tryDone(4));
  runFrame();
  EXPECT_EQ(result.value(), 8);
  EXPECT_EQ(messages, std::vector<std::string>{"a screen"});
  log.clear();

  // Outlives its source, so here the wait begins when nobody can complete the task any more.
  Task<int> abandoned;
  { abandoned = TaskSource<int>().task(); }
  (void)doubled(abandoned, log);
  runFrame();
  EXPECT_EQ(log, std::vector<std::string>{"locals gone"}) << "a task that can never finish must release its locals";
}

// Both waits are bound to the owner: when it ends, the coroutine is freed where it stands, and its
// Hold gives the lock back. The trace starts after the lock is taken, so "left" is logged only by
// those who had it.
Task<> workUnderLock(LifeRef life, Task<int> input, AsyncLock& lock, std::vector<std::string>& log) {
  auto turn = lock.take();
  const Hold hold = co_await within(life, turn);
  Trace trace{&log, "left"};
  const int value = co_await within(life, input);
  log.push_back(std::to_string(value));
}

TEST_F(Tasks, TheEndOfTheOwnerFreesWaitsAndTheirLocks) {
  AsyncLock lock;
  TaskSource<int> never, answer;
  auto life = std::make_unique<Life>(), other = std::make_unique<Life>();
  (void)workUnderLock(*life, never.task(), lock, log);
  const Task<> second = workUnderLock(*other, answer.task(), lock, log);  // waits for the lock
  EXPECT_TRUE(lock.taken());
  // The input of the second coroutine is ready now, but it still waits for the lock and logs
  // nothing.
  answer.tryDone(5);
  runFrame();
  EXPECT_TRUE(log.empty());
  // Frees the first coroutine at once, without a frame. The second gets the lock through this but
  // goes on only in the next frame.
  life.reset();
  EXPECT_EQ(log, std::vector<std::string>{"left"});
  runFrame();
  EXPECT_EQ(log, (std::vector<std::string>{"left", "5", "left"}));
  EXPECT_TRUE(second.succeeded());
  EXPECT_FALSE(lock.taken());

  // A wait that begins after its owner's end never continues, even if its task had already ended.
  const Task<> lateWork = workUnderLock(life ? life->ref() : LifeRef(), answer.task(), lock, log);
  runFrame();
  EXPECT_EQ(lateWork.outcome(), Outcome::Pending);
  EXPECT_FALSE(lock.taken());
}

TEST_F(Tasks, ALockGoesToWaitersInOrderAndSkipsThoseThatHaveEnded) {
  AsyncLock lock;
  std::vector<int> order;
  // Takes parameters instead of captures: captures belong to the lambda object, while parameters
  // live in the coroutine's frame.
  auto enter = [](AsyncLock& lock, LifeRef life, int id, std::vector<int>& order) -> Task<> {
    auto turn = lock.take();
    const Hold hold = co_await within(life, turn);
    order.push_back(id);
  };
  Life life;
  auto dying = std::make_unique<Life>();
  auto first = lock.take();
  std::vector<Task<>> tasks{enter(lock, life, 1, order), enter(lock, *dying, 2, order), enter(lock, life, 3, order)};
  // The second waiter loses its owner while it queues, so its turn must pass to the third.
  dying.reset();
  {
    // Moves the Hold out of the task into a local variable. The lock was free when it was taken,
    // so the inner coroutine fills out before it returns. The waiters stay outside until this
    // block ends.
    const Hold held = [&]() -> Hold {
      Hold out;
      auto take = [](Task<Hold> t, Hold& out) -> Task<> { out = co_await t; };
      (void)take(first, out);
      return out;
    }();
    runFrame();
    EXPECT_TRUE(order.empty());
  }
  // One run is enough for both: 1 enters and leaves, and 3 follows.
  runFrame();
  EXPECT_EQ(order, (std::vector<int>{1, 3}));
  EXPECT_FALSE(lock.taken());
}

TEST_F(Tasks, AShortTimerWaitsForNoLongerOne) {
  TaskSource<> rang;
  // Starts first, so a queue in order of starting would keep the short timer waiting for a minute.
  const Timer late = Timer::after(TimeSpan::exactSeconds(60), [] {});
  const Timer soon = Timer::after(TimeSpan::exactSeconds(0.01), [rang] { rang.tryDone(); });
  kit::waitUntil([&] { return rang.task().ended(); });
}

TEST_F(Tasks, ManualClockRunsTimersInOrderAtTheirOwnTimes) {
  auto clock = std::make_shared<ManualClock>();
  const Hold usesClock = useClock(clock);
  std::vector<double> times;
  Timer inner;
  Timer every = Timer::every(TimeSpan::exactSeconds(2), [&] { times.push_back(steadyNow().totalSeconds()); });
  Timer once = Timer::after(TimeSpan::exactSeconds(3), [&] {
    times.push_back(steadyNow().totalSeconds());
    inner = Timer::after(TimeSpan::exactSeconds(0.5), [&] { times.push_back(steadyNow().totalSeconds()); });
  });
  CancelSource cancel;
  const Task<> waited = delay(1.0), stopped = delay(4.5, cancel.token());
  // Passes the due times one by one: 2 and 4 for the repeating timer, 3 for the single one, and
  // 3.5 for the one started at 3. Each callback sees its own time rather than 4.2. The delay of
  // 4.5 is still pending and can be cancelled.
  clock->advance(4.2);
  EXPECT_EQ(times, (std::vector<double>{2, 3, 3.5, 4}));
  EXPECT_TRUE(waited.succeeded());
  cancel.cancel();
  EXPECT_EQ(stopped.outcome(), Outcome::Cancelled);
  every.stop();
  clock->advance(10);
  EXPECT_EQ(times.size(), 4u);

  // What a stopped timer held is destroyed at once, and may start another timer.
  struct Last {
    ~Last() {
      (void)Timer::after(TimeSpan::exactSeconds(1), [] {});
    }
  };
  auto last = std::make_shared<Last>();
  const std::weak_ptr<Last> watched = last;
  // The callback owns the only reference, so stop has to destroy it, and the destructor starts a
  // timer in the middle of that.
  Timer::after(TimeSpan::exactSeconds(100), [last = std::move(last)] {}).stop();
  EXPECT_TRUE(watched.expired());

  const Date before = utcNow();
  clock->changeDeviceClock(TimeSpan::exactSeconds(3600));  // the player turns the device's clock
  EXPECT_EQ(utcNow(), before);
  syncUtc();
  EXPECT_EQ((utcNow() - before).totalSeconds(), 3600);
  // Sets the device's clock to the start of 1970. The year below shows that a time so far back is
  // not believed.
  clock->changeDeviceClock(Date::of(1970, 1, 1) - deviceUtc());  // its battery was empty
  syncUtc();
  EXPECT_EQ(utcNow().fields().year, 2020);
}

TEST_F(Tasks, TheServersTimeCountsWhetherTheDeviceIsAheadOrBehind) {
  for (const double hoursAhead : {5.0, -5.0}) {
    const Hold usesClock = useClock(std::make_shared<ManualClock>());
    const TimeSpan ahead = TimeSpan::exactSeconds(hoursAhead * 3600);
    const Date right{utcNow().ticks - ahead.ticks, DateKind::Utc};
    EXPECT_EQ(adoptServerTime(right), ahead);
    // Reads the device's clock again, which must not undo the correction.
    syncUtc();
    EXPECT_EQ(utcNow(), right) << "the device is " << hoursAhead << " hours ahead";
    adoptServerTime({right.ticks - 59 * TimeSpan::kSecond, DateKind::Utc});
    EXPECT_EQ(utcNow(), right) << "a slow answer must not turn the clock back";
  }
}

// Otherwise, work that waits for other work could wait for ever.
TEST_F(Tasks, ThePoolStartsWorkWhileOtherWorkWaits) {
  constexpr int kJobs = 4;  // every machine has as many threads
  std::atomic<int> started{0}, metTheOthers{0};
  for (int i = 0; i < kJobs; ++i) {
    Pool::post([&] {
      ++started;
      // Each job blocks its thread until all four have started, so a pool that ran fewer at once
      // would leave them waiting.
      kit::waitUntil([&] { return started == kJobs; });
      ++metTheOthers;
    });
  }
  Pool::waitUntilIdle();
  EXPECT_EQ(metTheOthers, kJobs);
}

TEST_F(Tasks, ManyThreadsAwaitAndCompleteWithoutLosingATask) {
  std::atomic<int> sum{0};
  auto add = [](Task<int> input, std::atomic<int>& sum) -> Task<> { sum += co_await input; };
  std::vector<Task<>> tasks;
  for (int round = 0; round < 200; ++round) {
    TaskSource<int> source;
    for (int i = 0; i < 4; ++i) tasks.push_back(Pool::run([&, task = source.task()] { return add(task, sum); }));
    // The copy keeps the source alive after its round, since a dropped source would leave its
    // waiters pending. In all, 200 rounds with 4 waiters add 1 each, which makes 800.
    Pool::post([source] { source.tryDone(1); });
  }
  const Task<> joined = allOf(tasks);
  Pool::waitUntilIdle();
  EXPECT_TRUE(joined.succeeded());
  EXPECT_EQ(sum, 800);
}

}  // namespace
}  // namespace base
