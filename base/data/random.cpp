/*
 * Produces repeatable numbers from a seed, and unpredictable bytes from the system. The bytes seed
 * one generator per thread and fill new Guids; the rest converts Guids to and from text and their
 * stored byte order.
 */
#include "base/data/random.h"

#include <sys/random.h>

#include "base/data/guid.h"
#include "base/error/error.h"

namespace base {
namespace {

// `bits` must be 1 to 63, as a shift by 64 is undefined.
uint64_t rotated(uint64_t x, int bits) { return x << bits | x >> (64 - bits); }

}  // namespace

Random::Random(uint64_t seed) {
  for (uint64_t& word : state_) {  // splitmix64 spreads any seed, 0 included
    uint64_t z = seed += 0x9E3779B97F4A7C15ull;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9ull;
    z = (z ^ z >> 27) * 0x94D049BB133111EBull;
    word = z ^ z >> 31;
  }
}

uint64_t Random::next() {  // xoshiro256**
  const uint64_t result = rotated(state_[1] * 5, 7) * 9, shifted = state_[1] << 17;
  // Each line uses words the previous ones changed; another order gives another sequence for the
  // same seed.
  state_[2] ^= state_[0];
  state_[3] ^= state_[1];
  state_[1] ^= state_[2];
  state_[0] ^= state_[3];
  state_[2] ^= shifted;
  state_[3] = rotated(state_[3], 45);
  return result;
}

int32_t Random::between(int32_t from, int32_t to) {
  if (to <= from) return from;
  // Subtracted in 64 bits, since the distance can reach 2^32 - 1.
  const auto range = static_cast<uint64_t>(static_cast<int64_t>(to) - from);
  // A multiple of `range`. Draws from there up are repeated, or low remainders would come slightly
  // more often: for a range of 10 that affects the top six values.
  const uint64_t limit = UINT64_MAX - UINT64_MAX % range;
  uint64_t draw = next();
  while (draw >= limit) draw = next();
  return static_cast<int32_t>(from + static_cast<int64_t>(draw % range));
}

float Random::between(float from, float to) {
  // 24 bits fit a float exactly, and dividing by the largest of them makes 1, and so `to`,
  // reachable.
  return from + (to - from) * (static_cast<float>(next() >> 40) / static_cast<float>((1 << 24) - 1));
}

// 53 bits fit a double exactly; the largest gives 1 - 2^-53.
double Random::unit() { return static_cast<double>(next() >> 11) * 0x1p-53; }

Random& random() {
  thread_local Random random = [] {
    uint64_t seed;
    randomBytes(&seed, sizeof seed);
    return Random(seed);
  }();
  return random;
}

void randomBytes(void* to, size_t count) {
  // Fails for more than 256 bytes.
  if (::getentropy(to, count) != 0) throw BadOperation("The system provides no random bytes.");
}

Guid Guid::random() {
  Guid guid;
  randomBytes(guid.bytes.data(), guid.bytes.size());
  // Marks the Guid as version 4, made from random bits; the next line sets the standard variant.
  guid.bytes[6] = static_cast<uint8_t>((guid.bytes[6] & 0x0F) | 0x40);
  guid.bytes[8] = static_cast<uint8_t>((guid.bytes[8] & 0x3F) | 0x80);
  return guid;
}

bool Guid::parse(std::string_view text, Guid& guid) {
  // After the braces, only 36 characters with dashes or 32 without are accepted.
  if (text.size() >= 2 && text.front() == '{' && text.back() == '}') text = text.substr(1, text.size() - 2);
  const bool hasDashes = text.size() == 36;
  if (!hasDashes && text.size() != 32) return false;
  Guid read;
  size_t digits = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (hasDashes && (i == 8 || i == 13 || i == 18 || i == 23)) {
      if (c != '-') return false;
      continue;
    }
    const int value = c >= '0' && c <= '9'   ? c - '0'
                      : c >= 'a' && c <= 'f' ? c - 'a' + 10
                      : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                             : -1;
    if (value < 0) return false;
    // The first digit of a pair ends up in the high half: "a7" gives 0x0a, then 0xa7.
    read.bytes[digits / 2] = static_cast<uint8_t>(read.bytes[digits / 2] << 4 | value);
    ++digits;
  }
  // Written only now, so a failed parse leaves the caller's value alone.
  guid = read;
  return true;
}

std::string Guid::text() const {
  static constexpr char digits[] = "0123456789abcdef";
  std::string text;
  text.reserve(36);
  for (size_t i = 0; i < bytes.size(); ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    text += digits[bytes[i] >> 4];
    text += digits[bytes[i] & 15];
  }
  return text;
}

std::array<uint8_t, 16> Guid::storedBytes() const {
  const auto& b = bytes;
  // Reverses the first three fields, of 4, 2 and 2 bytes, and keeps the last eight bytes.
  return {b[3], b[2], b[1], b[0], b[5], b[4], b[7], b[6], b[8], b[9], b[10], b[11], b[12], b[13], b[14], b[15]};
}

Guid Guid::fromStoredBytes(const std::array<uint8_t, 16>& mixed) {
  Guid guid{mixed};
  guid.bytes = guid.storedBytes();  // swapping the bytes again restores them
  return guid;
}

}  // namespace base
