// Threads for work that must not hold up a frame.
#pragma once

#include "base/tasks/task.h"
#include "base/tasks/thread_queue.h"

namespace base {

class Pool {
 public:
  static void post(Job job);
  // For work that blocks, for example on the network: it gets a thread of its own. The pool has few threads and also
  // runs the timers; if blocking work took them all, the game would freeze.
  static void postOnOwnThread(Job job);

  // Runs `work` on the pool; its result or exception becomes that of the task. If it returns a task, that one is
  // awaited.
  template <class F>
  static auto run(F work) {
    return runBy(&post, std::move(work));
  }
  template <class F>
  static auto runOnOwnThread(F work) {
    return runBy(&postOnOwnThread, std::move(work));
  }

  // Waits until no work is queued or running: tests and the end of the program.
  static void waitUntilIdle();

 private:
  template <class F>
  static auto runBy(void (*post)(Job), F work) {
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
};

}  // namespace base
