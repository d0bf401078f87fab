/*
 * Computes the value at a given time from a stored value, the start of its periods and the number
 * of whole periods since then. Nothing is updated as time passes. Only SetValueAt moves the start
 * and the stored value, and it has to keep the two consistent.
 */
#include "game/data/schedule/time_based_int64.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/text/format.h"

namespace game {

using base::OffsetDate;
using base::TimeSpan;

int64_t TimeBasedInt64::clamped(int64_t value) const {
  return DeltaPerPeriod > 0 ? std::min(value, Limit) : std::max(value, Limit);
}

int64_t TimeBasedInt64::periodsUntil(OffsetDate when) const {
  const int64_t period = PeriodWithModification().ticks;
  if (period <= 0) throw base::BadOperation("The period of a counter must be greater than zero.");
  return (when - InternalLastModification).ticks / period;
}

int64_t TimeBasedInt64::GetValueAt(OffsetDate when) const {
  // With a value of 3, a limit of 5, a delta of 1 and a period of 10 minutes, 25 minutes give 3 +
  // 2 = 5, and an hour still gives 5.
  return clamped(DeltaPerPeriod * std::max<int64_t>(0, periodsUntil(when)) + InternalValue);
}

void TimeBasedInt64::SetValueAt(int64_t value, OffsetDate when, bool resetPeriod) {
  // Periods that passed at the limit had no effect, so a new one starts now. This asks for the old
  // value and must come before `InternalValue` changes.
  if (resetPeriod || IsAtLimit(when)) {
    InternalLastModification = when;
  } else {
    // Keep the elapsed part of the current period.
    const int64_t periods = std::max<int64_t>(0, periodsUntil(when));
    // With 10 minutes from 12:00, a call at 12:25 moves the start to 12:20, so the next change
    // stays at 12:30.
    InternalLastModification = InternalLastModification.plus(PeriodWithModification() * periods);
  }
  InternalValue = clamped(value);
  ChangedExplicitly.raise();
}

std::optional<OffsetDate> TimeBasedInt64::GetTimeOfNextUpdate(OffsetDate relativeToWhen) const {
  const int64_t periods = periodsUntil(relativeToWhen);
  const int64_t value = DeltaPerPeriod * std::max<int64_t>(0, periods) + InternalValue;
  if ((DeltaPerPeriod > 0 && value >= Limit) || (DeltaPerPeriod < 0 && value <= Limit)) return {};
  return InternalLastModification.plus(PeriodWithModification() * (periods + 1));
}

std::optional<TimeSpan> TimeBasedInt64::GetTimeUntilNextUpdate(OffsetDate relativeToWhen) const {
  const auto next = GetTimeOfNextUpdate(relativeToWhen);
  return next ? std::optional(*next - relativeToWhen) : std::nullopt;
}

std::string TimeBasedInt64::ToString() const {
  return base::format(
      "Limit: {0}, Period: {1}, PeriodModification: {2} DeltaPerPeriod: {3}, InternalLastModification: {4}, "
      "InternalValue: {5}",
      Limit, Period.text(), PeriodModification.text(), DeltaPerPeriod, base::toText(InternalLastModification),
      InternalValue);
}

}  // namespace game
