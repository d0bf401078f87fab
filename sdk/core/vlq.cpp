/*
 * Appends numbers and texts to a byte string and reads them back from the front of a view. Every
 * reader takes its bytes through takeByte, which shortens the caller's view, so values must be
 * read in the order they were written. After an exception the view stays where reading stopped.
 */
#include "sdk/core/vlq.h"

#include <limits>

#include "base/error/error.h"

namespace sdk {
namespace {

uint8_t takeByte(std::string_view& bytes) {
  if (bytes.empty()) throw base::OutOfRange("The data ends inside a number.");
  const auto byte = static_cast<uint8_t>(bytes[0]);
  bytes.remove_prefix(1);
  return byte;
}

// Bits beyond the 64th are lost.
uint64_t readRest(std::string_view& bytes, uint8_t last, uint64_t value, int shift) {
  for (; last & 0x80; shift += 7) {
    last = takeByte(bytes);
    // Shifting by 64 or more is undefined, so later bytes are consumed but add nothing.
    if (shift < 64) value |= static_cast<uint64_t>(last & 0x7F) << shift;
  }
  return value;
}

}  // namespace

void WriteVLQUnsigned(std::string& out, uint64_t value) {
  // 300 becomes AC 02: the low seven bits with the top bit set, then 300 >> 7 = 2.
  for (; value >= 0x80; value >>= 7) out += static_cast<char>(value | 0x80);
  out += static_cast<char>(value);
}

void WriteVLQ(std::string& out, int64_t value) {
  const bool isNegative = value < 0;
  // The complement, unlike negation, cannot overflow for the smallest value. -1 gives size 0 and
  // the byte 40; -65 gives size 64 and the bytes C0 01.
  const auto size = static_cast<uint64_t>(isNegative ? ~value : value);
  out += static_cast<char>((size & 0x3F) | (isNegative ? 0x40 : 0) | (size >= 0x40 ? 0x80 : 0));
  if (size >= 0x40) WriteVLQUnsigned(out, size >> 6);
}

uint64_t ReadVLQUInt64(std::string_view& bytes) {
  const uint8_t first = takeByte(bytes);
  return readRest(bytes, first, first & 0x7F, 7);
}

int64_t ReadVLQInt64(std::string_view& bytes) {
  const uint8_t first = takeByte(bytes);
  const auto size = static_cast<int64_t>(readRest(bytes, first, first & 0x3F, 6));
  return first & 0x40 ? ~size : size;
}

// A number below the range keeps its low bits, as existing files rely on it.
template <class Int>
static Int narrow(int64_t value) {
  // For int16_t, 32768 throws, while -32769 passes and becomes 32767.
  if (value > std::numeric_limits<Int>::max())
    throw base::Overflow("The number has more than " + std::to_string(8 * sizeof(Int)) + " bits.");
  return static_cast<Int>(value);
}

int32_t ReadVLQInt32(std::string_view& bytes) { return narrow<int32_t>(ReadVLQInt64(bytes)); }
int16_t ReadVLQInt16(std::string_view& bytes) { return narrow<int16_t>(ReadVLQInt64(bytes)); }

uint32_t ReadVLQUInt32(std::string_view& bytes) {
  const uint64_t value = ReadVLQUInt64(bytes);
  if (value > UINT32_MAX) throw base::Overflow("The number has more than 32 bits.");
  return static_cast<uint32_t>(value);
}

void WriteNullableString(std::string& out, const base::OptText& value) {
  // The flag byte keeps null apart from empty text, which is written as 01 00.
  out += value ? '\1' : '\0';
  if (!value) return;
  // Repaired before its size is written, since the repair can change the length.
  const std::string text = base::toValidUtf8(*value);
  WriteVLQUnsigned(out, text.size());
  out += text;
}

base::OptText ReadNullableString(std::string_view& bytes) {
  if (takeByte(bytes) == 0) return std::nullopt;
  const uint64_t size = ReadVLQUInt64(bytes);
  // Checked first, because substr would silently return a shorter text.
  if (size > bytes.size()) throw base::OutOfRange("The data ends inside a text.");
  std::string text(bytes.substr(0, size));
  bytes.remove_prefix(size);
  return text;
}

}  // namespace sdk
