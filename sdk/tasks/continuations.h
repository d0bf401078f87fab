// Chains of callbacks behind a task. Every callback runs inside the completion of the task before it, on that thread,
// or at once when the task has ended already; a dispatcher brings work to another thread.
//
//   CallbackOrLogErrors(fetch(id), log, "fetch the profile", [](const Task<Profile>& task) { show(task.value()); });
//
// A callback gets the ended task. It may return nothing, a value or a further task, whose end the chain then takes
// over. A fault is passed on by its first error only.
#pragma once

#include <string>

#include "base/tasks/task.h"
#include "sdk/core/result.h"

namespace sdk {

using base::Task;
using base::TaskSource;

namespace detail {

// What to do when the task before did not run to completion.
enum class IfFailed { Run, Forward, Log };

struct ChainLog {
  Logger* log = nullptr;
  std::string name;
  void cancelled() const;
  void faulted(const std::exception_ptr& error) const;
  void callbackFaulted(const std::exception_ptr& error) const;
  void unsuccessful(const Result<>& result) const;
};

template <class R>
struct Flat {
  using Value = R;
};
template <class U>
struct Flat<Task<U>> {
  using Value = U;
};

// Copies how `from` ended.
template <class T, class S>
void finish(const TaskSource<T>& target, const Task<S>& from) {
  if (from.end() == base::End::Cancelled) {
    target.tryCancel();
  } else if (from.end() == base::End::Faulted) {
    target.tryFault(from.errors().front());
  } else if constexpr (std::is_void_v<T>) {
    target.tryDone();
  } else if constexpr (std::is_same_v<T, S>) {
    target.tryDone(from.value());
  } else if constexpr (std::is_default_constructible_v<T>) {
    target.tryDone(T());
  } else {
    target.tryFault(std::make_exception_ptr(base::WrongType("The task has no value for the one that waits.")));
  }
}

// Ends `source` with what the callback returns; what it throws becomes the fault.
template <class U, class F, class T>
void run(const TaskSource<U>& source, F& callback, const Task<T>& task, const ChainLog& log) {
  using R = std::invoke_result_t<F&, const Task<T>&>;
  try {
    if constexpr (base::isTask<R>) {
      const R next = callback(task);
      if (!next) throw base::NoObject("A callback returned no task.");
      next.onEnd([source, next] { finish(source, next); });
    } else if constexpr (std::is_void_v<R>) {
      callback(task);
      source.tryDone();
    } else {
      source.tryDone(callback(task));
    }
  } catch (...) {
    if (log.log) log.callbackFaulted(std::current_exception());  // before those who wait go on
    source.tryFault(std::current_exception());
    if (log.log) (void)source.task().errors();  // logged, so nobody needs to report it again
  }
}

template <class T, class F>
auto chain(const Task<T>& task, IfFailed policy, ChainLog log, F callback) {
  using U = typename Flat<std::invoke_result_t<F&, const Task<T>&>>::Value;
  if (!task) throw base::NoObject("There is no task to wait for.");
  TaskSource<U> source;
  const Task<U> result = source.task();
  task.onEnd([task, policy, log = std::move(log), callback = std::move(callback), source]() mutable {
    if (policy != IfFailed::Run && !task.done()) {
      if (policy == IfFailed::Log) {
        task.end() == base::End::Cancelled ? log.cancelled() : log.faulted(task.errors().front());
      }
      finish(source, task);
      if (policy == IfFailed::Log) (void)source.task().errors();
      return;
    }
    run(source, callback, task, log);
  });
  return result;
}

}  // namespace detail

// Runs the callback however the task ended.
template <class T, class F>
auto Callback(const Task<T>& task, F callback) {
  return detail::chain(task, detail::IfFailed::Run, {}, std::move(callback));
}

// Runs the callback only when the task ran to completion; a fault or cancellation is passed on.
template <class T, class F>
auto CallbackOrForwardErrors(const Task<T>& task, F callback) {
  return detail::chain(task, detail::IfFailed::Forward, {}, std::move(callback));
}

// The same, and every fault, cancellation and failure of the callback is logged under a name for the task.
template <class T, class F>
auto CallbackOrLogErrors(const Task<T>& task, Logger& logger, std::string loggedIfErrors, F callback) {
  return detail::chain(task, detail::IfFailed::Log, {&logger, std::move(loggedIfErrors)}, std::move(callback));
}

// Copies the end of a finished task into a source that nobody has ended; throws BadOperation otherwise. Another type of
// value, or none, gives the default.
template <class T, class S>
void MarshalResults(const TaskSource<T>& targetCompletionSource, const Task<S>& srcTask) {
  if (!srcTask.ended()) throw base::BadOperation("The source task was not completed");
  if (targetCompletionSource.task().ended()) throw base::BadOperation("The target task was completed already");
  detail::finish(targetCompletionSource, srcTask);
}

// Lets the end of a chain also end a source of the caller's, unless that has ended; answers the source's task.
template <class T, class S>
Task<T> EndInto(const TaskSource<T>& targetCompletionSource, const Task<S>& chain) {
  chain.onEnd([targetCompletionSource, chain] { detail::finish(targetCompletionSource, chain); });
  return targetCompletionSource.task();
}

// For tasks of a Result: one that reports failure is logged, skips the callback and counts as an ordinary end.
template <class R, class F>
Task<> CallbackOrLogIfUnsuccessful(const Task<R>& task, Logger& logger, std::string loggedIfErrors, F successful) {
  static_assert(std::is_base_of_v<Result<>, R>);
  const detail::ChainLog log{&logger, loggedIfErrors};
  TaskSource<> source;
  const Task<> result = source.task();
  task.onEnd([task, log, source, successful = std::move(successful)]() mutable {
    if (!task.done()) {
      task.end() == base::End::Cancelled ? log.cancelled() : log.faulted(task.errors().front());
      detail::finish(source, task);
    } else if (!task.value().IsSuccessful()) {
      log.unsuccessful(task.value());
      source.tryDone();
    } else {
      const auto ended = detail::chain(task, detail::IfFailed::Run, {}, std::move(successful));
      ended.onEnd([source, ended] {
        detail::finish(source, ended);
        (void)source.task().errors();
      });
      return;
    }
    (void)source.task().errors();
  });
  return result;
}

// Logs a fault or cancellation and passes the task's end on. A Result counts as looked at.
template <class T>
Task<T> LogIfAnyErrors(const Task<T>& task, Logger& logger, std::string loggedIfErrors) {
  return CallbackOrLogErrors(task, logger, std::move(loggedIfErrors), [](const Task<T>& ended) {
    if constexpr (std::is_base_of_v<Result<>, T>) ended.value().PreventUncheckedError();
    return ended;
  });
}

template <class T>
Task<T> SynchronousUnwrap(const Task<Task<T>>& task) {
  return CallbackOrForwardErrors(task, [](const Task<Task<T>>& outer) { return outer.value(); });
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

}  // namespace sdk
