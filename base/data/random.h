// Random numbers that are the same on every platform for the same seed. An empty range gives its lower bound.
#pragma once

#include <cstddef>
#include <cstdint>

namespace base {

class Random {
 public:
  explicit Random(uint64_t seed);
  uint64_t next();
  int32_t between(int32_t from, int32_t to);                                                           // `to` excluded
  float between(float from, float to);                                                                 // both included
  size_t index(size_t count) { return static_cast<size_t>(between(0, static_cast<int32_t>(count))); }  // below `count`
  double unit();  // 0 included, 1 excluded

 private:
  uint64_t state_[4];
};

// The generator of the calling thread, seeded from the system: for looks and delays, never for game rules.
Random& random();

void randomBytes(void* to, size_t count);  // unpredictable, for tokens and ids; at most 256

}  // namespace base
