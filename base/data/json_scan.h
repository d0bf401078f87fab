// The grammar that all readers of JSON share: where a text or a word ends, and what an escape means. The readers differ
// in what they build, and in what they tolerate.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace base {

constexpr bool isJsonBlank(char c) { return c == ' ' || c == '\n' || c == '\r' || c == '\t'; }
constexpr bool isJsonDigit(char c) { return c >= '0' && c <= '9'; }

// Finds the next quote or backslash, eight bytes at a time; with `strict` also the next control character.
template <bool strict = false>
inline const char* endOfPlainJson(const char* next, const char* end) {
  constexpr uint64_t ones = 0x0101010101010101, highBits = ones << 7;
  const auto zeros = [](uint64_t word) { return (word - ones) & ~word & highBits; };
  for (; end - next >= 8; next += 8) {
    uint64_t word;
    std::memcpy(&word, next, 8);
    uint64_t hits = zeros(word ^ ones * '"') | zeros(word ^ ones * '\\');
    if constexpr (strict) hits |= (word - ones * 0x20) & ~word & highBits;
    if (hits) return next + (std::countr_zero(hits) >> 3);
  }
  while (next < end && *next != '"' && *next != '\\' && !(strict && static_cast<unsigned char>(*next) < 0x20)) ++next;
  return next;
}

// Numbers, "true" and the like reach to the next blank, bracket, comma, colon or quote.
inline const char* endOfJsonWord(const char* next, const char* end) {
  static constexpr auto breaks = [] {
    std::array<bool, 256> breaks{};
    for (const char c : std::string_view(" \t\n\r{}[],:\"")) breaks[static_cast<unsigned char>(c)] = true;
    return breaks;
  }();
  while (next < end && !breaks[static_cast<unsigned char>(*next)]) ++next;
  return next;
}

// The UTF-16 unit that an escape means. `from` is just after the backslash.
struct JsonEscape {
  char16_t unit = 0;
  bool known = false;
  const char* at;  // after the escape, or at its first wrong character

  JsonEscape(const char* from, const char* end) : at(from) {
    constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
    if (at == end) return;
    if (const size_t letter = letters.find(*at); letter != std::string_view::npos) {
      unit = static_cast<unsigned char>(meanings[letter]);
      known = true;
      ++at;
      return;
    }
    if (*at != 'u') return;
    for (int digit = 0; digit < 4; ++digit) {
      const char c = ++at < end ? *at : '\0', lower = static_cast<char>(c | 0x20);
      if (!isJsonDigit(c) && (lower < 'a' || lower > 'f')) return;
      unit = static_cast<char16_t>(unit << 4 | (isJsonDigit(c) ? c - '0' : lower - 'a' + 10));
    }
    ++at;
    known = true;
  }
};

}  // namespace base
