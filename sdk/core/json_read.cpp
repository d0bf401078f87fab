#include <charconv>

#include "base/data/json_cache.h"
#include "base/data/json_scan.h"
#include "base/error/error.h"
#include "base/text/text.h"
#include "sdk/core/json.h"

namespace sdk {
namespace {

using base::CompactText;
using base::Value;

// Bounds the recursion and with it the call stack: a list or map may open at depths 0 to 511, and
// at 512 enter() gives up.
constexpr int kMaxNestedValues = 512;

enum class Token {
  None,
  CurlyOpen,
  CurlyClose,
  SquareOpen,
  SquareClose,
  Colon,
  Comma,
  Text,
  Number,
  True,
  False,
  Null
};

class Parser {
 public:
  explicit Parser(std::string_view text) : at_(text.data()), end_(at_ + text.size()) {}

  Value value(int depth) {
    switch (next()) {
      case Token::CurlyOpen:
        return enter(depth) ? map(depth) : Value();
      case Token::SquareOpen:
        return enter(depth) ? list(depth) : Value();
      case Token::Text: {
        CompactText text;
        return string(text) ? Value(std::move(text)) : Value();
      }
      case Token::Number:
        return number();
      case Token::True:
        return true;
      case Token::False:
        return false;
      default:
        return {};
    }
  }

 private:
  // Brackets, quotes, colons and numbers stay unread; the rest is consumed.
  Token next() {
    while (at_ < end_ && base::isJsonBlank(*at_)) ++at_;
    if (at_ == end_) return Token::None;
    switch (*at_) {
      case '"':
        return Token::Text;
      case '{':
        return Token::CurlyOpen;
      case '[':
        return Token::SquareOpen;
      case ':':
        return Token::Colon;
      case ',':
        ++at_;
        return Token::Comma;
      case '}':
        ++at_;
        return Token::CurlyClose;
      case ']':
        ++at_;
        return Token::SquareClose;
      case '-':
      case '0' ... '9':
        return Token::Number;
      default: {
        const std::string_view text = word();
        // The writer uses these words for numbers that JSON cannot hold; they read as null.
        if (text == "null" || text == "NaN" || text == "Infinity") return Token::Null;
        return text == "true" ? Token::True : text == "false" ? Token::False : Token::None;
      }
    }
  }

  std::string_view word() {
    const char* from = at_;
    at_ = base::endOfJsonWord(at_, end_);
    return {from, static_cast<size_t>(at_ - from)};
  }

  bool enter(int depth) {
    if (depth < kMaxNestedValues) return true;
    at_ = end_;  // ends everything around it like a truncated text
    return false;
  }

  // Items gather on one stack, so each list and map is allocated once, in its final size.
  Value list(int depth) {
    // An index, not an iterator, marks where this list begins, because nested lists push onto the
    // same stack_ and may make it reallocate.
    const size_t from = stack_.size();
    ++at_;
    for (;;) {
      switch (next()) {
        // Commas are only skipped, so [1,,2] gives two items.
        case Token::Comma:
          continue;
        case Token::SquareClose: {
          base::ValueList items(std::make_move_iterator(stack_.begin() + from), std::make_move_iterator(stack_.end()));
          stack_.resize(from);
          return Value(std::move(items));
        }
        case Token::None:
        case Token::Colon:
          stack_.resize(from);
          return {};
        // next() has already consumed these words, so value() would read the token after them.
        // Opening brackets, quotes and numbers are still unread, which value() relies on in the
        // default branch.
        case Token::True:
          stack_.emplace_back(true);
          continue;
        case Token::False:
          stack_.emplace_back(false);
          continue;
        case Token::Null:
          stack_.emplace_back();
          continue;
        default:
          stack_.push_back(value(depth + 1));
      }
    }
  }

  Value map(int depth) {
    base::ValueMap items;
    // Takes the size of the last completed map at this depth as a guess. It affects only
    // allocation, not the result.
    items.reserve(cache_.membersAt(depth));
    ++at_;
    for (;;) {
      const Token token = next();
      if (token == Token::Comma) continue;
      if (token == Token::CurlyClose) {
        cache_.membersAt(depth) = std::min(items.size(), base::JsonCache::kMaxMembers);
        return Value(std::move(items));
      }
      CompactText key;
      if (token == Token::None || !string(key) || next() != Token::Colon) return {};
      ++at_;
      items.set(std::move(key), value(depth + 1));
    }
  }

  void skip() {  // one character, however many bytes it has
    // UTF-8 continuation bytes look like 10xxxxxx. For C3 A9 the first step passes C3, and A9 &
    // 0xC0 is 0x80, so the loop passes A9 too.
    do ++at_;
    while (at_ < end_ && (*at_ & 0xC0) == 0x80);
  }

  // Flattened, as most of a save is texts. Skips the opening quote, or whatever is in its place. False if the text ends
  // first.
  [[gnu::flatten]] bool string(CompactText& result) {
    if (at_ < end_) skip();
    const char* from = at_;
    at_ = base::endOfPlainJson(at_, end_);
    if (at_ == end_) return false;
    if (*at_ == '"') {
      result = cache_.text(std::string_view(from, at_++ - from));
      return true;
    }
    std::string text(from, at_ - from);
    for (;;) {
      from = at_;
      at_ = base::endOfPlainJson(at_, end_);
      text.append(from, at_ - from);
      if (at_ == end_) return false;
      if (*at_++ == '"') {
        result = CompactText(text);
        return true;
      }
      if (at_ == end_) return false;
      const base::JsonEscape escape(at_, end_);
      if (escape.known) {
        base::appendUnit(text, escape.unit);
        at_ = escape.at;
      } else if (*at_ == 'u') {
        // The letter u and its four digits need five bytes; with fewer left the escape counts as
        // cut off, not as malformed.
        if (end_ - at_ < 5) throw base::OutOfRange("A \\u escape is cut off.");
        throw base::BadFormat("A \\u escape needs four hexadecimal digits.");
      } else {
        skip();  // an unknown escape vanishes
      }
    }
  }

  Value number() {
    const std::string_view text = word();
    const char* const end = text.data() + text.size();
    // The spelling decides the type: 12 becomes an int64_t, while 12.0 and 1e3 become doubles.
    if (text.find_first_of(".eE") == std::string_view::npos) {
      int64_t whole = 0;
      const auto [stop, error] = std::from_chars(text.data(), end, whole);
      // from_chars is content with a valid prefix, so without the test of stop 12x would read as
      // 12.
      if (error == std::errc() && stop == end) return whole;
      if (text == "-Infinity") return {};
      refuse(base::parse(text, whole), text);
    }
    double real = 0;
    const auto [stop, error] = std::from_chars(text.data(), end, real);
    if (error == std::errc() && stop == end) return real;
    refuse(base::parse(text, real, base::kFloat), text);
    return real;
  }

  // Throws for a malformed or overflowing number and returns for other results. The excerpt keeps
  // the message short however long the word is.
  static void refuse(base::Parse result, std::string_view text) {
    const std::string excerpt(text.substr(0, 40));
    if (result == base::Parse::Malformed) throw base::BadFormat("\"" + excerpt + "\" is not a number.");
    if (result == base::Parse::Overflow) throw base::Overflow("The number " + excerpt + " is too large.");
  }

  const char* at_;
  const char* end_;
  // Holds the items of the lists still open, the innermost on top; list() removes its own before
  // it returns.
  base::ValueList stack_;
  base::JsonCache cache_;
};

}  // namespace

// Reads the first value only and does not look at text after it, so "1 2" gives 1.
Value Json::Deserialize(std::string_view json) { return Parser(json).value(0); }

// An empty result can mean a missing text, a JSON null or a caught base::Error, and the caller
// cannot tell which. Other exceptions pass through.
Value Json::TryDeserialize(const base::OptText& json) {
  try {
    return json ? Deserialize(*json) : Value();
  } catch (const base::Error&) {
    return {};
  }
}

}  // namespace sdk
