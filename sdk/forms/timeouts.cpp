/*
 * Blocks the calling thread until a callback reports the end or the time runs out.
 */
#include "sdk/forms/timeouts.h"

#include <condition_variable>
#include <mutex>

namespace sdk {

void waitFor(const std::function<void(base::Job)>& onEnd, base::TimeSpan timeout) {
  struct Gate {
    std::mutex lock;
    std::condition_variable opened;
    bool open = false;
  };
  // Shared with the callback, which may still run after a timeout has ended this function.
  const auto gate = std::make_shared<Gate>();
  onEnd([gate] {
    const std::lock_guard guard(gate->lock);
    gate->open = true;
    gate->opened.notify_all();
  });
  std::unique_lock guard(gate->lock);
  // 25 ticks wait 2 microseconds. The predicate covers an end before the wait and spurious
  // wakeups.
  gate->opened.wait_for(guard, std::chrono::microseconds(timeout.ticks / 10), [&] { return gate->open; });
}

}  // namespace sdk
