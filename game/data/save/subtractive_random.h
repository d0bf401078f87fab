// The seeded random generator for a city's looks: the same salt gives the same sequence on every device.
#pragma once

#include <array>
#include <cstdint>

namespace game {

class SubtractiveRandom {
 public:
  explicit SubtractiveRandom(int32_t seed);
  int32_t Next();  // 0 to 2147483646

 private:
  std::array<int32_t, 56> table_{};
  int a_ = 0, b_ = 21;
};

}  // namespace game
