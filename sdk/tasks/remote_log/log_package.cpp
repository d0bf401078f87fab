#include "sdk/tasks/remote_log/log_package.h"

namespace sdk {

LogPackage::LogPackage(Parts parts) {
  if (!Preconditions::NotNull(parts.client) || !Preconditions::NotNull(parts.heartBeat)) return;
  if (!parts.logStorage || !parts.queueStorage) {
    Log<LogPackage>::Warn(
        "Consider creating LogServicePackage with threadDispatcher, prefs and storagePath parameters to redirect the "
        "logs to storage in "
        "case of impossibility of sending.");
  }
  logBatcher_ = parts.logBatcher ? std::move(parts.logBatcher) : std::make_shared<BatcherSettings>();
  performanceBatcher_ =
      parts.performanceBatcher ? std::move(parts.performanceBatcher) : std::make_shared<BatcherSettings>();
  service_ = std::make_shared<BatchedLogService>(
      std::make_shared<LogService>(std::move(parts.client), parts.queueStorage), std::move(parts.heartBeat),
      logBatcher_, performanceBatcher_, std::move(parts.logStorage), parts.queueStorage);
}

void LogPackage::Dispose() {
  if (service_) service_->Dispose();
}

}  // namespace sdk
