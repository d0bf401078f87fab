// Waits for what other threads or sockets bring about. A minute of its own work without it is a failure and not a test
// that hangs; on a busy machine that takes as long as it must.
#pragma once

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
  const auto end = worked() + 60;
  while (!reached()) {
    if (worked() > end) throw base::BadOperation("What the test waits for never came.");
    step();
    std::this_thread::yield();
  }
}
template <class Reached>
void waitUntil(Reached&& reached) {
  waitUntil(reached, [] {});
}

}  // namespace kit
