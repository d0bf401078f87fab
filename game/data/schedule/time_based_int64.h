// A number that changes by a fixed amount per period, up to a limit: energy that refills, or drains. It has no clock;
// each call passes the time.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/data/event.h"
#include "base/text/date.h"

namespace game {

class TimeBasedInt64 {
 public:
  // `limit` is the maximum for a positive delta, otherwise the minimum.
  TimeBasedInt64(int64_t limit, base::TimeSpan period, int64_t deltaPerPeriod)
      : Limit(limit), Period(period), DeltaPerPeriod(deltaPerPeriod) {}

  int64_t Limit;
  base::TimeSpan Period;
  int64_t DeltaPerPeriod;
  mutable base::Event<> ChangedExplicitly;    // raised by SetValueAt, even if the value is the same
  base::OffsetDate InternalLastModification;  // start of the periods
  int64_t InternalValue = 0;                  // at that time
  base::TimeSpan PeriodModification;

  base::TimeSpan PeriodWithModification() const { return Period + PeriodModification; }

  // These throw BadOperation if the modified period is not positive.
  int64_t GetValueAt(base::OffsetDate when) const;
  void SetValueAt(int64_t value, base::OffsetDate when, bool resetPeriod = false);
  // Empty if it will not change.
  std::optional<base::OffsetDate> GetTimeOfNextUpdate(base::OffsetDate relativeToWhen) const;
  std::optional<base::TimeSpan> GetTimeUntilNextUpdate(base::OffsetDate relativeToWhen) const;
  bool IsAtLimit(base::OffsetDate when) const { return GetValueAt(when) == Limit; }

  std::string ToString() const;

 private:
  int64_t clamped(int64_t value) const;
  int64_t periodsUntil(base::OffsetDate when) const;
};

}  // namespace game
