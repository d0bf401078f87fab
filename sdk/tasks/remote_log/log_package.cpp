/*
 * Builds the two layers of the remote log: a BatchedLogService that collects entries, around a
 * LogService that posts them. The batcher settings are kept, so that callers can change the limits
 * later.
 */
#include "sdk/tasks/remote_log/log_package.h"

namespace sdk {

LogPackage::LogPackage(Needs needs) {
  // Leaves service_ null, which makes the getters return null.
  if (!Preconditions::NotNull(needs.client) || !Preconditions::NotNull(needs.heartBeat)) return;
  if (!needs.logStorage || !needs.queueStorage) {
    Log<LogPackage>::Warn(
        "Consider creating LogServicePackage with threadDispatcher, prefs and storagePath parameters to redirect the "
        "logs to storage in "
        "case of impossibility of sending.");
  }
  logBatcher_ = needs.logBatcher ? std::move(needs.logBatcher) : std::make_shared<BatcherSettings>();
  performanceBatcher_ =
      needs.performanceBatcher ? std::move(needs.performanceBatcher) : std::make_shared<BatcherSettings>();
  // Both layers get the queue storage: the inner one writes to it, the outer one loads and
  // disposes it.
  service_ = std::make_shared<BatchedLogService>(
      std::make_shared<LogService>(std::move(needs.client), needs.queueStorage), std::move(needs.heartBeat),
      logBatcher_, performanceBatcher_, std::move(needs.logStorage), needs.queueStorage);
}

void LogPackage::Dispose() {
  if (service_) service_->Dispose();
}

}  // namespace sdk
