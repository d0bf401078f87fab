/*
 * Turns numbers into text and text into numbers, on top of std::to_chars and std::from_chars.
 * Floating-point output starts in formatSignificant, which writes invariant text into a caller's
 * buffer; the culture overloads then swap the signs in that text, while most explicit forms go
 * through Figures and formatFigures. Input runs the other way: scan reads the text into Figures,
 * and parseInt or parseReal rebuilds a plain literal from them for from_chars. A parser writes to
 * the caller's value just before it returns Ok, so a failed parse leaves it as it was. The last
 * part rounds doubles and converts them to integers with defined results at the limits.
 */
#include "base/text/number.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "base/error/error.h"
#include "base/text/figures.h"
#include "base/text/text.h"

namespace base {
namespace {

// Up to `digits` significant digits without trailing zeros; outside the plain range the form "1.5E+20".
// Needs 32 bytes and returns the end.
template <class T>
char* formatSignificant(char* out, T value, int digits) {
  const auto word = [&](std::string_view text) { return std::copy(text.begin(), text.end(), out); };
  if (std::isnan(value)) return word("NaN");
  if (std::isinf(value)) return word(value > 0 ? "Infinity" : "-Infinity");
  // Negative zero compares equal to 0 too, so it is written without its sign.
  if (value == 0) return word("0");
  // "d.ddde+xx": the shortest form is also the rounded one unless it has more digits than asked for, or the number
  // holds fewer itself. Floats hold a little less than seven where they begin with 8 or 9: 0.0009765649 is nearest to
  // 0.000976565, too.
  char text[32];
  const char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::scientific).ptr;
  const char* from = value < 0 ? text + 1 : text;
  const char* e = std::find(from, end, 'e');
  const bool isCoarse = std::is_same_v<T, float> && *from >= '8';
  // The length before 'e' includes the point if there is more than one digit: "1.5" is 3
  // characters but 2 digits.
  if (e - from - (e - from > 1) > digits || isCoarse || std::fpclassify(value) == FP_SUBNORMAL) {
    // The precision counts digits after the point, hence one less. With 15 digits,
    // 3.0000000000000004e-01 becomes 3.00000000000000e-01, and trimming the zeros below leaves
    // 0.3.
    end = std::to_chars(text, text + sizeof text, value, std::chars_format::scientific, digits - 1).ptr;
    e = std::find(from, end, 'e');
  }
  // Read after the rounding, which can carry into the next power of ten: 999999999999999.9 at 15
  // digits is 1.00000000000000e+15. from_chars accepts a minus but no plus, so the plus is
  // skipped.
  int exponent = 0;
  std::from_chars(e + (e[1] == '+' ? 2 : 1), end, exponent);
  char figures[20];
  int count = 0;
  for (const char* digit = from; digit < e; ++digit) {
    if (*digit != '.') figures[count++] = *digit;
  }
  while (count > 1 && figures[count - 1] == '0') --count;

  if (value < 0) *out++ = '-';
  const auto copy = [&](int begin, int to) { out = std::copy(figures + begin, figures + to, out); };
  // The exponent is that of the first digit. At 15 digits, 123456789012345 has exponent 14 and
  // stays plain, while 1E+15 switches; 0.0001 stays plain and 0.00001 becomes "1E-05".
  if (exponent < -4 || exponent >= digits) {
    *out++ = figures[0];
    if (count > 1) {
      *out++ = '.';
      copy(1, count);
    }
    *out++ = 'E';
    *out++ = exponent < 0 ? '-' : '+';
    const int size = std::abs(exponent);
    // The exponent has at least two digits.
    if (size < 10) *out++ = '0';
    return std::to_chars(out, out + 4, size).ptr;
  }
  if (exponent < 0) {
    *out++ = '0';
    *out++ = '.';
    // 0.0015 has the figures "15" and exponent -3, so two zeros follow the point.
    out = std::fill_n(out, -exponent - 1, '0');
    copy(0, count);
  } else if (count <= exponent + 1) {
    copy(0, count);
    // Puts back the zeros trimmed from a whole number: 1500 has the figures "15" and exponent 3,
    // so two are added.
    out = std::fill_n(out, exponent + 1 - count, '0');
  } else {
    copy(0, exponent + 1);
    *out++ = '.';
    // 12.5 has the figures "125" and exponent 1: two go before the point, the rest after it.
    copy(exponent + 1, count);
  }
  return out;
}

template <class T>
std::string formatSignificant(T value, int digits) {
  // With 17 digits, the most asked for here, the longest text has 24 characters, as in
  // "-1.2345678901234567E+100".
  char text[32];
  return std::string(text, formatSignificant(text, value, digits));
}

template <class T>
T readBack(const std::string& text) {
  // Stays 0 if the text is out of range. The largest double rounds up past the limit at 15 digits,
  // so it reads back as 0, differs from the original and gets 17 digits.
  T value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

// Expects invariant text and replaces each sign by the culture's, which may be longer than one
// character. The sign of an exponent is replaced as well.
std::string inCulture(std::string number, const Culture& culture) {
  const Culture::Numbers& signs = culture.numbers();
  if (culture == Culture::invariant()) return number;
  std::string text;
  for (const char c : number) {
    if (c == '.') {
      text += signs.decimal;
    } else if (c == '-') {
      text += signs.negative;
    } else if (c == '+') {
      text += signs.positive;
    } else {
      text += c;
    }
  }
  return text;
}

template <class Int>
Parse parseHex(std::string_view text, Int& value) {
  // Read as unsigned, so that the full width is accepted: "FFFFFFFF" gives -1 for an int32_t.
  std::make_unsigned_t<Int> bits = 0;
  text = trim(text);
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), bits, 16);
  // Checked before the overflow: from_chars moves past all matching digits even if they are too
  // many, so a long number with a stray character at its end is Malformed. A "0x" prefix is
  // Malformed too, as reading stops at the x.
  if (text.empty() || error == std::errc::invalid_argument || end != text.data() + text.size()) return Parse::Malformed;
  if (error != std::errc()) return Parse::Overflow;
  value = static_cast<Int>(bits);
  return Parse::Ok;
}

template <class Int>
Parse parseInt(std::string_view text, Int& value, unsigned style, const Culture& culture) {
  // Hexadecimal excludes the other styles; the culture plays no part in it.
  if (style & kHex) return parseHex(text, value);
  if (!text.empty() && text[0] >= '0' && text[0] <= '9') {  // mostly there are only digits
    Int number = 0;
    // If this fails, for example at a group sign, a trailing space or a number that is too large,
    // nothing is stored and the full scan below decides.
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error == std::errc() && end == text.data() + text.size()) {
      value = number;
      return Parse::Ok;
    }
  }
  Figures figures;
  if (const Parse result = scan(text, figures, style, culture); result != Parse::Ok) return result;
  figures.trim();
  // A non-zero fraction counts as overflow, like a number that is too large.
  if (figures.point > 20 || static_cast<int>(figures.digits.size()) > figures.point) return Parse::Overflow;
  // Restores trailing zeros: "12" with point 4 becomes "1200".
  figures.digits.resize(figures.point, '0');
  if (figures.digits.empty()) figures.digits = "0";
  if (figures.negative) figures.digits.insert(0, "-");
  Int result = 0;
  // from_chars takes no minus for an unsigned type, so this case is settled here: "-0" is 0, other
  // negative numbers are out of range.
  if (std::is_unsigned_v<Int> && figures.negative) {
    if (figures.digits != "-0") return Parse::Overflow;
    value = 0;
    return Parse::Ok;
  }
  // The minus is parsed along with the digits because the lowest signed value has no positive
  // counterpart.
  if (std::from_chars(figures.digits.data(), figures.digits.data() + figures.digits.size(), result).ec != std::errc())
    return Parse::Overflow;
  value = result;
  return Parse::Ok;
}

template <class Real>
Parse parseReal(std::string_view text, Real& value, unsigned style, const Culture& culture) {
  using Limits = std::numeric_limits<Real>;
  Figures figures;
  // The special words are tried once the text has failed as a number. They must match the
  // culture's spelling exactly, including case; other failures of the scan end as Malformed.
  if (scan(text, figures, style, culture) != Parse::Ok) {
    const std::string_view word = trim(text);
    const Culture::Numbers& signs = culture.numbers();
    for (const auto& [special, meaning] :
         {std::pair(&signs.nan, Limits::quiet_NaN()), std::pair(&signs.infinity, Limits::infinity()),
          std::pair(&signs.negativeInfinity, -Limits::infinity())}) {
      if (word == *special) {
        value = meaning;
        return Parse::Ok;
      }
    }
    return Parse::Malformed;
  }
  figures.trim();
  // Zero keeps its sign. A point below -400 is far under the smallest double, so it needs no
  // conversion.
  if (figures.digits.empty() || figures.point < -400) {
    value = figures.negative ? -Real(0) : Real(0);
    return Parse::Ok;
  }
  // 12.5 becomes "0.125e2". The point is written by hand, so the culture's decimal sign doesn't
  // matter here.
  const std::string literal = "0." + figures.digits + "e" + std::to_string(figures.point);
  Real result = 0;
  if (std::from_chars(literal.data(), literal.data() + literal.size(), result).ec != std::errc()) {
    // from_chars reports numbers too large and too small with the same error, and `point` tells
    // them apart: 1e400 is an Overflow, 1e-350 becomes zero.
    if (figures.point > 0) return Parse::Overflow;
    result = 0;
  }
  value = figures.negative ? -result : result;
  return Parse::Ok;
}

}  // namespace

std::string toText(bool value) { return value ? "True" : "False"; }
std::string toText(int32_t value) { return std::to_string(value); }
std::string toText(uint32_t value) { return std::to_string(value); }
std::string toText(int64_t value) { return std::to_string(value); }
std::string toText(uint64_t value) { return std::to_string(value); }
std::string toText(float value) { return formatSignificant(value, 7); }
std::string toText(double value) { return formatSignificant(value, 15); }

void appendNumber(std::string& out, double value) {
  char text[32];
  out.append(text, formatSignificant(text, value, 15));
}
void appendNumber(std::string& out, float value) {
  char text[32];
  out.append(text, formatSignificant(text, value, 7));
}

std::string toExactText(double value) {
  std::string text = formatSignificant(value, 15);
  // 17 digits identify every double, 15 often suffice: 0.1 stays "0.1", but 0.1 + 0.2 needs
  // "0.30000000000000004". NaN differs from itself, so non-finite values skip the comparison.
  return !std::isfinite(value) || readBack<double>(text) == value ? text : formatSignificant(value, 17);
}

std::string toExactText(float value) {
  std::string text = formatSignificant(value, 7);
  // As for double, with 9 digits: 16777216 would be "1.677722E+07" at 7 digits, which reads back
  // as 16777220, so it is written in full.
  return !std::isfinite(value) || readBack<float>(text) == value ? text : formatSignificant(value, 9);
}

std::string toText(float value, const Culture& culture) {
  return std::isfinite(value) ? inCulture(toText(value), culture) : nonFiniteText(value, culture);
}
std::string toText(double value, const Culture& culture) {
  return std::isfinite(value) ? inCulture(toText(value), culture) : nonFiniteText(value, culture);
}
std::string toText(int64_t value, const Culture& culture) {
  // The text of a whole number holds no sign but a minus, so the others need no replacing.
  return value < 0 ? inCulture(toText(value), culture) : toText(value);
}

std::string toText(double value, std::string_view form, const Culture& culture) {
  if (!std::isfinite(value)) return nonFiniteText(value, culture);
  if (form.empty() || form == "G" || form == "g") return toText(value, culture);
  if (form == "R" || form == "r") return inCulture(toExactText(value), culture);
  int digits = 15;
  if ((form[0] | 0x20) == 'g' || (form[0] | 0x20) == 'e') {
    int requestedDigits = 0;
    std::from_chars(form.data() + 1, form.data() + form.size(), requestedDigits);
    // "E15" shows one digit before the point and 15 after it, so it needs 16 digits, as "G16"
    // does. From there on 17 are supplied; below, 15 hide the binary noise. A form without a
    // number leaves 0 here.
    if (requestedDigits >= ((form[0] | 0x20) == 'g' ? 16 : 15)) digits = 17;
  }
  return formatFigures(Figures::of(value, digits), form, culture);
}

std::string toText(int64_t value, std::string_view form, const Culture& culture) {
  // A negative number shows its 64-bit two's complement: -1 gives sixteen F, even if it was a
  // narrower type before the call.
  if (!form.empty() && (form[0] == 'X' || form[0] == 'x')) return toText(static_cast<uint64_t>(value), form, culture);
  return formatFigures(Figures::of(value), form, culture);
}

std::string toText(uint64_t value, std::string_view form, const Culture& culture) {
  if (form.empty() || (form[0] != 'X' && form[0] != 'x')) return formatFigures(Figures::of(value), form, culture);
  char text[24];
  std::string out(text, std::to_chars(text, text + sizeof text, value, 16).ptr);
  if (form[0] == 'X') out = upperInvariant(out);
  // The width is a minimum: 255 gives "00FF" with "X4" and "FF" with "X".
  size_t width = 0;
  std::from_chars(form.data() + 1, form.data() + form.size(), width);
  if (out.size() < width) out.insert(0, width - out.size(), '0');
  return out;
}

Parse parse(std::string_view text, int32_t& value, unsigned style, const Culture& culture) {
  return parseInt(text, value, style, culture);
}
Parse parse(std::string_view text, uint32_t& value, unsigned style, const Culture& culture) {
  return parseInt(text, value, style, culture);
}
Parse parse(std::string_view text, int64_t& value, unsigned style, const Culture& culture) {
  return parseInt(text, value, style, culture);
}
Parse parse(std::string_view text, uint64_t& value, unsigned style, const Culture& culture) {
  return parseInt(text, value, style, culture);
}
Parse parse(std::string_view text, float& value, unsigned style, const Culture& culture) {
  return parseReal(text, value, style, culture);
}
Parse parse(std::string_view text, double& value, unsigned style, const Culture& culture) {
  return parseReal(text, value, style, culture);
}

Parse parse(std::string_view text, bool& value) {
  text = trim(text);
  for (const bool candidate : {true, false}) {
    if (equalIgnoringCase(text, candidate ? "true" : "false")) {
      value = candidate;
      return Parse::Ok;
    }
  }
  return Parse::Malformed;
}

double roundEven(double value, int digits) {
  if (digits < 0 || digits > 15) throw OutOfRange("A double can be rounded to 0 to 15 decimal places.");
  // Written as a negation so that NaN is returned here too. Doubles from 2^53, about 9e15, have no
  // fraction left to round.
  if (!(std::abs(value) < 1e16)) return value;
  const double power = std::pow(10.0, digits);
  // nearbyint rounds halves to even in the default rounding mode: 0.25 with one digit becomes 2.5,
  // then 2, then 0.2.
  return std::nearbyint(value * power) / power;
}

template <class Int>
Int rounded(double value) {
  const double whole = std::nearbyint(value);
  // The upper limit plus one is a power of two, exact in a double also for 64 bits.
  const double limit = std::ldexp(1.0, std::numeric_limits<Int>::digits);
  // Tested after rounding: for int8_t, 127.4 passes as 127 and 127.5 throws as 128. NaN fails both
  // comparisons and throws as well.
  if (!(whole < limit && whole >= (std::is_signed_v<Int> ? -limit : 0.0)))
    throw Overflow("The number is too large or too small for its type.");
  return static_cast<Int>(whole);
}

template <class Int>
Int saturated(double value) {
  const double limit = std::ldexp(1.0, std::numeric_limits<Int>::digits);
  // NaN must leave first, because it passes both limit checks and casting it is undefined
  // behaviour.
  if (std::isnan(value)) return 0;
  if (value >= limit) return std::numeric_limits<Int>::max();
  if (value <= (std::is_signed_v<Int> ? -limit : 0.0)) return std::numeric_limits<Int>::min();
  // Only values strictly between the limits get here, so the cast is defined: for int8_t, -1.9
  // gives -1, while 200 has already become 127.
  return static_cast<Int>(value);
}

// The header only declares these templates, so each integer type in use must be instantiated here;
// another type fails to link.
#define CITY_CONVERSIONS(Int)        \
  template Int rounded<Int>(double); \
  template Int saturated<Int>(double);
CITY_CONVERSIONS(int8_t)
CITY_CONVERSIONS(uint8_t)
CITY_CONVERSIONS(int16_t)
CITY_CONVERSIONS(uint16_t)
CITY_CONVERSIONS(int32_t)
CITY_CONVERSIONS(uint32_t)
CITY_CONVERSIONS(int64_t)
CITY_CONVERSIONS(uint64_t)
#undef CITY_CONVERSIONS

}  // namespace base
