/*
 * Fills in performance records and decides where they go. With a log, `builder` joins the category
 * to the current phase, session and app version and to data about the device; without one, the
 * figures become counts for the tracker. SessionId and Phase are public state that callers set
 * before they log. Phase is read only on the way to the log, since counts take it from their
 * levels, if at all.
 */
#include "sdk/services/analytics/performance_log.h"

namespace sdk::analytics {

std::string PhaseText(GamePhase phase, const std::string& userData) {
  return base::nameOf(phase) + (userData.empty() ? "" : "-" + userData);
}

LogBuilderBase MakeLogRecord(std::string category, std::string phase, std::string appVersion, std::string sessionId) {
  // Negative memory usage is raised to 0, because QdkLogServiceAdapter refuses it and would then
  // drop the other shared fields too.
  return {.Category = std::move(category),
          .GamePhase = std::move(phase),
          .AppVersion = std::move(appVersion),
          .MemoryUsageMB = std::max(DeviceInfo::CurrentMemoryMB(), 0.0),
          .SessionId = std::move(sessionId),
          .DeviceModel = DeviceInfo::DeviceModel(),
          .ClientId = DeviceInfo::ClientId(),
          .DeviceMemoryMB = DeviceInfo::DeviceMemoryMB(),
          .CarrierName = DeviceInfo::CarrierName()};
}

template <class T>
T PerformanceLog::builder(std::string category) const {
  T record;
  // Assigns only the base part, so the fields of the derived record keep their defaults until the
  // caller sets them.
  static_cast<LogBuilderBase&>(record) = MakeLogRecord(std::move(category), Phase, appVersion_, SessionId);
  return record;
}

void PerformanceLog::LogPerformance(const char* counter, int64_t samples, const std::vector<Figure>& figures) const {
  if (!log_) {
    // Counts hold whole numbers, so 16.9 is sent as 16. The number of samples is not added here:
    // FrameTimes already puts it into the levels.
    for (const Figure& figure : figures) {
      tracker_->Log(track::Count{.Counter = counter,
                                 .Value = static_cast<int64_t>(figure.Value),
                                 .Levels = figure.Levels,
                                 .Attribute = SessionId});
    }
    return;
  }
  // One record serves all figures, so the device is asked once and they share one memory value.
  // The category is set for each figure.
  auto record = builder<LogPerformanceBuilder>({});
  record.NumberOfSamples = samples;
  log_->StartBatch();
  for (const Figure& figure : figures) {
    record.Category = figure.Category;
    record.FrameTime = std::max(figure.Value, 0.0);
    log_->LogPerformance(record);
  }
  // Without this, later records would stay in the batch instead of being sent.
  log_->EndBatch();
}

void PerformanceLog::LogLoadTime(const std::string& category, double seconds, const std::string& userData) const {
  if (log_) {
    auto record = builder<LogLoadTimeBuilder>(category);
    record.LoadTime = seconds;
    return log_->LogLoadTime(record);
  }
  // The count has neither phase nor session id. Empty user data leaves the attribute unset.
  tracker_->Log(track::Count{.Counter = "performance",
                             .Value = base::rounded<int32_t>(seconds),
                             .Levels = {"load_time", "load_screen", "total_time", category, appVersion_},
                             .Attribute = userData.empty() ? std::nullopt : base::OptText(userData)});
}

void PerformanceLog::LogCrash(const std::string& info, double sessionSeconds) const {
  if (log_) {
    auto record = builder<LogCrashBuilder>("crash");
    record.CrashInfo = info;
    record.SessionDuration = sessionSeconds;
    return log_->LogCrash(record);
  }
  tracker_->Log(track::Count{.Counter = "crash",
                             .Value = static_cast<int64_t>(sessionSeconds),
                             .Levels = {.Kingdom = "error", .Genus = appVersion_},
                             .Attribute = info});
}

}  // namespace sdk::analytics
