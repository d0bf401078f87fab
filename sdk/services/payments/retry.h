// Tries again what ends in a Result, with waits that grow up to a limit, until it succeeds, is cancelled or has been
// tried often enough:
//
//   Retry<Result<>> starting("start the store", [store] { return store->Initialize(); }, settings->StoreInit);
//   const Task<Result<>> started = starting.Run();      // ends as the last attempt does
#pragma once

#include <limits>

#include "base/tasks/clock.h"
#include "sdk/core/result.h"

namespace sdk::payments {

using base::Task;

struct RetryLog {
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.RetryHelper";
};

struct RetryPolicy {
  int32_t MaxRetries = 0;  // after the first attempt
  base::TimeSpan InitialDelay;
  base::TimeSpan MaxDelay;
  double Multiplier = 2;
  static constexpr int32_t Forever = std::numeric_limits<int32_t>::max();

  void Check() const {  // odd ones are logged, and tried all the same
    Preconditions::True(Multiplier >= 1, "retryIntervalMultiplier >= 1");
    Preconditions::True(MaxDelay.ticks >= 0, "maxRetryDelay >= 0");
    Preconditions::True(MaxRetries >= 0, "For infinite retries, set maxRetries to int.MaxValue");
    Preconditions::True(InitialDelay.ticks >= 0, "initialDelay >= 0");
    if (Multiplier == 1) Log<RetryLog>::Warn("Linear back-off is not recommended");
    if (InitialDelay.ticks == 0) Log<RetryLog>::Warn("Initial retry delay should not be zero");
  }
  base::TimeSpan After(base::TimeSpan delay) const {
    const double grown = static_cast<double>(delay.ticks) * std::max(Multiplier, 1.0);
    return grown >= static_cast<double>(MaxDelay.ticks) ? MaxDelay : base::TimeSpan{static_cast<int64_t>(grown)};
  }
};

template <class R>
class Retry {
 public:
  using Attempt = std::function<Task<R>()>;
  Retry(std::string name, Attempt attempt, RetryPolicy policy)
      : work_(std::make_shared<Work>(std::move(name), std::move(attempt), policy)) {
    policy.Check();
  }

  Task<R> Run() const { return run(work_, reins_); }
  void ForceRetryNow() const {  // ends the wait that began last
    if (auto waiting = reins_->waiting) waiting->cancel();
  }
  void Stop() const { reins_->stopped = true; }  // the next attempt is the last one

 private:
  // Outlives the owner until the last attempt has ended.
  struct Work {
    Work(std::string name, Attempt attempt, RetryPolicy policy)
        : name(std::move(name)), attempt(std::move(attempt)), policy(policy) {}
    const std::string name;
    const Attempt attempt;
    const RetryPolicy policy;
  };
  // By these the owner, and nobody else, holds what runs: a wait that held the means to end it would hold itself.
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
      if (trying.done()) {
        Log<RetryLog>::Warn("Could not {0}, will retry in {1} seconds. Error: {2}", work->name, delay.totalSeconds(),
                            trying.value().ErrorInfo() ? trying.value().ErrorInfo()->Message : "");
      } else {
        Log<RetryLog>::Warn(trying.errors().front(), "Could not {0}, will retry in {1} seconds.", work->name,
                            delay.totalSeconds());
      }
      const Task<> waited = wait(reins, delay);
      co_await waited;
      delay = work->policy.After(delay);
    }
  }
  static bool isStopped(const std::weak_ptr<Reins>& reins) {
    const auto held = reins.lock();
    return held && held->stopped;
  }
  static Task<> wait(const std::weak_ptr<Reins>& reins, base::TimeSpan delay) {
    const auto held = reins.lock();
    if (!held) return settled(base::delay(delay));
    held->waiting.emplace();
    return settled(base::delay(delay, held->waiting->token()));
  }
  // Done however the other ends.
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
