/*
 * Builds cultures from the locale data of ICU: number signs and forms, names and patterns for
 * dates, a calendar and the rules for upper and lower case. `Culture::named` checks a name,
 * gathers these parts into one Data block and caches the result under the name as it was given;
 * copies of a culture share that block. The cache and the current culture are guarded by one
 * mutex. Except for the calendar, which has a lock of its own, a block is just read once it is
 * built, so formatting needs no lock for names and patterns.
 */
#include "base/text/culture.h"

#include <unicode/calendar.h>
#include <unicode/dcfmtsym.h>
#include <unicode/decimfmt.h>
#include <unicode/dtfmtsym.h>
#include <unicode/locid.h>
#include <unicode/smpdtfmt.h>
#include <unicode/unistr.h>

#include <cstring>
#include <map>
#include <mutex>

#include "base/error/error.h"
#include "base/text/date.h"
#include "base/text/text.h"

namespace base {

struct Culture::Data {
  Data(std::string name, icu::Locale locale, Numbers numbers, Dates dates, std::unique_ptr<icu::Calendar> calendar)
      : name(std::move(name)),
        locale(std::move(locale)),
        numbers(std::move(numbers)),
        dates(std::move(dates)),
        calendar(std::move(calendar)) {}
  std::string name;
  icu::Locale locale;
  Numbers numbers;
  Dates dates;
  std::unique_ptr<icu::Calendar> calendar;  // null: Gregorian
  // Computing a day sets the time of the shared calendar, so two threads must not do it at once;
  // mutable because `day` is const.
  mutable std::mutex calendarLock;
};

namespace {

std::string toUtf8(const icu::UnicodeString& text) {
  std::string result;
  return text.toUTF8String(result);
}

std::vector<std::string> toUtf8List(const icu::UnicodeString* texts, int32_t count, int skip = 0) {
  std::vector<std::string> result;
  for (int32_t i = skip; i < count; ++i) result.push_back(toUtf8(texts[i]));
  return result;
}

// Converts pattern letters of the locale data to ours: E to days, a to AM/PM.
std::string datePattern(const icu::DateFormat* format) {
  // Takes ownership of the format. A null one fails the cast below and gives the fallback pattern.
  const std::unique_ptr<const icu::DateFormat> owned(format);
  const auto* simple = dynamic_cast<const icu::SimpleDateFormat*>(format);
  if (!simple) return "yyyy-MM-dd";
  icu::UnicodeString wide;
  const std::string pattern = toUtf8(simple->toPattern(wide));
  std::string result;
  for (size_t i = 0; i < pattern.size();) {
    // Letters are handled in runs of the same one, since their number carries the meaning: "MMMM"
    // is one field.
    size_t run = 1;
    while (i + run < pattern.size() && pattern[i + run] == pattern[i]) ++run;
    switch (pattern[i]) {
      case '\'': {
        // Quoted text is copied with its quotes, so its letters are not taken for fields. In "d
        // 'de' MMMM" the quote at 2 closes at 5, and 4 characters are copied. Without a closing
        // quote the rest of the pattern is copied.
        const size_t end = std::min(pattern.find('\'', i + 1), pattern.size() - 1);
        run = end - i + 1;
        result += pattern.substr(i, run);
        break;
      }
      case 'E':
      case 'c':
        // "EEEE" becomes "dddd", the full name; "E" and "EEE" become "ddd", the short one.
        result += run > 3 ? "dddd" : "ddd";
        break;
      case 'a':
      case 'b':
      case 'B':
        result += "tt";
        break;
      case 'L':
        // L is the month as it stands alone; the length of the run is kept, so "LLLL" becomes
        // "MMMM".
        result.append(run, 'M');
        break;
      case 'y':
        // A single "y" means the full year in ICU, so everything but "yy" becomes "yyyy".
        result += run == 2 ? "yy" : "yyyy";
        break;
      case 'G':
      case 'z':
        break;
      default:
        // The remaining letters, such as d, M, H and m, and the separators pass unchanged.
        result += pattern.substr(i, run);
    }
    i += run;
  }
  return result;
}

// "#,##0 %" gives "# %".
std::string numberForm(icu::NumberFormat* format, std::string_view sign) {
  const std::unique_ptr<icu::NumberFormat> owned(format);
  const auto* decimal = dynamic_cast<icu::DecimalFormat*>(format);
  icu::UnicodeString prefix, suffix;
  // Without a decimal format to ask, null included, the sign goes after the number.
  if (!decimal) return "#" + std::string(sign);
  decimal->getPositivePrefix(prefix);
  decimal->getPositiveSuffix(suffix);
  // What surrounds a positive number is kept, spaces included, and the digits shrink to one "#". A
  // sign in front stays in front, as in "$#".
  return toUtf8(prefix) + "#" + toUtf8(suffix);
}

Culture::Numbers invariantNumbers() {
  return {".", ",", "-", "+", "%", "NaN", "Infinity", "-Infinity", "\u00A4", "# %", "\u00A4#", {3}};
}

Culture::Dates invariantDates() {
  Culture::Dates dates;
  dates.months = {"January", "February", "March",     "April",   "May",      "June",
                  "July",    "August",   "September", "October", "November", "December"};
  dates.monthsGenitive = dates.months;
  dates.days = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
  // Cutting after three bytes works because these names are ASCII: "September" gives "Sep".
  for (const auto& month : dates.months) dates.shortMonths.push_back(month.substr(0, 3));
  for (const auto& day : dates.days) dates.shortDays.push_back(day.substr(0, 3));
  dates.am = "AM";
  dates.pm = "PM";
  dates.dateSeparator = "/";
  dates.timeSeparator = ":";
  dates.shortDate = "MM/dd/yyyy";
  dates.longDate = "dddd, dd MMMM yyyy";
  dates.shortTime = "HH:mm";
  dates.longTime = "HH:mm:ss";
  return dates;
}

Culture::Numbers numbersOf(const icu::Locale& locale) {
  using Symbols = icu::DecimalFormatSymbols;
  UErrorCode status = U_ZERO_ERROR;
  const Symbols symbols(locale, status);
  const auto text = [&](Symbols::ENumberFormatSymbol symbol) { return toUtf8(symbols.getSymbol(symbol)); };
  // Starts from the invariant values so that groups of three remain if the locale yields no
  // decimal format below; the other fields are overwritten.
  Culture::Numbers n = invariantNumbers();
  n.decimal = text(Symbols::kDecimalSeparatorSymbol);
  n.group = text(Symbols::kGroupingSeparatorSymbol);
  n.negative = text(Symbols::kMinusSignSymbol);
  n.positive = text(Symbols::kPlusSignSymbol);
  n.percent = text(Symbols::kPercentSymbol);
  n.nan = text(Symbols::kNaNSymbol);
  n.infinity = text(Symbols::kInfinitySymbol);
  // ICU has no symbol of its own for this, so it is put together from two.
  n.negativeInfinity = n.negative + n.infinity;
  n.currency = text(Symbols::kCurrencySymbol);
  n.percentForm = numberForm(icu::NumberFormat::createPercentInstance(locale, status), n.percent);
  n.currencyForm = numberForm(icu::NumberFormat::createCurrencyInstance(locale, status), n.currency);
  const std::unique_ptr<icu::NumberFormat> plain(icu::NumberFormat::createInstance(locale, status));
  if (const auto* format = dynamic_cast<icu::DecimalFormat*>(plain.get())) {
    // Sizes count from the decimal point to the left. Indian grouping gives {3, 2}: 1234567 is
    // written 12,34,567.
    n.groupSizes = {format->getGroupingSize()};
    if (format->getSecondaryGroupingSize() > 0) n.groupSizes.push_back(format->getSecondaryGroupingSize());
  }
  return n;
}

Culture::Dates datesOf(const icu::Locale& locale) {
  using Symbols = icu::DateFormatSymbols;
  UErrorCode status = U_ZERO_ERROR;
  // Uses the names of the locale's calendar.
  const icu::SimpleDateFormat format(icu::UnicodeString(), locale, status);
  // Belongs to `format`, as do the arrays read from it; the texts are copied to strings before
  // both go.
  const Symbols& symbols = *format.getDateFormatSymbols();
  Culture::Dates d;
  int32_t count = 0;
  const auto months = [&](Symbols::DtContextType context, Symbols::DtWidthType width) {
    const icu::UnicodeString* texts = symbols.getMonths(count, context, width);
    return toUtf8List(texts, count);
  };
  const auto days = [&](Symbols::DtWidthType width) {
    const icu::UnicodeString* texts = symbols.getWeekdays(count, Symbols::STANDALONE, width);
    // ICU numbers weekdays from Sunday = 1 and leaves element 0 empty, so that one is skipped;
    // Sunday comes first here, as in the invariant names.
    return toUtf8List(texts, count, 1);
  };
  d.months = months(Symbols::STANDALONE, Symbols::WIDE);
  // The form used next to a day number. Russian, for example, has "январь" alone but "января" in a
  // date.
  d.monthsGenitive = months(Symbols::FORMAT, Symbols::WIDE);
  d.shortMonths = months(Symbols::FORMAT, Symbols::ABBREVIATED);
  d.days = days(Symbols::WIDE);
  if (std::strcmp(locale.getLanguage(), "th") == 0) {
    for (std::string& day : d.days) day = replaceAll(day, "วัน", "");  // removes the word for "day" before each name
  }
  d.shortDays = days(Symbols::ABBREVIATED);
  const icu::UnicodeString* halves = symbols.getAmPmStrings(count);
  d.am = toUtf8(halves[0]);
  d.pm = toUtf8(halves[1]);
  using Format = icu::DateFormat;
  // Each `create` call hands over a new object, which `datePattern` frees.
  d.shortDate = datePattern(Format::createDateInstance(Format::kShort, locale));
  d.longDate = datePattern(Format::createDateInstance(Format::kFull, locale));
  d.shortTime = datePattern(Format::createTimeInstance(Format::kShort, locale));
  d.longTime = datePattern(Format::createTimeInstance(Format::kMedium, locale));
  // The separator is what comes between the first two fields of the short form.
  const auto separator = [](const std::string& pattern, std::string_view fallback) {
    // In "dd/MM/yyyy" the first other character is at 2 and the next letter at 3, which gives "/";
    // "d. M. yyyy" gives ". ". A pattern with fewer than two fields gets the fallback.
    const size_t from = pattern.find_first_not_of("dMyHhms");
    const size_t to = pattern.find_first_of("dMyHhms", from == std::string::npos ? 0 : from);
    return from == std::string::npos || to == std::string::npos || to < from ? std::string(fallback)
                                                                             : pattern.substr(from, to - from);
  };
  d.dateSeparator = separator(d.shortDate, "/");
  d.timeSeparator = separator(d.shortTime, ":");
  return d;
}

// Fixed here, since versions of the locale data disagree on a country's calendar, but dates must look alike everywhere.
const char* calendarOf(icu::Locale locale) {
  static constexpr std::pair<std::string_view, const char*> others[] = {
      {"AF", "persian"}, {"IR", "persian"}, {"SA", "islamic-umalqura"}, {"TH", "buddhist"}};
  UErrorCode status = U_ZERO_ERROR;
  // Fills in the likely country for a bare language: "th" becomes Thailand and gets the Buddhist
  // calendar. The locale was passed by value, so the caller's keeps its form.
  locale.addLikelySubtags(status);
  for (const auto& [country, calendar] : others)
    if (country == locale.getCountry()) return calendar;
  return "gregorian";
}

// Null for the Gregorian one.
std::unique_ptr<icu::Calendar> calendarFor(const icu::Locale& locale, std::string_view name) {
  UErrorCode status = U_ZERO_ERROR;
  if (name == "gregorian") return nullptr;
  // The kind of calendar comes from the "calendar" keyword in the locale, not from `name`. GMT
  // keeps the day from shifting with the device's time zone.
  std::unique_ptr<icu::Calendar> calendar(icu::Calendar::createInstance(*icu::TimeZone::getGMT(), locale, status));
  // A failure also gives null, and `Culture::day` then counts in the Gregorian calendar.
  return U_SUCCESS(status) ? std::move(calendar) : nullptr;
}

// ICU builds a locale from almost any text, so the codes are checked against its ISO lists. A
// missing country is accepted, and so is a region that starts with a digit, such as the 419 of
// "es_419".
bool isKnown(const icu::Locale& locale) {
  const auto isListed = [](const char* const* codes, const char* code) {
    for (; *codes; ++codes) {
      if (std::strcmp(*codes, code) == 0) return true;
    }
    return false;
  };
  return !locale.isBogus() && isListed(icu::Locale::getISOLanguages(), locale.getLanguage()) &&
         (locale.getCountry()[0] == 0 || std::isdigit(static_cast<unsigned char>(locale.getCountry()[0])) ||
          isListed(icu::Locale::getISOCountries(), locale.getCountry()));
}

// The mutex guards both the map and `current`, which starts as the invariant culture.
struct Cultures {
  std::mutex mutex;
  std::map<std::string, Culture, std::less<>> byName;
  Culture current;
};

Cultures& cultures() {
  static auto* instance = new Cultures;  // never destroyed: texts are also formatted while the program exits
  return *instance;
}

}  // namespace

// Shares the data of the invariant culture, so a default culture costs no locale lookup.
Culture::Culture() : data_(invariant().data_) {}

const Culture& Culture::invariant() {
  // Built from its data directly, since the default constructor calls this function and would
  // re-enter it.
  static const Culture* instance =
      new Culture(std::make_shared<Data>("", icu::Locale::getRoot(), invariantNumbers(), invariantDates(), nullptr));
  return *instance;
}

Culture Culture::named(std::string_view name) {
  if (name.empty()) return {};
  Cultures& shared = cultures();
  // Held while the culture is built, so that two threads asking for the same name do not both load
  // it.
  const std::lock_guard guard(shared.mutex);
  if (const auto found = shared.byName.find(name); found != shared.byName.end()) return found->second;
  // ICU separates the parts by underscores: "pt-BR" is looked up as "pt_BR".
  const icu::Locale locale(replaceAll(name, "-", "_").c_str());
  // Thrown before anything is stored, so an unknown name leaves no entry in the map.
  if (!isKnown(locale) || name.size() > 64) throw NotFound("Unknown culture \"" + std::string(name) + "\".");
  UErrorCode status = U_ZERO_ERROR;
  const char* calendar = calendarOf(locale);
  // Only this copy carries the calendar keyword. Date names, patterns and the calendar are taken
  // from it, while the culture's name and numbers come from the plain locale.
  icu::Locale dated = locale;
  dated.setKeywordValue("calendar", calendar, status);
  const Culture culture(std::make_shared<Data>(locale.toLanguageTag<std::string>(status), locale, numbersOf(locale),
                                               datesOf(dated), calendarFor(dated, calendar)));
  // The key is the spelling that was asked for: "pt-BR" and "pt_BR" get an entry each.
  shared.byName.emplace(name, culture);
  return culture;
}

Culture Culture::current() {
  Cultures& shared = cultures();
  const std::lock_guard guard(shared.mutex);
  // Returns a copy made under the lock, so a later `setCurrent` does not change what the caller
  // holds.
  return shared.current;
}

void Culture::setCurrent(const Culture& culture) {
  Cultures& shared = cultures();
  const std::lock_guard guard(shared.mutex);
  shared.current = culture;
}

const std::string& Culture::name() const { return data_->name; }
// The root locale has an empty language code, so the invariant culture answers "iv" instead.
std::string Culture::language() const { return data_->name.empty() ? "iv" : data_->locale.getLanguage(); }

std::string Culture::nativeName() const {
  if (data_->name.empty()) return "Invariant Language (Invariant Country)";
  icu::UnicodeString text;
  // Names the locale in its own language: "Deutsch (Deutschland)" for "de-DE".
  return toUtf8(data_->locale.getDisplayName(data_->locale, text));
}

const Culture::Numbers& Culture::numbers() const { return data_->numbers; }
const Culture::Dates& Culture::dates() const { return data_->dates; }

Culture::Day Culture::day(int64_t ticks) const {
  // The Gregorian day is computed from the ticks alone and takes no lock.
  if (!data_->calendar) {
    const DateFields fields = Date{ticks}.fields();
    return {fields.year, fields.month, fields.day};
  }
  const std::lock_guard guard(data_->calendarLock);
  icu::Calendar& calendar = *data_->calendar;
  UErrorCode status = U_ZERO_ERROR;
  // ICU counts time in milliseconds since 1970.
  calendar.setTime(Date{ticks}.unixSeconds() * 1000, status);
  // ICU counts months from 0, so 1 is added. With the Buddhist calendar, 1 March 2024 gives year
  // 2567, month 3, day 1.
  const Day day{calendar.get(UCAL_YEAR, status), calendar.get(UCAL_MONTH, status) + 1, calendar.get(UCAL_DATE, status)};
  // One check is enough: ICU calls do nothing once the status holds a failure, so an error from
  // any step above is still there.
  if (U_FAILURE(status)) throw OutOfRange("The calendar of " + name() + " does not include this date.");
  return day;
}

std::string Culture::lower(std::string_view text) const {
  const std::u16string wide = toUtf16(text);
  icu::UnicodeString result(wide.data(), static_cast<int32_t>(wide.size()));
  // The locale matters: Turkish turns "I" into "ı", most others into "i".
  result.toLower(data_->locale);
  return fromUtf16({result.getBuffer(), static_cast<size_t>(result.length())});
}

std::string Culture::upper(std::string_view text) const {
  const std::u16string wide = toUtf16(text);
  icu::UnicodeString result(wide.data(), static_cast<int32_t>(wide.size()));
  result.toUpper(data_->locale);
  // The length is read from the result, since a mapping may lengthen the text: "ß" becomes "SS".
  return fromUtf16({result.getBuffer(), static_cast<size_t>(result.length())});
}

}  // namespace base
