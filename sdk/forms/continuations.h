// Callbacks behind a task, for programs that have no function that could wait. Whoever has one says `co_await`.
//
//   CallbackOrLogErrors(fetch(id), log, "fetch the profile", [](const Task<Profile>& task) { show(task.value()); });
//
// A callback gets the ended task, inside its completion and on that thread; at once when the task has ended already. It
// may return nothing, a value or a further task, whose end the chain then takes over. A fault is passed on by its first
// error only.
#pragma once

#include "sdk/core/result.h"
#include "sdk/tasks/task.h"

namespace sdk {

namespace detail {

template <class R>
struct Flat {
  using Value = R;
};
template <class U>
struct Flat<Task<U>> {
  using Value = U;
};
template <class F, class T>
using ChainOf = Task<typename Flat<std::invoke_result_t<F&, const Task<T>&>>::Value>;

template <class T, class F>
ChainOf<F, T> chain(Task<T> task, F callback) {
  co_await AtEnd(task);
  if constexpr (base::isTask<std::invoke_result_t<F&, const Task<T>&>>) {
    const auto next = callback(task);
    if (!next) throw base::NoObject("A callback returned no task.");
    co_return co_await next.inlined();
  } else {
    co_return callback(task);
  }
}

// Ends `target` as `source` has ended. Another type of value, or none, gives the default.
template <class T, class S>
void copyEnd(const TaskSource<T>& target, const Task<S>& source) {
  target.complete([&]() -> T {
    if constexpr (std::is_same_v<T, S>) {
      return source.value();
    } else {
      source.value();  // throws what went wrong
      return T();
    }
  });
}

}  // namespace detail

// Runs the callback however the task ended.
template <class T, class F>
auto Callback(const Task<T>& task, F callback) {
  if (!task) throw base::NoObject("There is no task to wait for.");
  return detail::chain(task, std::move(callback));
}

// Runs the callback only when the task ran to completion; a fault or cancellation is passed on.
template <class T, class F>
auto CallbackOrForwardErrors(const Task<T>& task, F callback) {
  return Callback(task, [callback = std::move(callback)](const Task<T>& ended) mutable {
    ended.value();  // throws what went wrong
    return callback(ended);
  });
}
template <class T, class F>
auto CallbackAndForwardErrors(const Task<T>& task, F callback) {
  return CallbackOrForwardErrors(task, std::move(callback));
}

// As `CallbackOrForwardErrors`, and every fault, cancellation and failure of the callback is logged under a name for
// the task.
template <class T, class F>
auto CallbackOrLogErrors(const Task<T>& task, Logger& logger, std::string loggedIfErrors, F callback) {
  const auto logged = std::make_shared<bool>(false);
  const auto chain = Callback(task, [&logger, name = std::move(loggedIfErrors), logged,
                                     callback = std::move(callback)](const Task<T>& ended) mutable {
    try {
      *logged = !WentWell(ended, logger, name);  // before those who wait go on
      ended.value();
      return callback(ended);
    } catch (...) {
      if (!*logged) logger.Error(std::current_exception(), "Callback for task '{0}' has faulted.", name);
      *logged = true;
      throw;
    }
  });
  chain.onEnd([chain, logged] {
    if (*logged) (void)chain.errors();  // so nobody needs to report it again
  });
  return chain;
}

// For tasks of a Result: one that reports failure is logged, skips the callback and ends as a `false`.
template <class R, class F>
Task<bool> CallbackOrLogIfUnsuccessful(const Task<R>& task, Logger& logger, std::string loggedIfErrors, F successful) {
  static_assert(std::is_base_of_v<Result<>, R>);
  const Task<bool> successes =
      CallbackOrLogErrors(task, logger, loggedIfErrors, [&logger, loggedIfErrors](const Task<R>& ended) {
        const bool success = ended.value().IsSuccessful();
        if (!success) {
          logger.Error("Task '{0}' has completed, but with unsuccessful result. {1}", loggedIfErrors,
                       ended.value().ErrorInfo() ? ended.value().ErrorInfo()->ToString() : "");
        }
        return success;
      });
  const Task<bool> chain = [](Task<R> task, Task<bool> successes, F successful) -> Task<bool> {
    const bool success = co_await successes.inlined();
    if (!success) co_return false;
    const auto called = Callback(task, std::move(successful));
    co_await called.inlined();
    co_return true;
  }(task, successes, std::move(successful));
  chain.onEnd([chain] { (void)chain.errors(); });
  return chain;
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

// Copies the end of a finished task into a source that nobody has ended; throws BadOperation otherwise.
template <class T, class S>
void MarshalResults(const TaskSource<T>& targetCompletionSource, const Task<S>& srcTask) {
  if (!srcTask.ended()) throw base::BadOperation("The source task was not completed");
  if (targetCompletionSource.task().ended()) throw base::BadOperation("The target task was completed already");
  detail::copyEnd(targetCompletionSource, srcTask);
}

// Lets the end of a chain also end a source of the caller's, unless that has ended; answers the source's task. A plain
// task that went well is a `true`.
template <class T, class S>
Task<T> EndInto(const TaskSource<T>& targetCompletionSource, const Task<S>& chain) {
  chain.onEnd([targetCompletionSource, chain] {
    if constexpr (std::is_same_v<T, bool> && std::is_void_v<S>) {
      if (chain.done()) return void(targetCompletionSource.tryDone(true));
    }
    detail::copyEnd(targetCompletionSource, chain);
  });
  return targetCompletionSource.task();
}

// The chains from above that also end such a source.
template <class T, class V, class F>
Task<V> CallbackOrForwardErrors(const Task<T>& task, const TaskSource<V>& targetCompletionSource, F callback) {
  return EndInto(targetCompletionSource, CallbackOrForwardErrors(task, std::move(callback)));
}
template <class T, class V, class F>
Task<V> CallbackAndForwardErrors(const Task<T>& task, const TaskSource<V>& targetCompletionSource, F callback) {
  return CallbackOrForwardErrors(task, targetCompletionSource, std::move(callback));
}
template <class T, class V, class F>
Task<V> CallbackOrLogErrors(const Task<T>& task, Logger& logger, std::string loggedIfErrors,
                            const TaskSource<V>& targetCompletionSource, F callback) {
  return EndInto(targetCompletionSource,
                 CallbackOrLogErrors(task, logger, std::move(loggedIfErrors), std::move(callback)));
}
template <class R, class F>
Task<bool> CallbackOrLogIfUnsuccessful(const Task<R>& task, Logger& logger, std::string loggedIfErrors,
                                       const TaskSource<bool>& targetCompletionSource, F successful) {
  return EndInto(targetCompletionSource,
                 CallbackOrLogIfUnsuccessful(task, logger, std::move(loggedIfErrors), std::move(successful)));
}

}  // namespace sdk
