#include "game/data/progress/full_cycle.h"

#include <cmath>

#include "base/error/error.h"

namespace game {

FullCycle::FullCycle(int32_t seed, int32_t maxValue, int32_t useCount)
    : maxValue_(maxValue),
      primes_(GetPrimes(maxValue)),
      current_(seed % maxValue),
      useCount_(useCount),
      prime_(prime(seed)) {}

int32_t FullCycle::prime(int32_t index) const {
  const int32_t place = index % static_cast<int32_t>(primes_.size());
  if (place < 0) throw base::OutOfRange("A draw needs a seed of 0 or more.");
  return primes_[static_cast<size_t>(place)];
}

int32_t FullCycle::NextInt(int32_t dist) {
  useCount_ += dist;
  if (useCount_ > maxValue_) {
    current_ = (useCount_ / maxValue_ + current_) % maxValue_;
    useCount_ %= maxValue_;
    prime_ = prime(current_);
  }
  return (current_ + prime_ * useCount_) % maxValue_;
}

int32_t FullCycle::PeekInt(int32_t dist) const {
  FullCycle copy = *this;
  return copy.NextInt(dist);
}

std::vector<int32_t> FullCycle::GetPrimes(int32_t number) {
  std::vector<int32_t> primes;
  for (int32_t n = number / 3 + 1; n < number; ++n)
    if (IsPrime(n) && number % n != 0) primes.push_back(n);
  if (primes.empty()) throw base::BadOperation("No primes found in FullCycle for " + std::to_string(number));
  return primes;
}

bool FullCycle::IsPrime(int32_t number) {
  const auto end = static_cast<int32_t>(std::sqrt(static_cast<double>(number))) + 1;
  for (int32_t i = 2; i < end; ++i)
    if (number % i == 0) return false;
  return true;
}

}  // namespace game
