/*
 * Expands patterns with numbered placeholders and holds the conversions for the value types they
 * accept. formatList copies plain text, parses each placeholder into index, width and form, and
 * lets the FormatArg at that index write its value, which for the basic types ends in one of the
 * `formatted` overloads. Widths are applied afterwards to the finished text, so conversions know
 * nothing of them. Time spans have their own small pattern language here. Errors in a pattern are
 * thrown as BadFormat, so no partial text is returned.
 */
#include "base/text/format.h"

#include <charconv>

#include "base/error/error.h"
#include "base/text/literal.h"
#include "base/text/text.h"

namespace base {
namespace {

// `ticks` must be below one second, that is at most seven digits, or the padding count would wrap
// around. Decimals are cut, not rounded: 50000 ticks are "0050000", and three places give "005".
std::string secondDecimals(uint64_t ticks, size_t places, bool dropsZeros) {
  if (places > 7) throw BadFormat("A time has at most 7 decimal places.");
  std::string decimals = std::to_string(ticks);
  decimals.insert(0, 7 - decimals.size(), '0');
  decimals.resize(places);
  // If all decimals are zero, the result is empty.
  if (dropsZeros) decimals.erase(decimals.find_last_not_of('0') + 1);
  return decimals;
}

// "c" is the plain format; others are patterns of d, h, m, s, f with literals in quotes or after a backslash.
std::string spanText(const TimeSpan& span, std::string_view form, const Culture& culture) {
  if (form.empty() || form == "c" || form == "t" || form == "T") return span.text();
  // Unsigned negation also handles the smallest tick count. From here on the fields use the
  // magnitude; a minus is written for g and G, but not for a custom pattern.
  const uint64_t size = span.ticks < 0 ? 0 - static_cast<uint64_t>(span.ticks) : static_cast<uint64_t>(span.ticks);
  std::string prefix;
  if (form == "g" || form == "G") {
    if (span.ticks < 0) prefix = culture.numbers().negative;
    const bool showsDays = form == "G" || size >= static_cast<uint64_t>(TimeSpan::kDay);
    // The short form g drops zero decimals and shows days only from one full day on; G writes
    // every field.
    form = form == "G" ? "d\\:hh\\:mm\\:ss\\.fffffff"
           : showsDays ? "d\\:h\\:mm\\:ss\\.FFFFFFF"
                       : "h\\:mm\\:ss\\.FFFFFFF";
  } else if (form.size() == 1) {
    throw BadFormat("Unknown time format " + std::string(form) + ".");
  }
  std::string out = prefix;
  for (size_t i = 0; i < form.size();) {
    const char c = form[i];
    // A repeated letter is one field, and its length is the minimum width: 5 hours are "5" for h
    // and "05" for hh.
    size_t run = 1;
    while (i + run < form.size() && form[i + run] == c) ++run;
    // A limit of 0 means that the value does not wrap, as for days. Otherwise the larger units are
    // removed: 26 hours show as 2.
    const auto number = [&](uint64_t value, uint64_t limit) {
      std::string text = std::to_string(limit == 0 ? value : value % limit);
      if (text.size() < run) text.insert(0, run - text.size(), '0');
      out += text;
    };
    switch (c) {
      case 'd':
        number(size / TimeSpan::kDay, 0);
        break;
      case 'h':
        number(size / TimeSpan::kHour, 24);
        break;
      case 'm':
        number(size / TimeSpan::kMinute, 60);
        break;
      case 's':
        number(size / TimeSpan::kSecond, 60);
        break;
      case 'f':
      case 'F': {
        const std::string fraction = secondDecimals(size % TimeSpan::kSecond, run, c == 'F');
        // With F the decimals can vanish, and the point written just before must go with them:
        // "5." becomes "5".
        if (fraction.empty() && out.ends_with('.')) out.pop_back();
        out += fraction;
        break;
      }
      case '\\':
      case '\'':
      case '"':
        // The result is how many pattern characters the literal took, so the loop can step over
        // them.
        run = addLiteral(form, i, out);
        break;
      case '%':
        // Skipped without output. It lets a single field stand alone: "%h" is a pattern, while "h"
        // is rejected above as an unknown format.
        run = 1;
        break;
      default:
        throw BadFormat("Unknown character in the time format \"" + std::string(form) + "\".");
    }
    i += run;
  }
  return out;
}

[[noreturn]] void throwBadPattern(std::string_view pattern) {
  // The cut keeps the message short for a huge pattern.
  throw BadFormat("The text pattern \"" + std::string(pattern.substr(0, 200)) + "\" is invalid.");
}

}  // namespace

std::string formatted(std::string_view value, std::string_view, const Culture&) { return std::string(value); }
std::string formatted(bool value, std::string_view, const Culture&) { return toText(value); }
std::string formatted(int64_t value, std::string_view form, const Culture& culture) {
  return toText(value, form, culture);
}
std::string formatted(uint64_t value, std::string_view form, const Culture& culture) {
  return toText(value, form, culture);
}
std::string formatted(double value, std::string_view form, const Culture& culture) {
  return toText(value, form, culture);
}

std::string formatted(float value, std::string_view form, const Culture& culture) {
  if (form.empty() || form == "G" || form == "g") return toText(value, culture);
  // Only the seven digits that a float holds, without binary noise after them.
  double digits = value;
  // Goes through the short text because widening keeps the binary error: 0.1f as a double is about
  // 0.1000000015, which would show with ten decimals.
  if (form != "R" && form != "r") parse(toText(value), digits);
  return form == "R" || form == "r" ? toExactText(value) : toText(digits, form, culture);
}

std::string formatted(const Decimal& value, std::string_view form, const Culture& culture) {
  return value.text(form, culture);
}
std::string formatted(const Date& value, std::string_view form, const Culture& culture) {
  return toText(value, form, culture);
}
std::string formatted(const OffsetDate& value, std::string_view form, const Culture& culture) {
  return toText(value, form, culture);
}
std::string formatted(const TimeSpan& value, std::string_view form, const Culture& culture) {
  return spanText(value, form, culture);
}
std::string formatted(const std::exception_ptr& value, std::string_view, const Culture&) { return describe(value); }

std::string formatList(const Culture& culture, std::string_view pattern, const FormatArg* args, size_t count) {
  std::string out;
  out.reserve(pattern.size() + 16 * count);
  for (size_t i = 0; i < pattern.size(); ++i) {
    const char c = pattern[i];
    if (c != '{' && c != '}') {
      out += c;
      continue;
    }
    if (i + 1 < pattern.size() && pattern[i + 1] == c) {
      out += c;
      ++i;
      continue;
    }
    // A closing brace that is neither doubled nor the end of a placeholder is an error.
    if (c == '}') throwBadPattern(pattern);
    // The first closing brace ends the placeholder, so a form cannot contain one.
    const size_t end = pattern.find('}', i);
    if (end == std::string_view::npos) throwBadPattern(pattern);
    std::string_view item = pattern.substr(i + 1, end - i - 1), form;
    // Splits at the first colon only, which leaves later colons to the form, as in "{0:hh:mm}".
    if (const size_t colon = item.find(':'); colon != std::string_view::npos) {
      form = item.substr(colon + 1);
      item = item.substr(0, colon);
    }
    size_t index = 0;
    int width = 0;
    const char* const stop = item.data() + item.size();
    const auto number = std::from_chars(item.data(), stop, index);
    const char* next = number.ptr;
    const auto blanks = [&] {
      while (next != stop && *next == ' ') ++next;
    };
    if (number.ec != std::errc()) throwBadPattern(pattern);
    blanks();
    if (next != stop && *next == ',') {
      ++next;
      blanks();
      const auto [widthEnd, widthError] = std::from_chars(next, stop, width);
      // The limits keep a pattern from demanding enormous padding and make the later abs harmless.
      if (widthError != std::errc() || width <= -1'000'000 || width >= 1'000'000) throwBadPattern(pattern);
      next = widthEnd;
      blanks();
    }
    // The index must be checked before the access: `format` puts a filler without a write function
    // right after the real arguments.
    if (next != stop || index >= count) throwBadPattern(pattern);
    std::string text = args[index].text(form, culture);
    // The width counts UTF-16 units, not bytes, so "é" takes one column although it has two bytes
    // in UTF-8.
    const size_t length = width == 0 ? 0 : utf16Length(text), wanted = std::abs(width);
    // Positive widths align right and negative ones left: 42 is "   42" for 5 and "42   " for -5.
    // Longer text is not cut.
    if (length < wanted) text.insert(width > 0 ? 0 : text.size(), wanted - length, ' ');
    out += text;
    // The loop's own step then passes the closing brace. Inserted text is not scanned again, so
    // braces in it stay as they are.
    i = end;
  }
  return out;
}

}  // namespace base
