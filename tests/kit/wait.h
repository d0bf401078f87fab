// Waits for what other threads or sockets bring about. A minute without it is a failure and not a test that hangs.
#pragma once

#include <chrono>
#include <thread>

#include "base/error/error.h"

namespace kit {

template <class Reached, class Step>
void waitUntil(Reached&& reached, Step&& step) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  while (!reached()) {
    if (std::chrono::steady_clock::now() > end) throw base::BadOperation("What the test waits for never came.");
    step();
    std::this_thread::yield();
  }
}
template <class Reached>
void waitUntil(Reached&& reached) {
  waitUntil(reached, [] {});
}

}  // namespace kit
