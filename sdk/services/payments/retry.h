// Repeats an operation that returns a Result, with growing pauses up to a limit, until it succeeds, is cancelled or
// runs out of retries:
//
//   Retry<Result<>> starting({Log<Shop>::Instance(), "Initialize"}, [shop] { return shop->Initialize(); }, policy);
//   const Task<Result<>> started = starting.Run();      // ends like the last attempt
#pragma once

#include <limits>

#include "base/tasks/clock.h"
#include "base/tasks/when_ended.h"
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
  base::TimeSpan NextDelay(base::TimeSpan delay) const {
    const double grown = static_cast<double>(delay.ticks) * std::max(Multiplier, 1.0);
    return grown >= static_cast<double>(MaxDelay.ticks) ? MaxDelay : base::TimeSpan{static_cast<int64_t>(grown)};
  }
};

// The operation's name and logger.
struct RetryLog {
  Logger& log;
  const char* name;

  void LogFailure(const Result<>& result, base::TimeSpan delay) const;
  void LogException(const std::exception_ptr& error, base::TimeSpan delay) const;
  void LogRetry(int32_t retry, base::TimeSpan delay) const;
};

template <class R>
class Retry {
 public:
  using Attempt = std::function<Task<R>()>;
  Retry(RetryLog retryLog, Attempt attempt, RetryPolicy policy,
        std::shared_ptr<ThreadDispatcherBase> dispatcher = nullptr)
      : work_(std::make_shared<Work>(retryLog, std::move(attempt), policy, std::move(dispatcher))) {
    policy.Check();
  }

  Task<R> Run() const { return runAttempts(work_, control_); }
  void ForceRetryNow() const {  // ends the wait that began last
    if (auto waiting = control_->waiting) waiting->cancel();
  }
  void Stop() const { control_->isStopped = true; }  // the next attempt is the last one

 private:
  // Kept alive until the last attempt has ended.
  struct Work {
    Work(RetryLog retryLog, Attempt attempt, RetryPolicy policy, std::shared_ptr<ThreadDispatcherBase> dispatcher)
        : retryLog(retryLog), attempt(std::move(attempt)), policy(policy), dispatcher(std::move(dispatcher)) {}
    const RetryLog retryLog;
    const Attempt attempt;
    const RetryPolicy policy;
    const std::shared_ptr<ThreadDispatcherBase> dispatcher;
  };
  // Held only by the owner: a running wait that referred to its own cancel source would never be freed.
  struct Control {
    bool isStopped = false;
    std::optional<base::CancelSource> waiting;
  };

  static Task<R> runAttempts(std::shared_ptr<const Work> work, std::weak_ptr<Control> control) {
    base::TimeSpan delay = work->policy.InitialDelay;
    for (int32_t retries = 0;; ++retries) {
      const Task<R> trying = work->attempt();
      const Task<> attemptEnd = base::whenEnded(trying);
      co_await attemptEnd;
      const bool isLast = isStopped(control) || retries >= work->policy.MaxRetries;
      if (isLast || trying.outcome() == base::Outcome::Cancelled ||
          (trying.succeeded() && trying.value().IsSuccessful()))
        co_return trying.value();
      if (trying.succeeded())
        work->retryLog.LogFailure(trying.value(), delay);
      else
        work->retryLog.LogException(trying.errors().front(), delay);
      const Task<> pause = wait(control, delay, work->dispatcher);
      co_await pause;
      work->retryLog.LogRetry(retries + 1, delay);
      delay = work->policy.NextDelay(delay);
    }
  }
  static bool isStopped(const std::weak_ptr<Control>& weak) {
    const auto control = weak.lock();
    return control && control->isStopped;
  }
  static Task<> wait(const std::weak_ptr<Control>& weak, base::TimeSpan delay,
                     const std::shared_ptr<ThreadDispatcherBase>& dispatcher) {
    const auto control = weak.lock();
    if (!control) return base::whenEnded(Pause(delay, dispatcher));
    control->waiting.emplace();
    return base::whenEnded(Pause(delay, dispatcher, control->waiting->token()));
  }

  std::shared_ptr<const Work> work_;
  std::shared_ptr<Control> control_ = std::make_shared<Control>();
};

}  // namespace sdk::payments
