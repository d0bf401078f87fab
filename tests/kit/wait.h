// Waits for what other threads or sockets bring about. A minute of its own work without it, or two by the clock on the
// wall, is a failure and not a test that hangs.
#pragma once

#include <chrono>
#include <ctime>
#include <thread>

#include "base/error/error.h"

namespace kit {

template <class Reached, class Step>
void waitUntil(Reached&& reached, Step&& step) {
  const auto worked = [] {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec;
  };
#ifdef CITY_SANITIZED
  constexpr std::chrono::minutes kLongest{20};
#else
  constexpr std::chrono::minutes kLongest{2};
#endif
  const auto end = worked() + 60;
  const auto latest = std::chrono::steady_clock::now() + kLongest;
  while (!reached()) {
    if (worked() > end || std::chrono::steady_clock::now() > latest)
      throw base::BadOperation("What the test waits for never came.");
    step();
    std::this_thread::yield();
  }
}
template <class Reached>
void waitUntil(Reached&& reached) {
  waitUntil(reached, [] {});
}

}  // namespace kit
