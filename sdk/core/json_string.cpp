/*
 * Decodes the raw text of a JSON string and derives its length, its hash and its equality with
 * plain text. Escapes are decoded in eachUnit(), which hands out UTF-16 units one by one, so the
 * methods agree on what an escape means and throw on the same broken ones. Texts without a
 * backslash take a shortcut in ToString() and in the comparison.
 */
#include "base/data/json_scan.h"
#include "base/text/text.h"
#include "sdk/core/json_excerpt.h"
#include "sdk/core/json_reader.h"

namespace sdk {
namespace detail {

std::string ExcerptAround(std::string_view text, size_t byte) {
  constexpr size_t contextSize = 32;
  // Short texts come back whole. A longer one gives up to 32 units on each side, so a place at
  // unit 10 yields units 0 to 41.
  if (base::utf16Length(text) <= 2 * contextSize) return std::string(text);
  const size_t unit = base::unitAt(text, std::min(byte, text.size()));
  const size_t from = unit > contextSize ? unit - contextSize : 0;
  return base::utf16Substring(text, from, unit + contextSize - from);
}

}  // namespace detail

namespace {

// Calls `take` with every UTF-16 unit of the decoded text.
template <class F>
void eachUnit(std::string_view raw, F&& take) {
  for (size_t index = 0; index < raw.size();) {
    if (raw[index] != '\\') {
      const char32_t code = base::nextCode(raw, index);
      if (code <= 0xFFFF) {
        take(static_cast<char16_t>(code));
      } else {
        // Splits the code point into a surrogate pair: U+1F600 leaves 0xF600, which gives 0xD83D
        // and 0xDE00.
        take(static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10)));
        take(static_cast<char16_t>(0xDC00 + ((code - 0x10000) & 0x3FF)));
      }
      continue;
    }
    const char *const from = raw.data() + index + 1, *const end = raw.data() + raw.size();
    const base::JsonEscape escape(from, end);
    const size_t position = escape.at - raw.data();
    if (!escape.known) {
      // The test for the end comes first, as nothing may be read through from there.
      if (from == end || (*from == 'u' && end - from < 5)) throw base::OutOfRange("A text ends inside an escape.");
      if (*from == 'u') {
        throw base::BadArgument("Invalid hex character at position " + std::to_string(position) +
                                ".  String: " + detail::ExcerptAround(raw, position));
      }
      throw base::BadArgument("Invalid escape sequence '" + std::string(1, *from) + "' at pos " +
                              std::to_string(position) + ".  String: " + detail::ExcerptAround(raw, position));
    }
    index = position;
    take(escape.unit);
  }
}

}  // namespace

size_t JsonString::Length() const {
  size_t length = 0;
  eachUnit(raw_, [&](char16_t) { ++length; });
  return length;
}

std::string JsonString::ToString() const {
  if (raw_.find('\\') == std::string_view::npos) return std::string(raw_);
  std::string text;
  text.reserve(raw_.size());
  eachUnit(raw_, [&](char16_t unit) { base::appendUnit(text, unit); });
  return text;
}

int32_t JsonString::GetHashCode() const {
  uint32_t hash = 1;
  eachUnit(raw_, [&](char16_t unit) { hash = hash * 33 + unit; });
  // The result is never 0; an empty text hashes to 1.
  return hash == 0 ? 1 : static_cast<int32_t>(hash);
}

bool operator==(const JsonString& a, std::string_view b) {
  return a.raw_.find('\\') == std::string_view::npos ? a.raw_ == b : a.ToString() == b;
}

}  // namespace sdk
