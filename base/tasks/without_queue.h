// While it lives, functions that wait on this thread go on on the pool, like those of a thread that has no queue.
#pragma once

#include <memory>

namespace base {

class LoopQueue;

class WithoutQueue {
 public:
  WithoutQueue();
  ~WithoutQueue();
  WithoutQueue(const WithoutQueue&) = delete;

 private:
  const std::shared_ptr<LoopQueue> kept_;
};

}  // namespace base
