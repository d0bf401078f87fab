/*
 * Converts between calendar fields and tick counts with integer arithmetic on days, and checks
 * results against the years 1 to 9999. `Date::of` goes from fields to ticks through `daysOf`, and
 * `fieldsOf` goes back for both date types. An `OffsetDate` holds the clock reading and derives
 * the instant from its offset, so its checks cover both values. Fractional spans pass through
 * `ofUnits`, which settles their rounding and greatest length.
 */
#include "base/text/date.h"

#include <cmath>

#include "base/error/error.h"

namespace base {
namespace {

// Days since 0001-01-01 of the proleptic Gregorian calendar, counted in years that begin in March.
int64_t daysOf(int year, int month, int day) {
  // January and February count as the last months of the year before, so a leap day falls at the
  // end of a year and shifts no later month.
  year -= month <= 2;
  const int64_t era = year / 400;
  const int yearOfEra = static_cast<int>(year - era * 400);
  // Days before the month, counted from March: 0 for March, (153 + 2) / 5 = 31 for April.
  const int dayOfYear = (153 * (month + (month > 2 ? -3 : 9)) + 2) / 5 + day - 1;
  // For 0001-01-01 the shifted year is 0 and dayOfYear is 306, so the result is 0.
  return era * 146097 + yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear - 306;
}

bool isLeap(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

int daysIn(int year, int month) {
  static constexpr int days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  return month == 2 && isLeap(year) ? 29 : days[month - 1];
}

DateFields fieldsOf(int64_t ticks) {
  const int64_t days = ticks / TimeSpan::kDay;
  const int64_t shifted = days + 306, era = shifted / 146097;
  const int dayOfEra = static_cast<int>(shifted - era * 146097);
  // Takes out the leap days before dividing by 365. On the last day of an era, 146096, this gives
  // (146096 - 100 + 4 - 1) / 365 = 399; without the last term it would be 400.
  const int yearOfEra = (dayOfEra - dayOfEra / 1460 + dayOfEra / 36524 - dayOfEra / 146096) / 365;
  const int dayOfYear = dayOfEra - (365 * yearOfEra + yearOfEra / 4 - yearOfEra / 100);
  const int month = (5 * dayOfYear + 2) / 153;
  DateFields fields;
  fields.day = dayOfYear - (153 * month + 2) / 5 + 1;
  fields.month = month < 10 ? month + 3 : month - 9;
  fields.year = static_cast<int>(yearOfEra + era * 400) + (fields.month <= 2);
  // Day 0, 0001-01-01, is a Monday and gives 1.
  fields.dayOfWeek = static_cast<int>((days + 1) % 7);
  fields.dayOfYear = static_cast<int>(days - daysOf(fields.year, 1, 1)) + 1;
  const int64_t time = ticks % TimeSpan::kDay;
  fields.hour = static_cast<int>(time / TimeSpan::kHour);
  fields.minute = static_cast<int>(time / TimeSpan::kMinute % 60);
  fields.second = static_cast<int>(time / TimeSpan::kSecond % 60);
  fields.millisecond = static_cast<int>(time / TimeSpan::kMillisecond % 1000);
  fields.tick = static_cast<int>(time % TimeSpan::kMillisecond);
  return fields;
}

int64_t requireValidTicks(int64_t ticks) {
  if (ticks < 0 || ticks > Date::kMaxTicks) throw OutOfRange("The date is outside the years 1 to 9999.");
  return ticks;
}

TimeSpan ofUnits(double value, int64_t millisecondsPerUnit) {
  // Adding half a unit away from zero makes the truncating cast round: 62.5 becomes 63, -62.5
  // becomes -63.
  const double milliseconds = value * static_cast<double>(millisecondsPerUnit) + (value >= 0 ? 0.5 : -0.5);
  // The negated test also catches NaN, for which `<=` is false. The limit keeps the product with
  // kMillisecond inside 64 bits.
  if (!(std::abs(milliseconds) <= 922337203685477.0)) throw Overflow("The time span is too long.");
  return {static_cast<int64_t>(milliseconds) * TimeSpan::kMillisecond};
}

}  // namespace

TimeSpan TimeSpan::seconds(double value) { return ofUnits(value, 1000); }
TimeSpan TimeSpan::minutes(double value) { return ofUnits(value, 60'000); }
TimeSpan TimeSpan::hours(double value) { return ofUnits(value, 3'600'000); }
TimeSpan TimeSpan::days(double value) { return ofUnits(value, 86'400'000); }

std::string TimeSpan::text() const {
  // Negating as unsigned also gives the right size for the lowest int64_t, which has no positive
  // counterpart.
  const uint64_t size = ticks < 0 ? 0 - static_cast<uint64_t>(ticks) : static_cast<uint64_t>(ticks);
  const uint64_t days = size / kDay, fraction = size % kSecond;
  char text[48];
  std::snprintf(text, sizeof text, "%02d:%02d:%02d", static_cast<int>(size / kHour % 24),
                static_cast<int>(size / kMinute % 60), static_cast<int>(size / kSecond % 60));
  std::string out = ticks < 0 ? "-" : "";
  if (days > 0) out += std::to_string(days) + ".";
  out += text;
  if (fraction > 0) {
    std::snprintf(text, sizeof text, ".%07d", static_cast<int>(fraction));
    out += text;
  }
  return out;
}

Date Date::of(const DateFields& f, DateKind kind) {
  // Year and month are tested before `daysIn` uses the month as an index, so the order matters.
  // The day of the week and of the year in `f` are ignored.
  if (f.year < 1 || f.year > 9999 || f.month < 1 || f.month > 12 || f.day < 1 || f.day > daysIn(f.year, f.month) ||
      f.hour < 0 || f.hour > 23 || f.minute < 0 || f.minute > 59 || f.second < 0 || f.second > 59 ||
      f.millisecond < 0 || f.millisecond > 999 || f.tick < 0 || f.tick >= TimeSpan::kMillisecond) {
    throw OutOfRange("Year, month, day or time is invalid.");
  }
  return {daysOf(f.year, f.month, f.day) * TimeSpan::kDay + f.hour * TimeSpan::kHour + f.minute * TimeSpan::kMinute +
              f.second * TimeSpan::kSecond + f.millisecond * TimeSpan::kMillisecond + f.tick,
          kind};
}

Date Date::of(int year, int month, int day, int hour, int minute, int second, int millisecond, DateKind kind) {
  return of({year, month, day, hour, minute, second, millisecond}, kind);
}

Date Date::fromUnixSeconds(double seconds) {
  return {requireValidTicks(Date::kUnixEpoch + TimeSpan::seconds(seconds).ticks), DateKind::Utc};
}

DateFields Date::fields() const { return fieldsOf(ticks); }
double Date::unixSeconds() const { return static_cast<double>(ticks - Date::kUnixEpoch) / TimeSpan::kSecond; }
Date Date::plus(TimeSpan span) const { return {requireValidTicks(ticks + span.ticks), kind}; }

OffsetDate OffsetDate::of(int64_t clockTicks, int offsetMinutes) {
  if (offsetMinutes < -840 || offsetMinutes > 840) throw OutOfRange("The offset is more than 14 hours.");
  requireValidTicks(clockTicks);
  // The instant must be valid as well: 0001-01-01 00:00 at +60 minutes would lie before year 1.
  requireValidTicks(clockTicks - offsetMinutes * TimeSpan::kMinute);
  return {clockTicks, static_cast<int16_t>(offsetMinutes)};
}

static OffsetDate fromUnixTime(int64_t count, int64_t ticksPerUnit) {
  // Dividing the limits instead of multiplying `count` rules out overflow in the product below.
  // For seconds the range is -62135596800 to 253402300799.
  if (count < -Date::kUnixEpoch / ticksPerUnit || count > (Date::kMaxTicks - Date::kUnixEpoch) / ticksPerUnit)
    throw OutOfRange("The date is outside the years 1 to 9999.");
  return OffsetDate::utc(Date::kUnixEpoch + count * ticksPerUnit);
}
OffsetDate OffsetDate::fromUnixSeconds(int64_t seconds) { return fromUnixTime(seconds, TimeSpan::kSecond); }
OffsetDate OffsetDate::fromUnixMilliseconds(int64_t milliseconds) {
  return fromUnixTime(milliseconds, TimeSpan::kMillisecond);
}

int64_t OffsetDate::unixSeconds() const { return (utcTicks() - Date::kUnixEpoch) / TimeSpan::kSecond; }

DateFields OffsetDate::fields() const { return fieldsOf(ticks); }
// Keeps the instant and moves the clock: 12:00 at offset 0 becomes 14:00 at 120.
OffsetDate OffsetDate::withOffset(int minutes) const { return of(utcTicks() + minutes * TimeSpan::kMinute, minutes); }
OffsetDate OffsetDate::plus(TimeSpan span) const { return of(ticks + span.ticks, offset); }
OffsetDate OffsetDate::plusSeconds(double seconds) const { return plus(TimeSpan::seconds(seconds)); }

}  // namespace base
