#pragma once

#include "sdk/tasks/remote_log/batched_log_service.h"

namespace sdk {

// The complete remote log: entries wait in batches and files until a player is logged in and the server can be reached.
class LogPackage {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Log.LogPackage";
  struct Needs {
    std::shared_ptr<ILogServiceClient> client;
    std::shared_ptr<IHeartBeat> heartBeat;
    // Store copies of queued entries, and of those that wait for a login. Without them, entries are lost when the app
    // ends.
    std::shared_ptr<IBatchedJobStorage<LogEntry>> logStorage, queueStorage;
    std::shared_ptr<BatcherSettings> logBatcher, performanceBatcher;
  };

  explicit LogPackage(Needs needs);
  ~LogPackage() { Dispose(); }
  LogPackage(const LogPackage&) = delete;

  // These are null without a client or heartbeat, and after the end.
  std::shared_ptr<BatchedLogService> Service() const { return alive() ? service_ : nullptr; }
  // The live limits of the queues.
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
