// Points and spans of time in ticks of 100 ns, counted from the first day of year 1.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/text/culture.h"
#include "base/text/number.h"

namespace base {

struct TimeSpan {
  int64_t ticks = 0;

  static constexpr int64_t kMillisecond = 10'000, kSecond = 10'000'000, kMinute = 60 * kSecond, kHour = 60 * kMinute,
                           kDay = 24 * kHour;

  // From a fractional number of units: rounded to whole milliseconds, as stored times are; throws Overflow.
  static TimeSpan seconds(double value);
  static TimeSpan minutes(double value);
  static TimeSpan hours(double value);
  static TimeSpan days(double value);
  static constexpr TimeSpan exactSeconds(double seconds) { return {static_cast<int64_t>(seconds * kSecond)}; }

  constexpr double totalSeconds() const { return static_cast<double>(ticks) / kSecond; }
  constexpr double totalMilliseconds() const { return static_cast<double>(ticks) / kMillisecond; }
  constexpr double totalHours() const { return static_cast<double>(ticks) / kHour; }

  std::string text() const;  // "1.02:03:04.5000000", without days and fraction where they are 0

  constexpr auto operator<=>(const TimeSpan&) const = default;
  friend constexpr TimeSpan operator+(TimeSpan a, TimeSpan b) { return {a.ticks + b.ticks}; }
  friend constexpr TimeSpan operator-(TimeSpan a, TimeSpan b) { return {a.ticks - b.ticks}; }
  friend constexpr TimeSpan operator-(TimeSpan a) { return {-a.ticks}; }
  friend constexpr TimeSpan operator*(TimeSpan a, int64_t n) { return {a.ticks * n}; }
  friend constexpr TimeSpan operator/(TimeSpan a, int64_t n) { return {a.ticks / n}; }
};

struct DateFields {
  int year = 1, month = 1, day = 1, hour = 0, minute = 0, second = 0, millisecond = 0, tick = 0;  // tick: below 1 ms
  int dayOfWeek = 1;                                                                              // Sunday 0
  int dayOfYear = 1;
};

enum class DateKind : uint8_t { Unspecified, Utc, Local };

// A clock reading without an offset.
struct Date {
  int64_t ticks = 0;
  DateKind kind = DateKind::Unspecified;

  static constexpr int64_t kMaxTicks = 3'155'378'975'999'999'999;
  static constexpr int64_t kUnixEpoch = 621'355'968'000'000'000;

  static Date of(const DateFields& fields, DateKind kind = DateKind::Unspecified);  // throws OutOfRange
  static Date of(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int millisecond = 0,
                 DateKind kind = DateKind::Unspecified);
  static Date fromUnixSeconds(double seconds);
  DateFields fields() const;
  double unixSeconds() const;
  Date toUtc() const;              // by the device's time zone; unspecified counts as local
  Date toLocal() const;            // unspecified counts as UTC
  Date plus(TimeSpan span) const;  // throws OutOfRange outside years 1 to 9999

  friend constexpr bool operator==(Date a, Date b) { return a.ticks == b.ticks; }
  friend constexpr auto operator<=>(Date a, Date b) { return a.ticks <=> b.ticks; }
  friend constexpr TimeSpan operator-(Date a, Date b) { return {a.ticks - b.ticks}; }
};

// A clock reading with its offset from UTC in minutes: compared by instant, written by clock reading. The default
// value, the minimum date, stands for "none" in the save and must survive storage.
struct OffsetDate {
  int64_t ticks = 0;
  int16_t offset = 0;

  static OffsetDate of(int64_t clockTicks, int offsetMinutes);  // throws OutOfRange: ±840 minutes, years 1 to 9999
  static constexpr OffsetDate utc(int64_t ticks) { return {ticks, 0}; }
  static OffsetDate utc(const Date& date) { return {date.ticks, 0}; }
  static OffsetDate fromUnixSeconds(int64_t seconds);
  static OffsetDate fromUnixMilliseconds(int64_t milliseconds);

  constexpr int64_t utcTicks() const { return ticks - offset * TimeSpan::kMinute; }
  constexpr bool isNone() const { return ticks == 0 && offset == 0; }
  int64_t unixSeconds() const;
  DateFields fields() const;  // of the clock reading
  OffsetDate withOffset(int minutes) const;
  OffsetDate plus(TimeSpan span) const;          // throws OutOfRange
  OffsetDate plusSeconds(double seconds) const;  // rounded to whole milliseconds

  friend constexpr bool operator==(OffsetDate a, OffsetDate b) { return a.utcTicks() == b.utcTicks(); }
  friend constexpr auto operator<=>(OffsetDate a, OffsetDate b) { return a.utcTicks() <=> b.utcTicks(); }
  friend constexpr TimeSpan operator-(OffsetDate a, OffsetDate b) { return {a.utcTicks() - b.utcTicks()}; }
};

// Offset of the device's time zone at an instant, in minutes, and the zone's id ("Europe/Berlin").
int localOffset(int64_t utcTicks);
std::string localZone();

// "o" is "2024-01-02T03:04:05.6000000+00:00"; other single letters are the standard forms ("d", "g", "r", "s", "T"
// ...), longer ones patterns of y, M, d, H, h, m, s, f, t, z, K. Without a form: "01/02/2024 03:04:05".
std::string toText(const Date& date, std::string_view form = {}, const Culture& culture = Culture::invariant());
std::string toText(const OffsetDate& date, std::string_view form = {}, const Culture& culture = Culture::invariant());
// ISO forms and "MM/dd/yyyy HH:mm:ss". A Date with "Z" is UTC, one with an offset becomes local time;
// an OffsetDate without an offset is UTC.
Parse parse(std::string_view text, Date& date);
Parse parse(std::string_view text, OffsetDate& date);

}  // namespace base
