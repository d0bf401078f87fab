// Sends log entries and performance records to the publisher's log endpoint.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/tasks/life.h"
#include "sdk/core/result.h"
#include "sdk/tasks/job_storage.h"
#include "sdk/tasks/remote_log/performance_metric.h"
#include "sdk/tasks/task.h"

namespace sdk {

// One log entry: the name of a level, and the fields.
struct LogEntry {
  using Fields = base::OrderedMap<std::string, base::OptText>;
  std::string Level;
  Fields Entry;
  friend bool operator==(const LogEntry&, const LogEntry&) = default;
};
using LogEntries = std::vector<LogEntry>;

// The format is {"field":"text"},level
class LogJobSerializer : public IJobSerializer<LogEntry> {
 public:
  std::string Serialize(const LogEntry& job) override;
  LogEntry Deserialize(std::string_view data, std::string_view additional) override;
};

// The result of a whole batch and, if it arrived, of each entry.
class LogBatchResult : public Result<> {
 public:
  explicit LogBatchResult(std::vector<Result<>> entryResults) : EntryResults(std::move(entryResults)) {}
  explicit LogBatchResult(std::string message, sdk::ErrorInfo<>::Inner innerError = nullptr)
      : Result<>(std::make_shared<sdk::ErrorInfo<>>(base::Any(), std::move(message), std::move(innerError))) {}

  const std::vector<Result<>> EntryResults;
};

// What the log service needs of the client of the publisher's services. It answers on the main thread.
class ILogServiceClient : public IServiceAuth {
 public:
  struct Response {
    bool IsSuccessful = false;
    base::Value ResponseValue;      // the response as JSON; null if it is not JSON
    sdk::ErrorInfo<>::Inner Error;  // of the transport or the service
  };
  base::Event<> Ready;  // a player is logged in now
  virtual std::string AppId() const = 0;
  virtual int Snid() const = 0;  // the social network of the session; 0 without one
  virtual Task<Response> PostJson(std::string uri, base::Value body) = 0;  // `uri` is relative to the services' address
};

// A send that is starting.
template <class R>
struct LogEventArgs {
  Task<R> LogTask;
  std::string_view MethodName;
};

class ILogService {
 public:
  virtual ~ILogService() = default;
  base::Event<const LogEventArgs<Result<>>&> BeginLog;
  base::Event<const LogEventArgs<LogBatchResult>&> BeginLogBatch;

  virtual bool IsDisposed() const = 0;
  virtual Task<Result<>> Log(std::string level, LogEntry::Fields entry) = 0;
  virtual Task<LogBatchResult> Log(LogEntries entries, LogEntry::Fields batchModifiers) = 0;
  virtual Task<Result<>> LogPerformance(PerformanceMetricPtr metric) = 0;
  virtual Task<LogBatchResult> LogPerformance(std::vector<PerformanceMetricPtr> metrics) = 0;
  virtual void Dispose() = 0;
};

// Each call is one request. Until a player is logged in, it keeps up to 256 entries and as many records. Main thread
// only.
class LogService : public ILogService {
 public:
  static constexpr size_t maxQueuedLogEntries = 256, maxQueuedPerformanceMetrics = 256;

  LogService(std::shared_ptr<ILogServiceClient> serviceClient,
             std::shared_ptr<IBatchedJobStorage<LogEntry>> fileQueueStorage = nullptr);

  bool IsDisposed() const override { return isDisposed_; }
  Task<Result<>> Log(std::string level, LogEntry::Fields entry) override;
  Task<LogBatchResult> Log(LogEntries entries, LogEntry::Fields batchModifiers) override;
  Task<Result<>> LogPerformance(PerformanceMetricPtr metric) override;
  Task<LogBatchResult> LogPerformance(std::vector<PerformanceMetricPtr> metrics) override;
  void Dispose() override;

  bool QueuesDisabled = false;                                  // sends also without a player
  base::Event<const LogBatchResult&> QueuedLogResultsReceived;  // for entries that had waited for a login

 private:
  bool mustWaitForLogin() const { return !QueuesDisabled && !client_->HasUserAuth(); }
  template <class T>
  bool enqueue(std::vector<T>& queue, std::vector<T> items, size_t limit);
  void sendQueued();
  template <class R>
  Task<R> send(std::string_view method, base::Event<const LogEventArgs<R>&>& beginEvent, std::string path,
               base::Value body, R (*read)(const ILogServiceClient::Response&));
  std::string path(std::string_view pattern) const;

  std::shared_ptr<ILogServiceClient> client_;
  std::shared_ptr<IBatchedJobStorage<LogEntry>> storage_;
  LogEntries queuedEntries_;
  std::vector<PerformanceMetricPtr> queuedMetrics_;
  base::Subscription readySubscription_;
  bool isDisposed_ = false;
  base::Life life_;
};

}  // namespace sdk
