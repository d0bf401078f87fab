/*
 * Puts a batching queue and a file copy in front of another log service. An entry is stored,
 * queued in the batcher and later handed to sendLogs, which closes the stored batch and passes the
 * entries on. The answer decides whether they are stored again before that batch is deleted.
 * Metrics take the same way through their own batcher, but are not stored. Entries left from an
 * earlier run come back through Log when the storages are initialized, and so are treated like new
 * ones.
 */
#include "sdk/tasks/remote_log/batched_log_service.h"

#include <deque>

#include "sdk/core/convert.h"
#include "sdk/core/json.h"

namespace sdk {
namespace {

using ServiceLog = Log<BatchedLogService>;

// Success here means only that the entries were queued. What becomes of them later shows in the
// events, not in this result.
Task<LogBatchResult> accepted(size_t count) {
  std::vector<Result<>> results;
  for (size_t i = 0; i < count; ++i) results.push_back(Result<>::Success());
  return base::finished(LogBatchResult(std::move(results)));
}

std::string errorOfResult(const Result<>& result) {
  const auto& error = result.ErrorInfo();
  return error ? error->ToString() : std::string();
}

}  // namespace

// Entries that are only sent after the next start: refused ones, and those given up after several attempts. They have
// to be in a stored batch until then, so they move on to the current one whenever theirs is deleted.
struct BatchedLogService::EntriesForNextStart {
  static constexpr size_t kMaxEntries = 1000;  // about as many as the storage takes over at a start
  struct Kept {
    LogEntry entry;
    std::optional<int> batch;  // null: the current one
  };
  std::deque<Kept> entries;

  // Called for entries that have just been stored in the current batch or are about to be, hence
  // no batch number yet. Beyond the limit the oldest gives way: entry 1001 pushes out the first.
  void add(const LogEntry& entry) {
    entries.push_back({entry, {}});
    if (entries.size() > kMaxEntries) entries.pop_front();
  }
  // Called when the current batch has been closed under this number. Entries that already have a
  // number stay with their older batch.
  void assignBatch(int batch) {
    for (Kept& kept : entries) kept.batch = kept.batch.value_or(batch);
  }
  // Moves the waiting entries out of a batch and then deletes it. An entry of batch 4 is stored in
  // the current batch and loses its number; when that batch is closed as 5, assignBatch gives it
  // the 5. Storing comes first so that a copy exists at each moment.
  void end(int batch, IBatchedJobStorage<LogEntry>& storage) {
    for (Kept& kept : entries) {
      if (kept.batch != batch) continue;
      storage.Store(kept.entry);
      kept.batch.reset();
    }
    storage.EndBatch(batch);
  }
};

BatchedLogService::BatchedLogService(std::shared_ptr<ILogService> service, std::shared_ptr<IHeartBeat> heartBeat,
                                     std::shared_ptr<BatcherSettings> logSettings,
                                     std::shared_ptr<BatcherSettings> performanceSettings, Storage fileLogStorage,
                                     Storage fileQueueStorage, std::shared_ptr<PreferencesBase> prefs)
    : entriesForNextStart_(std::make_shared<EntriesForNextStart>()) {
  if (!Preconditions::NotNull(service, "service") || !Preconditions::NotNull(heartBeat, "heartBeat")) {
    // Makes the other methods return early, as the batchers do not exist, and turns the Dispose
    // call of the destructor into a no-op.
    isDisposed_ = true;
    return;
  }
  service_ = std::move(service);
  logStorage_ = std::move(fileLogStorage);
  queueStorage_ = std::move(fileQueueStorage);
  logBatcher_ = std::make_unique<Batcher<LogEntry>>(
      heartBeat, [this](const LogEntries& jobs, auto onDone) { sendLogs(jobs, std::move(onDone)); },
      std::move(logSettings));
  metricBatcher_ = std::make_unique<Batcher<PerformanceMetricPtr>>(
      heartBeat,
      [this](const std::vector<PerformanceMetricPtr>& jobs, auto onDone) { sendMetrics(jobs, std::move(onDone)); },
      std::move(performanceSettings));
  prefs_ = std::move(prefs);
  // Needed before the storages are initialized, since a send would take the modifiers along.
  loadModifiers();
  subscriptions_ +=
      logBatcher_->OnJobDropped.on([this](const JobDroppedEventArgs<LogEntry>& args) { reportDrop(args); });
  for (const Storage& storage : {logStorage_, queueStorage_}) {
    if (!storage) continue;
    subscriptions_ +=
        storage->OnInsufficientJobStorage.on([this](const LogEntry* job) { OnInsufficientFileStorage.raise(job); });
    // Subscribed before Init, so that no entry loaded by it is missed. Log also puts a copy into
    // the log storage, which moves entries of the queue storage over to it.
    subscriptions_ += storage->OnJobLoaded.on([this](const LogEntry& job) { Log(job.Level, job.Entry); });
    storage->Init();
  }
  subscriptions_ += service_->BeginLog.on([this](const LogEventArgs<Result<>>& args) { BeginLog.raise(args); });
  subscriptions_ +=
      service_->BeginLogBatch.on([this](const LogEventArgs<LogBatchResult>& args) { BeginLogBatch.raise(args); });
}

Task<Result<>> BatchedLogService::Log(std::string level, LogEntry::Fields entry) {
  MultiPreconditions checks;
  checks.False(isDisposed_, "disposed");
  checks.True(!level.empty(), "!string.IsNullOrEmpty(level)");
  checks.True(!entry.empty(), "entry.Count > 0");
  if (!checks.IsSuccessful()) return base::finished(Result<>::Error(base::Any(), checks.ErrorMessage()));
  LogEntry job{std::move(level), std::move(entry)};
  // Stored before it is queued: if Add leads to a send at once, the batch that sendLogs closes
  // must already contain this entry.
  storeEntry(job);
  logBatcher_->Add(std::move(job));
  return base::finished(Result<>::Success());
}

Task<LogBatchResult> BatchedLogService::Log(LogEntries entries, LogEntry::Fields batchModifiers) {
  if (const auto check = Preconditions::False(isDisposed_, "disposed"); !check)
    return base::finished(LogBatchResult(*check.ErrorMessage));
  // Modifiers of several calls gather here until the next send takes them. They are saved at once,
  // so that they outlast a restart before that send.
  for (auto& [key, value] : batchModifiers) modifiers_.set(key, value);
  if (!batchModifiers.empty()) saveModifiers();
  const size_t count = entries.size();
  for (const LogEntry& entry : entries) storeEntry(entry);
  logBatcher_->Add(std::move(entries));
  return accepted(count);
}

Task<Result<>> BatchedLogService::LogPerformance(PerformanceMetricPtr metric) {
  MultiPreconditions checks;
  checks.False(isDisposed_, "disposed");
  checks.NotNull(metric, "metric");
  if (!checks.IsSuccessful()) return base::finished(Result<>::Error(base::Any(), checks.ErrorMessage()));
  metricBatcher_->Add(std::move(metric));
  return base::finished(Result<>::Success());
}

Task<LogBatchResult> BatchedLogService::LogPerformance(std::vector<PerformanceMetricPtr> metrics) {
  if (const auto check = Preconditions::False(isDisposed_, "disposed"); !check)
    return base::finished(LogBatchResult(*check.ErrorMessage));
  const size_t count = metrics.size();
  metricBatcher_->Add(std::move(metrics));
  return accepted(count);
}

void BatchedLogService::storeEntry(const LogEntry& entry) {
  if (!logStorage_) return;
  logStorage_->Store(entry);
  *batchHasEntries_ = true;
}

// A stored batch contains everything that was queued when it was closed, which may be more than one send takes. Such
// batches are deleted together, once all sends that share them have ended.
struct BatchedLogService::Sends {
  // The stored batches that were closed by the sends of this group.
  std::vector<int> batches;
  // Sends of this group that have not ended yet.
  int open = 0;
  bool hasMore = false;  // some of their entries are not sent yet

  void end(const Storage& storage, EntriesForNextStart& waiting) {
    // With 250 queued entries and 100 to a send, three sends share one stored batch. The first two
    // leave hasMore set, so the batch stays even if both end before the third starts. The third
    // clears it, and whichever ends last deletes the batch.
    if (--open > 0 || hasMore || !storage || storage->IsDisposed()) return;
    for (const int batch : batches) waiting.end(batch, *storage);
  }
};

void BatchedLogService::sendLogs(const LogEntries& jobs, Batcher<LogEntry>::Done onDone) {
  if (!sends_) sends_ = std::make_shared<Sends>();
  // Keeps the group alive for this send when sends_ is reset below.
  const auto sends = sends_;
  // The number of stored batches is limited, and an empty one could displace one that is still needed.
  if (std::exchange(*batchHasEntries_, false)) {
    // The flag is set only where a storage exists, so logStorage_ is not null here. The number
    // belongs to the batch just closed; entries stored from now on go into the next one.
    sends->batches.push_back(logStorage_->BeginBatch());
    entriesForNextStart_->assignBatch(sends->batches.back());
  }
  ++sends->open;
  sends->hasMore = logBatcher_->QueuedJobs() > 0;
  // The queue is empty, so the group is complete and the next send starts a new one.
  if (!sends->hasMore) sends_ = nullptr;
  // The modifiers are taken out with the send and not put back if it fails. Saving the emptied set
  // keeps the next start from sending them again.
  const auto logTask = service_->Log(jobs, std::exchange(modifiers_, {}));
  saveModifiers();
  // Captures the shared parts and not this, because the answer may come after this object is gone.
  logTask.onEnd([logTask, storage = logStorage_, batchHasEntries = batchHasEntries_, waiting = entriesForNextStart_,
                 sends, jobs, onDone] {
    // Entries are stored again before the old copy is deleted, as the program may be killed in between.
    const base::Hold forget([&] { sends->end(storage, *waiting); });
    // The flag has to be set again as well, or the next send would not close the batch that now
    // holds this copy.
    const auto storeAgain = [&](size_t i) {
      if (!storage || storage->IsDisposed()) return;
      storage->Store(jobs[i]);
      *batchHasEntries = true;
    };
    // A faulted or cancelled send is not repeated, and its entries are not stored again.
    if (!logTask.succeeded()) {
      (void)logTask.errors();
      return onDone(BatchRetryType::None);
    }
    const LogBatchResult& result = logTask.value();
    if (!result.IsSuccessful()) {
      // The batcher queues the entries again or gives them up, in which case reportDrop adds them
      // to the waiting ones. Both kinds need the new copy made below, since the old batch is going
      // to be deleted.
      onDone(BatchRetryType::CountedRetry);
      for (size_t i = 0; i < jobs.size(); ++i) storeAgain(i);
      return;
    }
    // Refused entries are sent again after the next start.
    for (size_t i = 0; i < jobs.size() && i < result.EntryResults.size(); ++i) {
      // Results belong to entries by position. An entry without a result counts as accepted.
      if (result.EntryResults[i].IsSuccessful()) continue;
      storeAgain(i);
      waiting->add(jobs[i]);
    }
    // No retry, as the refused entries wait for the next start and the others are done.
    onDone(BatchRetryType::None);
  });
}

void BatchedLogService::sendMetrics(const std::vector<PerformanceMetricPtr>& jobs,
                                    Batcher<PerformanceMetricPtr>::Done onDone) {
  // Only a batch that is refused as a whole is tried again. After an exception, a cancellation or
  // the refusal of single metrics, the metrics are logged as dropped, and there is no stored copy
  // to bring them back.
  const auto logTask = service_->LogPerformance(jobs);
  logTask.onEnd([logTask, jobs, onDone] {
    if (logTask.outcome() == base::Outcome::Faulted) {
      ServiceLog::Error(logTask.errors().front(),
                        "Exception occurred while sending logs to the Log service.  Dropping log messages.");
    } else if (logTask.outcome() == base::Outcome::Cancelled) {
      ServiceLog::Error("Sending logs to the Log service was canceled.");
    } else if (!logTask.value().IsSuccessful()) {
      ServiceLog::Error("Error while sending logs to the Log service: {0}", errorOfResult(logTask.value()));
      return onDone(BatchRetryType::CountedRetry);
    } else {
      const auto& results = logTask.value().EntryResults;
      for (size_t i = 0; i < jobs.size() && i < results.size(); ++i) {
        if (!results[i].IsSuccessful()) ServiceLog::Error("Log failed in batch; dropped.  {0}", jobs[i]->Metric());
      }
    }
    onDone(BatchRetryType::None);
  });
}

void BatchedLogService::reportDrop(const JobDroppedEventArgs<LogEntry>& args) {
  if (args.Cause == JobDroppedCause::MaxRetriesReached)
    entriesForNextStart_->add(args.Job);  // its batch is stored again
  // Checked only after the entry has been kept for the next start, which must happen without
  // listeners too.
  if (OnCallDropped.empty()) return;
  LogEntryDroppedEventArgs dropped{args.Job, LogEntryDroppedCause::Canceled, {}};
  if (args.Cause == JobDroppedCause::QueueSizeExceeded) {
    dropped.Cause = LogEntryDroppedCause::QueueSizeExceeded;
  } else if (args.Cause == JobDroppedCause::MaxRetriesReached) {
    dropped.Cause = LogEntryDroppedCause::MaxRetriesReached;
  } else if (args.CancelReason == "CallsSentMaxFloodControl") {
    dropped.Cause = LogEntryDroppedCause::CallsSentMaxFloodControl;
  } else if (args.CancelReason == "BatchesSentMaxFloodControl") {
    dropped.Cause = LogEntryDroppedCause::BatchesSentMaxFloodControl;
  } else {
    dropped.CancelReason = args.CancelReason;
  }
  OnCallDropped.raise(dropped);
}

void BatchedLogService::loadModifiers() {
  if (!prefs_) return;
  try {
    const base::Value stored = Json::Deserialize(prefs_->GetString(BatchModifiersPreferencesKey));
    if (!stored.isMap()) return;
    // If a later value cannot be converted, the modifiers set before it remain.
    for (const auto& [key, value] : stored.asMap()) modifiers_.set(key.str(), Convert<std::string>(value));
  } catch (const base::Error& e) {
    ServiceLog::Warn(e, "The stored log modifiers are damaged.");
  }
}

void BatchedLogService::saveModifiers() {
  if (!prefs_) return;
  // Also called with an empty set, which overwrites the modifiers that have just been sent.
  prefs_->SetString(BatchModifiersPreferencesKey, Json::Serialize(modifiers_));
  prefs_->Save();
}

void BatchedLogService::Flush() {
  if (isDisposed_) return;
  logBatcher_->SendBatchImmediately();
  metricBatcher_->SendBatchImmediately();
}

void BatchedLogService::PauseBatchers() {
  if (isDisposed_) return;
  logBatcher_->Pause();
  metricBatcher_->Pause();
}

void BatchedLogService::ResumeBatchers() {
  if (isDisposed_) return;
  logBatcher_->Resume();
  metricBatcher_->Resume();
}

// Uses the same pause of the metric batcher as PauseBatchers and ResumeBatchers.
void BatchedLogService::HoldMetrics(bool hold) {
  if (isDisposed_) return;
  if (hold)
    metricBatcher_->Pause();
  else
    metricBatcher_->Resume();
}

void BatchedLogService::Dispose() {
  // Exchanged in one step, so that a second call, such as the one from the destructor, does
  // nothing.
  if (isDisposed_.exchange(true)) return;
  // Ended first, so that events raised during the steps below no longer reach this object or its
  // listeners.
  subscriptions_.end();
  service_->Dispose();
  logBatcher_->Dispose();
  // Answers that arrive later find the storage disposed and leave its batches alone, so the next
  // start can load them.
  if (logStorage_) logStorage_->Dispose();
  if (queueStorage_) queueStorage_->Dispose();
  metricBatcher_->Dispose();
}

}  // namespace sdk
