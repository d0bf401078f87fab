/*
 * Turns performance records into flat JSON metrics and passes them to the log service, singly or
 * as a batch. Each Log method builds a FlatMetric from the shared fields, lets `with` check and
 * add its own, and hands the result to `send`. Between StartBatch and EndBatch, `send` collects
 * metrics up to a limit, and EndBatch passes them on in one call. The service's events about
 * starting sends are raised again here until ClearTelemetryEvents ends the subscriptions.
 */
#include "sdk/services/analytics/log_facade.h"

namespace sdk::analytics {

using base::Value;

namespace {

// Invalid fields of a record are logged and left out; the rest is still sent.
class FlatMetric final : public IPerformanceMetric {
 public:
  // The shared fields stand or fall together: one failed check leaves out all of them and the name
  // as well.
  FlatMetric(const char* name, const LogBuilderBase& builder) {
    const bool isComplete = checks({{!builder.Category.empty(), "string.IsNullOrEmpty(builder.Category)"},
                                    {!builder.GamePhase.empty(), "string.IsNullOrEmpty(builder.GamePhase)"},
                                    {!builder.AppVersion.empty(), "string.IsNullOrEmpty(builder.AppVersion)"},
                                    {builder.MemoryUsageMB >= 0, "builder.MemoryUsageMB >= 0"}});
    if (!isComplete) return;
    name_ = name;
    add({{"category", builder.Category},
         {"gamePhase", builder.GamePhase},
         {"appVersion", builder.AppVersion},
         {"memUsageMB", builder.MemoryUsageMB},
         {"sessionId", builder.SessionId}});
    // An absent optional value gets no key at all, rather than an empty one.
    if (builder.DeviceModel) add({{"deviceModel", *builder.DeviceModel}});
    if (builder.ClientId) add({{"clientId", static_cast<int32_t>(*builder.ClientId)}});
    if (builder.DeviceMemoryMB) add({{"deviceMemoryMB", *builder.DeviceMemoryMB}});
    if (builder.CarrierName) add({{"carrierName", *builder.CarrierName}});
  }
  using Checks = std::initializer_list<std::pair<bool, const char*>>;
  using Fields = std::initializer_list<std::pair<std::string_view, Value>>;
  // Moves the metric's content into the shared object, so it must be the last call on the
  // temporary it is used with.
  std::shared_ptr<FlatMetric> with(Checks rules, Fields fields) {
    if (checks(rules)) add(fields);
    return std::make_shared<FlatMetric>(std::move(*this));
  }
  std::string Metric() const override { return name_; }
  Value ToJson() const override { return fields_; }

 private:
  static bool checks(Checks rules) {
    bool allHold = true;
    // Unlike `&&`, `&=` does not stop at the first failure, so each broken rule is checked and
    // logged.
    for (const auto& [holds, name] : rules) allHold &= static_cast<bool>(Preconditions::True(holds, name));
    return allHold;
  }
  void add(Fields fields) {
    for (const auto& [key, value] : fields) fields_.asMap().set(key, value);
  }
  std::string name_;
  Value fields_ = Value::map();
};

}  // namespace

QdkLogServiceAdapter::QdkLogServiceAdapter(std::shared_ptr<ILogService> log, size_t batchLimit)
    : log_(std::move(log)), batchLimit_(batchLimit) {
  // The handlers capture `this`, so the subscriptions must not outlive the adapter.
  sendSubscriptions_ += log_->BeginLog.on([this](const LogEventArgs<Result<>>& send) { BeginLog.raise(send); });
  sendSubscriptions_ +=
      log_->BeginLogBatch.on([this](const LogEventArgs<LogBatchResult>& send) { BeginLogBatch.raise(send); });
}

void QdkLogServiceAdapter::LogPerformance(const LogPerformanceBuilder& record) {
  // A frame time of 0 is valid but 0 samples are not; if either check fails, both fields are left
  // out.
  send(FlatMetric("analytics_performance", record)
           .with({{record.FrameTime >= 0, "builder.FrameTime >= 0"},
                  {record.NumberOfSamples > 0, "builder.NumberOfSamples > 0"}},
                 {{"frameTime", record.FrameTime}, {"numberOfSamples", record.NumberOfSamples}}));
}
void QdkLogServiceAdapter::LogLoadTime(const LogLoadTimeBuilder& record) {
  send(FlatMetric("analytics_load_time", record)
           .with({{record.LoadTime >= 0, "builder.LoadTime >= 0"}}, {{"loadTime", record.LoadTime}}));
}
void QdkLogServiceAdapter::LogCrash(const LogCrashBuilder& record) {
  send(FlatMetric("analytics_crash", record)
           .with({{!record.CrashInfo.empty(), "string.IsNullOrEmpty(builder.CrashInfo)"}},
                 {{"crashInfo", record.CrashInfo}, {"sessionDuration", record.SessionDuration}}));
}

void QdkLogServiceAdapter::send(PerformanceMetricPtr metric) {
  if (!isBatching_) return LogExceptions(log_->LogPerformance(std::move(metric)));
  // Makes room before adding: with a limit of 500, the 501st metric pushes out the first. The test
  // for an empty batch matters at a limit of 0, where there is nothing to erase yet.
  if (batch_.size() >= batchLimit_ && !batch_.empty()) {
    Log<QdkLogServiceAdapter>::Warn(
        "mPerformanceMetricsList has reached its batching limit of {0}. Removing oldest metric.", batchLimit_);
    batch_.erase(batch_.begin());
  }
  batch_.push_back(std::move(metric));
}

void QdkLogServiceAdapter::StartBatch() {
  // A second StartBatch is refused and leaves the running batch as it is, so the first EndBatch
  // closes it.
  if (Preconditions::False(isBatching_, "mBatchMode")) isBatching_ = true;
}
void QdkLogServiceAdapter::EndBatch() {
  if (!Preconditions::True(isBatching_, "mBatchMode")) return;
  // The mode is cleared and the batch emptied before the service is called, so a record logged
  // during that call goes out directly and none is sent twice.
  isBatching_ = false;
  if (!batch_.empty()) LogExceptions(log_->LogPerformance(std::exchange(batch_, {})));
}

}  // namespace sdk::analytics
