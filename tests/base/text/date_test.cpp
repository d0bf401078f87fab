/*
 * Checks how Date and OffsetDate are written and read back, and how they convert between local
 * time and UTC. An OffsetDate carries its distance from UTC in minutes, while a Date has only a
 * kind. A bad form makes toText throw, whereas parse returns its result as a value.
 */
#include "base/text/date.h"

#include <cstdlib>

#include "base/error/error.h"

using namespace base;

namespace {

// Runs with another time zone.
struct InZone {
  explicit InZone(const char* zone) {
    setenv("TZ", zone, 1);
    // Makes the C library read TZ again, as it may still work with the zone it read before.
    tzset();
  }
  // Removes TZ altogether, so two of these must not be nested.
  ~InZone() {
    unsetenv("TZ");
    tzset();
  }
};

}  // namespace

TEST(Date, WritesEveryFormat) {
  // 14:07:09.060 on a clock that is 90 minutes ahead, which is 12:37:09 in UTC.
  const OffsetDate date = OffsetDate::of(Date::of(2024, 3, 5, 14, 7, 9, 60).ticks, 90);
  const Culture de = Culture::named("de-DE");
  // The form "r" stays English and in UTC even for a German culture. FFF drops zeros at the end,
  // so 60 milliseconds become .06.
  const struct {
    const char* form;
    const Culture& culture;
    const char* text;
  } cases[] = {
      {"o", de, "2024-03-05T14:07:09.0600000+01:30"},
      {"", Culture::invariant(), "03/05/2024 14:07:09 +01:30"},
      {"r", de, "Tue, 05 Mar 2024 12:37:09 GMT"},
      {"s", de, "2024-03-05T14:07:09"},
      {"D", Culture::invariant(), "Tuesday, 05 March 2024"},
      {"dddd, d. MMMM yyyy", de, "Dienstag, 5. März 2024"},
      {"h:mm:ss.FFF tt z", Culture::invariant(), "2:07:09.06 PM +1"},
      {"yy'yy'\\M", Culture::invariant(), "24yyM"},
  };
  for (const auto& c : cases) EXPECT_EQ(toText(date, c.form, c.culture), c.text) << c.form;
  EXPECT_EQ(toText(Date::of(2024, 1, 2, 0, 5), "h:mm tt", Culture::named("en-US")), "12:05 AM");
  EXPECT_EQ(toText(Date::of(2024, 1, 2, 0, 0, 0, 0, DateKind::Utc), "o"), "2024-01-02T00:00:00.0000000Z");
  // 12:37 in UTC is 11:37 at an offset of -60: the clock time moves, the moment does not.
  EXPECT_EQ(toText(date.withOffset(-60), "o"), "2024-03-05T11:37:09.0600000-01:00") << "the same moment elsewhere";
  EXPECT_EQ(toText(OffsetDate(), "o"), "0001-01-01T00:00:00.0000000+00:00");
  EXPECT_THROW(toText(date, "q"), BadFormat);
  EXPECT_THROW(toText(date, "yyyy'"), BadFormat);
}

TEST(Date, ReadsWhatItWrites) {
  for (const int64_t ticks : {int64_t{0}, int64_t{1}, Date::of(2024, 2, 29, 23, 59, 59, 999).ticks, Date::kMaxTicks}) {
    OffsetDate date;
    EXPECT_EQ(parse(toText(OffsetDate::utc(ticks), "o"), date), Parse::Ok);
    EXPECT_EQ(date.ticks, ticks);
  }
  OffsetDate date;
  EXPECT_EQ(parse("2024-01-02T03:04:05-03:30", date), Parse::Ok);
  // The sign counts for the minutes too: -(3 * 60 + 30) = -210.
  EXPECT_EQ(date.offset, -210);
  EXPECT_EQ(parse("01/02/2024 03:04:05", date), Parse::Ok);
  // Without an offset the text is taken as UTC, and this form puts the month first.
  EXPECT_EQ(date, OffsetDate::utc(Date::of(2024, 1, 2, 3, 4, 5)));
  for (const char* broken : {"", "2024", "2023-02-29", "2024-01-02T25:00", "2024-01-02X", "2024-01-02T03:04:05+",
                             "2024-01-02T03:04:05Zx", "13/01/2024"}) {
    EXPECT_EQ(parse(broken, date), Parse::Malformed) << broken;
  }
  // Both are well formed, but their UTC times fall an hour before the first year or after the
  // last.
  for (const char* beyond : {"0001-01-01T00:00:00+01:00", "9999-12-31T23:59:59-01:00"})
    EXPECT_EQ(parse(beyond, date), Parse::Overflow);
}

TEST(Date, FollowsTheZoneOfTheDevice) {
  const InZone zone("Europe/Berlin");
  EXPECT_EQ(localZone(), "Europe/Berlin");
  EXPECT_EQ(localOffset(Date::of(2024, 1, 1).ticks), 60);
  EXPECT_EQ(localOffset(Date::of(2024, 7, 1).ticks), 120);
  EXPECT_EQ(toText(Date::of(2024, 7, 1, 12).toUtc(), "o"), "2024-07-01T10:00:00.0000000Z");
  EXPECT_EQ(toText(Date::of(2024, 3, 31, 1, 30).toUtc(), "o"), "2024-03-31T00:30:00.0000000Z")
      << "half an hour before the clocks change";
  EXPECT_EQ(toText(Date::of(2024, 7, 1, 10, 0, 0, 0, DateKind::Utc).toLocal(), "o"),
            "2024-07-01T12:00:00.0000000+02:00");
  Date date;
  EXPECT_EQ(parse("2024-07-01T10:00:00Z", date), Parse::Ok);
  EXPECT_EQ(date.kind, DateKind::Utc);
  // A written offset, even of zero, gives local time, unlike the Z above: 10:00 becomes 12:00 in
  // Berlin's summer.
  EXPECT_EQ(parse("2024-07-01T10:00:00+00:00", date), Parse::Ok);
  EXPECT_EQ(toText(date, "s"), "2024-07-01T12:00:00");
  EXPECT_EQ(Date().toUtc().ticks, 0);  // the "none" of the save stays unchanged
}

TEST(OffsetDate, CutsItsUnixTimesTowardTheirStart) {
  OffsetDate date;
  parse("1969-12-31T23:59:56.25+00:00", date);
  // The time lies 3.75 seconds before 1970. Cutting gives -3, where rounding down would give -4.
  EXPECT_EQ(date.unixSeconds(), -3);
}
