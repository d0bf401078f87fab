// A lock that is awaited instead of blocking. Not re-entrant. On release the first waiter owns it at once, so none can
// overtake; it resumes through its queue.
//
//   auto turn = lock.take();
//   const Hold hold = co_await within(life, turn);
#pragma once

#include <deque>
#include <memory>

#include "base/data/hold.h"
#include "base/tasks/task.h"

namespace base {

class AsyncLock {
 public:
  Task<Hold> take();
  bool taken() const;

 private:
  struct Core {
    SpinLock lock;
    bool taken = false;
    std::deque<TaskSource<Hold>> waiting;
  };
  static Hold hold(std::shared_ptr<Core> core);
  std::shared_ptr<Core> core_ = std::make_shared<Core>();
};

}  // namespace base
