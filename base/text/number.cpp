#include "base/text/number.h"

#include <charconv>
#include <cmath>

namespace base {
namespace {

// Up to `digits` significant digits without trailing zeros; outside the plain range the form "1.5E+20".
template <class T>
std::string general(T value, int digits) {
  if (std::isnan(value)) return "NaN";
  if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
  if (value == 0) return "0";
  char scientific[48];
  const char* end =
      std::to_chars(scientific, scientific + sizeof scientific, value, std::chars_format::scientific, digits - 1).ptr;
  const std::string_view text(scientific, end - scientific);
  const size_t e = text.find('e');
  int exponent = 0;
  std::from_chars(text.data() + e + (text[e + 1] == '+' ? 2 : 1), end, exponent);
  std::string figures;
  for (const char c : text.substr(0, e))
    if (c >= '0' && c <= '9') figures += c;
  while (figures.size() > 1 && figures.back() == '0') figures.pop_back();

  std::string out = value < 0 ? "-" : "";
  if (exponent < -4 || exponent >= digits) {
    out += figures[0];
    if (figures.size() > 1) out.append(1, '.').append(figures, 1);
    out += exponent < 0 ? "E-" : "E+";
    const int size = std::abs(exponent);
    if (size < 10) out += '0';
    return out += std::to_string(size);
  }
  if (exponent < 0) return out.append("0.").append(-exponent - 1, '0').append(figures);
  if (static_cast<int>(figures.size()) <= exponent + 1) return out.append(figures).append(exponent + 1 - figures.size(), '0');
  return out.append(figures, 0, exponent + 1).append(1, '.').append(figures, exponent + 1);
}

template <class T>
T readBack(const std::string& text) {
  T value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

}  // namespace

std::string toText(bool value) { return value ? "True" : "False"; }
std::string toText(int32_t value) { return std::to_string(value); }
std::string toText(uint32_t value) { return std::to_string(value); }
std::string toText(int64_t value) { return std::to_string(value); }
std::string toText(uint64_t value) { return std::to_string(value); }
std::string toText(float value) { return general(value, 7); }
std::string toText(double value) { return general(value, 15); }

std::string toExactText(double value) {
  std::string text = general(value, 15);
  return !std::isfinite(value) || readBack<double>(text) == value ? text : general(value, 17);
}

std::string toExactText(float value) {
  std::string text = general(value, 7);
  return !std::isfinite(value) || readBack<float>(text) == value ? text : general(value, 9);
}

}  // namespace base
