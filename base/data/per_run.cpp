/*
 * Keeps a locked list of clearing functions: each PerRun adds one when its value is created, and
 * `endRun` takes them from the back until none is left.
 */
#include "base/data/per_run.h"

#include <vector>

namespace base {
namespace {

struct EndCalls {
  std::mutex lock;
  std::vector<std::function<void()>> list;
};

EndCalls& endCalls() {
  static EndCalls* endCalls = new EndCalls;  // outlives every other static
  return *endCalls;
}

}  // namespace

namespace detail {
void atEndOfRun(std::function<void()> clear) {
  std::lock_guard guard(endCalls().lock);
  endCalls().list.push_back(std::move(clear));
}
}  // namespace detail

void endRun() {
  for (;;) {
    std::function<void()> clear;
    {
      std::lock_guard guard(endCalls().lock);
      if (endCalls().list.empty()) return;
      clear = std::move(endCalls().list.back());
      endCalls().list.pop_back();
    }
    // Runs without the lock, because destructors may use another PerRun, which registers here; the
    // loop then clears that one as well.
    clear();
  }
}

}  // namespace base
