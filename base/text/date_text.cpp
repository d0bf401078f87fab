/*
 * Writes clock readings as text and reads them back. Both `toText` overloads fill a `DateReading`
 * for `formatReading`, which swaps a single letter for its full pattern and leaves the writing to
 * `formatByPattern`. In the other direction both `parse` overloads share `read`, which returns the
 * ticks as written together with the zone, and each then applies the offset in its own way.
 * Conversions to and from local time depend on the time zone of the device.
 */
#include <unicode/timezone.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <ctime>

#include "base/error/error.h"
#include "base/text/date.h"
#include "base/text/literal.h"
#include "base/text/text.h"

namespace base {
namespace {

// Holds a shifted time at the end of the range instead of throwing: tick 0 moved back by an hour
// stays 0.
int64_t clamped(int64_t ticks) { return std::clamp<int64_t>(ticks, 0, Date::kMaxTicks); }

// What date formats need: the clock reading, and how its zone is written.
struct DateReading {
  int64_t ticks = 0;
  // Decides what `K` writes, but only while `hasOffset` is false.
  DateKind kind = DateKind::Unspecified;
  int offset = 0;          // minutes
  bool hasOffset = false;  // an OffsetDate, which always shows it
};

// Pads but never cuts: 5 at width 2 gives "05", 2024 stays "2024". The value must not be negative,
// or the zeros would land before its sign.
std::string padded(int64_t value, size_t width) {
  std::string text = std::to_string(value);
  if (text.size() < width) text.insert(0, width - text.size(), '0');
  return text;
}

std::string offsetText(int minutes, size_t length) {
  // The sign is written separately because -30 / 60 is 0 and would lose it. For -90 minutes,
  // lengths 1, 2 and 3 give "-1", "-01" and "-01:30".
  const int size = std::abs(minutes);
  std::string text = minutes < 0 ? "-" : "+";
  text += padded(size / 60, length == 1 ? 1 : 2);
  return length < 3 ? text : text + ":" + padded(size % 60, 2);
}

// The view returned may point into `names` or `buffer`, so both must outlive its use.
std::string_view standardForm(char letter, const DateReading& reading, const Culture::Dates& names,
                              std::string& buffer) {
  switch (letter) {
    case 'd':
      return names.shortDate;
    case 'D':
      return names.longDate;
    case 'f':
      return buffer = names.longDate + " " + names.shortTime;
    case 'F':
      return buffer = names.longDate + " " + names.longTime;
    case 'g':
      return buffer = names.shortDate + " " + names.shortTime;
    case 'G':
      return buffer = names.shortDate + " " + names.longTime + (reading.hasOffset ? " zzz" : "");
    case 'm':
    case 'M':
      return "MMMM dd";
    case 'o':
    case 'O':
      // The quoted colons go to `addLiteral` instead of becoming the culture's time separator.
      return "yyyy'-'MM'-'dd'T'HH':'mm':'ss'.'fffffffK";
    case 'r':
    case 'R':
      return "ddd, dd MMM yyyy HH':'mm':'ss 'GMT'";
    case 's':
      return "yyyy'-'MM'-'dd'T'HH':'mm':'ss";
    case 't':
      return names.shortTime;
    case 'T':
      return names.longTime;
    case 'u':
      return "yyyy'-'MM'-'dd HH':'mm':'ss'Z'";
    case 'y':
    case 'Y':
      return "yyyy MMMM";
    default:
      throw BadFormat(std::string("Unknown date format ") + letter + ".");
  }
}

std::string fractionText(int64_t ticksInSecond, size_t length, bool dropsZeros) {
  // Cuts without rounding: 1'234'567 ticks at length 3 give "123".
  std::string text = padded(ticksInSecond, 7).substr(0, std::min<size_t>(length, 7));
  // If only zeros are left, the search returns npos, and npos + 1 wraps to 0, so the whole text is
  // erased.
  if (dropsZeros) text.erase(text.find_last_not_of('0') + 1);
  return text;
}

// The text of a field such as "yyyy"; `length` is the number of its letters. Empty for `M` and `K`, which
// `formatByPattern` writes itself, and for unknown letters.
std::optional<std::string> fieldText(char letter, size_t length, const DateReading& reading, const DateFields& fields,
                                     const Culture::Dates& names) {
  const size_t width = std::min<size_t>(length, 2);
  switch (letter) {
    case 'd':
      return length > 3    ? names.days[fields.dayOfWeek]
             : length == 3 ? names.shortDays[fields.dayOfWeek]
                           : padded(fields.day, length);
    case 'y':
      // One or two letters keep the last two digits of the year: for 2005, "y" gives "5" and "yy"
      // gives "05".
      return length <= 2 ? padded(fields.year % 100, length) : padded(fields.year, length);
    case 'H':
      return padded(fields.hour, width);
    case 'h':
      // Midnight and noon both read 12 on a twelve-hour clock.
      return padded(fields.hour % 12 == 0 ? 12 : fields.hour % 12, width);
    case 'm':
      return padded(fields.minute, width);
    case 's':
      return padded(fields.second, width);
    case 'f':
    case 'F':
      return fractionText(reading.ticks % TimeSpan::kSecond, length, letter == 'F');
    case 't': {
      const std::string& half = fields.hour < 12 ? names.am : names.pm;
      return length == 1 ? std::string(shortened(half, 1)) : half;
    }
    case 'z':
      return offsetText(reading.offset, length);
    default:
      // No value sends the caller on to its own switch; an empty string, as `F` can give, counts
      // as a finished field.
      return std::nullopt;
  }
}

// An OffsetDate shows even a zero offset as "+00:00", while a Date in UTC gets "Z" and an
// unspecified one nothing.
std::string zoneText(const DateReading& reading) {
  if (reading.hasOffset || reading.kind == DateKind::Local) return offsetText(reading.offset, 3);
  return reading.kind == DateKind::Utc ? "Z" : "";
}

std::string formatByPattern(const DateReading& reading, std::string_view form, const Culture& culture) {
  const Culture::Dates& names = culture.dates();
  DateFields fields = Date{reading.ticks}.fields();
  // Only year, month and day come from the culture's calendar; the time and the day of the week
  // keep the values computed from the ticks.
  const Culture::Day day = culture.day(reading.ticks);
  fields.year = day.year;
  fields.month = day.month;
  fields.day = day.day;
  // A month beside a day takes the genitive in some languages. The test is a `d` anywhere in the
  // form, so "MMMM yyyy" keeps the plain name.
  const auto& monthNames = form.find('d') == std::string_view::npos ? names.months : names.monthsGenitive;
  std::string out;
  for (size_t i = 0; i < form.size();) {
    const char c = form[i];
    size_t run = 1;
    while (i + run < form.size() && form[i + run] == c) ++run;
    if (const auto text = fieldText(c, run, reading, fields, names)) {
      // Takes back the point written just before, so "ss.FFF" on a whole second gives "05" and not
      // "05.".
      if (c == 'F' && text->empty() && out.ends_with('.')) out.pop_back();
      out += *text;
      i += run;
      continue;
    }
    switch (c) {
      case 'M':
        out += run > 3    ? monthNames[fields.month - 1]
               : run == 3 ? names.shortMonths[fields.month - 1]
                          : padded(fields.month, run);
        break;
      case 'K':
        out += zoneText(reading);
        // Repeated signs count one by one here, so the next round of the loop handles the second
        // of two.
        run = 1;
        break;
      case ':':
        out += names.timeSeparator;
        run = 1;
        break;
      case '/':
        out += names.dateSeparator;
        run = 1;
        break;
      case '\\':
      case '\'':
      case '"':
        // The result is how far to move on in the form, replacing the run counted above.
        run = addLiteral(form, i, out);
        break;
      case '%':
        // Writes nothing. It lets a single field be a pattern: "d" alone is the short date, "%d"
        // the day number.
        run = 1;
        break;
      default:
        out.append(run, c);
    }
    i += run;
  }
  return out;
}

std::string formatReading(const DateReading& reading, std::string_view form, const Culture& culture) {
  if (form.empty()) form = "G";
  if (form.size() > 1) return formatByPattern(reading, form, culture);
  // Has to live until `formatByPattern` returns, since `pattern` may be a view of it.
  std::string buffer;
  const char letter = form[0];
  const bool hasFixedNames =
      letter == 'o' || letter == 'O' || letter == 'r' || letter == 'R' || letter == 's' || letter == 'u';
  const std::string_view pattern = standardForm(letter, reading, culture.dates(), buffer);
  DateReading adjusted = reading;
  // These forms end in a literal "GMT" or "Z", so the clock must be moved to UTC first: 12:00 at
  // +02:00 is written as 10:00. A Date is written as it stands.
  if (reading.hasOffset && (letter == 'r' || letter == 'R' || letter == 'u'))
    adjusted.ticks = clamped(reading.ticks - reading.offset * TimeSpan::kMinute);
  return formatByPattern(adjusted, pattern, hasFixedNames ? Culture::invariant() : culture);
}

// Consumes the text from the front. A failed `take` leaves it unchanged, but `takeNumber` removes
// the digits it saw even when they are too few, so `read` gives up after such a failure.
class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text) {}
  bool done() const { return text_.empty(); }
  // The zero character at the end lets callers compare without testing the length first.
  char next() const { return text_.empty() ? '\0' : text_[0]; }
  bool take(char c) {
    if (next() != c) return false;
    text_.remove_prefix(1);
    return true;
  }
  bool takeNumber(int& value, size_t minDigits, size_t maxDigits) {
    size_t length = 0;
    value = 0;
    while (length < maxDigits && length < text_.size() && text_[length] >= '0' && text_[length] <= '9')
      value = value * 10 + text_[length++] - '0';
    text_.remove_prefix(length);
    return length >= minDigits;
  }
  // Reads the digits after the seconds, in ticks; further ones are dropped.
  bool takeFraction(int& ticks) {
    ticks = 0;
    int length = 0;
    for (; next() >= '0' && next() <= '9'; text_.remove_prefix(1), ++length) {
      if (length < 7) ticks = ticks * 10 + next() - '0';
    }
    // Scales short fractions up to seven places: ".5" reads 5, then six rounds make it 5'000'000
    // ticks.
    for (int i = length; i < 7; ++i) ticks *= 10;
    return length > 0;
  }

 private:
  std::string_view text_;
};

// `Utc` and an `Offset` of 0 denote the same instant but differ for a Date: "Z" leaves it in UTC,
// "+00:00" turns it into local time.
enum class Zone { None, Utc, Offset };

Parse read(std::string_view text, int64_t& ticks, Zone& zone, int& offset) {
  Reader reader(trim(text));
  DateFields fields;
  int yearOrMonth = 0, fraction = 0;
  // The separator that follows decides whether this is a year, as in "2024-01-02", or a month, as
  // in "01/02/2024".
  if (!reader.takeNumber(yearOrMonth, 1, 4)) return Parse::Malformed;
  if (reader.take('-')) {
    fields.year = yearOrMonth;
    if (!reader.takeNumber(fields.month, 1, 2) || !reader.take('-') || !reader.takeNumber(fields.day, 1, 2))
      return Parse::Malformed;
  } else if (reader.take('/')) {
    fields.month = yearOrMonth;
    if (!reader.takeNumber(fields.day, 1, 2) || !reader.take('/') || !reader.takeNumber(fields.year, 4, 4))
      return Parse::Malformed;
  } else {
    return Parse::Malformed;
  }
  zone = Zone::None;
  offset = 0;
  // A date alone is complete and means midnight.
  if (!reader.done()) {
    if (!reader.take('T') && !reader.take(' ')) return Parse::Malformed;
    if (!reader.takeNumber(fields.hour, 1, 2) || !reader.take(':') || !reader.takeNumber(fields.minute, 2, 2))
      return Parse::Malformed;
    if (reader.take(':') && !reader.takeNumber(fields.second, 2, 2)) return Parse::Malformed;
    if (reader.take('.') && !reader.takeFraction(fraction)) return Parse::Malformed;
    while (reader.take(' ')) {
    }
    if (reader.take('Z')) {
      zone = Zone::Utc;
    } else if (reader.next() == '+' || reader.next() == '-') {
      const int sign = reader.take('-') ? -1 : (reader.take('+'), 1);
      int hours = 0, minutes = 0;
      if (!reader.takeNumber(hours, 1, 2)) return Parse::Malformed;
      // The colon and the minutes are optional, so "+05", "+0530" and "+05:30" are all read.
      reader.take(':');
      if (!reader.done() && !reader.takeNumber(minutes, 2, 2)) return Parse::Malformed;
      zone = Zone::Offset;
      offset = sign * (hours * 60 + minutes);
      // Hours and minutes can each pass and still exceed the limit together: 14:30 is 870 minutes.
      if (hours > 14 || minutes > 59 || offset < -840 || offset > 840) return Parse::Overflow;
    }
    if (!reader.done()) return Parse::Malformed;
  }
  // Splits the ticks of the fraction: 1'234'567 becomes 123 milliseconds and 4567 ticks.
  fields.millisecond = fraction / 10'000;
  fields.tick = fraction % 10'000;
  try {
    // The ranges of the fields are checked here, so "2023-02-29" or an hour of 25 ends up as
    // Malformed.
    ticks = Date::of(fields).ticks;
  } catch (const OutOfRange&) {
    return Parse::Malformed;
  }
  return Parse::Ok;
}

}  // namespace

int localOffset(int64_t utcTicks) {
  // Floor, also before 1970.
  const time_t seconds = utcTicks / TimeSpan::kSecond - Date::kUnixEpoch / TimeSpan::kSecond;
  tm clock{};
  // tm_gmtoff is in seconds and includes daylight saving time. If the conversion fails, the offset
  // is 0.
  return localtime_r(&seconds, &clock) ? static_cast<int>(clock.tm_gmtoff / 60) : 0;
}

std::string localZone() {
  // ICU hands over ownership of the zone, hence the unique_ptr.
  const std::unique_ptr<icu::TimeZone> zone(icu::TimeZone::detectHostTimeZone());
  icu::UnicodeString id;
  std::string text;
  return zone ? zone->getID(id).toUTF8String(text) : "UTC";
}

Date Date::toUtc() const {
  if (kind == DateKind::Utc) return *this;
  // The offset at this clock reading; near a change of the clocks, the one before it.
  const int offset = localOffset(ticks - localOffset(ticks) * TimeSpan::kMinute);
  return {clamped(ticks - offset * TimeSpan::kMinute), DateKind::Utc};
}

Date Date::toLocal() const {
  if (kind == DateKind::Local) return *this;
  return {clamped(ticks + localOffset(ticks) * TimeSpan::kMinute), DateKind::Local};
}

std::string toText(const Date& date, std::string_view form, const Culture& culture) {
  DateReading reading{date.ticks, date.kind};
  // Taken from the converted date, so an unspecified one has an offset for `z` too. Where `toUtc`
  // clamps, the difference shrinks with it: tick 0 east of UTC shows 0.
  if (date.kind != DateKind::Utc)
    reading.offset = static_cast<int>((date.ticks - date.toUtc().ticks) / TimeSpan::kMinute);
  return formatReading(reading, form, culture);
}

std::string toText(const OffsetDate& date, std::string_view form, const Culture& culture) {
  return formatReading({date.ticks, DateKind::Unspecified, date.offset, true}, form, culture);
}

Parse parse(std::string_view text, Date& date) {
  Date read;
  Zone zone;
  int offset;
  // The qualifier is needed because the local variable `read` hides the function.
  if (const Parse result = base::read(text, read.ticks, zone, offset); result != Parse::Ok) return result;
  if (zone == Zone::Utc) read.kind = DateKind::Utc;
  // Goes to the instant first, then to the device's clock, which may have a different offset from
  // the one in the text.
  if (zone == Zone::Offset) read = Date{clamped(read.ticks - offset * TimeSpan::kMinute), DateKind::Utc}.toLocal();
  // Assigned last, so the caller's value is untouched on failure.
  date = read;
  return Parse::Ok;
}

Parse parse(std::string_view text, OffsetDate& date) {
  int64_t ticks;
  Zone zone;
  int offset;
  if (const Parse result = read(text, ticks, zone, offset); result != Parse::Ok) return result;
  // The clock reading was checked by `read`, but the offset can still push the instant out of
  // range, as with 0001-01-01 00:00 at +01:00.
  const int64_t utc = ticks - offset * TimeSpan::kMinute;
  if (utc < 0 || utc > Date::kMaxTicks) return Parse::Overflow;
  date = {ticks, static_cast<int16_t>(offset)};
  return Parse::Ok;
}

}  // namespace base
