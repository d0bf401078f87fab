// Random numbers from 0 to 1, always the same for the same seed. Another generator would change the looks.
#pragma once

#include <cstdint>

namespace content {

class Dice {
 public:
  explicit Dice(uint64_t seed) : state_(seed) {}
  double operator()() {
    state_ = state_ * 6364136223846793005ull + 1442695040888963407ull;
    return static_cast<double>(state_ >> 40) / static_cast<double>(1 << 24);
  }

 private:
  uint64_t state_;
};

}  // namespace content
