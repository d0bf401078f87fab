// Task functions under further promised names.
#pragma once

#include <coroutine>

#include "base/tasks/pool.h"
#include "base/tasks/without_queue.h"
#include "sdk/forms/continuations.h"
#include "sdk/forms/work_line.h"

namespace sdk {

// The function gets the ended task, however it has ended.
template <class T, class F>
auto ContinueWithGeneric(const Task<T>& task, F continuationFunction) {
  return Callback(task, std::move(continuationFunction));
}

// `co_await SynchronizationContextRemover()`: the code after it no longer returns to the main thread. It continues
// immediately, and after its next wait on the thread pool.
struct SynchronizationContextRemover {
  SynchronizationContextRemover GetAwaiter() const { return *this; }
  bool IsCompleted() const { return !base::MainThread::exists() || !base::MainThread::isCurrent(); }
  void OnCompleted(base::Job continuation) const {
    const base::WithoutQueue away;
    continuation();
  }
  void GetResult() const {}

  bool await_ready() const { return IsCompleted(); }
  void await_suspend(std::coroutine_handle<> frame) const { OnCompleted(frame); }
  void await_resume() const { GetResult(); }
};

// Runs one task at a time, in the order of the calls. Not re-entrant: a task that waits for another `Lock` on the same
// lock never ends.
class TaskLock {
 public:
  template <class F>
  auto Lock(F creator) {
    const auto result = line_->enqueue(std::move(creator));
    line_->go();
    return result;
  }

 private:
  const std::shared_ptr<detail::WorkLine> line_ = std::make_shared<detail::WorkLine>();
};

// Promised classes with these functions.
namespace forms {
namespace QTaskExtensions = sdk;
struct TaskExceptionExtension {
  // Ends when all errors are logged; cancelled if there are none.
  template <class T>
  static Task<> LogExceptions(const Task<T>& task) {
    return Callback(task, [](const Task<T>& ended) {
      if (ended.outcome() != base::Outcome::Faulted) throw base::Cancelled("There is nothing to log.");
      const TaskSource<> logged;
      base::Pool::post([ended, logged] {
        for (const auto& error : ended.errors()) Log<Task<>>::Error(DescribeError(error));
        logged.tryDone();
      });
      return logged.task();
    });
  }
  template <class T>
  static void LogExceptionsVoid(const Task<T>& task) {
    LogExceptions(task);
  }
};
}  // namespace forms

}  // namespace sdk
