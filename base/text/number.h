// Numbers to text and back, in the exact forms that stored files, logs and the server use.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/text/culture.h"

namespace base {

// Plain forms, invariant. A double has 15 significant digits, a float 7; outside 1E-05 to 1E+15 (1E+07) they switch to
// the form "1.5E+20". Specials are "NaN", "Infinity", "-Infinity"; a bool is "True" or "False".
std::string toText(bool value);
std::string toText(int32_t value);
std::string toText(uint32_t value);
std::string toText(int64_t value);
std::string toText(uint64_t value);
std::string toText(float value);
std::string toText(double value);

// The same, appended to `out`.
void appendNumber(std::string& out, float value);
void appendNumber(std::string& out, double value);

// The same with the signs of a culture.
std::string toText(float value, const Culture& culture);
std::string toText(double value, const Culture& culture);
std::string toText(int64_t value, const Culture& culture);

// The shortest form, with 15 (7) or 17 (9) digits, that reads back as the same number.
std::string toExactText(double value);
std::string toExactText(float value);

// Standard forms ("N0", "F1", "D3", "X8", "P0", "E2", "G", "R") and custom ones ("#,##0.###", "000").
std::string toText(double value, std::string_view form, const Culture& culture);
std::string toText(int64_t value, std::string_view form, const Culture& culture);
std::string toText(uint64_t value, std::string_view form, const Culture& culture);

// The result of parsing; the value is only changed by Ok.
enum class Parse { Ok, Malformed, Overflow };

// What the parser allows besides digits. Spaces around a number are always allowed.
enum NumberStyle : unsigned {
  kSign = 1,
  kTrailingSign = 2,
  kParentheses = 4,
  kDecimal = 8,
  kGroups = 16,
  kExponent = 32,
  kCurrency = 64,
  kHex = 128,
  kInteger = kSign,
  kFloat = kSign | kDecimal | kExponent,
  kNumber = kSign | kTrailingSign | kDecimal | kGroups,
  kAny = kNumber | kParentheses | kExponent | kCurrency,
};

Parse parse(std::string_view text, int32_t& value, unsigned style = kInteger,
            const Culture& culture = Culture::invariant());
Parse parse(std::string_view text, uint32_t& value, unsigned style = kInteger,
            const Culture& culture = Culture::invariant());
Parse parse(std::string_view text, int64_t& value, unsigned style = kInteger,
            const Culture& culture = Culture::invariant());
Parse parse(std::string_view text, uint64_t& value, unsigned style = kInteger,
            const Culture& culture = Culture::invariant());
Parse parse(std::string_view text, float& value, unsigned style = kFloat | kGroups,
            const Culture& culture = Culture::invariant());
Parse parse(std::string_view text, double& value, unsigned style = kFloat | kGroups,
            const Culture& culture = Culture::invariant());
Parse parse(std::string_view text, bool& value);  // "true" or "false" in any case

// From double to integer; never use a plain cast: `rounded` rounds halves to even and throws Overflow outside the
// range, `saturated` truncates toward zero and stops at the limits (NaN gives 0).
template <class Int>
Int rounded(double value);
template <class Int>
Int saturated(double value);

double roundEven(double value, int digits = 0);

}  // namespace base
