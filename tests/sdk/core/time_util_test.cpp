/*
 * Converts UTC dates to Unix timestamps and back where rounding or range matters: fractions on
 * both sides of 1970, the first second after the year 9999, and a time before the first date.
 */
#include "sdk/core/time_util.h"

#include "base/error/error.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

TEST(TimeUtil, RoundsAndStopsAtTheLimits) {
  LogRecorder log;
  const auto utc = [](const char* text) {
    base::Date date;
    base::parse(text, date);
    return date;
  };
  EXPECT_EQ(TimeUtil::DateTimeToTimestamp(utc("1970-01-01T00:00:00.9Z")), 0);
  // Cutting -0.9 towards zero gives 0; rounding down would give -1.
  EXPECT_EQ(TimeUtil::DateTimeToTimestamp(utc("1969-12-31T23:59:59.1Z")), 0);
  EXPECT_EQ(TimeUtil::MillisecondsTimestampToDateTime(1000.5), utc("1970-01-01T00:00:01.001Z"));
  EXPECT_EQ(TimeUtil::MillisecondsTimestampToDateTime(-1000.5), utc("1969-12-31T23:59:58.999Z"));
  EXPECT_EQ(TimeUtil::TimestampToDateTime(0).kind, base::DateKind::Utc);
  EXPECT_TRUE(log.take().empty());
  EXPECT_EQ(TimeUtil::TimestampToDateTime(1e15).ticks, base::Date::kMaxTicks);
  // One second earlier would still be a valid date.
  EXPECT_EQ(TimeUtil::TimestampToDateTime(253402300800).ticks, base::Date::kMaxTicks);  // the year 10000
  EXPECT_EQ(log.take().size(), 2u);
  EXPECT_THROW(TimeUtil::MillisecondsTimestampToDateTime(-8e14), base::OutOfRange);
}
