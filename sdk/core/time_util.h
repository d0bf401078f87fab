// The SDK's clock and the timestamps of service payloads.
#pragma once

#include <optional>

#include "base/text/date.h"

namespace sdk {

class TimeUtil {
 public:
  static constexpr base::Date Epoch{621'355'968'000'000'000, base::DateKind::Utc};

  static base::Date CurrentDateTime();  // UTC, or what overrides it
  static float CurrentTime();           // seconds since this was first asked for
  static std::optional<base::Date> OverrideDateTimeUtc();
  static void SetOverrideDateTimeUtc(std::optional<base::Date> value);

  // Dates that are not UTC count as local time. Beyond the range: a failed check and the nearest value.
  static double DateTimeToTimestampDouble(base::Date date);
  static int64_t DateTimeToTimestamp(base::Date date);  // cut toward zero
  static double DateTimeToMillisecondsTimestamp(base::Date date);
  static base::Date TimestampToDateTime(double timestampInSeconds) {
    return MillisecondsTimestampToDateTime(timestampInSeconds * 1000);
  }
  // To whole milliseconds, halves away from zero. What lies just before the year 1 throws OutOfRange.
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
