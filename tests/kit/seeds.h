// Repeats a random test for several seeds, until one fails. CITY_SEED=7 repeats a failed one, CITY_ROUNDS=1000 runs
// that many; both together begin there.
//
//   kit::forSeeds(4, [](uint64_t seed) { ... });
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

namespace kit {

template <class Run>
void forSeeds(uint64_t rounds, Run run) {
  const auto numberFrom = [](const char* name, uint64_t otherwise) {
    const char* text = std::getenv(name);
    return text ? std::strtoull(text, nullptr, 10) : otherwise;
  };
  const uint64_t first = numberFrom("CITY_SEED", 1);
  const uint64_t end = first + numberFrom("CITY_ROUNDS", std::getenv("CITY_SEED") ? 1 : rounds);
  for (uint64_t seed = first; seed < end && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE("CITY_SEED=" + std::to_string(seed));
    run(seed);
    SUCCEED();  // for the watch in tests/main.cpp, which ends tests that hang
  }
}

}  // namespace kit
