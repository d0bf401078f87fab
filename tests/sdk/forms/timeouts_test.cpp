#include "sdk/forms/timeouts.h"

#include <thread>

using namespace sdk;
using base::TimeSpan;

TEST(Timeouts, GiveTheTaskItselfWhenItEndsInTime) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  TaskUtil::Delay({}, {}, std::make_shared<ManualThreadDispatcher>(true));
  TaskSource<int> slow;
  const auto timeout = Timeout(slow.task(), TimeSpan::seconds(1));
  clock->advance(1);
  EXPECT_EQ(timeout.outcome(), base::Outcome::Cancelled);
  const auto failed = base::faulted<int>(base::BadOperation("broken"));
  EXPECT_EQ(Timeout(failed, TimeSpan::seconds(1)).value().outcome(), base::Outcome::Faulted);
  EXPECT_THROW(Timeout(Task<>(), TimeSpan::seconds(1)), base::NoObject);
  TaskUtil::Cleanup();
}

TEST(Timeouts, SafeWaitEndsWithTheTaskOrGivesUp) {
  TaskSource<> late, open;
  std::thread other([late] {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    late.tryDone();
  });
  SafeWait(late.task(), TimeSpan::seconds(1000));
  EXPECT_TRUE(late.task().ended());
  other.join();
  SafeWait(open.task(), TimeSpan::exactSeconds(0.001));
  SafeWait(base::faulted(base::BadOperation("dropped")), TimeSpan::seconds(1000));
}
