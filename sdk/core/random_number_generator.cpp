/*
 * Produces a repeatable sequence with xorshift1024*, from sixteen 64-bit words and a rotating
 * index. Both `Range` overloads draw through `NextValue`, so the order and number of calls decide
 * later results. The state can be written out and read back, and the sequence then goes on from
 * that point.
 */
#include "sdk/core/random_number_generator.h"

#include "base/error/error.h"
#include "base/tasks/clock.h"

namespace sdk {
namespace {

constexpr uint64_t kMultiplier = 1181783497276652981;

}  // namespace

Xorshift1024Star::Xorshift1024Star() : Xorshift1024Star(static_cast<uint64_t>(base::utcNow().ticks)) {}

Xorshift1024Star::Xorshift1024Star(uint64_t seed) {
  // Adds up modulo 2^64, so word i is seed + (i + 1) * kMultiplier. The multiplier is odd, so the
  // words all differ and the state cannot be all zero, which would yield zeros forever.
  for (uint64_t& word : state_) word = seed += kMultiplier;
}

uint64_t Xorshift1024Star::NextValue() {
  const uint64_t s0 = state_[index_];
  index_ = (index_ + 1) & 15;
  uint64_t s1 = state_[index_];
  s1 ^= s1 << 31;
  state_[index_] = s1 ^ s0 ^ (s1 >> 11) ^ (s0 >> 30);
  return state_[index_] * kMultiplier;
}

int32_t Xorshift1024Star::Range(int32_t min, int32_t max) {
  if (min + 1 >= max) return min;
  const auto n = static_cast<uint64_t>(static_cast<int64_t>(max - min));
  // Draws from `limit` up are rejected, so one call may use several. For n = 6, limit is 2^64 - 4.
  const uint64_t q = UINT64_MAX / n, limit = q * n;
  uint64_t r;
  do {
    r = NextValue();
  } while (r >= limit);
  return min + static_cast<int32_t>(r / (q + 1));
}

float Xorshift1024Star::Range(float min, float max) {
  if (!(max > min)) return min;
  const double width = max - min, r = static_cast<double>(NextValue());
  return static_cast<float>(r / (18446744073709551616.0 / width) + min);
}

std::string Xorshift1024Star::WriteInternalState() const {
  std::string bytes;
  const auto put = [&](uint64_t value, int size) {
    for (int i = 0; i < size; ++i) bytes += static_cast<char>(value >> 8 * i);
  };
  for (const uint64_t word : state_) put(word, 8);
  put(static_cast<uint32_t>(index_), 4);
  return bytes;
}

void Xorshift1024Star::ReadInternalState(std::string_view& bytes) {
  // Size and index are checked before anything is assigned, so a throw leaves the generator and
  // the view as they were.
  if (bytes.size() < 132) throw base::OutOfRange("The stored generator is cut off.");
  const auto get = [&](size_t offset, int size) {
    uint64_t value = 0;
    for (int i = 0; i < size; ++i) value |= static_cast<uint64_t>(static_cast<uint8_t>(bytes[offset + i])) << 8 * i;
    return value;
  };
  const auto index = static_cast<int32_t>(get(128, 4));
  if (index < 0 || index > 15) throw base::OutOfRange("The stored generator has a wrong index.");
  for (size_t i = 0; i < 16; ++i) state_[i] = get(8 * i, 8);
  index_ = index;
  // Moves the caller's view on to the data that follows.
  bytes.remove_prefix(132);
}

}  // namespace sdk
