/*
 * Checks how the adjustable and the fixed time context derive their times, with a manual clock in
 * place of the running one.
 */
#include "game/forms/time_context.h"

#include <gtest/gtest.h>

#include "base/tasks/clock.h"

namespace game {
namespace {

TEST(TimeContexts, KeepTheirOwnClock) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  AdjustableTimeContext later;
  later.Offset = {base::TimeSpan::kHour};
  // The manual clock stands still between both readings, so the difference is exactly one hour.
  EXPECT_EQ(later.UtcNow() - DefaultTimeContext().UtcNow(), later.Offset);
  EXPECT_EQ(later.Now(), later.UtcNow());

  FixedTimeContext fixed;
  const auto noon = base::OffsetDate::utc(base::Date::of(2024, 5, 6, 12));
  fixed.SetUtcNow(noon);
  EXPECT_EQ(fixed.UtcNow().offset, 0);
  EXPECT_EQ(fixed.Now().offset, -420);
  // The offsets are 0 and -420, yet both are equal, because the moment is compared.
  EXPECT_EQ(fixed.Now(), noon);
  EXPECT_THROW(fixed.SetUtcNow(noon.withOffset(60)), base::BadArgument);
}

}  // namespace
}  // namespace game
