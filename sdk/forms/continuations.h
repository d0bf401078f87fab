// Callbacks for the end of a task, for code that cannot use coroutines. In coroutines, use `co_await`.
//
//   CallbackOrLogErrors(fetch(id), log, "fetch the profile", [](const Task<Profile>& task) { show(task.value()); });
//
// A callback gets the finished task, on the thread that completes it, or immediately if the task has already ended. It
// may return nothing, a value or another task, whose result the chain then takes over. Of several errors only the first
// is passed on.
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
  co_await WaitForEnd(task);
  if constexpr (base::isTask<std::invoke_result_t<F&, const Task<T>&>>) {
    const auto next = callback(task);
    if (!next) throw base::NoObject("A callback returned no task.");
    co_return co_await next.inlined();
  } else {
    co_return callback(task);
  }
}

// Completes `target` with the result of `source`. If the value types differ, the value is the default.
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

// Runs the callback only if the task succeeded; a fault or cancellation is passed on.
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

// Like `CallbackOrForwardErrors`, but also logs every fault, cancellation and failure of the callback, with a name for
// the task.
template <class T, class F>
auto CallbackOrLogErrors(const Task<T>& task, Logger& logger, std::string loggedIfErrors, F callback) {
  const auto logged = std::make_shared<bool>(false);
  const auto chain = Callback(task, [&logger, name = std::move(loggedIfErrors), logged,
                                     callback = std::move(callback)](const Task<T>& ended) mutable {
    try {
      *logged = !CheckSucceeded(ended, logger, name);  // set before waiting code continues
      ended.value();
      return callback(ended);
    } catch (...) {
      if (!*logged) logger.Error(std::current_exception(), "Callback for task '{0}' has faulted.", name);
      *logged = true;
      throw;
    }
  });
  chain.onEnd([chain, logged] {
    if (*logged) (void)chain.errors();  // marks the error as handled
  });
  return chain;
}

// For tasks with a Result: a failure is logged, skips the callback and gives `false`.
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

// Logs a fault or cancellation and passes the result on. A Result counts as checked.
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

// Copies the result of a finished task into an open source; throws BadOperation if either has the wrong state.
template <class T, class S>
void MarshalResults(const TaskSource<T>& targetCompletionSource, const Task<S>& srcTask) {
  if (!srcTask.ended()) throw base::BadOperation("The source task was not completed");
  if (targetCompletionSource.task().ended()) throw base::BadOperation("The target task was completed already");
  detail::copyEnd(targetCompletionSource, srcTask);
}

// Completes the caller's source with the result of the chain, unless it is already complete; returns the source's task.
// A successful task without a value gives `true`.
template <class T, class S>
Task<T> EndInto(const TaskSource<T>& targetCompletionSource, const Task<S>& chain) {
  chain.onEnd([targetCompletionSource, chain] {
    if constexpr (std::is_same_v<T, bool> && std::is_void_v<S>) {
      if (chain.succeeded()) return void(targetCompletionSource.tryDone(true));
    }
    detail::copyEnd(targetCompletionSource, chain);
  });
  return targetCompletionSource.task();
}

// The functions above, which also complete the caller's source.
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
