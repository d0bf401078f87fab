/*
 * Converts between dates and counts of seconds or milliseconds from Epoch, and tells the current
 * time, which a caller can replace with a fixed one. The override and the starting point of
 * CurrentTime live in one instance behind one mutex. The conversions touch no shared state.
 */
#include "sdk/core/time_util.h"

#include <cmath>
#include <mutex>

#include "base/error/error.h"
#include "base/tasks/clock.h"
#include "sdk/core/preconditions.h"

namespace sdk {
namespace {

struct Times {
  std::mutex lock;
  std::optional<base::Date> override, startedAt;
};

// Made at the first call and never freed, so it still exists while other static objects are
// destroyed.
Times& times() {
  static auto* instance = new Times;
  return *instance;
}

// Keeps the cast and the multiplication in MillisecondsTimestampToDateTime within int64_t.
constexpr double kMaxSpanMs = 922337203685477;

}  // namespace

std::optional<base::Date> TimeUtil::OverrideDateTimeUtc() {
  const std::lock_guard guard(times().lock);
  return times().override;
}

void TimeUtil::SetOverrideDateTimeUtc(std::optional<base::Date> value) {
  const std::lock_guard guard(times().lock);
  times().override = value;
}

base::Date TimeUtil::CurrentDateTime() {
  const auto override = OverrideDateTimeUtc();
  return override ? *override : base::utcNow();
}

float TimeUtil::CurrentTime() {
  const base::Date now = CurrentDateTime();
  // Locked only after CurrentDateTime has returned, as that takes the same non-recursive mutex.
  const std::lock_guard guard(times().lock);
  if (!times().startedAt) times().startedAt = now;
  return static_cast<float>((now - *times().startedAt).totalSeconds());
}

double TimeUtil::DateTimeToTimestampDouble(base::Date date) { return (date.toUtc() - Epoch).totalSeconds(); }
double TimeUtil::DateTimeToMillisecondsTimestamp(base::Date date) { return (date.toUtc() - Epoch).totalMilliseconds(); }

int64_t TimeUtil::DateTimeToTimestamp(base::Date date) {
  return base::saturated<int64_t>(DateTimeToTimestampDouble(date));  // every date fits
}

base::Date TimeUtil::MillisecondsTimestampToDateTime(double timestamp) {
  constexpr base::Date first{0, base::DateKind::Utc}, last{base::Date::kMaxTicks, base::DateKind::Utc};
  // NaN would fail both comparisons below and reach the integer cast, which is undefined for it.
  if (std::isnan(timestamp)) throw base::BadArgument("A timestamp must be a number.");
  if (!Preconditions::False(timestamp <= -kMaxSpanMs, "timestamp min ms")) return first;
  if (!Preconditions::False(timestamp >= kMaxSpanMs, "timestamp max ms")) return last;
  const int64_t span = static_cast<int64_t>(std::round(timestamp)) * base::TimeSpan::kMillisecond;
  // Subtracts on the constant side, because adding Epoch to a large span could overflow.
  if (!Preconditions::False(span >= base::Date::kMaxTicks - Epoch.ticks, "timestamp max ticks")) return last;
  return Epoch.plus({span});
}

}  // namespace sdk
