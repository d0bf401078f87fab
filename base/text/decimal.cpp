/*
 * Stores a decimal as a 96-bit whole number, a count of decimal places and a sign. Doubles and
 * texts arrive as `Figures`, a string of digits with the position of the point, and `pack` rounds
 * them until they fit; formatting turns the number back into digits. Zero never gets a negative
 * sign here, and `compare` relies on that.
 */
#include "base/text/decimal.h"

#include <algorithm>
#include <cmath>

#include "base/error/error.h"
#include "base/text/figures.h"

namespace base {
namespace {

using Wide = unsigned __int128;

constexpr int kDecimalPlaces = 28;
// The number must stay below this to fit the 32 bits of `high_` and the 64 of `low_`.
constexpr Wide kLimit = static_cast<Wide>(1) << 96;

Wide powerOfTen(int exponent) {
  Wide value = 1;
  while (exponent-- > 0) value *= 10;
  return value;
}

Wide join(uint32_t high, uint64_t low) { return static_cast<Wide>(high) << 64 | low; }

// Converts digits to a number with as many decimal places as fit; false if even the integer part does not. Each try
// rounds the original digits: rounding twice would turn 0.46 into 1.
bool pack(const Figures& original, Wide& value, int& scale) {
  // Starts with the places the digits need: "12345" with the point at 3 is 123.45 and needs 2.
  // Each further try gives up one place.
  for (scale = std::clamp(static_cast<int>(original.digits.size()) - original.point, 0, kDecimalPlaces); scale >= 0;
       --scale) {
    Figures figures = original;
    figures.round(figures.point + scale);
    const int count = figures.digits.empty() ? 0 : figures.point + scale;
    // More than 30 digits cannot fit, and up to 30 cannot overflow the 128 bits of `value` in the
    // loop below.
    if (count > 30) continue;
    figures.digits.resize(static_cast<size_t>(count), '0');
    value = 0;
    for (const char digit : figures.digits) value = value * 10 + (digit - '0');
    if (value < kLimit) return true;
  }
  return false;
}

// Zero gives an empty string, which callers have to allow for.
std::string digitsOf(Wide value) {
  std::string text;
  for (; value > 0; value /= 10) text.insert(text.begin(), static_cast<char>('0' + static_cast<int>(value % 10)));
  return text;
}

}  // namespace

Decimal::Decimal(int64_t value)
    : low_(value < 0 ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value)), isNegative_(value < 0) {}

Decimal Decimal::fromDouble(double value) {
  Wide bits = 0;
  int scale = 0;
  // The finite test comes first, so NaN and infinity never reach `Figures::of`.
  if (!std::isfinite(value) || !pack(Figures::of(value), bits, scale))
    throw Overflow("The number does not fit into a decimal.");
  Decimal result;
  result.low_ = static_cast<uint64_t>(bits);
  result.high_ = static_cast<uint32_t>(bits >> 64);
  result.scale_ = static_cast<uint8_t>(bits == 0 ? 0 : scale);
  result.isNegative_ = value < 0 && bits != 0;
  return result;
}

// Looks at the value, not the scale: 5.00 has no fraction.
bool Decimal::hasFraction() const { return join(high_, low_) % powerOfTen(scale_) != 0; }

Decimal Decimal::truncated() const {
  const Wide whole = join(high_, low_) / powerOfTen(scale_);
  Decimal result;
  result.low_ = static_cast<uint64_t>(whole);
  result.high_ = static_cast<uint32_t>(whole >> 64);
  result.isNegative_ = isNegative_ && whole != 0;
  return result;
}

Decimal Decimal::operator-() const {
  Decimal result = *this;
  result.isNegative_ = !isNegative_ && !isZero();
  return result;
}

double Decimal::toDouble() const {
  double value = 0;
  // 1.25 is passed on as "125E-2", which avoids a separate division with its own rounding.
  const std::string digits = digitsOf(join(high_, low_)) + "E-" + std::to_string(scale_);
  if (!isZero()) parse(digits, value);
  return isNegative_ ? -value : value;
}

std::string Decimal::text(const Culture& culture) const { return text("F" + std::to_string(scale_), culture); }

std::string Decimal::text(std::string_view form, const Culture& culture) const {
  // The other overload comes back with an "F" form, so the two do not call each other endlessly.
  if (form.empty() || form == "G" || form == "g") return text(culture);
  Figures figures;
  figures.digits = digitsOf(join(high_, low_));
  // 123.45 has digits "12345" and scale 2, so the point is at 3; for 0.05 it is at -1.
  figures.point = figures.digits.empty() ? 0 : static_cast<int>(figures.digits.size()) - scale_;
  figures.negative = isNegative_;
  return formatFigures(std::move(figures), form, culture);
}

int compare(const Decimal& a, const Decimal& b) {
  if (a.isNegative_ != b.isNegative_) return a.isNegative_ ? -1 : 1;  // zero is never negative
  const Wide x = join(a.high_, a.low_), y = join(b.high_, b.low_);
  // Whole and fractional parts are compared apart, because a large number scaled to 28 places
  // would overflow 128 bits. The fractions alone stay below 10^28, and 1.5 equals 1.50.
  const Wide wholeX = x / powerOfTen(a.scale_), wholeY = y / powerOfTen(b.scale_);
  const Wide partX = x % powerOfTen(a.scale_) * powerOfTen(kDecimalPlaces - a.scale_),
             partY = y % powerOfTen(b.scale_) * powerOfTen(kDecimalPlaces - b.scale_);
  const int size = wholeX != wholeY ? (wholeX < wholeY ? -1 : 1) : partX < partY ? -1 : partX > partY;
  return a.isNegative_ ? -size : size;
}

Parse parse(std::string_view text, Decimal& value, unsigned style, const Culture& culture) {
  Figures figures;
  if (const Parse result = scan(text, figures, style, culture); result != Parse::Ok) return result;
  // Leading zeros would count as digits in `pack`. "0075" with the point at 3 becomes "75" with
  // the point at 1; if all digits are zeros, the string ends up empty.
  const size_t zeros = std::min(figures.digits.find_first_not_of('0'), figures.digits.size());
  figures.digits.erase(0, zeros);
  figures.point -= static_cast<int>(zeros);
  Wide bits = 0;
  int scale = 0;
  // Returns before `value` is touched, so a failed parse leaves it as it was.
  if (!pack(figures, bits, scale)) return Parse::Overflow;
  value.low_ = static_cast<uint64_t>(bits);
  value.high_ = static_cast<uint32_t>(bits >> 64);
  value.scale_ = static_cast<uint8_t>(scale);
  value.isNegative_ = figures.negative && bits != 0;
  return Parse::Ok;
}

}  // namespace base
