#include "base/tasks/lock.h"

namespace base {

Hold AsyncLock::hold(std::shared_ptr<Core> core) {
  return Hold([core = std::move(core)] {
    std::optional<TaskSource<Hold>> next;
    {
      std::lock_guard guard(core->lock);
      if (core->waiting.empty()) {
        core->taken = false;
        return;
      }
      next = std::move(core->waiting.front());
      core->waiting.pop_front();
    }
    // If the waiting coroutine is gone, the hold dies with the task and the next one gets its turn.
    next->tryDone(hold(core));
  });
}

Task<Hold> AsyncLock::take() {
  TaskSource<Hold> source;
  {
    std::lock_guard guard(core_->lock);
    if (core_->taken) {
      core_->waiting.push_back(source);
      return source.task();
    }
    core_->taken = true;
  }
  source.tryDone(hold(core_));
  return source.task();
}

bool AsyncLock::taken() const {
  std::lock_guard guard(core_->lock);
  return core_->taken;
}

}  // namespace base
