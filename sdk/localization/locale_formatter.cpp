/*
 * Turns numbers, prices, dates and durations into text by filling patterns from the translator
 * with values written in the current locale's culture. A missing pattern either falls back to a
 * general one or ends in an exception. Durations take the longest path: the flags are completed,
 * the seconds are split into units, each unit gets the pattern for its plural form, and the joined
 * texts go into an outer pattern for the direction.
 */
#include "sdk/localization/locale_formatter.h"

#include <cmath>

#include "base/text/format.h"

namespace sdk::localization {
namespace {

struct Unit {
  int flag, seconds;
  const char* word;
};
using F = LocaleFormatter;
// The order matters: partsOf takes the largest unit first and uses the last entry as its fallback.
// A month counts as 30 days and a year as 365. `word` is the end of the pattern's key.
constexpr Unit kUnits[] = {{F::RELTIME_YRS, 31536000, "YRS"}, {F::RELTIME_MTH, 2592000, "MTH"},
                           {F::RELTIME_WKS, 604800, "WKS"},   {F::RELTIME_DAY, 86400, "DAY"},
                           {F::RELTIME_HRS, 3600, "HRS"},     {F::RELTIME_MIN, 60, "MIN"},
                           {F::RELTIME_SEC, 1, "SEC"}};
constexpr int kAllUnits = F::RELTIME_YRS | F::RELTIME_MTH | F::RELTIME_WKS | F::RELTIME_DAY | F::RELTIME_HRS |
                          F::RELTIME_MIN | F::RELTIME_SEC;

struct Part {
  const Unit* unit;
  double amount;
};

// Splits a duration into units, by default the two largest. The flags choose the units, and how the rest is rounded
// into the last one.
std::vector<Part> partsOf(int duration, int flags) {
  std::vector<Part> parts;
  for (const Unit& unit : kUnits) {
    // With the default flags, 96000 seconds give 1 day with 9600 left, then 2 hours with 2400
    // left.
    if ((flags & unit.flag) && duration >= unit.seconds) {
      parts.push_back({&unit, static_cast<double>(duration / unit.seconds)});
      duration %= unit.seconds;
    }
    // Units that do not fit are not counted, so 86700 seconds give 1 day and 5 minutes.
    if ((flags & F::RELTIME_DEFAULT) && parts.size() == 2) break;
  }
  // No chosen unit fits, as with 30 seconds when only hours are allowed. The largest fitting unit
  // is then used even if its flag is not set, here 30 seconds. Zero and negative durations fit
  // none and stay with seconds, so `parts` has an element when back() is called below.
  if (parts.empty()) {
    const Unit* unit = &kUnits[std::size(kUnits) - 1];
    for (const Unit& candidate : kUnits) {
      if (candidate.seconds > duration) continue;
      unit = &candidate;
      break;
    }
    parts.push_back({unit, static_cast<double>(duration / unit->seconds)});
    duration %= unit->seconds;
  }
  // The rest goes into the last part: 2400 seconds after 2 hours make 2.67, which becomes 2.7 with
  // RELTIME_DECIMAL or 3 with RELTIME_DEFAULT. The decimal flag wins if both are set; with
  // neither, the rest is dropped.
  if (duration > 0) {
    Part& last = parts.back();
    const double exact = last.amount + static_cast<double>(duration) / last.unit->seconds;
    if (flags & F::RELTIME_DECIMAL)
      last.amount = base::roundEven(exact, 1);
    else if (flags & F::RELTIME_DEFAULT)
      last.amount = base::roundEven(exact);
  }
  return parts;
}

}  // namespace

base::OptText LocaleFormatter::getFormat(const std::string& type) const {
  // Checking first lets a missing key come back as nullopt, which `format` needs for its fallback.
  if (!translator_->Exists(PACKAGE_NAME, type)) return std::nullopt;
  return translator_->GetOriginalString(PACKAGE_NAME, type);
}

std::string LocaleFormatter::requiredFormat(const std::string& type) const {
  if (auto format = getFormat(type)) return std::move(*format);
  throw base::NotFound("The locale has no format \"" + type + "\".");
}

std::string LocaleFormatter::formatNumber(double raw, std::string_view type) const {
  std::string pattern = "{n}";
  // The pattern is a list such as "1000000|1000000|{n}M,1000|1000|{n}K": threshold, divisor, text.
  // The first threshold not above the number wins, so entries must run from large to small. With
  // this list 2000 becomes "2K", while 999 reaches no threshold and is written in full.
  if (type == "shortNumber") {
    for (const std::string& entry : base::split(requiredFormat("shortNumber"), ",")) {
      const auto fields = base::split(entry, "|");
      double threshold = 0, divisor = 0;
      if (fields.size() < 3 || base::parse(fields[0], threshold) != base::Parse::Ok ||
          base::parse(fields[1], divisor) != base::Parse::Ok || divisor == 0) {
        throw base::BadFormat("The format \"shortNumber\" contains the invalid entry \"" + entry + "\".");
      }
      if (threshold > raw) continue;
      // The quotient is limited to the range of int32_t, so huge numbers stop at its maximum.
      raw = base::saturated<int32_t>(raw / divisor);
      pattern = fields[2];
      break;
    }
  }
  return base::replaceAll(pattern, "{n}", base::toText(raw, "#,##0.###", selector_->CurrentLocale()->Culture));
}

std::string LocaleFormatter::formatCurrency(double raw, std::string_view currencyLocale, std::string_view type) const {
  if (currencyLocale != "current_locale")
    throw base::BadOperation("Only the currency of the current locale can be formatted.");
  // `type` is passed on, so "shortNumber" also shortens prices.
  return base::replaceAll(requiredFormat("currency"), "{n}", formatNumber(raw, type));
}

std::string LocaleFormatter::format(const base::Date& date, const std::string& type, const std::string& otherwise,
                                    std::span<const Token> tokens) const {
  auto found = getFormat(type);
  std::string pattern = found ? std::move(*found) : requiredFormat(otherwise);
  // The braces are part of each place, so "{d}" does not match inside "{dd}", and the inserted
  // elements have no braces that a later token could match.
  for (const Token& token : tokens) pattern = base::replaceAll(pattern, token.place, token.element);
  const LocalePtr locale = selector_->CurrentLocale();
  try {
    return base::toText(date, pattern, locale->Culture);
  } catch (...) {
    const auto cause = std::current_exception();
    // Adds the date, key, final pattern and locale to the error, since a bad pattern comes from a
    // translated text and is hard to find otherwise.
    throw base::Error(base::format("Error formatting {0} in {1} by {2} with culture {3}: {4}", base::toText(date, "O"),
                                   type, pattern, locale->Code, base::messageOf(cause)),
                      {cause});
  }
}

std::string LocaleFormatter::formatDate(const base::Date& date, const std::string& type) const {
  static constexpr Token tokens[] = {{"{d}", "d"},    {"{dd}", "dd"}, {"{m}", "M"},
                                     {"{M}", "MMMM"}, {"{mm}", "MM"}, {"{yyyy}", "yyyy"}};
  return format(date, type, "date", tokens);
}

std::string LocaleFormatter::formatTime(const base::Date& date, const std::string& type) const {
  // "{mm}" means minutes here but the month in formatDate, so the two tables cannot be merged.
  static constexpr Token tokens[] = {{"{g}", "h"},   {"{G}", "H"}, {"{h}", "hh"},  {"{H}", "HH"}, {"{i}", "mm"},
                                     {"{mm}", "mm"}, {"{s}", "s"}, {"{ss}", "ss"}, {"{a}", "tt"}, {"{A}", "tt"}};
  return format(date, type, "time", tokens);
}

base::OrderedMap<std::string, std::string> LocaleFormatter::parseReltimeDefinition(std::string_view definition) {
  base::OrderedMap<std::string, std::string> patterns;
  for (const std::string& part : base::split(definition, "|")) {
    const auto fields = base::split(part, ":");
    if (fields.size() < 2)
      throw base::BadFormat("A relative time needs the form \"singular:{n} hour|plural:{n} hours\".");
    // Only the field after the first colon is kept, so a form's text cannot contain ":" or "|".
    patterns.set(fields[0], fields[1]);
  }
  return patterns;
}

std::string LocaleFormatter::formatRelativeTime(int seconds, std::string_view characters) const {
  static constexpr std::string_view knownFlags = "-+.smhdwMy$#%";  // in order of the RELTIME_ bits
  int flags = 0;
  for (const char c : characters) {
    const size_t bit = knownFlags.find(c);
    if (bit == std::string_view::npos) throw base::NotFound(std::string("No relative time has the flag ") + c);
    // The character's position is its bit: "+h" gives 2 | 32 = 34.
    flags |= 1 << bit;
  }
  return formatRelativeTimeRaw(seconds, flags);
}

std::string LocaleFormatter::formatRelativeTimeRaw(int seconds, int flags) const {
  // If no unit is chosen, all but weeks are allowed and the limit of two parts applies, so 1209600
  // seconds read as 14 days, not 2 weeks. Callers who choose units get that limit only with "$".
  if (!(flags & kAllUnits)) {
    flags |= RELTIME_YRS | RELTIME_MTH | RELTIME_DAY | RELTIME_HRS | RELTIME_MIN | RELTIME_SEC | RELTIME_DEFAULT;
  }
  const LocalePtr locale = selector_->CurrentLocale();
  const std::string language = locale->Code.substr(0, 2);
  const int when = flags & (RELTIME_AGO | RELTIME_IN);
  // Setting both directions counts as setting none.
  const std::string direction = when == RELTIME_IN ? "IN" : when == RELTIME_AGO ? "AGO" : "BLANK";
  // The style picks the patterns of the units, medium before short before direction; the outer
  // pattern below depends on the direction alone.
  const std::string style = flags & RELTIME_MEDIUM ? "MEDIUM" : flags & RELTIME_SHORT ? "SHORT" : direction;

  std::vector<std::string> texts;
  for (const Part& part : partsOf(seconds, flags)) {
    const Plural plural = locale->Pluralizer.ForDecimal(base::Decimal::fromDouble(part.amount));
    // These two cases bypass the pluralizer, so Hebrew definitions need a form "two" and Arabic
    // ones a form "one".
    const std::string form = part.amount == 2 && language == "he"   ? "two"
                             : part.amount == 1 && language == "ar" ? "one"
                                                                    : std::string(LocaleEnums::StringValue(plural));
    // For short hours the key is "RELTIME_SHORT_HRS".
    const auto patterns = parseReltimeDefinition(requiredFormat("RELTIME_" + style + "_" + part.unit->word));
    texts.push_back(base::replaceAll(patterns.at(form), "{n}", formatNumber(part.amount, "number")));
  }
  const bool writesNoSpaces = language == "ja" || language == "ko" || language == "zh";
  const std::string joined = base::join(texts, language == "he" ? " ו-" : writesNoSpaces ? "" : " ");
  return base::replaceAll(requiredFormat("RELTIME_" + direction), "{time}", joined);
}

}  // namespace sdk::localization
