/*
 * Reads JSON values straight from the text with one byte cursor, at_. CurrentToken peeks at what
 * follows the blanks, while the typed readers and Skip consume a value. ReadObject and ReadArray
 * leave the cursor at the opening bracket and return a sequence whose Steps move that same cursor
 * during iteration. Between two steps the caller may read the current value; if the cursor hasn't
 * moved, Steps skips the value. A nested sequence, once begun, must therefore run to its end
 * before the outer loop goes on.
 */
#include "game/forms/json_string_reader.h"

#include "base/data/json_scan.h"
#include "base/text/format.h"
#include "base/text/number.h"

namespace game::lightweight_json {

namespace {

// Bounds the recursion of Skip, which goes through Steps::next and finishValue back to Skip for
// each nested container. The 513th open level throws.
constexpr int kDepthLimit = 512;

constexpr auto isBlank = base::isJsonBlank;
constexpr auto isDigit = base::isJsonDigit;

}  // namespace

// The base is initialized before the members, so the message is complete before `expected` is
// moved from.
UnexpectedTokenException::UnexpectedTokenException(lightweight_json::Token token, int32_t position,
                                                   std::string expected)
    : Error(base::format("Unexpected {0} at position {1}; {2} expected.", base::nameOf(token), position, expected)),
      Token(token),
      Position(position),
      Expected(std::move(expected)) {}

UnexpectedEndOfInputException::UnexpectedEndOfInputException(std::string beingParsed)
    : Error("Unexpected end of input while parsing " + beingParsed + "."), BeingParsed(std::move(beingParsed)) {}

// Offset and length count UTF-16 units and are turned into bytes. Only the end is cut off, so
// positions still count from the start of the whole input: offset 2 and length 3 keep units 0 to 4
// and start at 2.
JsonStringReader::JsonStringReader(std::string_view input, int32_t offset, int32_t length)
    : input_(input.substr(0, base::byteAt(input, static_cast<size_t>(offset) + static_cast<size_t>(length)))),
      at_(base::byteAt(input, static_cast<size_t>(offset))) {}

void JsonStringReader::unexpected(const char* expected) {
  // Called before Position, since it moves past blanks and the error should point at the token
  // itself.
  const Token token = CurrentToken();
  throw UnexpectedTokenException(token, Position(), expected);
}

Token JsonStringReader::CurrentToken() {
  while (at_ < input_.size() && isBlank(input_[at_])) ++at_;
  if (at_ >= input_.size()) return Token::EndOfInput;
  // Only the start of a token is examined. A lone '-' counts as Number, and ReadInt64 or
  // ReadDouble judges the rest.
  const std::string_view rest = input_.substr(at_);
  switch (rest[0]) {
    case '"':
      return Token::String;
    case '{':
      return Token::ObjectStart;
    case '}':
      return Token::ObjectEnd;
    case '[':
      return Token::ArrayStart;
    case ']':
      return Token::ArrayEnd;
    case ':':
      return Token::Colon;
    case ',':
      return Token::Comma;
    case 't':
      return rest.starts_with("true") ? Token::True : Token::InvalidJson;
    case 'f':
      return rest.starts_with("false") ? Token::False : Token::InvalidJson;
    case 'n':
      return rest.starts_with("null") ? Token::Null : Token::InvalidJson;
    default:
      return rest[0] == '-' || isDigit(rest[0]) ? Token::Number : Token::InvalidJson;
  }
}

bool JsonStringReader::readNull() {
  if (CurrentToken() != Token::Null) return false;
  // CurrentToken has moved to the 'n', so four bytes are exactly the word.
  at_ += 4;
  return true;
}

std::string_view JsonStringReader::word() const {
  const std::string_view rest = input_.substr(at_);
  return rest.substr(0, base::endOfJsonWord(rest.data(), rest.data() + rest.size()) - rest.data());
}

std::optional<bool> JsonStringReader::ReadBool() {
  if (readNull()) return std::nullopt;
  const Token token = CurrentToken();
  if (token == Token::EndOfInput) throw UnexpectedEndOfInputException("bool");
  if (token != Token::True && token != Token::False) unexpected("bool");
  at_ += token == Token::True ? 4 : 5;
  return token == Token::True;
}

base::OptText JsonStringReader::ReadString() {
  if (readNull()) return std::nullopt;
  if (CurrentToken() != Token::String) unexpected("string or null");
  std::string text;
  readText(&text);
  return text;
}

std::optional<double> JsonStringReader::ReadDouble() {
  if (readNull()) return std::nullopt;
  if (CurrentToken() != Token::Number) unexpected("double");
  const std::string_view number = word();
  double value = 0;
  if (base::parse(number, value, base::kFloat) != base::Parse::Ok) {
    throw base::BadFormat("\"" + std::string(number) + "\" is not a number.");
  }
  // Moves on only after a successful parse; a failure leaves the cursor at the number.
  at_ += number.size();
  return value;
}

std::optional<int64_t> JsonStringReader::ReadInt64() {
  if (readNull()) return std::nullopt;
  if (CurrentToken() != Token::Number) unexpected("integer");
  const bool negative = input_[at_] == '-';
  if (negative && ++at_ >= input_.size()) throw UnexpectedEndOfInputException("integer");
  if (!isDigit(input_[at_])) {
    // Finds the end of the whole character, so that the message doesn't cut a multi-byte one
    // apart.
    size_t end = at_;
    base::nextCode(input_, end);
    throw base::Error("Unexpected character '" + std::string(input_.substr(at_, end - at_)) +
                      "' while reading Int64.  Use ReadDouble if you aren't 100% sure the number will be an integer.");
  }
  // JSON allows no digits after a leading zero, so the number ends here. Of "012" the "12" is
  // left, and the enclosing Steps then misses its comma.
  if (input_[at_] == '0') return ++at_, 0;

  int64_t value = 0;
  for (; at_ < input_.size() && isDigit(input_[at_]); ++at_) {
    const int64_t digit = input_[at_] - '0';
    // Digits are added with their sign, so "-12" goes from -1 to -10 - 2. The smallest int64 can
    // be read this way, though its positive counterpart would overflow.
    if (__builtin_mul_overflow(value, int64_t{10}, &value) ||
        __builtin_add_overflow(value, negative ? -digit : digit, &value)) {
      throw base::Overflow(base::format("Arithmetic overflow at position {0} while reading integer.", Position()));
    }
  }
  if (at_ < input_.size() && (input_[at_] == '.' || input_[at_] == 'e' || input_[at_] == 'E')) {
    throw base::Error("Unexpected floating point data while reading integer.  Use ReadDouble instead.");
  }
  return value;
}

// If `text` is null, only skips the string.
void JsonStringReader::readText(std::string* text) {
  // Expects the cursor on the opening quote and leaves it after the closing one.
  for (++at_; at_ < input_.size();) {
    const char c = input_[at_++];
    if (c == '"') return;
    if (c != '\\') {
      if (text) text->push_back(c);
      continue;
    }
    const char* const end = input_.data() + input_.size();
    const base::JsonEscape escape(input_.data() + at_, end);
    // Escapes are decoded even when skipping, because an escaped quote must not end the string. An
    // escape cut off by the end of the input leaves the loop for the throw below. Otherwise
    // nextCode consumes the unknown character, so "a\qb" reads as "ab".
    if (escape.known) {
      if (text) base::appendUnit(*text, escape.unit);
      at_ = escape.at - input_.data();
    } else if (escape.at == end) {
      break;
    } else if (base::nextCode(input_, at_) == 'u') {
      throw base::Error("Invalid characters in \\u#### sequence.");
    }  // unknown escapes are dropped
  }
  throw UnexpectedEndOfInputException("string");
}

Sequence<std::string> JsonStringReader::ReadObject(bool returnEmptyOnNull) {
  // Null is consumed either way; the flag only decides whether the caller can tell it from an
  // empty object.
  if (readNull()) return returnEmptyOnNull ? Sequence<std::string>() : Sequence<std::string>::none();
  if (CurrentToken() != Token::ObjectStart) unexpected("object or null");
  return Sequence<std::string>(Steps(*this, true));
}

Sequence<Token> JsonStringReader::ReadArray(bool returnEmptyOnNull) {
  if (readNull()) return returnEmptyOnNull ? Sequence<Token>() : Sequence<Token>::none();
  if (CurrentToken() != Token::ArrayStart) unexpected("array or null");
  return Sequence<Token>(Steps(*this, false));
}

bool JsonStringReader::Skip() {
  switch (const Token token = CurrentToken()) {
    case Token::ObjectStart:
    case Token::ArrayStart: {
      if (depth_ >= kDepthLimit) throw base::BadFormat("The JSON text is nested too deeply.");
      ++depth_;
      Steps steps(*this, token == Token::ObjectStart);
      // Null pointers discard names and tokens; every value is left unread, so next skips it in
      // turn.
      while (steps.next(nullptr, nullptr)) {
      }
      --depth_;
      return true;
    }
    case Token::String:
      readText(nullptr);
      return true;
    case Token::Number:
    case Token::True:
    case Token::False:
    case Token::Null:
      at_ += word().size();
      return true;
    default:
      // A closing bracket, comma, colon, invalid text or the end is no value; finishValue turns
      // this into an error.
      return false;
  }
}

// The reader must stand on the opening bracket. The position after it is stored, since the cursor
// may have moved by the time a loop starts.
Steps::Steps(JsonStringReader& reader, bool object) : reader_(&reader), object_(object), begin_(reader.at_ + 1) {}

void Steps::finishValue() {
  // An unmoved cursor means that the caller read nothing, so the value is skipped here.
  if (reader_->at_ != value_ || reader_->Skip()) return;
  reader_->unexpected(object_ || !first_ ? "value" : "value or ]");
}

// Steps to the next member or element and returns false at the closing bracket. For [1,2] the
// state goes from Start to AfterValue at 1, through AfterComma to AfterValue at 2, and then to
// End.
bool Steps::next(std::string* name, Token* element) {
  if (state_ == State::End) return false;
  if (state_ == State::Start) {
    reader_->at_ = begin_;
  } else {
    // Runs before first_ is cleared, because its error text depends on whether this was the first
    // value.
    finishValue();
    first_ = false;
  }
  for (;;) {
    const Token token = reader_->CurrentToken();
    const bool closed = token == (object_ ? Token::ObjectEnd : Token::ArrayEnd);
    // A bracket right after a comma is not accepted as the end, so [1,] fails below.
    if (closed && state_ != State::AfterComma) {
      ++reader_->at_;
      state_ = State::End;
      return false;
    }
    if (state_ == State::AfterValue) {
      if (token != Token::Comma) {
        // A string here is probably the next member's name, so only the comma is reported as
        // expected.
        reader_->unexpected(!object_ ? "comma or ]" : token == Token::String ? "comma" : "comma or }");
      }
      ++reader_->at_;
      state_ = State::AfterComma;
      continue;
    }
    const bool start = state_ == State::Start;
    if (object_ && token != Token::String) reader_->unexpected(start ? "string or }" : "string");
    if (!object_ && (closed || token == Token::Comma)) reader_->unexpected(start ? "value or ]" : "value");
    return hold(name, element);
  }
}

bool Steps::hold(std::string* name, Token* element) {
  if (object_) {
    // The iterator reuses one string for all names and readText appends, so the last name must go
    // first.
    if (name) name->clear();
    reader_->readText(name);
    if (reader_->CurrentToken() != Token::Colon) reader_->unexpected("colon");
    ++reader_->at_;
  }
  const Token token = reader_->CurrentToken();  // moves to the start of the value; a later peek would otherwise count
                                                // as reading it
  if (element) *element = token;
  value_ = reader_->at_;
  // Set before the caller has read the value; the next call to next makes up for an unread one.
  state_ = State::AfterValue;
  return true;
}

}  // namespace game::lightweight_json
