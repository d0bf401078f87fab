// Text is UTF-8 in a std::string, but lengths, cuts and positions count UTF-16 units: limits, hashes and stored
// indices of the game are defined that way. A lone surrogate half is kept in memory (as its three bytes) and joins its
// other half where they meet; `toValidUtf8` replaces what is left of them before bytes go to a file, a hash or the
// wire.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace base {

// Where absent differs from empty: save data, transactions, wire, JSON, values shown by the interface.
using OptText = std::optional<std::string>;

size_t utf16Length(std::string_view text);

// The part of `count` units from unit `from`. A cut through a pair leaves its half on each side.
std::string utf16Substring(std::string_view text, size_t from, size_t count = std::string_view::npos);

// The longest beginning of at most `count` units that splits no character.
std::string_view shortened(std::string_view text, size_t count);

// Position of the unit that begins at a byte, and the reverse; a byte inside a character belongs to its first unit.
size_t unitAt(std::string_view text, size_t byte);
size_t byteAt(std::string_view text, size_t unit);

// Appends one UTF-16 unit or a whole piece; halves that meet become one character.
void appendUnit(std::string& text, char16_t unit);
void appendText(std::string& text, std::string_view piece);
void appendCode(std::string& text, char32_t code);

// Reads the code point at `byte` and moves past it. Malformed bytes read as U+FFFD, one at a time.
char32_t nextCode(std::string_view text, size_t& byte);

std::u16string toUtf16(std::string_view text);
std::string fromUtf16(std::u16string_view text);

// Well-formed UTF-8 for use outside the program: malformed bytes and lone halves become EF BF BD.
std::string toValidUtf8(std::string_view text);
bool isWellFormed(std::string_view text);

bool equalIgnoringCase(std::string_view a, std::string_view b);
size_t findIgnoringCase(std::string_view text, std::string_view part, size_t from = 0);  // byte position or npos

// Case without regard to a language; for a language see culture.h.
std::string lowerInvariant(std::string_view text);
std::string upperInvariant(std::string_view text);

bool isSpace(char32_t code);
std::string_view trim(std::string_view text);
enum class EmptyParts : uint8_t { Keep, Drop };
std::vector<std::string> split(std::string_view text, std::string_view separator, EmptyParts empty = EmptyParts::Keep);
std::string join(const std::vector<std::string>& parts, std::string_view separator);
std::string replaceAll(std::string_view text, std::string_view piece, std::string_view with);

}  // namespace base
