// Random numbers for game rules that must be the same on every device and on the server, bit for bit. Not for secrets.
// Visual effects and delays use base::random().
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace sdk {

class Xorshift1024Star {
 public:
  Xorshift1024Star();  // seeded from the clock
  explicit Xorshift1024Star(uint64_t seed);
  // A 32-bit seed is sign-extended.
  explicit Xorshift1024Star(int32_t seed) : Xorshift1024Star(static_cast<uint64_t>(static_cast<int64_t>(seed))) {}

  uint64_t NextValue();
  int32_t Range(int32_t min, int32_t max);  // `max` excluded; a range of one value uses no random number
  float Range(float min, float max);        // may round up to `max`

  // 132 bytes: sixteen words and the index, little-endian. Throws OutOfRange for too few bytes or a wrong index.
  std::string WriteInternalState() const;
  void ReadInternalState(std::string_view& bytes);

 private:
  std::array<uint64_t, 16> state_;
  int32_t index_ = 0;
};

}  // namespace sdk
