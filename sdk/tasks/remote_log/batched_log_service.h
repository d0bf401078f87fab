// Collects log entries and performance records in batches for another service. Queued entries are also stored, so that
// unsent ones are sent after the next start. Main thread only.
#pragma once

#include "sdk/core/preferences.h"
#include "sdk/tasks/batcher.h"
#include "sdk/tasks/remote_log/log_service.h"

namespace sdk {

enum class LogEntryDroppedCause {
  QueueSizeExceeded,
  MaxRetriesReached,
  Canceled,
  CallsSentMaxFloodControl,
  CallsQueuedMaxFloodControl,
  BatchesSentMaxFloodControl,
  ServiceDisposed,
};

struct LogEntryDroppedEventArgs {
  LogEntry DroppedCall;
  LogEntryDroppedCause Cause;
  base::OptText CancelReason;
};

class BatchedLogService : public ILogService {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Log.BatchedLogService";
  static constexpr std::string_view BatchModifiersPreferencesKey = "BatchedLogService_batchModifiers";
  using Storage = std::shared_ptr<IBatchedJobStorage<LogEntry>>;

  // `fileQueueStorage` belongs to the inner service; entries that it has kept from an earlier run are loaded here.
  BatchedLogService(std::shared_ptr<ILogService> service, std::shared_ptr<IHeartBeat> heartBeat,
                    std::shared_ptr<BatcherSettings> logSettings = nullptr,
                    std::shared_ptr<BatcherSettings> performanceSettings = nullptr, Storage fileLogStorage = nullptr,
                    Storage fileQueueStorage = nullptr, std::shared_ptr<PreferencesBase> prefs = nullptr);
  ~BatchedLogService() override { Dispose(); }

  bool IsDisposed() const override { return isDisposed_; }
  Task<Result<>> Log(std::string level, LogEntry::Fields entry) override;
  // The modifiers are sent only once, with the next batch.
  Task<LogBatchResult> Log(LogEntries entries, LogEntry::Fields batchModifiers) override;
  Task<Result<>> LogPerformance(PerformanceMetricPtr metric) override;
  Task<LogBatchResult> LogPerformance(std::vector<PerformanceMetricPtr> metrics) override;

  void Flush();  // also while paused
  void PauseBatchers();
  void ResumeBatchers();
  void HoldMetrics(bool hold);  // entries still go out
  void Dispose() override;

  base::Event<const LogEntryDroppedEventArgs&> OnCallDropped;
  base::Event<const LogEntry*> OnInsufficientFileStorage;

 private:
  struct Sends;
  struct EntriesForNextStart;
  void storeEntry(const LogEntry& entry);
  void sendLogs(const LogEntries& jobs, Batcher<LogEntry>::Done onDone);
  void sendMetrics(const std::vector<PerformanceMetricPtr>& jobs, Batcher<PerformanceMetricPtr>::Done onDone);
  void reportDrop(const JobDroppedEventArgs<LogEntry>& args);
  void loadModifiers();
  void saveModifiers();

  std::shared_ptr<ILogService> service_;
  Storage logStorage_, queueStorage_;
  // Whether the current batch has anything stored.
  const std::shared_ptr<bool> batchHasEntries_ = std::make_shared<bool>(false);
  const std::shared_ptr<EntriesForNextStart> entriesForNextStart_;
  std::shared_ptr<PreferencesBase> prefs_;
  LogEntry::Fields modifiers_;
  std::unique_ptr<Batcher<LogEntry>> logBatcher_;
  std::unique_ptr<Batcher<PerformanceMetricPtr>> metricBatcher_;
  std::shared_ptr<Sends> sends_;  // the group that the next send joins
  base::Subscriptions subscriptions_;
  std::atomic<bool> isDisposed_{false};  // atomic, as it is read by logging threads
};

}  // namespace sdk
