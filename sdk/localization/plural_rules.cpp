/*
 * Chooses the plural form for a count. ForDecimal sends a count with a fraction to ForFractional
 * and a whole one, as a 64-bit number, to ForIntegral of the language's rule. The rules look at
 * the magnitude, so -1 is treated like 1. EN, PL and RU keep the base class's answer for
 * fractions, which is the plural.
 */
#include "sdk/localization/plural_rules.h"

#include <cmath>

namespace sdk::localization {
namespace {

uint64_t magnitudeOf(int64_t count) {
  // Negating as unsigned also works for the smallest int64_t, whose magnitude does not fit in that
  // type.
  return count < 0 ? 0 - static_cast<uint64_t>(count) : static_cast<uint64_t>(count);
}
// True for 2 to 4, 22 and 104, but not for 12 to 14 or 112.
bool endsInFew(uint64_t n) { return n % 10 >= 2 && n % 10 <= 4 && (n % 100 < 12 || n % 100 > 14); }

class EN final : public Pluralizer {
  Plural ForIntegral(int64_t count) const override {
    return magnitudeOf(count) == 1 ? Plural::Singular : Plural::Plural;
  }
};

class FR final : public Pluralizer {
  Plural ForIntegral(int64_t count) const override {
    return magnitudeOf(count) < 2 ? Plural::Singular : Plural::Plural;
  }
  Plural ForFractional(const base::Decimal& count) const override {
    return std::abs(count.toDouble()) > 2 ? Plural::Plural : Plural::Singular;
  }
};

class AR final : public Pluralizer {
  Plural ForIntegral(int64_t count) const override {
    const uint64_t n = magnitudeOf(count);
    // Only 2 itself: 102 falls through to the singular, as do 0 and 11, while 103 to 110 are
    // plural.
    if (n == 2) return Plural::Two;
    return n % 100 >= 3 && n % 100 <= 10 ? Plural::Plural : Plural::Singular;
  }
  Plural ForFractional(const base::Decimal& count) const override {
    // The remainder keeps its fraction: 103.5 gives 3.5 and is plural, 10.5 is singular.
    const double x = std::fmod(std::abs(count.toDouble()), 100);
    return x >= 3 && x <= 10 ? Plural::Plural : Plural::Singular;
  }
};

class PL final : public Pluralizer {
  Plural ForIntegral(int64_t count) const override {
    const uint64_t n = magnitudeOf(count);
    return n == 1 ? Plural::Singular : endsInFew(n) ? Plural::Few : Plural::Plural;
  }
};

class RU final : public Pluralizer {
  Plural ForIntegral(int64_t count) const override {
    const uint64_t n = magnitudeOf(count);
    // 1, 21 and 101 are singular; 11 is plural.
    return n % 10 == 1 && n % 100 != 11 ? Plural::Singular : endsInFew(n) ? Plural::Few : Plural::Plural;
  }
};

const EN en;
const FR fr;
const AR ar;
const PL pl;
const RU ru;

}  // namespace

Plural Pluralizer::ForDecimal(const base::Decimal& count) const {
  if (count.hasFraction()) return ForFractional(count);
  // All rules use only the last two digits, so a count beyond 64 bits is reduced to its last four.
  std::string digits = count.truncated().text();
  if (const size_t point = digits.find('.'); point != std::string::npos) digits.resize(point);
  const bool isNegative = digits.starts_with('-');
  int64_t value = 0;
  if (base::parse(digits, value) != base::Parse::Ok) {
    base::parse(std::string_view(digits).substr(digits.size() - 4), value);
    if (isNegative) value = -value;
  }
  return ForIntegral(value);
}

namespace Pluralizers {
const Pluralizer& En = en;
const Pluralizer& Fr = fr;
const Pluralizer& Ar = ar;
const Pluralizer& Pl = pl;
const Pluralizer& Ru = ru;
}  // namespace Pluralizers

}  // namespace sdk::localization
