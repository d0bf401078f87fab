// Waiting for several tasks, delays, and waits with a timeout.
#pragma once

#include <optional>

#include "base/tasks/cancel.h"
#include "sdk/tasks/task.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

class TaskUtil {
 public:
  // Ends when all have ended: with their results in order, with the first error of each failed task, or cancelled.
  template <class T>
  static auto WhenAll(std::vector<Task<T>> tasks);

  // Ends with the first task that ends, in whatever way; never fails itself.
  template <class T>
  static Task<Task<T>> WhenAny(const std::vector<Task<T>>& tasks);

  // Ends on the dispatcher's thread; a given dispatcher is also used for all later delays. Without one the engine's is
  // looked up by name; without an engine, delays end on the thread pool.
  static Task<> Delay(base::TimeSpan delay, base::CancelToken cancellationToken = {},
                      std::shared_ptr<ThreadDispatcherBase> threadDispatcher = nullptr);

  // At the end of the SDK.
  static void Cleanup();
  static base::Event<>& OnCleanup();  // for cleanup in higher layers

 private:
  static void checkAll(bool isValid);
};

// Whether the task ends in time; it continues in any case. Zero or less means no limit. The result arrives when the
// task ends, or on the dispatcher's thread after the timeout, or inside `giveUp`.
template <class T>
Task<bool> EndsWithin(const Task<T>& task, base::TimeSpan timeout,
                      std::shared_ptr<ThreadDispatcherBase> threadDispatcher = nullptr, base::CancelToken giveUp = {});

// Calls the callback once, with the ended task or after the timeout. The result then ends like the task, or cancelled.
// With a timeout of zero or less there is no limit, and the result succeeds once the callback has returned.
template <class T, class F>
Task<T> CallbackWithTimeout(Task<T> task, F action, base::TimeSpan timeout,
                            std::shared_ptr<ThreadDispatcherBase> threadDispatcher = nullptr,
                            base::CancelToken forceTimeout = {});

// The value if the task succeeds in time; otherwise empty, and the producer is asked to stop.
template <class T>
Task<std::optional<T>> WithTimeout(Task<T> task, base::TimeSpan timeout,
                                   std::optional<base::CancelSource> producer = std::nullopt);

// ---- implementation -------------------------------------------------------------------------------------------------

template <class T>
auto TaskUtil::WhenAll(std::vector<Task<T>> tasks) {
  using U = std::conditional_t<std::is_void_v<T>, void, std::vector<std::conditional_t<std::is_void_v<T>, int, T>>>;
  struct Join {
    std::mutex lock;
    std::vector<Task<T>> tasks;
    std::vector<std::exception_ptr> errors;
    size_t ended = 0;
    bool isCancelled = false;
    TaskSource<U> source;

    void finish() {
      if (!errors.empty()) {
        source.tryFault(std::move(errors));
      } else if (isCancelled) {
        source.tryCancel();
      } else if constexpr (std::is_void_v<T>) {
        source.tryDone();
      } else {
        U values;
        values.reserve(tasks.size());
        for (const auto& task : tasks) values.push_back(task.value());
        source.tryDone(std::move(values));
      }
      tasks.clear();
    }
  };
  for (const auto& task : tasks) checkAll(static_cast<bool>(task));
  const auto join = std::make_shared<Join>();
  const auto result = join->source.task();
  join->tasks = tasks;
  if (tasks.empty()) join->finish();
  for (const auto& task : tasks) {
    task.onEnd([join, task] {
      {
        const std::lock_guard guard(join->lock);
        if (task.outcome() == base::Outcome::Faulted) join->errors.push_back(task.errors().front());
        join->isCancelled |= task.outcome() == base::Outcome::Cancelled;
        if (++join->ended < join->tasks.size()) return;
      }
      join->finish();
    });
  }
  return result;
}

template <class T>
Task<Task<T>> TaskUtil::WhenAny(const std::vector<Task<T>>& tasks) {
  if (tasks.empty()) throw base::BadArgument("The tasks argument contains no tasks.");
  for (const auto& task : tasks) checkAll(static_cast<bool>(task));
  TaskSource<Task<T>> source;
  for (const auto& task : tasks) task.onEnd([source, task] { source.tryDone(task); });
  return source.task();
}

template <class T>
Task<bool> EndsWithin(const Task<T>& task, base::TimeSpan timeout, std::shared_ptr<ThreadDispatcherBase> dispatcher,
                      base::CancelToken giveUp) {
  if (!task) throw base::NoObject("There is no task to wait for.");
  TaskSource<bool> inTime;
  task.onEnd([inTime] { inTime.tryDone(true); });
  if (inTime.task().ended() || timeout.ticks <= 0) return inTime.task();
  base::CancelSource delay;  // cancelled when the task ends
  TaskUtil::Delay(timeout, delay.token(), std::move(dispatcher)).onEnd([inTime] { inTime.tryDone(false); });
  const auto subscription = std::make_shared<base::Subscription>(giveUp.onCancel([inTime] { inTime.tryDone(false); }));
  inTime.task().onEnd([delay, subscription]() mutable {
    subscription->end();
    delay.cancel();
  });
  return inTime.task();
}

template <class T, class F>
Task<T> CallbackWithTimeout(Task<T> task, F action, base::TimeSpan timeout,
                            std::shared_ptr<ThreadDispatcherBase> threadDispatcher, base::CancelToken forceTimeout) {
  const Task<bool> waiting = EndsWithin(task, timeout, std::move(threadDispatcher), std::move(forceTimeout));
  return [](Task<T> task, F action, bool isLimited, Task<bool> waiting) -> Task<T> {
    const bool isInTime = co_await waiting.inlined();
    action(task, !isInTime);
    if (!isInTime) throw base::Cancelled("The time is up.");
    if constexpr (std::is_void_v<T> || std::is_default_constructible_v<T>) {
      if (!isLimited && !task.succeeded()) co_return T();
    }
    co_return task.value();
  }(std::move(task), std::move(action), timeout.ticks > 0, waiting);
}

template <class T>
Task<std::optional<T>> WithTimeout(Task<T> task, base::TimeSpan timeout, std::optional<base::CancelSource> producer) {
  if (timeout.ticks < 0) throw base::OutOfRange("wrong timeout: " + timeout.text());
  if (!task) throw base::NoObject("There is no task to wait for.");
  if (timeout.ticks > 0) {
    const Task<bool> waiting = EndsWithin(task, timeout);
    co_await waiting;
  }
  if (task.succeeded()) co_return task.value();
  (void)task.errors();
  if (producer) producer->cancel();
  co_return std::nullopt;
}

}  // namespace sdk
