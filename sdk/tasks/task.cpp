/*
 * Logs the errors of failed tasks, on the thread pool or directly in the caller.
 */
#include "sdk/tasks/task.h"

#include "base/tasks/pool.h"

namespace sdk {

void LogFaults(std::vector<std::exception_ptr> errors) {
  base::Pool::post([errors = std::move(errors)] {
    for (const auto& error : errors) Log<Task<>>::Error(DescribeError(error));
  });
}

void LogFailure(Logger& log, std::string_view name, std::span<const std::exception_ptr> errors) {
  // No errors means cancelled; of several, only the first is logged.
  if (errors.empty()) return log.Warn("Task '{0}' has been canceled.", name);
  log.Error(errors.front(), "Task '{0}' has faulted.", name);
}

}  // namespace sdk
