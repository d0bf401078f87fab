/*
 * Posts log entries and metrics to the server as JSON and turns the responses into results. While
 * a login is awaited, they go into queues in memory instead, and entries also into the storage.
 * The first queued item subscribes to the client's Ready event, whose handler passes the queues
 * through the same Log and LogPerformance methods again. Callers of queued items have had their
 * success by then, so the real outcome is raised as QueuedLogResultsReceived.
 */
#include "sdk/tasks/remote_log/log_service.h"

#include "base/text/format.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/device_info.h"
#include "sdk/core/json.h"

namespace sdk {
namespace {

using base::Value;

Task<Result<>> refused(std::string message) { return base::finished(Result<>::Error(base::Any(), std::move(message))); }
Task<LogBatchResult> refusedAll(std::string message) { return base::finished(LogBatchResult(std::move(message))); }
// One success for each entry, as callers match results to entries by position.
Task<LogBatchResult> acceptedAll(size_t count) {
  std::vector<Result<>> results;
  for (size_t i = 0; i < count; ++i) results.push_back(Result<>::Success());
  return base::finished(LogBatchResult(std::move(results)));
}

Value bodyOf(const LogEntry::Fields& fields) {
  Value body = Value::map();
  for (const auto& [key, text] : fields) body.asMap().set(key, text);
  return body;
}

std::string errorText(const Value& error) {
  return base::format("Error: [ Category = {0}, Code = {1}, Details = {2}, Message = {3} ]",
                      CollectionsUtil::GetString(error, "category", "<none>"), CollectionsUtil::GetInt(error, "code"),
                      CollectionsUtil::GetString(error, "details", "<none>"),
                      CollectionsUtil::GetString(error, "message", "<none>"));
}

// Without a map there are no details to read. In a failed response that has one, the details must
// be under "error_data", else this throws.
Result<> singleResult(const ILogServiceClient::Response& response) {
  if (response.IsSuccessful) return Result<>::Success();
  if (!response.ResponseValue.isMap()) return Result<>::Error(base::Any(), "Internal error.", response.Error);
  return Result<>::Error(base::Any(),
                         errorText(CollectionsUtil::GetDictionaryOrThrow(response.ResponseValue, "error_data")),
                         response.Error);
}

LogBatchResult batchResult(const ILogServiceClient::Response& response) {
  const Value& value = response.ResponseValue;
  // Here the map itself is the error, while singleResult looks for it under "error_data".
  if (!response.IsSuccessful)
    return LogBatchResult(value.isMap() ? errorText(value) : "Internal error occurred.", response.Error);
  if (!value.isMap()) return LogBatchResult("Internal error.", response.Error);
  std::vector<Result<>> results;
  for (const Value& entry : CollectionsUtil::GetListOrThrow<Value>(value, "data")) {
    // Zero means accepted. Each element of "data" adds exactly one result, which keeps the
    // positions in line with the entries that were sent.
    if (CollectionsUtil::GetIntOrThrow(entry, "status_code") == 0) {
      results.push_back(Result<>::Success());
      continue;
    }
    const Value error = CollectionsUtil::GetDictionary(entry, "error_data");
    // "error_data" is read as a map first, and as plain text if that yields nothing.
    results.push_back(Result<>::Error(
        base::Any(), error.size() > 0 ? errorText(error) : CollectionsUtil::GetString(entry, "error_data")));
  }
  return LogBatchResult(std::move(results));
}

}  // namespace

// Fields {"a":"b"} with the level "info" become {"a":"b"},info. Deserialize receives the two parts
// separately.
std::string LogJobSerializer::Serialize(const LogEntry& job) { return Json::Serialize(job.Entry) + "," + job.Level; }

LogEntry LogJobSerializer::Deserialize(std::string_view data, std::string_view additional) {
  const Value fields = Json::Deserialize(data);
  // An entry without a level is refused as damaged, since Log would not accept it either.
  if (!fields.isMap() || additional.empty()) throw base::BadFormat("The stored log entry is damaged.");
  LogEntry entry{std::string(additional), {}};
  for (const auto& [key, value] : fields.asMap()) {
    // A value that is not text becomes null, so that one odd field does not cost the whole entry.
    entry.Entry.set(key.str(), value.isText() ? base::OptText(value.asText()) : std::nullopt);
  }
  return entry;
}

LogService::LogService(std::shared_ptr<ILogServiceClient> serviceClient,
                       std::shared_ptr<IBatchedJobStorage<LogEntry>> fileQueueStorage) {
  if (!Preconditions::NotNull(serviceClient, "serviceClient")) return;
  client_ = std::move(serviceClient);
  storage_ = std::move(fileQueueStorage);
}

// With the app ID 7, "log/v1/app/{0}/level/" becomes "log/v1/app/7/level/". Callers append the
// level or metric name afterwards, so braces in it are not taken for placeholders.
std::string LogService::path(std::string_view pattern) const {
  return base::format(pattern, client_->AppId(), client_->Snid(), static_cast<int>(DeviceInfo::ClientId()));
}

template <class R>
Task<R> LogService::send(std::string_view method, base::Event<const LogEventArgs<R>&>& beginEvent, std::string path,
                         Value body, R (*read)(const ILogServiceClient::Response&)) {
  TaskSource<R> source;
  // Raised before the post starts, so that listeners hold the task while it is still open.
  if (!beginEvent.empty()) beginEvent.raise({source.task(), method});
  const auto posting = client_->PostJson(std::move(path), std::move(body));
  // Captures no this, so the task can still be completed after the service is gone.
  posting.onEnd([source, posting, read] { source.complete([&] { return read(posting.value()); }); });
  return source.task();
}

// Adds all of them, or none if there is not enough room.
template <class T>
bool LogService::enqueue(std::vector<T>& queue, std::vector<T> items, size_t limit) {
  // With a limit of 100 and 98 waiting, two more fit, but three are refused together.
  if (queue.size() + items.size() > limit) return false;
  std::move(items.begin(), items.end(), std::back_inserter(queue));
  // One subscription serves both queues. It lasts until sendQueued finds a logged-in user.
  if (!readySubscription_) readySubscription_ = client_->Ready.on([this] { sendQueued(); });
  return true;
}

Task<Result<>> LogService::Log(std::string level, LogEntry::Fields entry) {
  MultiPreconditions checks;
  checks.False(isDisposed_, "disposed");
  checks.True(!level.empty(), "!string.IsNullOrEmpty(level)");
  checks.True(!entry.empty(), "entry.Count > 0");
  if (!checks.IsSuccessful()) return refused(checks.ErrorMessage());
  if (!mustWaitForLogin())
    return send("LogService.Log(level, entry)", BeginLog, path("log/v1/app/{0}/level/") + level, bodyOf(entry),
                singleResult);
  const LogEntry queuedEntry{std::move(level), std::move(entry)};
  // Queued before it is stored, so that a refused entry leaves no copy for the next start to send.
  if (!enqueue(queuedEntries_, {queuedEntry}, maxQueuedLogEntries)) return refused("Too many log entries are queued");
  if (storage_) storage_->Store(queuedEntry);
  return base::finished(Result<>::Success());
}

Task<LogBatchResult> LogService::Log(LogEntries entries, LogEntry::Fields batchModifiers) {
  if (const auto check = Preconditions::False(isDisposed_, "disposed"); !check) return refusedAll(*check.ErrorMessage);
  // Succeeds without a request, as there is nothing to post.
  if (entries.empty()) return acceptedAll(0);
  const size_t count = entries.size();
  if (mustWaitForLogin()) {
    if (!enqueue(queuedEntries_, entries, maxQueuedLogEntries)) return refusedAll("Too many log entries are queued");
    for (const LogEntry& entry : entries) {
      if (storage_) storage_->Store(entry);
    }
    return acceptedAll(count);
  }
  base::ValueList data;
  for (const LogEntry& entry : entries) {
    Value fields = bodyOf(entry.Entry);
    // The level travels inside each entry, because a batch may mix levels and has a single path.
    fields.asMap().set("level", entry.Level);
    data.push_back(std::move(fields));
  }
  Value body = Value::map({{"data", std::move(data)}});
  if (!batchModifiers.empty()) body.asMap().set("modifiers", bodyOf(batchModifiers));
  return send("LogService.Log(entries)", BeginLogBatch, path("log/v1/app/{0}/levels"), std::move(body), batchResult);
}

Task<Result<>> LogService::LogPerformance(PerformanceMetricPtr metric) {
  MultiPreconditions checks;
  checks.False(isDisposed_, "disposed");
  checks.NotNull(metric, "metric");
  if (!checks.IsSuccessful()) return refused(checks.ErrorMessage());
  if (!mustWaitForLogin()) {
    return send("LogService.LogPerformance(metric)", BeginLog,
                path("log/v1/app/{0}/perf/sn/{1}/client/{2}/metric/") + metric->Metric(), metric->ToJson(),
                singleResult);
  }
  // Metrics have no stored copy, so waiting ones are lost when the program ends.
  if (!enqueue(queuedMetrics_, {metric}, maxQueuedPerformanceMetrics))
    return refused("Too many performance metrics are queued");
  return base::finished(Result<>::Success());
}

Task<LogBatchResult> LogService::LogPerformance(std::vector<PerformanceMetricPtr> metrics) {
  if (const auto check = Preconditions::False(isDisposed_, "disposed"); !check) return refusedAll(*check.ErrorMessage);
  if (metrics.empty()) return acceptedAll(0);
  const size_t count = metrics.size();
  if (mustWaitForLogin()) {
    if (!enqueue(queuedMetrics_, std::move(metrics), maxQueuedPerformanceMetrics))
      return refusedAll("Too many performance metrics are queued");
    return acceptedAll(count);
  }
  base::ValueList data;
  for (const auto& metric : metrics) {
    // As with levels above, the name goes into the body, since the path of a batch names no
    // metric.
    Value fields = metric->ToJson();
    fields.asMap().set("metric", metric->Metric());
    data.push_back(std::move(fields));
  }
  return send("LogService.LogPerformance(metrics)", BeginLogBatch,
              path("log/v1/app/{0}/perf/sn/{1}/client/{2}/metrics"), Value::map({{"data", std::move(data)}}),
              batchResult);
}

void LogService::sendQueued() {
  // The client can be ready without a user. The subscription then stays for the next event.
  if (!client_->HasUserAuth()) return;
  // Dropped before sending: if Log has to queue the entries once more, enqueue can subscribe anew.
  readySubscription_ = {};
  if (!queuedEntries_.empty()) {
    // Closes the stored batch first, so that entries stored from now on land in another one and
    // are not deleted with it. The 0 is not used without a storage.
    const int batch = storage_ ? storage_->BeginBatch() : 0;
    // The queue is emptied before the call, as Log may add to the same queue.
    const auto logTask = Log(std::exchange(queuedEntries_, {}), {});
    // The storage is captured by itself so that the batch can be ended even when this object is
    // gone. Only the event needs this, guarded by alive.
    logTask.onEnd([this, logTask, alive = life_.ref(), storage = storage_, batch] {
      // True only for a send that was answered with a refusal. A faulted or cancelled one ends the
      // batch, just like a success.
      const bool isLost = logTask.succeeded() && !logTask.value().PeekSuccessful();
      if (storage && !isLost) storage->EndBatch(batch);  // else the next start sends them again
      // Marked as handled, as there may be no listener to check the result.
      if (logTask.succeeded()) logTask.value().PreventUncheckedError();
      if (logTask.succeeded() && alive) QueuedLogResultsReceived.raise(logTask.value());
    });
  }
  if (!queuedMetrics_.empty()) {
    // No batch to end here, as metrics are not stored.
    const auto logTask = LogPerformance(std::exchange(queuedMetrics_, {}));
    logTask.onEnd([this, logTask, alive = life_.ref()] {
      if (logTask.succeeded()) logTask.value().PreventUncheckedError();
      if (logTask.succeeded() && alive) QueuedLogResultsReceived.raise(logTask.value());
    });
  }
}

void LogService::Dispose() {
  isDisposed_ = true;
  // Items still queued are no longer sent. Stored copies of entries stay for the next start, and
  // posts under way still complete their tasks.
  readySubscription_ = {};
}

}  // namespace sdk
