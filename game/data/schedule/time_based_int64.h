// A number that changes by a fixed amount with every whole period, up to a limit: energy that refills, or drains.
// It never looks at a clock; every question says which time it is about.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/data/event.h"
#include "base/text/date.h"

namespace game {

class TimeBasedInt64 {
 public:
  // `limit` is a ceiling for a positive delta, else a floor.
  TimeBasedInt64(int64_t limit, base::TimeSpan period, int64_t deltaPerPeriod)
      : Limit(limit), Period(period), DeltaPerPeriod(deltaPerPeriod) {}

  int64_t Limit;
  base::TimeSpan Period;
  int64_t DeltaPerPeriod;
  mutable base::Event<> ChangedExplicitly;    // by SetValueAt, also to the same value
  base::OffsetDate InternalLastModification;  // periods count from here
  int64_t InternalValue = 0;                  // at that time
  base::TimeSpan PeriodModification;

  base::TimeSpan PeriodWithModification() const { return Period + PeriodModification; }

  // These throw BadOperation while the period with its modification is not positive.
  int64_t GetValueAt(base::OffsetDate when) const;
  void SetValueAt(int64_t value, base::OffsetDate when, bool resetPeriod = false);
  std::optional<base::OffsetDate> GetTimeOfNextUpdate(
      base::OffsetDate relativeToWhen) const;  // none: it will not change
  std::optional<base::TimeSpan> GetTimeUntilNextUpdate(base::OffsetDate relativeToWhen) const;
  bool IsAtLimit(base::OffsetDate when) const { return GetValueAt(when) == Limit; }

  std::string ToString() const;

 private:
  int64_t clamped(int64_t value) const;
  int64_t periodsUntil(base::OffsetDate when) const;
};

}  // namespace game
