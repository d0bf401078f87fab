// The SDK waits as everybody does (base/tasks/task.h). Here is what it adds: the log hears of tasks that fail.
#pragma once

#include <string>

#include "base/tasks/task.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

using base::Task;
using base::TaskSource;

// Goes on inside the completion of a task, however that was, and throws nothing: the task itself tells.
//
//   co_await AtEnd(sending);
//   if (!sending.done()) …
template <class T>
auto AtEnd(const Task<T>& task) {
  TaskSource<> ended;
  const Task<> waiting = ended.task();
  task.onEnd([ended = std::move(ended)] { ended.tryDone(); });
  return waiting.inlined();
}

// For tasks that nobody waits for: logs every error, later and on the pool.
void logFaults(std::vector<std::exception_ptr> errors);
template <class T>
void LogExceptions(const Task<T>& task) {
  task.onEnd([task] {
    if (task.end() != base::End::Faulted) return;
    const auto errors = task.errors();
    logFaults({errors.begin(), errors.end()});
  });
}

// Whether an ended task ran to completion. If not, the log tells why, and calls the task by this name.
void logFailure(Logger& log, std::string_view name, std::span<const std::exception_ptr> errors);
template <class T>
bool WentWell(const Task<T>& task, Logger& log, std::string_view name) {
  if (!task.done()) logFailure(log, name, task.errors());
  return task.done();
}

}  // namespace sdk
