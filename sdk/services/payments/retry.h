// Repeats an operation that returns a Result, with growing pauses up to a limit, until it succeeds, is cancelled or
// runs out of retries:
//
//   Retry<Result<>> starting({Log<Shop>::Instance(), "Initialize"}, [shop] { return shop->Initialize(); }, policy);
//   const Task<Result<>> started = starting.Run();      // ends like the last attempt
#pragma once

#include <limits>

#include "base/tasks/clock.h"
#include "sdk/core/result.h"
#include "sdk/tasks/task_util.h"

namespace sdk::payments {

using base::Task;

// Uses the dispatcher's timer, if there is one. A coroutine that waits always resumes on its own thread.
inline Task<> Pause(base::TimeSpan span, const std::shared_ptr<ThreadDispatcherBase>& dispatcher,
                    base::CancelToken token = {}) {
  return dispatcher ? TaskUtil::Delay(span, std::move(token), dispatcher) : base::delay(span, std::move(token));
}

struct RetryPolicy {
  int32_t MaxRetries = 0;  // after the first attempt
  base::TimeSpan InitialDelay;
  base::TimeSpan MaxDelay;
  double Multiplier = 2;
  static constexpr int32_t Forever = std::numeric_limits<int32_t>::max();

  void Check() const;  // only logs invalid values
  base::TimeSpan After(base::TimeSpan delay) const {
    const double grown = static_cast<double>(delay.ticks) * std::max(Multiplier, 1.0);
    return grown >= static_cast<double>(MaxDelay.ticks) ? MaxDelay : base::TimeSpan{static_cast<int64_t>(grown)};
  }
};

// The operation's name and logger.
struct Retried {
  Logger& log;
  const char* name;

  void Failed(const Result<>& result, base::TimeSpan delay) const;
  void Faulted(const std::exception_ptr& error, base::TimeSpan delay) const;
  void Again(int32_t retry, base::TimeSpan delay) const;
};

template <class R>
class Retry {
 public:
  using Attempt = std::function<Task<R>()>;
  Retry(Retried what, Attempt attempt, RetryPolicy policy, std::shared_ptr<ThreadDispatcherBase> dispatcher = nullptr)
      : work_(std::make_shared<Work>(what, std::move(attempt), policy, std::move(dispatcher))) {
    policy.Check();
  }

  Task<R> Run() const { return run(work_, reins_); }
  void ForceRetryNow() const {  // ends the wait that began last
    if (auto waiting = reins_->waiting) waiting->cancel();
  }
  void Stop() const { reins_->stopped = true; }  // the next attempt is the last one

 private:
  // Kept alive until the last attempt has ended.
  struct Work {
    Work(Retried what, Attempt attempt, RetryPolicy policy, std::shared_ptr<ThreadDispatcherBase> dispatcher)
        : what(what), attempt(std::move(attempt)), policy(policy), dispatcher(std::move(dispatcher)) {}
    const Retried what;
    const Attempt attempt;
    const RetryPolicy policy;
    const std::shared_ptr<ThreadDispatcherBase> dispatcher;
  };
  // Held only by the owner: a running wait that referred to its own cancel source would never be freed.
  struct Reins {
    bool stopped = false;
    std::optional<base::CancelSource> waiting;
  };

  static Task<R> run(std::shared_ptr<const Work> work, std::weak_ptr<Reins> reins) {
    base::TimeSpan delay = work->policy.InitialDelay;
    for (int32_t retries = 0;; ++retries) {
      const Task<R> trying = work->attempt();
      const Task<> ended = settled(trying);
      co_await ended;
      const bool last = isStopped(reins) || retries >= work->policy.MaxRetries;
      if (last || trying.end() == base::End::Cancelled || (trying.done() && trying.value().IsSuccessful()))
        co_return trying.value();
      if (trying.done())
        work->what.Failed(trying.value(), delay);
      else
        work->what.Faulted(trying.errors().front(), delay);
      const Task<> waited = wait(reins, delay, work->dispatcher);
      co_await waited;
      work->what.Again(retries + 1, delay);
      delay = work->policy.After(delay);
    }
  }
  static bool isStopped(const std::weak_ptr<Reins>& weak) {
    const auto reins = weak.lock();
    return reins && reins->stopped;
  }
  static Task<> wait(const std::weak_ptr<Reins>& weak, base::TimeSpan delay,
                     const std::shared_ptr<ThreadDispatcherBase>& dispatcher) {
    const auto reins = weak.lock();
    if (!reins) return settled(Pause(delay, dispatcher));
    reins->waiting.emplace();
    return settled(Pause(delay, dispatcher, reins->waiting->token()));
  }
  // Succeeds, however the other task ends.
  template <class T>
  static Task<> settled(const Task<T>& task) {
    base::TaskSource<> source;
    task.onEnd([source, task] {
      (void)task.errors();
      source.tryDone();
    });
    return source.task();
  }

  std::shared_ptr<const Work> work_;
  std::shared_ptr<Reins> reins_ = std::make_shared<Reins>();
};

}  // namespace sdk::payments
