// Whole numbers in as few bytes as possible: seven bits in each, the lowest first, the top bit set on all but the last.
// In a signed number the second bit of the first byte is the sign.
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/text/text.h"

namespace sdk {

void WriteVLQ(std::string& out, int64_t value);
void WriteVLQUnsigned(std::string& out, uint64_t value);
template <std::unsigned_integral T>
void WriteVLQ(std::string& out, T value) {
  WriteVLQUnsigned(out, value);
}
void WriteNullableString(std::string& out, const base::OptText& value);

// Each removes what it reads from the front; throws OutOfRange if the bytes end first, Overflow if the number does not
// fit.
int64_t ReadVLQInt64(std::string_view& bytes);
int32_t ReadVLQInt32(std::string_view& bytes);
int16_t ReadVLQInt16(std::string_view& bytes);
uint64_t ReadVLQUInt64(std::string_view& bytes);
uint32_t ReadVLQUInt32(std::string_view& bytes);
base::OptText ReadNullableString(std::string_view& bytes);

}  // namespace sdk
