/*
 * Works on UTF-8 strings while counting in UTF-16 units. Nearly everything that looks at
 * characters goes through decode, which lets surrogate halves pass and moves one byte past
 * malformed input, so loops over arbitrary bytes come to an end. appendCode is the counterpart
 * that writes code points, halves included; appendUnit and appendText join halves that meet at the
 * seam. Changes of case go through UTF-16 to ICU and back, whereas comparisons fold one code point
 * at a time.
 */
#include "base/text/text.h"

#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

namespace base {
namespace {

constexpr char32_t kReplacement = 0xFFFD;

bool isHighSurrogate(char32_t c) { return c >= 0xD800 && c <= 0xDBFF; }
bool isLowSurrogate(char32_t c) { return c >= 0xDC00 && c <= 0xDFFF; }
bool isSurrogate(char32_t c) { return c >= 0xD800 && c <= 0xDFFF; }
int unitsOf(char32_t c) { return c > 0xFFFF ? 2 : 1; }

// Decodes one code point, surrogate halves included; `isMalformed` tells malformed bytes from a written U+FFFD.
char32_t decode(std::string_view text, size_t& offset, bool& isMalformed) {
  const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
  // Moves by one byte whatever length the first byte announced, so a valid character right after a
  // broken one is still read.
  const auto skipMalformed = [&] {
    ++offset;
    isMalformed = true;
    return kReplacement;
  };
  const unsigned char first = byte(offset);
  isMalformed = false;
  if (first < 0x80) {
    ++offset;
    return first;
  }
  // 80 to BF only continue a character, C0 and C1 could only spell ASCII in two bytes, and F5 and
  // above lie beyond U+10FFFF.
  int length = first >= 0xF0 && first <= 0xF4  ? 4
               : first >= 0xE0 && first < 0xF0 ? 3
               : first >= 0xC2 && first < 0xE0 ? 2
                                               : 0;
  if (length == 0 || offset + length > text.size()) return skipMalformed();
  // Keeps the payload bits of the first byte, four for a length of 3. E2 82 AC gives 2, then 0x82,
  // then U+20AC.
  char32_t code = first & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    if ((byte(offset + i) & 0xC0) != 0x80) return skipMalformed();
    code = code << 6 | (byte(offset + i) & 0x3F);
  }
  // Rejects characters written longer than needed and those past the end of Unicode. Two bytes
  // need no check, as C2 already starts at U+0080.
  if ((length == 3 && code < 0x800) || (length == 4 && (code < 0x10000 || code > 0x10FFFF))) {
    return skipMalformed();
  }
  offset += length;
  return code;
}

// Returns the position of the first non-ASCII byte at or after `from`, or the size; it isn't a
// length.
size_t asciiRun(std::string_view text, size_t from) {
  size_t offset = from;
  while (offset + 8 <= text.size()) {
    uint64_t block;
    __builtin_memcpy(&block, text.data() + offset, 8);
    // A set top bit marks a non-ASCII byte among the eight; the loop below then finds which one.
    if (block & 0x8080808080808080ull) break;
    offset += 8;
  }
  while (offset < text.size() && static_cast<unsigned char>(text[offset]) < 0x80) ++offset;
  return offset;
}

icu::UnicodeString icuText(std::string_view text) {
  const std::u16string wide = toUtf16(text);
  return icu::UnicodeString(wide.data(), static_cast<int32_t>(wide.size()));
}

std::string fromIcu(const icu::UnicodeString& text) {
  return fromUtf16({text.getBuffer(), static_cast<size_t>(text.length())});
}

// Maps one code point to one, so U+00DF doesn't equal "SS" here, although upperInvariant turns it
// into that.
char32_t folded(char32_t code) { return static_cast<char32_t>(u_toupper(static_cast<UChar32>(code))); }

}  // namespace

// `byte` must be less than the size, because the first byte is read without a check.
char32_t nextCode(std::string_view text, size_t& byte) {
  bool isMalformed;
  return decode(text, byte, isMalformed);
}

size_t utf16Length(std::string_view text) {
  // In the ASCII beginning bytes and units are the same, so the count can start at the offset.
  size_t offset = asciiRun(text, 0), count = offset;
  while (offset < text.size()) count += unitsOf(nextCode(text, offset));
  return count;
}

size_t byteAt(std::string_view text, size_t unit) {
  size_t offset = 0;
  while (offset < text.size()) {
    size_t next = offset;
    const size_t width = unitsOf(nextCode(text, next));
    // A unit in the middle of a pair gives the start of the character. With "a", U+1F600 and "b",
    // units 1 and 2 give byte 1 and unit 3 gives byte 5; units past the end give the size.
    if (unit < width) return offset;
    unit -= width;
    offset = next;
  }
  return offset;
}

size_t unitAt(std::string_view text, size_t byte) {
  size_t offset = 0, count = 0;
  while (offset < text.size()) {
    size_t next = offset;
    const int width = unitsOf(nextCode(text, next));
    // The byte lies within this character, so the units before it are the answer.
    if (next > byte) return count;
    count += width;
    offset = next;
  }
  return count;
}

std::string utf16Substring(std::string_view text, size_t from, size_t count) {
  // In pure ASCII, units are bytes and no conversion is needed. substr throws if `from` is past
  // the end, so that case is caught first.
  if (asciiRun(text, 0) == text.size())
    return from < text.size() ? std::string(text.substr(from, count)) : std::string();
  const std::u16string wide = toUtf16(text);
  if (from >= wide.size()) return {};
  return fromUtf16(std::u16string_view(wide).substr(from, count));
}

// The result points into `text` and lives no longer than it. A limit in the middle of a pair drops
// the whole character.
std::string_view shortened(std::string_view text, size_t count) { return text.substr(0, byteAt(text, count)); }

void appendCode(std::string& text, char32_t code) {
  if (code < 0x80) {
    text += static_cast<char>(code);
  } else if (code < 0x800) {
    text += static_cast<char>(0xC0 | code >> 6);
    text += static_cast<char>(0x80 | (code & 0x3F));
  } else if (code < 0x10000) {
    text += static_cast<char>(0xE0 | code >> 12);
    text += static_cast<char>(0x80 | (code >> 6 & 0x3F));
    text += static_cast<char>(0x80 | (code & 0x3F));
  } else {
    text += static_cast<char>(0xF0 | code >> 18);
    text += static_cast<char>(0x80 | (code >> 12 & 0x3F));
    text += static_cast<char>(0x80 | (code >> 6 & 0x3F));
    text += static_cast<char>(0x80 | (code & 0x3F));
  }
}

void appendUnit(std::string& text, char16_t unit) {
  if (isLowSurrogate(unit) && text.size() >= 3) {
    size_t offset = text.size() - 3;
    bool isMalformed;
    // Halves begin with ED in UTF-8, a byte that can't continue a character. Other characters
    // begin with it too, so the decoded value decides.
    const char32_t before = static_cast<unsigned char>(text[offset]) == 0xED ? decode(text, offset, isMalformed) : 0;
    if (isHighSurrogate(before)) {
      text.resize(text.size() - 3);
      // The high half is removed first, then the pair is written as one character: 0xD83D and
      // 0xDE00 give U+1F600 in four bytes.
      appendCode(text, 0x10000 + ((before - 0xD800) << 10) + (unit - 0xDC00));
      return;
    }
  }
  appendCode(text, unit);
}

void appendText(std::string& text, std::string_view piece) {
  if (piece.size() >= 3 && static_cast<unsigned char>(piece[0]) == 0xED) {
    size_t offset = 0;
    const char32_t first = nextCode(piece, offset);
    // Only the first character of the piece can complete a half at the end of `text`, so the rest
    // is appended unchanged.
    if (isLowSurrogate(first)) {
      appendUnit(text, static_cast<char16_t>(first));
      piece.remove_prefix(offset);
    }
  }
  text.append(piece);
}

std::u16string toUtf16(std::string_view text) {
  std::u16string wide;
  // Enough for the whole result: no character has more units than bytes, and a malformed byte
  // gives one unit.
  wide.reserve(text.size());
  for (size_t offset = 0; offset < text.size();) {
    const char32_t code = nextCode(text, offset);
    if (code > 0xFFFF) {
      // The 20 bits above 0x10000 are split, the upper ten into the high half and the lower ten
      // into the low one.
      wide += static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
      wide += static_cast<char16_t>(0xDC00 + ((code - 0x10000) & 0x3FF));
    } else {
      wide += static_cast<char16_t>(code);
    }
  }
  return wide;
}

std::string fromUtf16(std::u16string_view text) {
  std::string narrow;
  narrow.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t unit = text[i];
    if (isHighSurrogate(unit) && i + 1 < text.size() && isLowSurrogate(text[i + 1])) {
      // The ++i takes the low half along, so the loop doesn't read it again.
      appendCode(narrow, 0x10000 + ((unit - 0xD800) << 10) + (text[++i] - 0xDC00));
    } else {
      appendCode(narrow, unit);
    }
  }
  return narrow;
}

bool isWellFormed(std::string_view text) {
  for (size_t offset = asciiRun(text, 0); offset < text.size(); offset = asciiRun(text, offset)) {
    bool isMalformed;
    // decode must stay on the left of the ||, because it sets isMalformed.
    if (isSurrogate(decode(text, offset, isMalformed)) || isMalformed) return false;
  }
  return true;
}

std::string toValidUtf8(std::string_view text) {
  if (isWellFormed(text)) return std::string(text);
  std::string clean;
  clean.reserve(text.size());
  for (size_t offset = 0; offset < text.size();) {
    const char32_t code = nextCode(text, offset);
    // nextCode has already turned malformed bytes into U+FFFD, so only halves are left to replace.
    // Two halves stored side by side are replaced separately; joining them is the task of the
    // append functions.
    appendCode(clean, isSurrogate(code) ? kReplacement : code);
  }
  return clean;
}

bool equalIgnoringCase(std::string_view a, std::string_view b) {
  size_t i = 0, j = 0;
  while (i < a.size() && j < b.size()) {
    // The sizes aren't compared beforehand, since equal texts can differ in bytes: U+0131 takes
    // two and matches "i", as both have the upper case "I".
    if (folded(nextCode(a, i)) != folded(nextCode(b, j))) return false;
  }
  return i == a.size() && j == b.size();
}

size_t findIgnoringCase(std::string_view text, std::string_view part, size_t from) {
  for (size_t start = from; start <= text.size();) {
    size_t i = start, j = 0;
    while (j < part.size() && i < text.size()) {
      if (folded(nextCode(text, i)) != folded(nextCode(part, j))) {
        // Marks a mismatch, as npos can't equal the size of the part. An empty part is found at
        // `from` unless that lies past the end.
        j = std::string_view::npos;
        break;
      }
    }
    if (j == part.size()) return start;
    if (start == text.size()) break;
    // Moves on by a whole character, so that no match begins inside one.
    nextCode(text, start);
  }
  return std::string_view::npos;
}

// The root locale applies no rules of a single language, such as the Turkish ones for i. The
// result can differ in length from the input.
std::string lowerInvariant(std::string_view text) { return fromIcu(icuText(text).toLower(icu::Locale::getRoot())); }
std::string upperInvariant(std::string_view text) { return fromIcu(icuText(text).toUpper(icu::Locale::getRoot())); }

bool isSpace(char32_t code) {
  if (code < 0x80) return code == ' ' || (code >= 9 && code <= 13);
  return code == 0x85 || code == 0xA0 || u_isUWhiteSpace(static_cast<UChar32>(code));
}

std::string_view trim(std::string_view text) {
  size_t begin = 0, end = 0;
  bool hasText = false;
  for (size_t offset = 0; offset < text.size();) {
    const size_t start = offset;
    if (isSpace(nextCode(text, offset))) continue;
    if (!hasText) begin = start;
    hasText = true;
    // Moves behind each character that isn't a space, so inner spaces stay: " a b " gives begin 1
    // and end 4. Going forward once is enough, and decoding has no backward direction.
    end = offset;
  }
  return hasText ? text.substr(begin, end - begin) : std::string_view();
}

std::vector<std::string> split(std::string_view text, std::string_view separator, EmptyParts empty) {
  std::vector<std::string> parts;
  for (size_t from = 0;;) {
    // An empty separator gives the whole text as one part. With Keep, "a,,b" has three parts and
    // an empty text has one; Drop leaves two and none.
    const size_t to = separator.empty() ? std::string_view::npos : text.find(separator, from);
    const std::string_view part = text.substr(from, to == std::string_view::npos ? to : to - from);
    if (empty == EmptyParts::Keep || !part.empty()) parts.emplace_back(part);
    if (to == std::string_view::npos) return parts;
    from = to + separator.size();
  }
}

std::string join(const std::vector<std::string>& parts, std::string_view separator) {
  std::string text;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (i > 0) text += separator;
    text += parts[i];
  }
  return text;
}

std::string replaceAll(std::string_view text, std::string_view piece, std::string_view with) {
  // An empty piece would be found at each position without moving on, so the loop would not end.
  if (piece.empty()) return std::string(text);
  std::string result;
  for (size_t from = 0;;) {
    const size_t to = text.find(piece, from);
    if (to == std::string_view::npos) return result.append(text.substr(from));
    result.append(text.substr(from, to - from)).append(with);
    // Continues behind the piece in the original text, so the inserted text isn't searched: "aa"
    // replaced by "b" turns "aaa" into "ba".
    from = to + piece.size();
  }
}

}  // namespace base
