/*
 * Writes the log lines for tasks that end badly: ChainLog words those of the callback chains,
 * while logFaults reports errors that no chain has handled.
 */
#include "sdk/tasks/continuations.h"

#include "base/tasks/pool.h"

namespace sdk {
namespace detail {

void ChainLog::cancelled() const { log->Warn("Task '{0}' has been canceled.", name); }
void ChainLog::faulted(const std::exception_ptr& error) const { log->Error(error, "Task '{0}' has faulted.", name); }
void ChainLog::callbackFaulted(const std::exception_ptr& error) const {
  log->Error(error, "Callback for task '{0}' has faulted.", name);
}
void ChainLog::unsuccessful(const Result<>& result) const {
  log->Error("Task '{0}' has completed, but with unsuccessful result. {1}", name, result.ErrorInfo()->ToString());
}

}  // namespace detail

// The job owns the vector, so the caller may return before the pool gets to it.
void logFaults(std::vector<std::exception_ptr> errors) {
  base::Pool::post([errors = std::move(errors)] {
    for (const auto& error : errors) Log<Task<>>::Error(fullText(error));
  });
}

}  // namespace sdk
