// Waits for other threads or sockets. If nothing comes, the test fails and names the waiting line, instead of hanging.
// The longest correct wait takes a few seconds on a busy machine.
#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>
#include <concepts>
#include <cstdio>
#include <string>
#include <thread>

#include "base/error/error.h"

namespace kit {

// The last parameter of all functions that wait in a test: `Place place = Place::current()`.
struct Place {  // clang 14 lacks std::source_location
  const char* file;
  int line;
  static constexpr Place current(const char* file = __builtin_FILE(), int line = __builtin_LINE()) {
    return {file, line};
  }
  std::string text() const { return std::string(file) + ":" + std::to_string(line); }
};

// For custom loops: `for (const WaitLimit limit(place); !reached(); limit.check()) …`
class WaitLimit {
 public:
#ifdef CITY_SANITIZED
  static constexpr std::chrono::minutes kMaxWait{10};
#else
  static constexpr std::chrono::minutes kMaxWait{1};
#endif
  explicit WaitLimit(Place place, std::string (*situation)() = nullptr) : place_(place), situation_(situation) {}
  void check() const {
    const auto now = std::chrono::steady_clock::now();
    if (now < reportAt_) return;
    if (now > endsAt_) {
      hasFailed_ = true;
      throw base::BadOperation("What the test waits for at " + place_.text() + " never came." +
                               (situation_ ? " " + situation_() : ""));
    }
    std::fprintf(stderr, "Still waiting at %s\n", place_.text().c_str());
    reportAt_ = endsAt_;
  }

 private:
  const Place place_;
  std::string (*const situation_)();  // a sentence for the error
  // The program has failed anyway: its other tests must not wait as long for the same fault.
  static inline std::atomic<bool> hasFailed_ = false;
  const std::chrono::steady_clock::time_point begunAt_ = std::chrono::steady_clock::now(),
                                              endsAt_ = begunAt_ + (hasFailed_ ? std::chrono::seconds(20) : kMaxWait);
  mutable std::chrono::steady_clock::time_point reportAt_ = begunAt_ + (endsAt_ - begunAt_) / 2;
};

template <class Reached, std::invocable Step>
void waitUntil(Reached&& reached, Step&& step, Place place = Place::current()) {
  for (const WaitLimit limit(place); !reached(); limit.check()) {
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
