#include "base/io/idle.h"

#include <atomic>
#include <chrono>
#include <thread>

#include "base/io/http.h"
#include "base/tasks/pool.h"

namespace base {

static std::atomic<int> lateResponses{0};

Hold expectLateResponse() {
  ++lateResponses;
  return Hold([] { --lateResponses; });
}

void waitUntilIdle() {
  constexpr int kMaxPauses = 300'000;  // together half a minute, on a busy machine more
  Pool::waitUntilIdle();
  for (int pauses = 0; openHttpRequests() > lateResponses; ++pauses) {
    // Only the game's time can end these requests, at their time limits: the next steps must not wait for them again.
    if (pauses == kMaxPauses) return ignoreOpenHttpRequests();
    std::this_thread::sleep_for(std::chrono::microseconds(50));
    Pool::waitUntilIdle();
  }
}

}  // namespace base
