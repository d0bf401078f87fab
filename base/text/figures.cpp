/*
 * Turns decimal digits into text by a standard letter form or a custom pattern, and reads number
 * text back into digits. The number lies between both worlds as a Figures value, a digit string
 * read as 0.d1d2d3 times a power of ten, so rounding and scaling work on decimal digits and shift
 * the point without binary errors. formatFigures picks the path: a letter with up to two digits
 * goes to formatStandard, anything else to formatCustom. A custom section is scanned twice, first
 * for its shape and then for output, and both scans must agree on what counts as a digit place,
 * literal or exponent. Rounding has to come before layout, because a carry can add a digit and a
 * vanished number loses its sign.
 */
#include "base/text/figures.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/error/error.h"
#include "base/text/text.h"

namespace base {
namespace {

bool isDigit(char c) { return c >= '0' && c <= '9'; }

enum class Thousands : uint8_t { Plain, Grouped };

// Exactly `places` digits after the decimal point.
std::string formatFixed(const Figures& figures, int places, Thousands thousands, const Culture& culture) {
  // Digits "12" with point 4 mean 1200, so the missing places are filled with zeros. With the
  // point at or before the first digit, the whole part is "0".
  std::string whole = figures.point <= 0 ? "0" : figures.digits.substr(0, figures.point);
  if (figures.point > static_cast<int>(whole.size())) whole.append(figures.point - whole.size(), '0');
  if (thousands == Thousands::Grouped) {
    const auto& sizes = culture.numbers().groupSizes;
    size_t position = whole.size(), index = 0;
    // Separators go in from the right, and the last group size repeats. The strict comparison
    // prevents a separator at the front: "1234567" in threes is cut at 4 and then at 1, giving
    // 1,234,567. A size of 0 ends the grouping.
    while (!sizes.empty() && sizes[index] > 0 && position > static_cast<size_t>(sizes[index])) {
      position -= sizes[index];
      whole.insert(position, culture.numbers().group);
      if (index + 1 < sizes.size()) ++index;
    }
  }
  if (places <= 0) return whole;
  // A negative point stands for zeros right after the decimal sign: digits "12" with point -2 are
  // 0.0012. The later resize pads or cuts but does not round, so callers round first.
  std::string fraction = figures.point < 0 ? std::string(std::min(-figures.point, places), '0') : std::string();
  if (figures.point < static_cast<int>(figures.digits.size()))
    fraction += figures.digits.substr(std::max(figures.point, 0));
  fraction.resize(places, '0');
  return whole + culture.numbers().decimal + fraction;
}

// `digits` is a minimum width; longer exponents are written in full. A minus is written even if
// `showsPlus` is false.
std::string exponentText(int exponent, int digits, const Culture& culture, bool showsPlus = true) {
  std::string number = std::to_string(std::abs(exponent));
  if (static_cast<int>(number.size()) < digits) number.insert(0, digits - number.size(), '0');
  return (exponent < 0 ? culture.numbers().negative : showsPlus ? culture.numbers().positive : std::string()) + number;
}

std::string formatScientific(const Figures& figures, int places, char letter, int exponentDigits,
                             const Culture& culture) {
  std::string text(1, figures.digits.empty() ? '0' : figures.digits[0]);
  std::string fraction = figures.digits.size() > 1 ? figures.digits.substr(1) : std::string();
  // Negative `places` keep the digits as they are. Otherwise the fraction is padded or cut to that
  // length, without rounding.
  if (places >= 0) fraction.resize(places, '0');
  if (!fraction.empty()) text += culture.numbers().decimal + fraction;
  // One digit stands before the decimal sign here but none in Figures, hence the exponent is one
  // less than `point`.
  return text + letter + exponentText(figures.digits.empty() ? 0 : figures.point - 1, exponentDigits, culture);
}

std::string formatGeneral(Figures figures, int precision, char letter, const Culture& culture) {
  // Rounds before the exponent is taken, since a carry can raise it: 999999 at precision 3 becomes
  // digit "1" with point 7, so the exponent is 6 and the text 1E+06.
  figures.round(precision);
  figures.trim();
  const int exponent = figures.digits.empty() ? 0 : figures.point - 1;
  // 0.0001 has exponent -4 and is still written plainly; 0.00001 turns scientific.
  if (exponent >= precision || exponent < -4)
    return formatScientific(figures, -1, letter == 'g' ? 'e' : 'E', 2, culture);
  // Digits "125" with point 1 need 2 places, for 1.25. For 1200 the difference is negative, which
  // formatFixed takes as no fraction.
  return formatFixed(figures, static_cast<int>(figures.digits.size()) - figures.point, Thousands::Plain, culture);
}

// `precision` is -1 if the form gives none. The sign is added at the very end, when rounding may
// already have cleared it: -0.001 as F2 is "0.00", without a minus.
std::string formatStandard(Figures figures, char letter, int precision, const Culture& culture) {
  const Culture::Numbers& signs = culture.numbers();
  const int places = precision < 0 ? 2 : precision;
  std::string text;
  switch (letter | 0x20) {
    case 'd':
      if (!figures.whole) throw BadFormat("The format D is only for integers.");
      text = formatFixed(figures, 0, Thousands::Plain, culture);
      // The sign is not yet in the text, so it does not count toward the width: -42 as D5 is
      // -00042.
      if (static_cast<int>(text.size()) < precision) text.insert(0, precision - text.size(), '0');
      break;
    case 'f':
    case 'n':
      // round counts from the first digit, not from the decimal sign. For 12.345 with 2 places it
      // keeps 2 + 2 digits, giving 12.35.
      figures.round(figures.point + places);
      text = formatFixed(figures, places, (letter | 0x20) == 'n' ? Thousands::Grouped : Thousands::Plain, culture);
      break;
    case 'e':
      figures.round((precision < 0 ? 6 : precision) + 1);
      text = formatScientific(figures, precision < 0 ? 6 : precision, letter, 3, culture);
      break;
    case 'g':
    case 'r':
      // A 64-bit integer has at most 20 digits, so by default it stays out of the scientific form.
      // A precision of 0 counts as none given.
      text = formatGeneral(figures, precision > 0 ? precision : figures.whole ? 20 : 15, letter, culture);
      break;
    case 'p':
    case 'c': {
      // Two more digits before the point multiply by 100. Zero must keep point 0, otherwise
      // formatFixed would pad it to "00".
      if ((letter | 0x20) == 'p' && !figures.digits.empty()) figures.point += 2;
      figures.round(figures.point + places);
      const bool isPercent = (letter | 0x20) == 'p';
      text = replaceAll(isPercent ? signs.percentForm : signs.currencyForm, "#",
                        formatFixed(figures, places, Thousands::Grouped, culture));
      break;
    }
    default:
      throw BadFormat(std::string("Unknown number format ") + letter + ".");
  }
  return figures.negative ? signs.negative + text : text;
}

// What one section of a custom format asks for: it is read once to choose the digits, and once more to write them.
struct SectionShape {
  int zerosBefore = 0, before = 0;  // digits before the decimal point: minimum, total
  // The position of the last 0 sets the minimum, so "0.#0" demands two decimals.
  int zerosAfter = 0, after = 0;
  int scale = 0;  // the number is multiplied by this power of ten
  bool hasPoint = false, hasGroups = false, hasExponent = false;

  // A comma has two meanings, known only from what follows. Before another digit place it asks for
  // groups; directly before the point or the end it divides by 1000. "#,##0,," therefore gets
  // groups and scale -6.
  explicit SectionShape(std::string_view form) {
    int firstZero = -1, commas = 0;
    for (size_t i = 0; i < form.size(); ++i) {
      const char c = form[i];
      if (c == '0' || c == '#') {
        if (hasPoint) {
          ++after;
          if (c == '0') zerosAfter = after;
        } else {
          if (commas > 0) hasGroups = true;
          commas = 0;
          if (c == '0' && firstZero < 0) firstZero = before;
          ++before;
        }
      } else if (c == '.') {
        if (!hasPoint) {
          scale -= 3 * commas;
          commas = 0;
        }
        hasPoint = true;
      } else if (c == ',') {
        if (!hasPoint && before > 0) ++commas;
      } else if (c == '%') {
        scale += 2;
      } else if (c == '\\') {
        ++i;
      } else if (c == '\'' || c == '"') {
        // An unclosed quote takes in the rest of the section, as in fillSection.
        i = std::min(form.find(c, i + 1), form.size());
      } else if (isExponent(form, i)) {
        // The exponent's zeros are skipped here, or they would count as digit places of the
        // number.
        hasExponent = true;
        while (i + 1 < form.size() && (form[i + 1] == '0' || form[i + 1] == '+' || form[i + 1] == '-')) ++i;
      }
    }
    // Commas were already settled and reset if there was a point, so nothing is subtracted twice.
    scale -= 3 * commas;
    // Places from the first 0 up to the point are required: "#0##" has 4 places and a minimum of
    // 3.
    zerosBefore = firstZero < 0 ? 0 : before - firstZero;
  }

  // An E without a following zero, with or without a sign between, is an ordinary letter. Both
  // scans use this test so that they stay in step.
  static bool isExponent(std::string_view form, size_t i) {
    if (form[i] != 'E' && form[i] != 'e') return false;
    const size_t next = i + 1 < form.size() && (form[i + 1] == '+' || form[i + 1] == '-') ? i + 2 : i + 1;
    return next < form.size() && form[next] == '0';
  }
};

// Splits at semicolons outside quotes and escapes. The loop also visits the end position to add
// the last section, so even an empty form yields one.
std::vector<std::string_view> sections(std::string_view form) {
  std::vector<std::string_view> parts;
  size_t from = 0;
  for (size_t i = 0; i <= form.size(); ++i) {
    if (i == form.size() || form[i] == ';') {
      parts.push_back(form.substr(from, i - from));
      from = i + 1;
    } else if (form[i] == '\\') {
      i = std::min(i + 1, form.size() - 1);  // the backslash may be the last character
    } else if (form[i] == '\'' || form[i] == '"') {
      // An unclosed quote runs to the end. Stopping at the last character lets the loop still
      // reach the end position; going beyond would lose the last section.
      i = std::min(form.find(form[i], i + 1), form.size() - 1);
    }
  }
  return parts;
}

// With an exponent, the places before and after the point together give the number of significant
// digits, and `scale` is not applied. Trimming afterwards lets the # places stay empty.
Figures roundedFor(const SectionShape& shape, Figures figures) {
  if (shape.hasExponent) {
    figures.round(shape.before + shape.after);
  } else {
    if (!figures.digits.empty()) figures.point += shape.scale;
    figures.round(figures.point + shape.after);
  }
  figures.trim();
  return figures;
}

// The digits that a section shows; surplus places of the format stay empty.
struct SectionDigits {
  std::string whole, fraction;  // before and after the decimal point
  int exponent = 0;

  SectionDigits(const Figures& rounded, const SectionShape& shape) {
    // Moves the point so that as many digits precede it as the section has places. 1234 in
    // "0.0E+0" is rounded to "12" with point 4, so the exponent is 3 and the text 1.2E+3.
    if (shape.hasExponent && !rounded.digits.empty()) exponent = rounded.point - shape.before;
    const int point = rounded.point - exponent;
    if (point > 0) whole = rounded.digits.substr(0, point);
    if (point > static_cast<int>(whole.size())) whole.append(point - whole.size(), '0');
    // Without a required zero the whole part of a number below 1 stays empty: 0.5 in "#.##" is
    // ".5".
    if (static_cast<int>(whole.size()) < shape.zerosBefore) whole.insert(0, shape.zerosBefore - whole.size(), '0');
    if (point < 0) fraction.assign(-point, '0');
    if (point < static_cast<int>(rounded.digits.size())) fraction += rounded.digits.substr(std::max(point, 0));
    if (static_cast<int>(fraction.size()) < shape.zerosAfter) fraction.resize(shape.zerosAfter, '0');
  }
};

// `shape` must come from this same section, because `placesLeft` is counted down once per place
// and would wrap around if there were more places than it counted.
std::string fillSection(std::string_view section, const SectionShape& shape, const SectionDigits& digits,
                        const Culture& culture) {
  const auto& [whole, fraction, exponent] = digits;
  const Culture::Numbers& signs = culture.numbers();
  std::string out;
  size_t placesLeft = shape.before;  // places still to come before the decimal sign
  size_t wholeWritten = 0, fractionWritten = 0;
  bool isAfterPoint = false;
  // Writes the next digits until only `left` remain.
  const auto writeWhole = [&, &whole = whole](size_t left) {
    while (whole.size() - wholeWritten > left) {
      out += whole[wholeWritten++];
      const size_t rest = whole.size() - wholeWritten;
      const auto& sizes = signs.groupSizes;
      // Sums the group sizes from the right until they reach the digits still to come; an exact
      // hit means a separator belongs here. With sizes 3 and 2, 1234567 gets one at 5 and at 3
      // remaining digits: 12,34,567.
      size_t edge = 0;
      for (size_t i = 0; shape.hasGroups && edge < rest && !sizes.empty() && sizes[i] > 0;
           i = std::min(i + 1, sizes.size() - 1)) {
        edge += sizes[i];
      }
      if (edge == rest && rest > 0) out += signs.group;
    }
  };
  for (size_t i = 0; i < section.size(); ++i) {
    const char c = section[i];
    if (c == '0' || c == '#') {
      if (!isAfterPoint) {
        // The first place also takes the surplus digits: 12345 in "0-00" writes 123 there, then 4
        // and 5, giving 123-45. A number that is too short leaves the place empty.
        writeWhole(--placesLeft);
      } else if (fractionWritten < fraction.size()) {
        out += fraction[fractionWritten++];
      }
    } else if (c == '.') {
      // Writes whole digits that had no place, so 12.5 in ".00" still shows its 12. The decimal
      // sign is left out if no decimals follow: 5 in "0.##" is "5".
      writeWhole(0);
      if (!isAfterPoint && !fraction.empty()) out += signs.decimal;
      isAfterPoint = true;
    } else if (c == ',') {
      // `shape` tells what it means.
    } else if (c == '%') {
      out += signs.percent;
    } else if (c == '\\') {
      if (++i < section.size()) out += section[i];
    } else if (c == '\'' || c == '"') {
      const size_t end = std::min(section.find(c, i + 1), section.size());
      out += section.substr(i + 1, end - i - 1);
      i = end;
    } else if (SectionShape::isExponent(section, i)) {
      // A plus is shown for "E+0" but not for "E0" or "E-0"; the zeros give the minimum number of
      // exponent digits.
      const bool showsPlus = section[i + 1] == '+';
      size_t zeros = 0;
      while (i + 1 < section.size() && (section[i + 1] == '0' || section[i + 1] == '+' || section[i + 1] == '-'))
        zeros += section[++i] == '0';
      out += c + exponentText(exponent, static_cast<int>(zeros), culture, showsPlus);
    } else {
      out += c;
    }
  }
  return out;
}

std::string formatCustom(const Figures& figures, std::string_view form, const Culture& culture) {
  const auto parts = sections(form);
  // The sections are for positive, negative and zero numbers in that order. A missing or empty one
  // falls back to the first.
  const size_t zeroSection = parts.size() > 2 && !parts[2].empty() ? 2 : 0;
  const size_t signSection = figures.negative && parts.size() > 1 && !parts[1].empty() ? 1 : 0;
  size_t section = figures.digits.empty() ? zeroSection : signSection;
  SectionShape shape(parts[section]);
  const Figures rounded = roundedFor(shape, figures);
  if (rounded.digits.empty() && !figures.digits.empty() && section != zeroSection) {  // became zero by rounding
    section = zeroSection;
    // Zero has no digits, so `rounded` fits the new shape without another rounding. -0.001 in
    // "0.0;(0.0)" thus becomes 0.0 and not (0.0).
    shape = SectionShape(parts[section]);
  }
  const std::string text = fillSection(parts[section], shape, SectionDigits(rounded, shape), culture);
  // The second section expresses the negative by its own text, so a minus is added only in the
  // first.
  return rounded.negative && section == 0 ? culture.numbers().negative + text : text;
}

// Removes `sign` from the front of `text`; as group separators, all kinds of spaces are interchangeable.
bool takePrefix(std::string_view& text, std::string_view sign) {
  // An empty sign would match without removing anything, and the digit loop of scan would never
  // end on an empty group separator.
  if (sign.empty()) return false;
  const auto take = [&text](std::string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
  };
  if (take(sign)) return true;
  const bool isBlank = sign == "\u00A0" || sign == "\u202F";
  return isBlank && (take(" ") || take("\u00A0") || take("\u202F"));
}

// Removes an exponent such as "E+5" from the front of `text`. Without one it is 0.
int takeExponent(std::string_view& text, const Culture::Numbers& signs) {
  if (text.size() < 2 || (text[0] != 'e' && text[0] != 'E')) return 0;
  std::string_view rest = text.substr(1);
  const bool isNegative = takePrefix(rest, signs.negative) || takePrefix(rest, "-");
  if (!isNegative && !takePrefix(rest, signs.positive)) takePrefix(rest, "+");
  size_t length = 0;
  int exponent = 0;
  // The cap keeps a long run of digits from overflowing the int, while the loop still consumes
  // them.
  for (; length < rest.size() && isDigit(rest[length]); ++length)
    exponent = std::min(exponent * 10 + rest[length] - '0', 99'999);
  // With no digit after the E, `text` stays untouched and the caller finds the letter again as a
  // leftover.
  if (length > 0) text = rest.substr(length);
  return isNegative ? -exponent : exponent;
}

}  // namespace

// Zero gets no digits and point 0, the form that the rest of the code tests for. Trailing zeros
// stay: 1200 is "1200" with point 4.
Figures Figures::of(uint64_t value) {
  Figures figures;
  figures.whole = true;
  if (value != 0) figures.digits = std::to_string(value);
  figures.point = static_cast<int>(figures.digits.size());
  return figures;
}

Figures Figures::of(int64_t value) {
  // Negates in unsigned arithmetic, as the magnitude of the smallest int64_t does not fit its own
  // type.
  Figures figures = of(value < 0 ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value));
  figures.negative = value < 0;
  return figures;
}

// Expects a finite value, since the code looks for the exponent letter in the scientific text.
// 123.45 is written as 1.2345...e+02, which gives digits "12345" and, one above the exponent,
// point 3.
Figures Figures::of(double value, int digits) {
  Figures figures;
  if (value == 0) return figures;
  char text[48];
  const char* end =
      std::to_chars(text, text + sizeof text, std::abs(value), std::chars_format::scientific, digits - 1).ptr;
  const char* const from = text;
  const char* const e = std::find(from, end, 'e');
  std::copy_if(from, e, std::back_inserter(figures.digits), isDigit);
  // from_chars accepts a minus but no plus, so the plus is stepped over.
  std::from_chars(e + (e[1] == '+' ? 2 : 1), end, figures.point);
  figures.point += 1;
  figures.negative = value < 0;
  figures.trim();
  return figures;
}

void Figures::round(int places) {
  if (places >= static_cast<int>(digits.size())) return;
  // With `places` 0 the first digit can still round up: 0.006 to two decimals becomes 0.01. With
  // fewer, the number is below half a unit and vanishes.
  const bool roundsUp = places >= 0 && digits[places] >= '5';
  digits.resize(std::max(places, 0));
  if (roundsUp) {
    while (!digits.empty() && digits.back() == '9') digits.pop_back();
    // All kept digits were nines, so the carry moves the point: 9.96 to two digits is "1" with
    // point 2, which is 10.
    if (digits.empty()) {
      digits = "1";
      ++point;
    } else {
      ++digits.back();
    }
  }
  // Clears the sign as well, so that a negative number rounded away does not show as minus zero.
  if (digits.find_first_not_of('0') == std::string::npos) {
    digits.clear();
    point = 0;
    negative = false;
  }
}

void Figures::trim() {
  // For zeros alone the search yields npos, and npos + 1 is 0, so everything is erased.
  digits.erase(digits.find_last_not_of('0') + 1);
  const size_t zeros = std::min(digits.find_first_not_of('0'), digits.size());
  digits.erase(0, zeros);
  // Dropped leading zeros lower the point: "0012" with point 3 becomes "12" with point 1, both
  // 1.2. Zeros at the end do not affect it.
  point = digits.empty() ? 0 : point - static_cast<int>(zeros);
}

std::string nonFiniteText(double value, const Culture& culture) {
  if (std::isnan(value)) return culture.numbers().nan;
  if (std::isinf(value)) return value > 0 ? culture.numbers().infinity : culture.numbers().negativeInfinity;
  return {};
}

std::string formatFigures(Figures figures, std::string_view form, const Culture& culture) {
  if (form.empty()) form = "G";
  const bool isLetter = (form[0] | 0x20) >= 'a' && (form[0] | 0x20) <= 'z';
  // "E+0" has a non-digit and "G100" is too long, so both are custom patterns.
  if (isLetter && form.size() <= 3 && std::all_of(form.begin() + 1, form.end(), isDigit)) {
    int precision = -1;
    // Without digits from_chars fails and leaves the -1.
    std::from_chars(form.data() + 1, form.data() + form.size(), precision);
    return formatStandard(std::move(figures), form[0], precision, culture);
  }
  return formatCustom(figures, form, culture);
}

// Reads in three steps: signs and currency in front, then digits, then what may follow. Use
// `figures` only after Ok, as a malformed text can leave it partly filled. Leading and trailing
// zeros are kept.
Parse scan(std::string_view text, Figures& figures, unsigned style, const Culture& culture) {
  const Culture::Numbers& signs = culture.numbers();
  figures = {};
  text = trim(text);
  bool hasSign = false, isInParentheses = false, hasPoint = false, hasDigits = false,
       hasCurrency = false;  // what was found
  const auto takeSign = [&](unsigned allowed) {
    if (hasSign || !(style & allowed)) return false;
    const bool isNegative = takePrefix(text, signs.negative) || takePrefix(text, "-");
    if (!isNegative && !takePrefix(text, signs.positive) && !takePrefix(text, "+")) return false;
    figures.negative = isNegative;
    hasSign = true;
    return true;
  };
  const auto takeCurrency = [&] {
    if (hasCurrency || !(style & kCurrency) || !takePrefix(text, signs.currency)) return false;
    hasCurrency = true;
    return true;
  };
  while (!text.empty()) {
    if (takeSign(kSign) || takeCurrency()) continue;
    // The parenthesis counts as the sign, so no other sign is accepted beside it.
    if (!hasSign && (style & kParentheses) && takePrefix(text, "(")) {
      hasSign = isInParentheses = figures.negative = true;
      continue;
    }
    // Inside the front part a blank is accepted only once the currency sign has been read.
    if (text[0] != ' ' || !hasCurrency) break;
    text.remove_prefix(1);
  }
  while (!text.empty()) {
    if (isDigit(text[0])) {
      figures.digits += text[0];
      // Only digits before the decimal sign move the point: "007.50" gives "00750" with point 3.
      if (!hasPoint) ++figures.point;
      hasDigits = true;
      text.remove_prefix(1);
    } else if (!hasPoint && (style & kDecimal) && takePrefix(text, signs.decimal)) {
      // Separators need a digit before them and end at the decimal sign, but their spacing is not
      // checked: "1,2,3" reads as 123.
      hasPoint = true;
    } else if (hasPoint || !hasDigits || !(style & kGroups) || !takePrefix(text, signs.group)) {
      break;
    }
  }
  if (!hasDigits) return Parse::Malformed;
  if (style & kExponent) figures.point += takeExponent(text, signs);
  while (!text.empty()) {
    // A trailing sign is taken only if none was found in front.
    if (takeSign(kTrailingSign) || takeCurrency()) continue;
    if (isInParentheses && takePrefix(text, ")")) {
      isInParentheses = false;
    } else if (text[0] == ' ') {
      text.remove_prefix(1);
    } else {
      return Parse::Malformed;
    }
  }
  return isInParentheses ? Parse::Malformed : Parse::Ok;
}

}  // namespace base
