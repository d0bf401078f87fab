/*
 * Reads JSON on demand, one token or typed value per call. Next() skips blanks and classifies a
 * token by its first byte only, setting tokenStart_ to that byte and position_ just past it; the
 * read methods then check the token with expect() and consume the rest of it. These two offsets
 * are the only state that changes, so the body of a token must be read before Next() is called
 * again. readValue() and skipValue() recurse over whole values with the same steps. Unexpected
 * tokens end in ThrowError(), a text that stops too early in at().
 */
#include "sdk/core/json_reader.h"

#include <charconv>
#include <cmath>

#include "base/data/json_scan.h"
#include "base/text/format.h"
#include "base/text/number.h"
#include "base/text/text.h"

namespace sdk {
namespace {

using T = JsonToken;

constexpr bool isBlank(int c) { return (c >= 9 && c <= 13) || c == ' '; }

// Maps the first byte of a token to its kind for direct lookup in Next(). Words are told by one
// letter, so "nothing" also counts as Null until expectWord() compares the rest.
constexpr auto kTokens = [] {
  std::array<JsonToken, 256> tokens{};
  for (int c = 0; c < 256; ++c)
    tokens[c] = isBlank(c) ? T::Whitespace : (c >= '0' && c <= '9') || c == '-' ? T::Number : T::Undefined;
  constexpr std::pair<char, JsonToken> beginnings[] = {
      {'"', T::String},      {',', T::Comma},     {':', T::Colon}, {'[', T::ArrayBegin}, {']', T::ArrayEnd},
      {'{', T::ObjectBegin}, {'}', T::ObjectEnd}, {'n', T::Null},  {'t', T::True},       {'f', T::False}};
  for (const auto& [first, token] : beginnings) tokens[first] = token;
  return tokens;
}();

// The two non-ASCII blanks: "next line" and the non-breaking space.
bool isWideBlank(unsigned char first, unsigned char second) {
  return first == 0xC2 && (second == 0x85 || second == 0xA0);
}

// 0xC2 counts as an end because both wide blanks begin with it; the byte after it is left for
// Next() to judge.
bool endsWord(unsigned char c) {
  return isBlank(c) || c == 0xC2 || c == '{' || c == '}' || c == '[' || c == ']' || c == ',' || c == ':' || c == '"';
}

double power(int exponent) {
  static const auto table = [] {
    std::array<double, 255> powers;
    for (int i = 0; i < 255; ++i) powers[i] = std::pow(10.0, i - 128);
    return powers;
  }();
  // Index 0 holds 10^-128 and index 128 holds 10^0; exponents outside -128 to 126 are computed on
  // each call.
  return exponent >= -128 && exponent <= 126 ? table[exponent + 128] : std::pow(10.0, exponent);
}

std::string nameOf(JsonToken tokens) {
  return tokens == T::Undefined ? "Undefined" : base::flagsText(base::Names<JsonToken>::list, static_cast<int>(tokens));
}

}  // namespace

TextLocation TextLocation::Create(std::string_view text, size_t byte, size_t contextSize) {
  TextLocation location;
  byte = std::min(byte, text.size());
  location.Position = base::unitAt(text, byte);
  // On the first line rfind gives npos, and line + 1 below wraps to 0, the start of the text.
  // After a newline at byte 1, byte 3 gives column 1.
  const size_t line = text.substr(0, byte).rfind('\n');
  location.Line = static_cast<int>(std::count(text.begin(), text.begin() + byte, '\n'));
  location.Column = static_cast<int>(base::utf16Length(text.substr(line + 1, byte - line - 1)));
  const size_t from = location.Position > contextSize ? location.Position - contextSize : 0;
  std::string after = base::utf16Substring(text, location.Position, contextSize);
  location.Context = base::utf16Substring(text, from, location.Position - from) + (after.empty() ? "" : "^") + after;
  for (char& c : location.Context) {
    if (c == '\n' || c == '\t') c = ' ';
  }
  return location;
}

std::string TextLocation::ToString() const {
  return "(" + std::to_string(Column) + "," + std::to_string(Line) + ") " + Context;
}

// Reports the place at position_ and, as the last token, the bytes from tokenStart_ up to it. This
// is why readNumber() moves position_ before it calls this.
void JsonReader::ThrowError(std::string message) const {
  throw ParseException(std::move(message), TextLocation::Create(text_, position_, 32),
                       std::string(text_.substr(tokenStart_, position_ - tokenStart_)));
}

// The result is unsigned so that it can index kTokens. Some callers pass the size of the text on
// purpose, to raise this exception.
unsigned char JsonReader::at(size_t byte) const {
  if (byte >= text_.size()) throw base::OutOfRange("The JSON text ends in the middle of a value.");
  return static_cast<unsigned char>(text_[byte]);
}

JsonToken JsonReader::Next() {
  for (;;) {
    const unsigned char c = at(position_++);
    const JsonToken token = kTokens[c];
    if (token == T::Whitespace) continue;
    if (c == 0xC2 && isWideBlank(c, at(position_))) {
      ++position_;
      continue;
    }
    tokenStart_ = position_ - 1;
    return token;
  }
}

JsonToken JsonReader::Peek() {
  // Both offsets are put back afterwards, so the following Next() returns the same token.
  const size_t position = position_, token = tokenStart_;
  const JsonToken next = Next();
  position_ = position;
  tokenStart_ = token;
  return next;
}

void JsonReader::expect(JsonToken actual, JsonToken expected) const {
  // Undefined has no bits, so it matches no expected set and throws whatever was asked for.
  if (!(actual & expected))
    ThrowError(base::format("Unexpected token '{0}' expected '{1}'", nameOf(actual), nameOf(expected)));
}

void JsonReader::expectWord(std::string_view expected, std::string_view kind) {
  // Tells a cut-off word from a wrong one: "tru" at the end of the text throws OutOfRange, while
  // "trx" goes on to the ParseException below.
  if (text_.size() - tokenStart_ < expected.size() && expected.starts_with(text_.substr(tokenStart_))) at(text_.size());
  if (text_.substr(tokenStart_, expected.size()) != expected) {
    ThrowError(base::format("Unexpected string when {0} expected at '{1}'", kind, base::unitAt(text_, tokenStart_)));
  }
  position_ = tokenStart_ + expected.size();
}

bool JsonReader::readBoolean(JsonToken token) {
  expectWord(token == T::True ? "true" : "false", "bool");
  return token == T::True;
}

bool JsonReader::ReadObjectStart() {
  const JsonToken token = Next();
  expect(token, T::ObjectBegin | T::Null);
  if (token == T::Null) expectWord("null", "null");
  return token == T::ObjectBegin;
}

bool JsonReader::ReadArrayStart() {
  const JsonToken token = Next();
  expect(token, T::ArrayBegin | T::Null);
  if (token == T::Null) expectWord("null", "null");
  return token == T::ArrayBegin;
}

std::optional<JsonString> JsonReader::ReadKey() {
  JsonToken token = Next();
  if (token == T::ObjectEnd) return std::nullopt;
  // After a comma a name must follow, so {"a":1,} fails at the closing brace.
  if (token == T::Comma) token = Next();
  expect(token, T::String);
  const JsonString key = readText();
  expect(Next(), T::Colon);
  return key;
}

bool JsonReader::ReadArrayInitial() {
  // Only looks ahead, as the first element must stay unread for the caller.
  if (Peek() != T::ArrayEnd) return true;
  Next();
  return false;
}

bool JsonReader::ReadArrayNext() {
  const JsonToken token = Next();
  if (token == T::ArrayEnd) return false;
  expect(token, T::Comma);
  return true;
}

void JsonReader::ReadNull() {
  expect(Next(), T::Null);
  expectWord("null", "null");
}

std::optional<double> JsonReader::ReadDouble() {
  const JsonToken token = Next();
  expect(token, T::Number | T::Null);
  if (token != T::Null) return readNumber();
  expectWord("null", "null");
  return std::nullopt;
}

std::optional<float> JsonReader::ReadFloat() {
  const auto value = ReadDouble();
  return value ? std::optional(static_cast<float>(*value)) : std::nullopt;
}

// The way through double loses nothing, since a double holds each int32_t exactly, and it lets
// 1.2e1 read as 12.
std::optional<int32_t> JsonReader::ReadInt() {
  const auto value = ReadDouble();
  return value ? std::optional(base::saturated<int32_t>(*value)) : std::nullopt;
}

std::optional<int64_t> JsonReader::ReadLong() {
  const auto value = ReadDouble();
  if (!value) return std::nullopt;
  // Beyond 2^53 a double cannot hold every whole number: 9007199254740993 would come back as
  // 9007199254740992. The digits are therefore read again from the token, whose bounds still stand
  // after ReadDouble(). A fraction, an exponent or a value outside int64_t falls back to the
  // double.
  const auto whole = tokenAsWholeNumber();
  return whole ? *whole : base::saturated<int64_t>(*value);
}

std::optional<bool> JsonReader::ReadBool() {
  const JsonToken token = Next();
  expect(token, T::True | T::False | T::Null);
  if (token != T::Null) return readBoolean(token);
  expectWord("null", "null");
  return std::nullopt;
}

std::optional<JsonString> JsonReader::ReadString() {
  const JsonToken token = Next();
  expect(token, T::String | T::Null);
  if (token != T::Null) return readText();
  expectWord("null", "null");
  return std::nullopt;
}

// Needs position_ just behind the opening quote, where Next() leaves it, and returns a view
// without the quotes.
JsonString JsonReader::readText() {
  const size_t from = position_;
  for (;;) {
    position_ = base::endOfPlainJson(text_.data() + position_, text_.data() + text_.size()) - text_.data();
    if (position_ == text_.size()) at(position_);
    if (text_[position_++] == '"') return JsonString(text_.substr(from, position_ - 1 - from));
    // Passes the byte after a backslash, so an escaped quote does not end the text. Whether the
    // escape is valid shows only when the JsonString is decoded.
    at(position_++);
  }
}

// Gathers the digits in one double and scales it once: the same text gives the same bits everywhere, though not always
// the nearest double.
double JsonReader::readNumber() {
  // For -12.5e3 before a comma, the digits give 125, the point brings scale to -1, the exponent
  // raises it to 2, and the result is -12500.
  size_t index = tokenStart_;
  const bool isNegative = at(index) == '-';
  if (isNegative) ++index;
  double value = 0;
  // at() also looks at the byte after the last digit, so something must follow a number; digits
  // that end the text throw OutOfRange.
  for (; base::isJsonDigit(at(index)); ++index) value = value * 10 + (text_[index] - '0');
  int scale = 0;
  if (at(index) == '.') {
    for (++index; base::isJsonDigit(at(index)); ++index, --scale) value = value * 10 + (text_[index] - '0');
  }
  if (at(index) == 'e' || at(index) == 'E') {
    const char sign = static_cast<char>(at(++index));
    if (sign == '+' || sign == '-') ++index;
    uint32_t exponent = 0;  // wraps
    for (; base::isJsonDigit(at(index)); ++index) exponent = exponent * 10 + (text_[index] - '0');
    // Unsigned arithmetic keeps an oversized exponent well defined, where int could overflow.
    scale = static_cast<int>(static_cast<uint32_t>(scale) + (sign == '-' ? 0 - exponent : exponent));
  }
  if (!endsWord(at(index))) {
    position_ = index;
    ThrowError("Unexpected character after number");
  }
  position_ = index;
  if (scale != 0) value *= power(scale);
  // Turns -0 into plain 0.
  return isNegative && value != 0 ? -value : value;
}

// Works on the token that readNumber() has just passed, so it must be called before the next
// Next().
std::optional<int64_t> JsonReader::tokenAsWholeNumber() const {
  int64_t value = 0;
  const auto [end, error] = std::from_chars(text_.data() + tokenStart_, text_.data() + position_, value);
  return error == std::errc() && end == text_.data() + position_ ? std::optional(value) : std::nullopt;
}

template <class F>
void JsonReader::eachElement(F&& read) {
  // The callback must consume exactly one element, because ReadArrayNext() expects a comma or the
  // closing bracket right after it.
  for (bool hasMore = ReadArrayInitial(); hasMore; hasMore = ReadArrayNext()) read();
}

base::Value JsonReader::ReadObject(bool keepWholeNumbers) { return readValue(keepWholeNumbers, 0); }

base::Value JsonReader::readValue(bool keepWholeNumbers, int depth) {
  const JsonToken token = Next();
  // Comes after Next() so that the error points at the value that is too deep. Scalars count as
  // well: a number inside 511 lists is read, inside 512 it is refused.
  if (depth >= kMaxDepth) ThrowError("Nested too deeply");
  switch (token) {
    case T::Null:
      expectWord("null", "null");
      return {};
    case T::True:
    case T::False:
      return readBoolean(token);
    case T::String:
      return readText().ToString();
    case T::Number: {
      const double value = readNumber();
      const auto whole = keepWholeNumbers ? tokenAsWholeNumber() : std::nullopt;
      return whole ? base::Value(*whole) : base::Value(value);
    }
    case T::ObjectBegin:
      return readMembers(keepWholeNumbers, depth);
    case T::ArrayBegin:
      return readElements(keepWholeNumbers, depth);
    default:
      ThrowError("Unexpected token: " + nameOf(token));
  }
}

base::ValueMap JsonReader::readMembers(bool keepWholeNumbers, int depth) {
  base::ValueMap items;
  while (const auto key = ReadKey()) {
    base::Value value = readValue(keepWholeNumbers, depth + 1);
    // The key is a view into the text, so it stays valid while its value is read; its escapes are
    // decoded only here.
    items.set(key->ToString(), std::move(value));
  }
  return items;
}

base::ValueList JsonReader::readElements(bool keepWholeNumbers, int depth) {
  base::ValueList elements;
  eachElement([&] { elements.push_back(readValue(keepWholeNumbers, depth + 1)); });
  return elements;
}

std::optional<base::ValueMap> JsonReader::ReadDictionary() {
  return ReadObjectStart() ? std::optional(readMembers(false, 0)) : std::nullopt;
}

std::optional<base::ValueList> JsonReader::ReadList() {
  return ReadArrayStart() ? std::optional(readElements(false, 0)) : std::nullopt;
}

void JsonReader::IgnoreObject() { skipValue(0); }

// Takes the same steps as readValue() but builds nothing. Texts are not decoded, so a bad escape
// inside a skipped value raises no error.
void JsonReader::skipValue(int depth) {
  const JsonToken token = Next();
  if (depth >= kMaxDepth) ThrowError("Nested too deeply");
  switch (token) {
    case T::Null:
      return expectWord("null", "null");
    case T::True:
    case T::False:
      return (void)readBoolean(token);
    case T::String:
      return (void)readText();
    case T::Number:
      return (void)readNumber();
    case T::ObjectBegin:
      while (ReadKey()) skipValue(depth + 1);
      return;
    case T::ArrayBegin:
      return eachElement([&] { skipValue(depth + 1); });
    default:
      ThrowError("Unexpected token: " + nameOf(token));
  }
}

}  // namespace sdk
