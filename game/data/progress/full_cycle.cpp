/*
 * Computes each draw from a start value, a prime step and the number of draws in the run. The
 * constructor picks the prime by the seed; LCG picks another whenever a run is used up.
 */
#include "game/data/progress/full_cycle.h"

#include <cmath>
#include <map>
#include <mutex>

#include "base/error/error.h"

namespace game {

// The members are set in the order of their declaration: GetPrimes throws for a `maxValue` of 0
// before `seed % maxValue` could divide by it, and primeAt finds primes_ already set.
FullCycle::FullCycle(int32_t seed, int32_t maxValue, int32_t useCount)
    : seed_(seed),
      maxValue_(maxValue),
      primes_(&GetPrimes(maxValue)),
      current_(seed % maxValue),
      useCount_(useCount),
      prime_(primeAt(seed)) {}

int32_t FullCycle::primeAt(int32_t index) const {
  const int32_t wrappedIndex = index % static_cast<int32_t>(primes_->size());
  if (wrappedIndex < 0) throw base::OutOfRange("A draw needs a seed of 0 or more.");
  return (*primes_)[static_cast<size_t>(wrappedIndex)];
}

int32_t FullCycle::LCG(int32_t dist, int32_t& current, int32_t& useCount, int32_t& prime) const {
  useCount += dist;
  if (useCount > maxValue_) {
    current = (useCount / maxValue_ + current) % maxValue_;
    useCount %= maxValue_;
    prime = primeAt(current);
  }
  // With `maxValue` 10, start 3 and prime 7, the draws are 0, 7, 4, 1, 8, 5, 2, 9, 6 and 3. The
  // eleventh starts a run from 4.
  return (current + prime * useCount) % maxValue_;
}

int32_t FullCycle::PeekInt(int32_t dist) const {
  FullCycle copy = *this;
  return copy.NextInt(dist);
}

const std::vector<int32_t>& FullCycle::GetPrimes(int32_t number) {
  static std::mutex lock;
  static std::map<int32_t, std::vector<int32_t>> primesByNumber;
  const std::lock_guard guard(lock);
  if (const auto found = primesByNumber.find(number); found != primesByNumber.end()) return found->second;
  std::vector<int32_t> primes;
  for (int32_t n = number / 3 + 1; n < number; ++n)
    if (IsPrime(n) && number % n != 0) primes.push_back(n);
  if (primes.empty()) throw base::BadOperation("No primes found in FullCycle for " + std::to_string(number));
  // A map never moves its entries, so the reference stays valid after the lock is released.
  return primesByNumber[number] = std::move(primes);
}

bool FullCycle::IsPrime(int32_t number) {
  const auto end = static_cast<int32_t>(std::sqrt(static_cast<double>(number))) + 1;
  for (int32_t i = 2; i < end; ++i)
    if (number % i == 0) return false;
  return true;
}

}  // namespace game
