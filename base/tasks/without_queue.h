// While this object lives, coroutines that wait on this thread resume on the pool, like those of a thread without a
// queue.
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
  const std::shared_ptr<LoopQueue> previousQueue_;
};

}  // namespace base
