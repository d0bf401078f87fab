// A decimal number of 96 bits with up to 28 decimal places, for counts and prices that must have no binary rounding
// errors.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/text/number.h"

namespace base {

class Decimal {
 public:
  constexpr Decimal() = default;
  Decimal(int64_t value);
  static Decimal fromDouble(double value);  // 15 significant digits; throws Overflow

  bool negative() const { return isNegative_; }
  int scale() const { return scale_; }
  bool isZero() const { return (low_ | high_) == 0; }
  bool hasFraction() const;
  Decimal truncated() const;
  Decimal operator-() const;
  double toDouble() const;
  std::string text(const Culture& culture = Culture::invariant()) const;  // keeps trailing zeros
  std::string text(std::string_view form, const Culture& culture) const;

  friend int compare(const Decimal& a, const Decimal& b);
  friend bool operator==(const Decimal& a, const Decimal& b) { return compare(a, b) == 0; }
  friend bool operator<(const Decimal& a, const Decimal& b) { return compare(a, b) < 0; }
  friend Parse parse(std::string_view text, Decimal& value, unsigned style, const Culture& culture);

 private:
  uint64_t low_ = 0;
  uint32_t high_ = 0;
  uint8_t scale_ = 0;
  bool isNegative_ = false;
};

Parse parse(std::string_view text, Decimal& value, unsigned style = kNumber,
            const Culture& culture = Culture::invariant());

}  // namespace base
