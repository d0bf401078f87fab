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

struct RetryPolicy {
  int32_t MaxRetries = 0;  // after the first attempt
  base::TimeSpan InitialDelay;
  base::TimeSpan MaxDelay;
  double Multiplier = 2;
  static constexpr int32_t Forever = std::numeric_limits<int32_t>::max();

  base::TimeSpan After(base::TimeSpan delay) const {
    const double grown = static_cast<double>(delay.ticks) * std::max(Multiplier, 1.0);
    return grown >= static_cast<double>(MaxDelay.ticks) ? MaxDelay : base::TimeSpan{static_cast<int64_t>(grown)};
  }
};

struct RetryLog {
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.RetryHelper";
};

template <class R>
class Retry {
 public:
  using Attempt = std::function<Task<R>()>;
  Retry(std::string name, Attempt attempt, RetryPolicy policy)
      : core_(std::make_shared<Core>(std::move(name), std::move(attempt), policy)) {}

  Task<R> Run() const { return run(core_); }
  void ForceRetryNow() const {  // ends the wait that began last
    if (auto waiting = core_->waiting) waiting->cancel();
  }
  void Stop() const { core_->stopped = true; }  // the next attempt is the last one

 private:
  // Outlives the owner until the last attempt has ended.
  struct Core {
    Core(std::string name, Attempt attempt, RetryPolicy policy)
        : name(std::move(name)), attempt(std::move(attempt)), policy(policy) {}
    const std::string name;
    const Attempt attempt;
    const RetryPolicy policy;
    bool stopped = false;
    std::optional<base::CancelSource> waiting;
  };

  static Task<R> run(std::shared_ptr<Core> core) {
    base::TimeSpan delay = core->policy.InitialDelay;
    for (int32_t retries = 0;; ++retries) {
      const Task<R> trying = core->attempt();
      const Task<> ended = settled(trying);
      co_await ended;
      const bool last = core->stopped || retries >= core->policy.MaxRetries;
      if (last || trying.end() == base::End::Cancelled || (trying.done() && trying.value().IsSuccessful()))
        co_return trying.value();
      if (trying.done()) {
        Log<RetryLog>::Warn("Could not {0}, will retry in {1} seconds. Error: {2}", core->name, delay.totalSeconds(),
                            trying.value().ErrorInfo() ? trying.value().ErrorInfo()->Message : "");
      } else {
        Log<RetryLog>::Warn(trying.errors().front(), "Could not {0}, will retry in {1} seconds.", core->name,
                            delay.totalSeconds());
      }
      const base::CancelSource source;
      core->waiting = source;
      const Task<> waited = settled(base::delay(delay, source.token()));
      co_await waited;
      core->waiting.reset();
      delay = core->policy.After(delay);
    }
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

  std::shared_ptr<Core> core_;
};

}  // namespace sdk::payments
