#pragma once

#include "sdk/tasks/remote_log/batched_log_service.h"

namespace sdk {

// The whole remote log: entries wait in batches and in files until a player is logged in and the endpoint answers.
class LogPackage {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Log.LogPackage";
  struct Parts {
    std::shared_ptr<ILogServiceClient> client;
    std::shared_ptr<IHeartBeat> heartBeat;
    // Copies of what is queued, and of what waits for a player. Without them entries are lost when the app ends.
    std::shared_ptr<IBatchedJobStorage<LogEntry>> logCalls, queuedCalls;
    std::shared_ptr<BatcherSettings> logBatcher, performanceBatcher;
  };

  explicit LogPackage(Parts parts);
  ~LogPackage() { Dispose(); }
  LogPackage(const LogPackage&) = delete;

  const std::shared_ptr<BatchedLogService>& Service() const { return service_; }  // none without client or heartbeat
  // The limits of the queues, which follow their changes; none without a service, or when it has ended.
  std::shared_ptr<BatcherSettings> LogBatcherSettings() const { return alive() ? logBatcher_ : nullptr; }
  std::shared_ptr<BatcherSettings> PerformanceBatcherSettings() const {
    return alive() ? performanceBatcher_ : nullptr;
  }
  void Dispose();

 private:
  bool alive() const { return service_ && Preconditions::False(service_->IsDisposed(), "disposed"); }
  std::shared_ptr<BatcherSettings> logBatcher_, performanceBatcher_;
  std::shared_ptr<BatchedLogService> service_;
};

}  // namespace sdk
