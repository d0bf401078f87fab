/*
 * Holds the parts of the retry support that don't depend on the result type: the policy check and
 * the log lines that Retry writes between attempts.
 */
#include "sdk/services/payments/retry.h"

namespace sdk::payments {

// Exists only to give Log a name for the policy warnings.
struct RetryHelper {
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.RetryHelper";
};

void RetryPolicy::Check() const {
  Preconditions::True(Multiplier >= 1, "retryIntervalMultiplier >= 1");
  Preconditions::True(MaxDelay.ticks >= 0, "maxRetryDelay >= 0");
  Preconditions::True(MaxRetries >= 0, "For infinite retries, set maxRetries to int.MaxValue");
  Preconditions::True(InitialDelay.ticks >= 0, "initialDelay >= 0");
  // NextDelay then returns the same pause again: 2 s, 2 s, 2 s.
  if (Multiplier == 1) Log<RetryHelper>::Warn("Linear back-off is not recommended");
  if (InitialDelay.ticks == 0) Log<RetryHelper>::Warn("Initial retry delay should not be zero");
}

void RetryLog::LogFailure(const Result<>& result, base::TimeSpan delay) const {
  log.Warn("{0}.{1}: Failed, will retry in {2} seconds.  Error: {3}", log.Name(), name, delay.totalSeconds(),
           result.ErrorInfo());
}
void RetryLog::LogException(const std::exception_ptr& error, base::TimeSpan delay) const {
  log.Warn(error, "{0}.{1}: Faulted, will retry in {2} seconds.", log.Name(), name, delay.totalSeconds());
}
// Called once the pause is over, so the delay is the one just waited; numbering starts at 1.
void RetryLog::LogRetry(int32_t retry, base::TimeSpan delay) const {
  log.Info("{0}.{1}: retrying number {2} with delay time of {3}", log.Name(), name, retry, delay);
}

}  // namespace sdk::payments
