#include "base/io/quiet.h"

#include <atomic>
#include <chrono>
#include <thread>

#include "base/io/http.h"
#include "base/tasks/pool.h"

namespace base {

static std::atomic<int> later{0};

Hold answerLater() {
  ++later;
  return Hold([] { --later; });
}

void awaitQuiet() {
  constexpr int kMostPauses = 300'000;  // together half a minute, on a busy machine more
  Pool::settle();
  for (int pauses = 0; httpUnderWay() > later; ++pauses) {
    // Only the game's time can end these requests, at their time limits: the next steps must not wait for them again.
    if (pauses == kMostPauses) return uncountHttpUnderWay();
    std::this_thread::sleep_for(std::chrono::microseconds(50));
    Pool::settle();
  }
}

}  // namespace base
