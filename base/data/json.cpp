/*
 * Reads JSON text into Value trees, writes such trees as text, and finds the line of a member in
 * authored text. The reader descends recursively with one position that moves through the text:
 * each step starts at the first character of its value and leaves the position just behind it, and
 * an error is reported at the place reached. Nested lists share one stack for their items. The
 * writer recurses over the kinds of a Value, while the line search scans the text by itself and
 * builds no values.
 */
#include "base/data/json.h"

#include <charconv>
#include <cmath>

#include "base/data/json_cache.h"
#include "base/data/json_scan.h"
#include "base/text/number.h"

namespace base {
namespace {

// Serves one document. It keeps pointers into the text and a reference to the limits, so both must
// outlive it; `parseJson` uses it as a temporary within one expression.
class Reader {
 public:
  Reader(std::string_view text, const JsonLimits& limits)
      : begin_(text.data()), at_(begin_), end_(begin_ + text.size()), limits_(limits) {
    stack_.reserve(64);
  }

  Value readDocument() {
    // Skips a UTF-8 byte order mark. `begin_` stays in front of it, so its three bytes count in
    // the columns of the first line.
    if (end_ - at_ >= 3 && std::string_view(at_, 3) == "\xEF\xBB\xBF") at_ += 3;
    skipSpace();
    Value value = read(0);
    skipSpace();
    if (at_ != end_) fail("text after the end of the value");
    return value;
  }

 private:
  // Line and column are worked out here by scanning from the start, which spares successful reads
  // from tracking them. Both begin at 1, and columns count bytes, not characters.
  [[noreturn]] void fail(std::string_view cause) const {
    int line = 1, column = 1;
    for (const char* p = begin_; p < at_ && p < end_; ++p) {
      ++column;
      if (*p == '\n') {
        ++line;
        column = 1;
      }
    }
    throw BadFormat("line " + std::to_string(line) + ", column " + std::to_string(column) + ": " + std::string(cause));
  }

  // The '\0' at the end matches none of the characters the callers expect, so they need no
  // separate end test. A zero byte in the text looks the same, which is why `read` compares
  // pointers to choose its message.
  char peek() const { return at_ < end_ ? *at_ : '\0'; }

  void skipSpace() {  // mostly there is none to skip
    // A character above the space that is not '/' can begin neither a blank nor a comment.
    if (at_<end_&& static_cast<unsigned char>(*at_)> ' ' && *at_ != '/') return;
    skipSpacesAndComments();
  }

  void skipSpacesAndComments() {
    for (;;) {
      while (at_ < end_ && isJsonBlank(*at_)) ++at_;
      // With comments disallowed, the '/' is left in place and the caller rejects it as an
      // unexpected character.
      if (!limits_.comments || end_ - at_ < 2 || *at_ != '/') return;
      if (at_[1] == '/') {
        while (at_ < end_ && *at_ != '\n') ++at_;
      } else if (at_[1] == '*') {
        const size_t close = std::string_view(at_, end_ - at_).find("*/", 2);
        if (close == std::string_view::npos) fail("a comment without end");
        at_ += close + 2;
      } else {
        return;
      }
    }
  }

  // Moves on only if the whole word matches. What follows is left to the caller: "truex" is taken
  // as true and then fails at the x.
  bool takeWord(std::string_view text) {
    if (static_cast<size_t>(end_ - at_) < text.size() || std::string_view(at_, text.size()) != text) return false;
    at_ += text.size();
    return true;
  }

  Value read(int depth) {
    // The outermost value has depth 0. The test comes before any descent, so hostile nesting ends
    // in an error and not in an exhausted call stack.
    if (depth > limits_.depth) fail("nested too deeply");
    switch (peek()) {
      case '{':
        return readMap(depth);
      case '[':
        return readList(depth);
      case '"':
        return Value(readText());
      case 't':
        if (takeWord("true")) return true;
        break;
      case 'f':
        if (takeWord("false")) return false;
        break;
      case 'n':
        if (takeWord("null")) return nullptr;
        break;
      default:
        if (peek() == '-' || isJsonDigit(peek())) return readNumber();
    }
    fail(at_ == end_ ? "the text ends in the middle of a value" : "expected a value");
  }

  // Items gather on one stack, so each list and map is allocated once, in its final size.
  Value readList(int depth) {
    // Items below `from` belong to enclosing lists that are still being read. For [1,[2,3]] the
    // inner list starts at 1, moves 2 and 3 out and shrinks the stack back to 1; then the outer
    // list pushes the result. An index is kept because nested reads may reallocate the stack.
    const size_t from = stack_.size();
    ++at_;
    skipSpace();
    if (peek() == ']') {
      ++at_;
      return Value(ValueList());
    }
    for (;;) {
      stack_.push_back(read(depth + 1));
      skipSpace();
      if (peek() == ',') {
        ++at_;
        // The loop goes straight on to read an item, so a trailing comma as in "[1,]" fails with
        // "expected a value".
        skipSpace();
        continue;
      }
      if (peek() != ']') fail("expected , or ] in a list");
      ++at_;
      ValueList items(std::make_move_iterator(stack_.begin() + from), std::make_move_iterator(stack_.end()));
      stack_.resize(from);
      return Value(std::move(items));
    }
  }

  Value readMap(int depth) {
    ++at_;
    skipSpace();
    if (peek() == '}') {
      ++at_;
      return Value(ValueMap());
    }
    ValueMap items;
    items.reserve(cache_.membersAt(depth));
    for (;;) {
      if (peek() != '"') fail("expected the name of a member");
      CompactText name = readText();
      skipSpace();
      if (peek() != ':') fail("expected : after the name of a member");
      ++at_;
      skipSpace();
      // Tested before the value is read, so the error points at the repeated member and not behind
      // its whole value.
      if (limits_.uniqueNames && items.contains(name)) fail("\"" + name.str() + "\" occurs twice in a map");
      items.set(std::move(name), read(depth + 1));  // if a name occurs twice, the last value wins
      skipSpace();
      if (peek() == ',') {
        ++at_;
        skipSpace();
        continue;
      }
      if (peek() != '}') fail("expected , or } in a map");
      ++at_;
      cache_.membersAt(depth) = std::min(items.size(), JsonCache::kMaxMembers);
      return Value(std::move(items));
    }
  }

  CompactText readText() {
    const char* from = ++at_;
    at_ = endOfPlainJson<true>(at_, end_);
    // The postfix increment yields the old position, so the slice excludes the closing quote while
    // `at_` moves past it. Texts without escapes end here and never need the string built below.
    if (at_ < end_ && *at_ == '"') return cache_.text(std::string_view(from, at_++ - from));
    std::string built(from, at_ - from);
    for (;;) {
      if (at_ == end_) fail("a text without end");
      const char c = *at_;
      if (c == '"') {
        ++at_;
        return CompactText(built);
      }
      if (static_cast<unsigned char>(c) < 0x20) fail("a control character in a text");
      if (c == '\\') {
        // `at_` now stands behind the backslash and stays there until the escape has proved valid,
        // so a failure is reported at that place.
        const JsonEscape escape(++at_, end_);
        if (!escape.known) fail(escape.at == at_ ? "an unknown escape" : "\\u needs four digits");
        appendUnit(built, escape.unit);
        at_ = escape.at;
      }
      from = at_;
      at_ = endOfPlainJson<true>(at_, end_);
      built.append(from, at_ - from);
    }
  }

  // The grammar is checked by hand before converting, because from_chars alone would accept forms
  // that JSON forbids, such as "01" or "1.".
  Value readNumber() {
    const char* from = at_;
    if (*at_ == '-') ++at_;
    const char* digits = at_;
    while (at_ < end_ && isJsonDigit(*at_)) ++at_;
    if (at_ == digits) fail("expected a digit");
    if (*digits == '0' && at_ - digits > 1) fail("a number with a leading zero");
    // The character behind the digits decides the kind: 12 becomes an Int, while 12.0 and 1e2
    // become Doubles.
    const bool isWhole = at_ == end_ || (*at_ != '.' && *at_ != 'e' && *at_ != 'E');
    if (isWhole) {
      int64_t value = 0;
      // The digits are already checked, so only the range can fail. 9223372036854775808 is
      // refused, not rounded to a double.
      if (std::from_chars(from, at_, value).ec != std::errc()) fail("a whole number beyond 64 bits");
      return value;
    }
    if (*at_ == '.') {
      const char* decimals = ++at_;
      while (at_ < end_ && isJsonDigit(*at_)) ++at_;
      if (at_ == decimals) fail("expected a digit after the decimal point");
    }
    if (at_ < end_ && (*at_ == 'e' || *at_ == 'E')) {
      ++at_;
      if (at_ < end_ && (*at_ == '+' || *at_ == '-')) ++at_;
      const char* exponent = at_;
      while (at_ < end_ && isJsonDigit(*at_)) ++at_;
      if (at_ == exponent) fail("expected a digit in the exponent");
    }
    double value = 0;
    // from_chars gives the same error for both cases, so the second parser has to tell them apart;
    // only its Overflow is refused.
    if (std::from_chars(from, at_, value).ec == std::errc::result_out_of_range &&  // too large, or too near to zero
        parse({from, static_cast<size_t>(at_ - from)}, value, kFloat) == Parse::Overflow) {
      fail("a number beyond the range of a double");
    }
    return value;
  }

  const char* begin_;
  const char* at_;
  const char* end_;
  const JsonLimits& limits_;
  ValueList stack_;
  JsonCache cache_;
};

void writeDouble(std::string& out, double number) {
  if (!std::isfinite(number)) throw BadArgument("JSON cannot represent " + toText(number));
  char digits[32];
  // Without a precision, to_chars writes the shortest digits that read back as the same double, at
  // most 24 characters. 5.0 comes out as "5" and gets ".0" below; 1e22 comes out as "1e+22" and
  // stays.
  char* end = std::to_chars(digits, digits + sizeof digits, number).ptr;
  out.append(digits, end);
  // So that it is read back as a double.
  if (std::string_view(digits, end - digits).find_first_of(".e") == std::string_view::npos) out += ".0";
}

// `depth` is the level of the value's own brackets: items are indented one level further, and the
// closing bracket returns to `depth`.
void write(std::string& out, const Value& value, const JsonStyle& style, int depth) {
  const auto startLine = [&](int level) {
    if (style.indent == 0) return;
    out += '\n';
    out.append(static_cast<size_t>(level) * style.indent, ' ');
  };
  switch (value.kind()) {
    case Kind::Null:
      out += "null";
      break;
    case Kind::Bool:
      out += value.asBool() ? "true" : "false";
      break;
    case Kind::Int: {
      char digits[24];
      out.append(digits, std::to_chars(digits, digits + sizeof digits, value.asInt()).ptr);
      break;
    }
    case Kind::Double:
      writeDouble(out, value.asDouble());
      break;
    case Kind::Text:
      appendJsonText(out, value.asText());
      break;
    case Kind::List: {
      out += '[';
      bool isFirst = true;
      for (const Value& item : value.asList()) {
        if (!isFirst) out += ',';
        isFirst = false;
        startLine(depth + 1);
        write(out, item, style, depth + 1);
      }
      // If `isFirst` is still true the list was empty, and it stays "[]" on one line even with
      // indentation.
      if (!isFirst) startLine(depth);
      out += ']';
      break;
    }
    case Kind::Map: {
      out += '{';
      bool isFirst = true;
      for (const auto& [key, item] : value.asMap()) {
        if (!isFirst) out += ',';
        isFirst = false;
        startLine(depth + 1);
        appendJsonText(out, key);
        out += style.indent ? ": " : ":";
        write(out, item, style, depth + 1);
      }
      if (!isFirst) startLine(depth);
      out += '}';
      break;
    }
  }
}

}  // namespace

Value parseJson(std::string_view text, const JsonLimits& limits) { return Reader(text, limits).readDocument(); }

Value parseAuthoredJson(std::string_view text, std::string_view file) {
  try {
    return parseJson(text, {.comments = true, .uniqueNames = true});
  } catch (const Error& error) {
    throw BadFormat(std::string(file) + ": " + error.message());
  }
}

// Follows the path one map at a time: `matched` names are found, and the next one must stand
// directly in the map at depth `matched` + 1. `path` needs at least one name.
int lineOfMember(std::string_view text, const std::vector<std::string_view>& path) {
  constexpr std::string_view kBlanks = " \t\r\n";
  int line = 1;
  size_t depth = 0, matched = 0;  // open brackets, and members of the path that contain this place
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '\n') {
      ++line;
    } else if (c == '{' || c == '[') {
      ++depth;
    } else if (c == '}' || c == ']') {
      // The map that had to contain the next name has closed. For the path a, b in {"a":{"c":1}},
      // the first '}' lowers the depth to 1, equal to `matched`, so there is no such member.
      if (--depth == matched) return 0;
    } else if (c == '/') {
      // Stops one character before the line break, so that the next turn of the loop still counts
      // it.
      i = std::min(text.find('\n', i), text.size()) - 1;
    } else if (c == '"') {
      const size_t from = i + 1;
      // A backslash also skips the character behind it, so an escaped quote does not end the text.
      // The name is compared as written, with its escapes undecoded.
      for (i = from; i < text.size() && text[i] != '"'; ++i) i += text[i] == '\\';
      if (depth != matched + 1 || text.substr(from, i - from) != path[matched]) continue;
      const size_t colon = std::min(text.find_first_not_of(kBlanks, i + 1), text.size() - 1);
      // A text without a colon behind it is a value that happens to equal the name. `i` stays at
      // the closing quote, so line breaks after it are still counted.
      if (text[colon] != ':') continue;
      if (++matched == path.size()) return line;
      const size_t value = text.find_first_not_of(kBlanks, colon + 1);
      // More names are to come, and only a map can contain them.
      if (value == std::string_view::npos || text[value] != '{') return 0;
    }
  }
  return 0;
}

// Flattened, so that appending a single character needs no call.
[[gnu::flatten]] void appendJsonText(std::string& out, std::string_view text) {
  out += '"';
  // Start of the stretch not yet written. Characters that need no escape just extend it, and it is
  // appended in one piece.
  size_t from = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto c = static_cast<unsigned char>(text[i]);
    if (c >= 0x20 && c != '"' && c != '\\' && c != 0xED) continue;
    // This lead byte also begins ordinary characters from U+D000 to U+D7FF, so the code has to be
    // decoded; those stay in the plain stretch.
    if (c == 0xED) {  // perhaps a lone surrogate half, which only an escape can carry
      size_t next = i;
      const char32_t code = nextCode(text, next);
      if (code < 0xD800 || code > 0xDFFF) continue;
      char escape[8];
      std::snprintf(escape, sizeof escape, "\\u%04x", static_cast<unsigned>(code));
      out.append(text, from, i - from).append(escape);
      // The loop's own increment then lands on `next`, behind the whole sequence.
      i = next - 1;
      from = next;
      continue;
    }
    // Writes the plain stretch before this character and leaves the character itself out, since
    // the switch writes its escape.
    out.append(text, from, i - from);
    from = i + 1;
    switch (c) {
      case '"':
        out += "\\\"";
        break;
      case '\\':
        out += "\\\\";
        break;
      case '\n':
        out += "\\n";
        break;
      case '\r':
        out += "\\r";
        break;
      case '\t':
        out += "\\t";
        break;
      case '\b':
        out += "\\b";
        break;
      case '\f':
        out += "\\f";
        break;
      default: {
        char escape[8];
        std::snprintf(escape, sizeof escape, "\\u%04x", c);
        out += escape;
      }
    }
  }
  out.append(text, from, text.size() - from);
  out += '"';
}

std::string writeJson(const Value& value, const JsonStyle& style) {
  std::string out;
  write(out, value, style, 0);
  return out;
}

}  // namespace base
