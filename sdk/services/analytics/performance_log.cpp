#include "sdk/services/analytics/performance_log.h"

namespace sdk::analytics {

using base::Value;

namespace {

class FlatMetric final : public IPerformanceMetric {
 public:
  FlatMetric(std::string name, Value fields) : name_(std::move(name)), fields_(std::move(fields)) {}
  std::string Metric() const override { return name_; }
  Value ToJson() const override { return fields_.clone(); }

 private:
  const std::string name_;
  const Value fields_;
};

}  // namespace

std::string phaseText(GamePhase phase, const std::string& userData) {
  return base::nameOf(phase) + (userData.empty() ? "" : "-" + userData);
}

PerformanceMetricPtr PerformanceLog::metric(const char* name, const std::string& category, Fields fields) const {
  Value all = Value::map({{"category", category},
                          {"gamePhase", Phase},
                          {"appVersion", appVersion_},
                          {"memUsageMB", std::max(DeviceInfo::CurrentMemoryMB(), 0.0)},
                          {"sessionId", SessionId},
                          {"deviceModel", DeviceInfo::DeviceModel()},
                          {"clientId", static_cast<int32_t>(DeviceInfo::ClientId())},
                          {"deviceMemoryMB", DeviceInfo::DeviceMemoryMB()},
                          {"carrierName", DeviceInfo::CarrierName()}});
  for (const auto& [key, value] : fields) all.asMap().set(key, value);
  return std::make_shared<FlatMetric>(name, std::move(all));
}

void PerformanceLog::LogPerformance(const char* counter, int64_t samples, const std::vector<Figure>& figures) const {
  if (!log_) {
    for (const Figure& figure : figures) {
      tracker_->Log(track::Count{.Counter = counter,
                                 .Value = static_cast<int64_t>(figure.Value),
                                 .Levels = figure.Levels,
                                 .Attribute = SessionId});
    }
    return;
  }
  std::vector<PerformanceMetricPtr> metrics;
  for (const Figure& figure : figures) {
    metrics.push_back(metric("analytics_performance", figure.Category,
                             {{"frameTime", std::max(figure.Value, 0.0)}, {"numberOfSamples", samples}}));
  }
  LogExceptions(log_->LogPerformance(std::move(metrics)));
}

void PerformanceLog::LogLoadTime(const std::string& category, double seconds, const std::string& userData) const {
  if (log_)
    return LogExceptions(log_->LogPerformance(metric("analytics_load_time", category, {{"loadTime", seconds}})));
  tracker_->Log(track::Count{.Counter = "performance",
                             .Value = base::rounded<int32_t>(seconds),
                             .Levels = {"load_time", "load_screen", "total_time", category, appVersion_},
                             .Attribute = userData});
}

void PerformanceLog::LogCrash(const std::string& info, double sessionSeconds) const {
  if (log_) {
    return LogExceptions(log_->LogPerformance(
        metric("analytics_crash", "crash", {{"crashInfo", info}, {"sessionDuration", sessionSeconds}})));
  }
  tracker_->Log(track::Count{.Counter = "crash",
                             .Value = static_cast<int64_t>(sessionSeconds),
                             .Levels = {.Kingdom = "error", .Genus = appVersion_},
                             .Attribute = info});
}

}  // namespace sdk::analytics
