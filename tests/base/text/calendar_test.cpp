/*
 * Formats one date for several cultures, whose month names, years and even months differ. The Thai
 * calendar, for example, is 543 years ahead and turns 2024 into 2567.
 */
#include <gtest/gtest.h>

#include "base/text/date.h"

namespace base {
namespace {

TEST(Calendars, CulturesCountTheirOwnYearsAndMonths) {
  const Date date = Date::of(2024, 1, 2, 15, 4, 5);
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"en-US", "d MMMM yyyy h:mm tt", "2 January 2024 3:04 PM"},
      {"de-DE", "d. MMMM yyyy HH:mm", "2. Januar 2024 15:04"},
      {"ru-RU", "d MMMM yyyy", "2 января 2024"},  // genitive after a day
      {"ru-RU", "MMMM yyyy", "январь 2024"},
      {"th-TH", "ddd d MMMM yyyy", "อ. 2 มกราคม 2567"},
      {"th-TH", "dddd", "อังคาร"},
      {"ar-SA", "d MMMM yyyy", "20 جمادى الآخرة 1445"}};
  for (const auto& [culture, form, expected] : cases) {
    EXPECT_EQ(toText(date, form, Culture::named(culture)), expected) << culture;
  }
  // The form "o" ignores the culture's calendar, so its text can be read back anywhere.
  EXPECT_EQ(toText(date, "o", Culture::named("th-TH")), "2024-01-02T15:04:05.0000000");
}

}  // namespace
}  // namespace base
