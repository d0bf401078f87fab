// Waits for what other threads or sockets bring about. What never comes is a failure, which names the place that
// waited, and not a test that hangs. How long that takes says nothing: a slow machine may need minutes for what is
// right.
#pragma once

#include <chrono>
#include <concepts>
#include <source_location>
#include <thread>

#include "base/error/error.h"

namespace kit {

// The last parameter of whatever waits for a test: `Place place = Place::current()`.
using Place = std::source_location;

// For loops of one's own: `for (const Patience patience(place); !reached(); patience.check()) …`
class Patience {
 public:
  explicit Patience(Place place) : place_(place) {}
  void check() const {
    if (std::chrono::steady_clock::now() < end_) return;
    throw base::BadOperation("What the test waits for at " + std::string(place_.file_name()) + ":" +
                             std::to_string(place_.line()) + " never came.");
  }

 private:
#ifdef CITY_SANITIZED
  static constexpr std::chrono::minutes kLongest{20};
#else
  static constexpr std::chrono::minutes kLongest{5};
#endif
  const Place place_;
  const std::chrono::steady_clock::time_point end_ = std::chrono::steady_clock::now() + kLongest;
};

template <class Reached, std::invocable Step>
void waitUntil(Reached&& reached, Step&& step, Place place = Place::current()) {
  for (const Patience patience(place); !reached(); patience.check()) {
    step();
    std::this_thread::yield();
  }
}
template <class Reached>
void waitUntil(Reached&& reached, Place place = Place::current()) {
  waitUntil(
      reached, [] {}, place);
}

}  // namespace kit
