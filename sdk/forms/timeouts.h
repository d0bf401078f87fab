// Two more waits with a timeout.
#pragma once

#include "sdk/tasks/task_util.h"

namespace sdk {

// The task itself if it ends in time, however it ends; cancelled on timeout.
template <class T>
Task<Task<T>> Timeout(Task<T> task, base::TimeSpan duration,
                      std::shared_ptr<ThreadDispatcherBase> threadDispatcher = nullptr) {
  if (duration.ticks <= 0) duration.ticks = 1;  // here, zero does not mean unlimited
  const Task<bool> waiting = EndsWithin(task, duration, std::move(threadDispatcher));
  return [](Task<T> task, Task<bool> waiting) -> Task<Task<T>> {
    const bool inTime = co_await waiting.inlined();
    if (!inTime) throw base::Cancelled("The time is up.");
    co_return task;
  }(std::move(task), waiting);
}

// The value if the task succeeds in time.
template <class T>
Task<std::optional<T>> WithTimeoutStruct(Task<T> task, base::TimeSpan timeout,
                                         std::optional<base::CancelSource> producer = std::nullopt) {
  return WithTimeout(std::move(task), timeout, std::move(producer));
}

// Blocks until the task ends or the timeout is over.
void waitFor(const std::function<void(base::Job)>& onEnd, base::TimeSpan timeout);
template <class T>
void SafeWait(const Task<T>& task, base::TimeSpan timeout) {
  waitFor([&](base::Job ended) { task.onEnd(std::move(ended)); }, timeout);
  (void)task.errors();
}

}  // namespace sdk
