// Threads for work that must not hold up a frame.
#pragma once

#include "base/tasks/task.h"
#include "base/tasks/thread_queue.h"

namespace base {

class Pool {
 public:
  static void post(Job job);

  // Runs `work` on the pool; its result or exception becomes that of the task. A task that it returns is joined.
  template <class F>
  static auto run(F work) {
    using R = std::invoke_result_t<F&>;
    if constexpr (isTask<R>) {
      TaskSource<typename R::Value> source;
      post([source, work = std::move(work)]() mutable {
        try {
          source.follow(work());
        } catch (const Cancelled&) {
          source.tryCancel();
        } catch (...) {
          source.tryFault(std::current_exception());
        }
      });
      return source.task();
    } else {
      TaskSource<R> source;
      post([source, work = std::move(work)]() mutable { source.complete(work); });
      return source.task();
    }
  }

  // Waits until no work is queued or running: tests and the end of the program.
  static void settle();
};

}  // namespace base
