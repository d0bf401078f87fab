#include <charconv>

#include "base/text/text.h"
#include "sdk/core/json.h"

namespace sdk::detail {
namespace {

// The letter after the backslash; 0: no escape needed, 'u': needs a number.
constexpr auto kEscapes = [] {
  std::array<char, 256> escapes{};
  for (int c = 0; c < 256; ++c) escapes[c] = c < 32 || c > 126 ? 'u' : 0;
  constexpr std::pair<char, char> letters[] = {{'\b', 'b'}, {'\t', 't'}, {'\n', 'n'}, {'\f', 'f'},
                                               {'\r', 'r'}, {'"', '"'},  {'\\', '\\'}};
  for (const auto& [character, letter] : letters) escapes[character] = letter;
  return escapes;
}();

void appendEscape(std::string& out, char16_t unit) {
  constexpr char digits[] = "0123456789abcdef";
  const char text[] = {
      '\\', 'u', digits[unit >> 12], digits[unit >> 8 & 15], digits[unit >> 4 & 15], digits[unit & 15]};
  out.append(text, sizeof text);
}

}  // namespace

// Flattened, as saves are written after each action: within a large group of files, the compiler stops to inline what
// strings do for a single character.
[[gnu::flatten]] void JsonOut::Write(std::string_view text) {
  text_ += '"';
  size_t from = 0, at = 0;
  while (at < text.size()) {
    const char escape = kEscapes[static_cast<unsigned char>(text[at])];
    if (escape == 0) {
      ++at;
      continue;
    }
    text_.append(text, from, at - from);
    if (escape == 'u') {
      const char32_t code = base::nextCode(text, at);
      if (code > 0xFFFF) {
        appendEscape(text_, static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10)));
        appendEscape(text_, static_cast<char16_t>(0xDC00 + ((code - 0x10000) & 0x3FF)));
      } else {
        appendEscape(text_, static_cast<char16_t>(code));
      }
    } else {
      text_ += '\\';
      text_ += escape;
      ++at;
    }
    from = at;
  }
  text_.append(text, from, text.size() - from);
  text_ += '"';
}

[[gnu::flatten]] void JsonOut::open() {
  text_ += '{';
  if (isReadable_) text_ += '\n';
  ++depth_;
}

[[gnu::flatten]] void JsonOut::member(bool isFirst) {
  if (!isFirst) text_ += isReadable_ ? ",\n" : ",";
  if (isReadable_) text_.append(depth_, '\t');
}

[[gnu::flatten]] void JsonOut::colon() {
  if (isReadable_) text_ += ' ';
  text_ += ':';
  if (isReadable_) text_ += ' ';
}

[[gnu::flatten]] void JsonOut::close() {
  --depth_;
  if (isReadable_) text_.append("\n").append(depth_, '\t');
  text_ += '}';
}

void JsonOut::Write(const base::Value& value) {
  switch (value.kind()) {
    case base::Kind::Null:
      text_ += "null";
      break;
    case base::Kind::Bool:
      text_ += value.asBool() ? "true" : "false";
      break;
    case base::Kind::Int: {
      char digits[24];
      text_.append(digits, std::to_chars(digits, digits + sizeof digits, value.asInt()).ptr);
      break;
    }
    case base::Kind::Double:
      base::appendNumber(text_, value.asDouble());
      break;
    case base::Kind::Text:
      Write(value.asText());
      break;
    case base::Kind::List:
      Write<base::ValueList>(value.asList());
      break;
    case base::Kind::Map:
      Write<base::ValueMap>(value.asMap());
      break;
  }
}

}  // namespace sdk::detail
