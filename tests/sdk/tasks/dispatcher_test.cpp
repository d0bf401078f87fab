/*
 * Tests the dispatchers that pass work between threads, their timers and heartbeats, and the
 * periodic scheduler driven by a heartbeat. Time comes from a manual clock that stands still until
 * a test advances it, so no test has to sleep for a timer. Work handed to a dispatcher appends its
 * number to callOrder_, and comparing that list shows order, nesting and what was dropped.
 * Exceptions thrown by such work are looked for in the log recorder.
 */
#include <gtest/gtest.h>

#include "sdk/tasks/thread_dispatcher.h"

#include "sdk/tasks/periodic_job_scheduler.h"
#include "sdk/tasks/single_thread_dispatcher.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using base::TimeSpan;

namespace {

using Lines = std::vector<std::string>;

class Dispatchers : public testing::Test {
 protected:
  // The join means the work is over before the next statement, so tests can read callOrder_
  // without a lock.
  void runOnWorker(const std::function<void()>& work) { std::thread(work).join(); }

  std::shared_ptr<base::ManualClock> clock_ = std::make_shared<base::ManualClock>();
  // Must stay below clock_: members are initialised in order of declaration, and destroyed in
  // reverse, so the clock outlives its use.
  const base::Hold usesClock_ = base::useClock(clock_);
  LogRecorder log_;
  std::vector<int> callOrder_;
};

}  // namespace

TEST_F(Dispatchers, FrameRunsWhatOtherThreadsSentBeforeIt) {
  bool forced = false;
  // Captured by reference, so the test can switch it later. While it returns true, even an Invoke
  // from the main thread waits for the next Update.
  const auto main = std::make_shared<FrameThreadDispatcher>([&] { return forced; });
  const auto beat = main->GenerateHeartBeat();
  const auto beats = beat->HeartBeat.on([&] { callOrder_.push_back(0); });
  EXPECT_EQ(beat, main->GenerateHeartBeat());
  runOnWorker([&] {
    main->Invoke([&] {
      callOrder_.push_back(1);
      // Sent from another thread while an Update is running, so it waits for the next one: 4 comes
      // after the first 0.
      runOnWorker([&] { main->Invoke([&] { callOrder_.push_back(4); }); });
      main->Invoke([&] { callOrder_.push_back(2); });  // nested, since this is the main thread
    });
    main->Invoke([] { throw base::BadOperation("broken"); });
    main->Invoke([&] { callOrder_.push_back(3); });
  });
  runOnWorker([&] { main->Update(); });
  EXPECT_EQ(log_.take(), Lines{"ERROR Precondition Failed! Statement is not true. Only the thread that created it may "
                               "update it."});
  EXPECT_TRUE(callOrder_.empty());
  main->Update();
  // 2 runs inside 1, the throwing action costs one log line but does not stop 3, and the
  // heartbeat's 0 comes last.
  EXPECT_EQ(callOrder_, (std::vector<int>{1, 2, 3, 0}));
  EXPECT_EQ(log_.take(), Lines{"ERROR Exception thrown during execution"});
  main->Update();
  forced = true;
  main->Invoke([&] { callOrder_.push_back(5); });
  // Still the six numbers 1, 2, 3, 0, 4, 0: the 5 has only been queued.
  EXPECT_EQ(callOrder_.size(), 6u);
  main->Update();
  EXPECT_EQ(callOrder_, (std::vector<int>{1, 2, 3, 0, 4, 0, 5, 0}));

  main->Dispose();
  main->Invoke([&] { callOrder_.push_back(9); });
  EXPECT_EQ(main->StartTimer({}, [] {}), nullptr);
  EXPECT_EQ(callOrder_.size(), 8u);
  // One line for the refused Invoke and one for StartTimer, which also returns null.
  EXPECT_EQ(log_.take(), Lines(2, "ERROR Precondition Failed! Statement is not false. disposed"));
}

TEST_F(Dispatchers, ManualQueueRunsWhenAsked) {
  const auto queue = std::make_shared<ManualThreadDispatcher>(false);
  queue->Invoke([&] {
    callOrder_.push_back(1);
    queue->Invoke([&] { callOrder_.push_back(2); });
  });
  EXPECT_TRUE(callOrder_.empty());
  // Also runs what is added meanwhile: 2 is invoked by 1 and is done when this returns.
  queue->ProcessQueue();
  EXPECT_EQ(callOrder_, (std::vector<int>{1, 2}));
  const auto dispatcher = std::make_shared<ManualThreadDispatcher>(true);
  dispatcher->Invoke([&] { callOrder_.push_back(3); });
  EXPECT_EQ(callOrder_.size(), 3u);
}

TEST_F(Dispatchers, SingleThreadKeepsOrderAndBlocksWhenFull) {
  const auto files = std::make_shared<SingleThreadDispatcher>(1);
  for (int i = 0; i < 100; ++i) {
    // i is copied because the loop has moved on by the time the worker runs the action; the rest
    // outlives it thanks to WaitToFinish.
    files->Invoke([&, i] {
      files->Invoke([&, i] { callOrder_.push_back(i); });  // inline, or it would wait for itself
    });
  }
  files->WaitToFinish();
  ASSERT_EQ(callOrder_.size(), 100u);
  EXPECT_TRUE(std::is_sorted(callOrder_.begin(), callOrder_.end()));
  EXPECT_EQ(files->Count(), 0);
  // Disposing from the dispatcher's own thread must not wait for itself, and a later WaitToFinish
  // must still return.
  files->Invoke([&] { files->Dispose(); });
  files->WaitToFinish();
  EXPECT_TRUE(files->IsDisposed());

  std::atomic<int> written = 0;
  {
    // The destructor at the end of this block has to run everything queued, otherwise written
    // would stay below 100.
    SingleThreadDispatcher last(100);
    for (int i = 0; i < 100; ++i) {
      last.Invoke([&] {
        std::this_thread::yield();
        ++written;
      });
    }
  }
  EXPECT_EQ(written, 100) << "the program may end now";
}

TEST_F(Dispatchers, TimersFireOnceAfterTheirLastStart) {
  const auto main = std::make_shared<ManualThreadDispatcher>(false);
  const auto timer = main->StartTimer(TimeSpan::seconds(5), [&] { callOrder_.push_back(1); });
  auto dropped = main->StartTimer(TimeSpan::seconds(5), [&] { callOrder_.push_back(2); });
  // Letting go of the handle ends the timer, so 2 never appears.
  dropped.reset();
  clock_->advance(4);
  // At second 4 the timer is moved to second 7. At second 6 its first due time, 5, has passed
  // without effect; at 16 it has fired once.
  timer->RestartWithTime(TimeSpan::seconds(3));
  clock_->advance(2);
  EXPECT_FALSE(main->HasQueuedActions());
  clock_->advance(10);
  main->ProcessQueue();
  EXPECT_EQ(callOrder_, std::vector<int>{1});
  timer->RestartWithTime(TimeSpan::seconds(1));
  timer->Cancel();
  clock_->advance(10);
  EXPECT_FALSE(main->HasQueuedActions());
  timer->RestartWithTime(TimeSpan::seconds(1));
  clock_->advance(10);
  // Cancelling holds back a callback even after it has entered the queue, so the list does not
  // grow.
  timer->Cancel();  // already queued
  main->ProcessQueue();
  EXPECT_EQ(callOrder_, std::vector<int>{1});
}

TEST_F(Dispatchers, TimerHeartBeatTicksThroughItsDispatcher) {
  const auto dispatcher = std::make_shared<ImmediateThreadDispatcher>();
  auto beat = dispatcher->GenerateHeartBeat();
  EXPECT_NE(beat, dispatcher->GenerateHeartBeat());
  int beats = 0;
  const auto subscription = beat->HeartBeat.on([&] { ++beats; });
  clock_->advance(1.05);
  EXPECT_EQ(beats, 11);
  // The heartbeat's owner keeps it ticking, not the subscription, which still exists here.
  beat.reset();
  clock_->advance(1);
  EXPECT_EQ(beats, 11);
}

TEST_F(Dispatchers, BrokenHandlerEndsOneBeatOnly) {
  ManualHeartBeat beat;
  base::Subscriptions subscriptions;
  subscriptions += beat.HeartBeat.on([&] { callOrder_.push_back(1); });
  subscriptions += beat.HeartBeat.on([&] {
    // True only in the first beat, when just the first handler has run. That beat ends here
    // without a 3; the second finds two entries and completes with 1, 3.
    if (callOrder_.size() == 1) throw base::BadOperation("broken");
  });
  subscriptions += beat.HeartBeat.on([&] { callOrder_.push_back(3); });
  beat.Pump();
  beat.Pump();
  EXPECT_EQ(callOrder_, (std::vector<int>{1, 1, 3}));
  EXPECT_EQ(log_.take().size(), 1u);
}

TEST_F(Dispatchers, SchedulerKeepsItsIntervalAlsoWhenTheClockIsSetBack) {
  const auto beat = std::make_shared<ManualHeartBeat>();
  PeriodicJobScheduler scheduler(beat, PeriodicJobSchedulerSettings::Builder().Build());
  int updates = 0;
  const auto subscription = scheduler.OnUpdate.on([&](PeriodicJobScheduler&) {
    if (++updates == 2) throw base::BadOperation("broken");
  });
  // Moves the clock before the beat, since the scheduler looks at the time when a beat arrives,
  // and returns the running total of updates.
  const auto after = [&](double seconds) {
    clock_->advance(seconds);
    beat->Pump();
    return updates;
  };
  EXPECT_TRUE(scheduler.Start(TimeSpan::seconds(100)));
  EXPECT_FALSE(scheduler.Start());
  EXPECT_EQ(after(99), 0);
  EXPECT_EQ(after(1), 1);
  EXPECT_EQ(after(59), 1);
  // The exception must not stop the schedule: the third update follows 60 seconds later as usual.
  EXPECT_EQ(after(1), 2);  // and throws
  EXPECT_EQ(after(60), 3);
  clock_->changeDeviceClock(-TimeSpan::days(1));
  base::syncUtc();
  // After the clock went back a day the next beat updates at once instead of waiting for the old
  // time to come round again.
  EXPECT_EQ(after(1), 4);
  EXPECT_TRUE(scheduler.Stop());
  EXPECT_EQ(after(600), 4);

  EXPECT_EQ(PeriodicJobSchedulerSettings::Builder{TimeSpan()}.Build(), nullptr);
  PeriodicJobScheduler lost(beat, nullptr);
  EXPECT_FALSE(lost.Start());
}
