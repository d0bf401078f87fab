// The SDK's clock and the timestamps of service payloads.
#pragma once

#include <optional>

#include "base/text/date.h"

namespace sdk {

class TimeUtil {
 public:
  static constexpr base::Date Epoch{621'355'968'000'000'000, base::DateKind::Utc};

  static base::Date CurrentDateTime();  // UTC, unless overridden
  static float CurrentTime();           // seconds since the first call
  static std::optional<base::Date> OverrideDateTimeUtc();
  static void SetOverrideDateTimeUtc(std::optional<base::Date> value);

  // Dates that are not UTC count as local time. Out of range: a failed precondition and the nearest value.
  static double DateTimeToTimestampDouble(base::Date date);
  static int64_t DateTimeToTimestamp(base::Date date);  // truncated toward zero
  static double DateTimeToMillisecondsTimestamp(base::Date date);
  static base::Date TimestampToDateTime(double timestampInSeconds) {
    return MillisecondsTimestampToDateTime(timestampInSeconds * 1000);
  }
  // Rounds to milliseconds, half away from zero. Times just before the year 1 throw OutOfRange.
  static base::Date MillisecondsTimestampToDateTime(double timestamp);

  static int64_t CurrentTimestamp() { return DateTimeToTimestamp(CurrentDateTime()); }
  static double CurrentTimestampDouble() { return DateTimeToTimestampDouble(CurrentDateTime()); }

  // Whether `interval` has passed since `last`. A clock that was set back counts as passed: work must not stop for a
  // day.
  static bool HasPassed(base::Date last, base::Date now, base::TimeSpan interval) {
    return now < last || now - last >= interval;
  }
};

}  // namespace sdk
