/*
 * Checks a queue of ids whose write callback runs later, in periodic turns on a Loop or at the
 * latest when the queue is destroyed. The end must be quick, and one failed write must not hold up
 * the others.
 */
#include "backend/players/delayed_writes.h"

#include <gtest/gtest.h>

#include <future>

#include "base/tasks/clock.h"

namespace backend {
namespace {

// Nine hundred letters that strangers had just sent kept the game from closing for eleven seconds.
TEST(ManyUnsavedPlayers, AreWrittenQuicklyWhenTheGameCloses) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  int written = 0;
  {
    DelayedWrites letters([&](const std::string&, base::Flush flush) {
      ++written;
      // Were each of the 900 writes flushed at once, the clock would move on by 9 seconds; the
      // limit of 1 second leaves room for about 100 at most.
      if (flush == base::Flush::Now) clock->advance(0.01);
    });
    for (int i = 0; i < 900; ++i) letters.add(std::to_string(i));
  }
  EXPECT_EQ(written, 900);
  EXPECT_LT(clock->steady().totalSeconds(), 1.0);
}

TEST(UnsavedPlayers, AreWrittenAlthoughTheFileOfAnotherCannotBe) {
  const base::Hold usesClock = base::useClock(std::make_shared<base::ManualClock>());
  std::set<std::string> written;
  Loop loop;
  DelayedWrites letters([&](const std::string& id, base::Flush) {
    if (id == "1") throw base::IoError(base::IoKind::Denied, "This file cannot be written.");
    written.insert(id);
    letters.remove(id);
  });
  for (const char* id : {"1", "2", "3"}) letters.add(id);
  for (int turn = 0; turn < 2; ++turn) letters.writePeriodically(loop, 0);
  std::promise<void> ended;
  loop.after(0.01, [&] { ended.set_value(); });
  ended.get_future().wait();
  loop.stop();
  EXPECT_EQ(written, (std::set<std::string>{"2", "3"}));
}

}  // namespace
}  // namespace backend
