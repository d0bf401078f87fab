// The SDK uses the tasks of base/tasks/task.h. This adds logging of failed tasks.
#pragma once

#include <string>

#include "base/tasks/task.h"
#include "base/tasks/when_ended.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

using base::Task;
using base::TaskSource;

// Continues when a task has ended, in whatever way, and never throws; check the task itself.
//
//   co_await WaitForEnd(sending);
//   if (!sending.succeeded()) …
template <class T>
auto WaitForEnd(const Task<T>& task) {
  return base::whenEnded(task).inlined();
}

// For tasks whose result is not used: logs every error, later and on the thread pool.
void LogFaults(std::vector<std::exception_ptr> errors);
template <class T>
void LogExceptions(const Task<T>& task) {
  task.onEnd([task] {
    if (task.outcome() != base::Outcome::Faulted) return;
    const auto errors = task.errors();
    LogFaults({errors.begin(), errors.end()});
  });
}

// `CheckSucceeded` returns whether a finished task succeeded; if not, it also logs why, with this name for the task.
void LogFailure(Logger& log, std::string_view name, std::span<const std::exception_ptr> errors);
template <class T>
bool CheckSucceeded(const Task<T>& task, Logger& log, std::string_view name) {
  if (!task.succeeded()) LogFailure(log, name, task.errors());
  return task.succeeded();
}

}  // namespace sdk
