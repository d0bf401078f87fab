#include "backend/players/delayed_writes.h"

#include <gtest/gtest.h>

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
      if (flush == base::Flush::Now) clock->advance(0.01);
    });
    for (int i = 0; i < 900; ++i) letters.add(std::to_string(i));
  }
  EXPECT_EQ(written, 900);
  EXPECT_LT(clock->steady().totalSeconds(), 1.0);
}

}  // namespace
}  // namespace backend
