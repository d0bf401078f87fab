/*
 * Checks a number that grows or shrinks by a fixed step per whole period until it reaches its
 * limit. The value is worked out from the stored value, the time of its last modification and the
 * time asked about, so the tests simply pass in times, given in minutes by timeAt. Setting a value
 * moves that stored time, which decides when the next step comes.
 */
#include "game/data/schedule/time_based_int64.h"

#include <gtest/gtest.h>

#include "base/error/error.h"

namespace {

using base::OffsetDate;
using base::TimeSpan;
using game::TimeBasedInt64;

OffsetDate timeAt(double minutes) {
  return OffsetDate::utc(base::Date::of(2024, 5, 1)).plus(TimeSpan::exactSeconds(minutes * 60));
}

TEST(TimeBasedInt64, RefillsByWholePeriodsUpToItsLimit) {
  TimeBasedInt64 energy(10, TimeSpan::exactSeconds(60), 2);
  EXPECT_EQ(energy.GetValueAt(timeAt(0)), 10);  // counted from the first year
  energy.SetValueAt(3, timeAt(0), true);
  const struct {
    double minutes;
    int64_t value;
    double next;  // 0: none
  } cases[] = {{-5, 3, -4}, {0, 3, 1}, {0.9, 3, 1}, {1, 5, 2}, {3, 9, 4}, {4, 10, 0}, {99, 10, 0}};
  for (const auto& [minutes, value, next] : cases) {
    SCOPED_TRACE(minutes);
    EXPECT_EQ(energy.GetValueAt(timeAt(minutes)), value);
    EXPECT_EQ(energy.GetTimeOfNextUpdate(timeAt(minutes)), next ? std::optional(timeAt(next)) : std::nullopt);
  }
}

TEST(TimeBasedInt64, SettingKeepsWhatHasPassedOfThePeriod) {
  TimeBasedInt64 energy(100, TimeSpan::exactSeconds(60), 1);
  int changes = 0;
  const base::Subscription subscription = energy.ChangedExplicitly.on([&] { ++changes; });
  energy.SetValueAt(10, timeAt(0), true);
  energy.SetValueAt(20, timeAt(2.5));
  // Half a minute of the period had passed at 2.5, so the stored time goes back to 2 and the next
  // step still comes at 3.
  EXPECT_EQ(energy.InternalLastModification, timeAt(2));
  EXPECT_EQ(energy.GetValueAt(timeAt(3)), 21);
  energy.SetValueAt(30, timeAt(5));
  EXPECT_EQ(energy.GetValueAt(timeAt(5)), 30);
  energy.SetValueAt(500, timeAt(5));
  EXPECT_EQ(energy.InternalValue, 100);
  energy.SetValueAt(50, timeAt(7.5));  // it was full: the period starts again
  EXPECT_EQ(energy.InternalLastModification, timeAt(7.5));
  EXPECT_EQ(changes, 5);
}

TEST(TimeBasedInt64, DrainsToAFloorAndRefusesAPeriodOfNothing) {
  TimeBasedInt64 fuel(0, TimeSpan::exactSeconds(60), -4);
  fuel.SetValueAt(10, timeAt(0), true);
  // With a negative step the limit is a floor: 10 - 2 * 4 = 2, and a minute later -2 is raised to
  // 0.
  EXPECT_EQ(fuel.GetValueAt(timeAt(2)), 2);
  EXPECT_EQ(fuel.GetValueAt(timeAt(3)), 0);
  EXPECT_FALSE(fuel.GetTimeUntilNextUpdate(timeAt(3)));
  fuel.PeriodModification = TimeSpan::exactSeconds(-60);
  EXPECT_THROW(fuel.GetValueAt(timeAt(3)), base::BadOperation);
}

}  // namespace
