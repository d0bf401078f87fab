// Where analytics logs performance: frame times, load times, crashes. By default this is the SDK's remote log; the
// settings may name another.
#pragma once

#include "sdk/core/device_info.h"
#include "sdk/tasks/remote_log/log_service.h"

namespace sdk::analytics {

// The fields of every record.
struct LogBuilderBase {
  std::string Category, GamePhase, AppVersion;  // required
  double MemoryUsageMB = 0;
  std::string SessionId;
  base::OptText DeviceModel = {};
  std::optional<sdk::ClientId> ClientId = {};
  std::optional<double> DeviceMemoryMB = {};
  base::OptText CarrierName = {};
};
struct LogPerformanceBuilder : LogBuilderBase {
  double FrameTime = 0;  // milliseconds, or a number of outcomes
  int64_t NumberOfSamples = 0;
};
struct LogLoadTimeBuilder : LogBuilderBase {
  double LoadTime = 0;  // seconds
};
struct LogCrashBuilder : LogBuilderBase {
  std::string CrashInfo;
  double SessionDuration = 0;  // seconds
};

class LogServiceBase {
 public:
  virtual ~LogServiceBase() = default;
  // Each send that starts, so that it can be measured.
  base::Event<const LogEventArgs<Result<>>&> BeginLog;
  base::Event<const LogEventArgs<LogBatchResult>&> BeginLogBatch;
  virtual void ClearTelemetryEvents() {}  // measuring has ended

  virtual void LogPerformance(const LogPerformanceBuilder& record) = 0;
  virtual void LogLoadTime(const LogLoadTimeBuilder& record) = 0;
  virtual void LogCrash(const LogCrashBuilder& record) = 0;
  virtual void StartBatch() = 0;  // later records are sent together
  virtual void EndBatch() = 0;
};

class QdkLogServiceAdapter final : public LogServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.Analytics.Adapters.QdkLogServiceAdapter";
  QdkLogServiceAdapter(std::shared_ptr<ILogService> log, size_t batchLimit);
  void ClearTelemetryEvents() override { sendSubscriptions_.end(); }
  void LogPerformance(const LogPerformanceBuilder& record) override;
  void LogLoadTime(const LogLoadTimeBuilder& record) override;
  void LogCrash(const LogCrashBuilder& record) override;
  void StartBatch() override;
  void EndBatch() override;

 private:
  void send(PerformanceMetricPtr metric);
  const std::shared_ptr<ILogService> log_;
  const size_t batchLimit_;
  bool isBatching_ = false;
  std::vector<PerformanceMetricPtr> batch_;
  base::Subscriptions sendSubscriptions_;
};

}  // namespace sdk::analytics
