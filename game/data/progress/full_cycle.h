// Draws from 0 to `maxValue` - 1, in which every run of `maxValue` draws contains each value once. The state is only
// the seed and the number of draws, so the device and the server draw the same.
//
// Each draw steps ahead by the same number, back at the start after the end. A prime that doesn't divide `maxValue`
// meets every value before it repeats one; another prime in the next run gives another order.
#pragma once

#include <cstdint>
#include <vector>

namespace game {

class FullCycle {
 public:
  static constexpr int32_t DefaultDist = 1;

  // Throws BadOperation when there is no prime to step with, OutOfRange for a negative seed that leads to none.
  FullCycle(int32_t seed, int32_t maxValue, int32_t useCount);

  int32_t NextInt(int32_t dist = DefaultDist) { return LCG(dist, current_, useCount_, prime_); }
  int32_t PeekInt(int32_t dist = DefaultDist) const;
  int32_t LCG(int32_t dist, int32_t& current, int32_t& useCount, int32_t& prime) const;  // one step on the given state
  int32_t UseCount() const { return useCount_; }                                         // draws within the present run
  int32_t MaxValue() const { return maxValue_; }
  int32_t Seed() const { return seed_; }
  int32_t Current() const { return current_; }  // where the present run ends

  static const std::vector<int32_t>& GetPrimes(int32_t number);  // cached
  static bool IsPrime(int32_t number);

 private:
  int32_t primeAt(int32_t index) const;

  int32_t seed_, maxValue_;
  const std::vector<int32_t>* primes_;
  int32_t current_;
  int32_t useCount_;
  int32_t prime_;
};

}  // namespace game
