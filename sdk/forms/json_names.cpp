/*
 * Offers JSON reading in single steps on top of the SDK's reader classes. A value from a stream is
 * first cut out character by character and then parsed as a string. Escapes and tokens are decoded
 * by giving a small slice of text to the base classes, and JsonReader moves by replacing its base
 * with a new reader at the wanted position.
 */
#include "sdk/forms/json_names.h"

#include <cmath>
#include <istream>

#include "base/data/json_scan.h"
#include "base/text/text.h"

namespace sdk::forms {
namespace {

constexpr int kEnd = std::char_traits<char>::eof();

// Reads a text, object or list to its last character, and a number or word up to the next delimiter.
std::string nextValue(std::istream& from) {
  std::string text;
  while (from.peek() != kEnd && base::isJsonBlank(static_cast<char>(from.peek()))) from.get();
  int open = 0;
  bool quoted = false;
  for (int next = from.peek(); next != kEnd; next = from.peek()) {
    const char c = static_cast<char>(next);
    const bool ends = base::endOfJsonWord(&c, &c + 1) == &c;
    // The delimiter is only peeked at: after reading 12 from `12,` the comma is still in the
    // stream.
    if (!quoted && open == 0 && ends && !text.empty()) break;
    text += static_cast<char>(from.get());
    // Takes the escaped character along, so that `\"` does not end the quoted part.
    if (quoted && c == '\\' && from.peek() != kEnd) {
      text += static_cast<char>(from.get());
    } else if (c == '"') {
      quoted = !quoted;
    } else if (!quoted) {
      open += (c == '{' || c == '[') - (c == '}' || c == ']');
    }
    // In `[[1]]` the first `]` leaves `open` at 1 and the second at 0, which ends the value.
    if (ends && !quoted && open <= 0) break;
  }
  return text;
}

}  // namespace

base::Value Json::Deserialize(std::istream* jsonReader) {
  return jsonReader ? sdk::Json::Deserialize(nextValue(*jsonReader)) : base::Value();
}

char32_t JsonString::ReadCharAt(size_t& position) const {
  if (position >= Raw().size()) throw base::OutOfRange("The text has ended.");
  if (Raw()[position] != '\\') return base::nextCode(Raw(), position);
  const std::string_view escape = Raw().substr(position, Raw().substr(position + 1).starts_with('u') ? 6 : 2);
  const std::string unit = sdk::JsonString(escape).ToString();
  position += escape.size();
  size_t start = 0;
  return base::nextCode(unit, start);
}

int32_t JsonString::ParseHexDigit(char digit) {
  constexpr std::string_view digits = "0123456789abcdef";
  // Setting bit 0x20 makes a capital small: 'B' (0x42) becomes 'b' (0x62), found at index 11.
  const size_t value = digits.find(digit >= 'A' && digit <= 'F' ? static_cast<char>(digit | 0x20) : digit);
  return value == std::string_view::npos ? -1 : static_cast<int32_t>(value);
}

char32_t JsonReader::ReadChar() {
  size_t place = Position();
  if (place >= text_.size()) throw base::OutOfRange("The text has ended.");
  const char32_t c = base::nextCode(text_, place);
  from(place);
  return c;
}

void JsonReader::Expect(JsonToken actual, JsonToken expected) const {
  const auto name = [](JsonToken tokens) {
    return base::flagsText(base::Names<JsonToken>::list, static_cast<int>(tokens));
  };
  // Tokens are flags, so `expected` may combine several and one shared bit is enough.
  if (!(actual & expected)) ThrowError("Unexpected token '" + name(actual) + "' expected '" + name(expected) + "'");
}

JsonToken JsonReader::CharToToken(char32_t c) {
  if ((c >= 9 && c <= 13) || c == ' ' || c == 0x85 || c == 0xA0) return JsonToken::Whitespace;
  // The reader below gets a single byte, so '?' stands for every character beyond ASCII.
  const char sign = c < 0x80 ? static_cast<char>(c) : '?';
  return sdk::JsonReader(std::string_view(&sign, 1)).Peek();
}

double JsonReader::Exp10(int32_t e) { return std::pow(10.0, e); }

}  // namespace sdk::forms
