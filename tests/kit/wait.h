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

template <class Reached, std::invocable Step>
void waitUntil(Reached&& reached, Step&& step, Place place = Place::current()) {
#ifdef CITY_SANITIZED
  constexpr std::chrono::minutes kLongest{20};
#else
  constexpr std::chrono::minutes kLongest{5};
#endif
  const auto latest = std::chrono::steady_clock::now() + kLongest;
  while (!reached()) {
    if (std::chrono::steady_clock::now() > latest)
      throw base::BadOperation("What the test waits for at " + std::string(place.file_name()) + ":" +
                               std::to_string(place.line()) + " never came.");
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
