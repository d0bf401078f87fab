// Copies JSON text into a writer, checking it and laying it out as it goes.
#include "base/data/json_scan.h"
#include "base/error/error.h"
#include "base/text/format.h"
#include "sdk/core/json_excerpt.h"
#include "sdk/core/json_writer.h"

namespace sdk {
namespace {

constexpr auto isDigit = base::isJsonDigit;

}  // namespace

// Walks the source once, appending what it accepts to the writer's output and dropping blanks
// outside strings. It builds no tree: previous_, the last character accepted, tells what may come
// next, and the writer's groups_ tell which brackets are open. The first fault throws
// base::BadArgument, and what was written before it stays in the output.
class JsonValidator {
 public:
  JsonValidator(JsonWriter& writer, std::string_view source) : writer_(writer), out_(*writer.out_), source_(source) {}

  void run() {
    while (position_ < source_.size()) {
      const char c = source_[position_];
      if (base::isJsonBlank(c)) {
        ++position_;
      } else if (c == '"') {
        if (valueEnded()) fail("Unexpected string start in serialized json string at index {0}.  String: {1}");
        string();
      } else if (c == '-' || isDigit(c)) {
        if (valueEnded()) failAt(c, "Unexpected number start {0} in serialized json string at index {1}.  String: {2}");
        number();
      } else {
        punctuationOrLiteral(c);
      }
    }
    // A comma is accepted when it is met, so one with nothing after it shows only here.
    if (previous_ == ',')
      throw base::BadArgument(
          base::format("Ending comma in serialized JSON string.  String: {0}", excerptAround(source_.size())));
  }

 private:
  using Group = JsonWriter::Group;

  // True if previous_ is the last character of a value: a quote, a closing bracket, a digit, or
  // the final letter of true, false or null. In "1 2" the second number is refused because
  // previous_ is still the 1.
  bool valueEnded() const {
    return previous_ == '"' || previous_ == ']' || previous_ == '}' || isDigit(previous_) || previous_ == 'e' ||
           previous_ == 'l';
  }
  // Records the character as previous_ in the same step; code that appends to out_ directly has to
  // set previous_ itself.
  void write(char c) { out_ += previous_ = c; }

  std::string excerptAround(size_t byte) const { return detail::ExcerptAround(source_, byte); }
  // Messages count in UTF-16 units, while position_ counts bytes.
  size_t unitIndex(size_t byte) const { return base::unitAt(source_, byte); }
  [[noreturn]] void fail(std::string_view message) const {
    throw base::BadArgument(base::format(message, unitIndex(position_), excerptAround(position_)));
  }
  template <class What>
  [[noreturn]] void failAt(What what, std::string_view message) const {
    throw base::BadArgument(base::format(message, what, unitIndex(position_), excerptAround(position_)));
  }

  void punctuationOrLiteral(char c) {
    switch (c) {
      case ',':
        if (!valueEnded()) fail("Unexpected comma in serialized JSON string at index {0}.  String: {1}");
        write(c);
        writer_.startLine(writer_.groups_.size());
        break;
      case ':':
        // Inside an array a colon is refused even after a string, so ["a":1] fails.
        if (previous_ != '"' || (!writer_.groups_.empty() && writer_.groups_.back() != Group::Object)) {
          fail("Unexpected colon not after a string terminator for an object key at index {0}.  String: {1}");
        }
        write(c);
        break;
      case '[':
      case '{':
        if (valueEnded()) {
          fail(c == '[' ? "Unexpected array start in serialized JSON string at index {0}.  String: {1}"
                        : "Unexpected object start in serialized JSON string at index {0}.  String: {1}");
        }
        write(c);
        // The group is pushed before the line starts, so startLine() gets the deeper level;
        // close() pops first, so its bracket gets the outer level.
        writer_.groups_.push_back(c == '[' ? Group::Array : Group::Object);
        writer_.startLine(writer_.groups_.size());
        break;
      case ']':
      case '}':
        close(c, c == ']' ? Group::Array : Group::Object);
        break;
      case 't':
        return literal("true");
      case 'f':
        return literal("false");
      case 'n':
        return literal("null");
      default: {
        // Finds the end of the whole character, so that the message does not quote just one byte
        // of it.
        size_t end = position_;
        base::nextCode(source_, end);
        failAt(source_.substr(position_, end - position_),
               "Unexpected character '{0}' in serialized JSON string at index {1}.  String: {2}");
      }
    }
    ++position_;
  }

  void close(char c, Group group) {
    const Group open = writer_.groups_.empty() ? Group::Array : writer_.groups_.back();
    const bool isOutside = writer_.groups_.empty();
    if (!isOutside) writer_.groups_.pop_back();
    if (isOutside || open != group || previous_ == ':' || previous_ == ',') {
      fail(c == ']' ? "Serialized JSON string will unexpectedly terminate an array at index {0}.  String: {1}"
                    : "Serialized JSON string will unexpectedly terminate an object at index {0}.  String: {1}");
    }
    writer_.startLine(writer_.groups_.size());
    write(c);
  }

  void literal(std::string_view word) {
    if (source_.substr(position_, word.size()) != word)
      fail("Unexpected token in serialized JSON string at index {0}.  String: {1}");
    // The word is appended in one piece, so previous_ is set by hand to the last letter, which
    // valueEnded() looks for.
    out_ += word;
    previous_ = word.back();
    position_ += word.size();
  }

  void string() {
    // The opening quote is included, so a single append copies the string with its quotes and
    // escapes unchanged.
    const size_t from = position_++;
    const auto copyValidPart = [&] { out_.append(source_, from, position_ - from); };  // valid text stays in the output
    for (;; ++position_) {
      if (position_ >= source_.size()) {
        copyValidPart();
        throw base::BadArgument(
            base::format("String unterminated in serialized JSON string.  String: {0}", excerptAround(source_.size())));
      }
      const char c = source_[position_];
      if (c == '"') break;
      // The cast keeps bytes of 128 and above, which are negative where char is signed, from
      // passing as control characters.
      if (static_cast<unsigned char>(c) < 32) {
        copyValidPart();
        failAt(static_cast<int>(c), "Unescaped control character {0} found in JSON string at index {1}.  String: {2}");
      }
      // A backslash that is the last byte is left to the loop, which then reports an unterminated
      // string.
      if (c == '\\' && position_ + 1 < source_.size()) escape(copyValidPart);
    }
    ++position_;
    copyValidPart();
    previous_ = '"';
  }

  template <class K>
  void escape(K& copyValidPart) {
    const char letter = source_[position_ + 1];
    const base::JsonEscape escape(source_.data() + position_ + 1, source_.data() + source_.size());
    if (!escape.known && letter != 'u') {
      copyValidPart();
      failAt(letter, "Unexpected escape sequence \\{0} in JSON string at index {1}.  String: {2}");
    }
    // Stops on the letter itself, as the loop in string() steps past it.
    ++position_;
    if (letter != 'u') return;
    // position_ is on the u here, so the digits take the next four bytes and a fifth must remain
    // for the closing quote.
    if (position_ + 5 >= source_.size()) {
      copyValidPart();
      fail("Unexpected end of string where hex digit is expected in serialized JSON string at index {0}.  String: {1}");
    }
    position_ = escape.at - source_.data();
    // escape.at lies just behind the escape; one step back makes up for the ++position_ of the
    // loop in string().
    if (escape.known) return void(--position_);
    copyValidPart();
    failAt(source_[position_],
           "Unexpected character {0} where hex digit expected in serialized JSON string at index {1}.  String: {2}");
  }

  // Judges signs, points and exponents by what came before them: 1-2 fails at the minus and 1e5.0
  // at the point. The character that ends the number is left for run().
  void number() {
    bool hasDecimal = false, hasExponent = false;
    write(source_[position_++]);
    for (; position_ < source_.size(); ++position_) {
      const char c = source_[position_];
      if (isDigit(c)) {
      } else if (c == '+' || c == '-') {
        if (previous_ != 'e' && previous_ != 'E') {
          failAt(c,
                 "Serialized json string has {0} not at beginning or immediately after exponent at index {1}.  String: "
                 "{2}");
        }
      } else if (c == '.') {
        if (hasDecimal || hasExponent)
          fail("Serialized json string has an unexpected decimal at index {0}.  String: {1}");
        hasDecimal = true;
      } else if (c == 'e' || c == 'E') {
        if (hasExponent) fail("Serialized JSON string has a number with multiple exponents at index {0}.  String: {1}");
        hasExponent = true;
      } else if (base::isJsonBlank(c) || c == ',' || c == ']' || c == '}') {
        return;
      } else {
        failAt(c, "Unexpected character {0} in serialized JSON string at index {1}.  String: {2}");
      }
      write(c);
    }
  }

  JsonWriter& writer_;
  std::string& out_;
  const std::string_view source_;
  size_t position_ = 0;
  // A blank means that nothing has been accepted yet: a value may begin, but a comma or colon may
  // not come first.
  char previous_ = ' ';
};

void JsonWriter::WriteSerialized(std::string_view json) {
  isKeyWritten_ = true;
  beforeValue();
  // To the writer the whole source is one value. If the check throws, afterValue() is not reached.
  JsonValidator(*this, json).run();
  afterValue();
}

}  // namespace sdk
