// Performance figures on their way to the remote log, where they stand apart from what players do. Where there is no
// such log they go to the tracking service as counts.
#pragma once

#include "sdk/services/analytics/settings.h"
#include "sdk/services/track/tracker.h"
#include "sdk/tasks/remote_log/log_service.h"

namespace sdk::analytics {

struct Figure {
  std::string Category;    // in the log: "fps_p50"
  double Value;            // milliseconds, or a number of outcomes
  track::Taxonomy Levels;  // of the count
};

class PerformanceLog {
 public:
  PerformanceLog(std::shared_ptr<ILogService> log, std::shared_ptr<track::Tracker> tracker, std::string appVersion)
      : log_(std::move(log)), tracker_(std::move(tracker)), appVersion_(std::move(appVersion)) {}

  std::string SessionId;
  std::string Phase;  // "InGame", or "InGame-shop"

  // Several figures of the same samples go out together.
  void LogPerformance(const char* counter, int64_t samples, const std::vector<Figure>& figures) const;
  void LogLoadTime(const std::string& category, double seconds, const std::string& userData) const;
  void LogCrash(const std::string& info, double sessionSeconds) const;

 private:
  using Fields = std::initializer_list<std::pair<std::string_view, base::Value>>;
  PerformanceMetricPtr metric(const char* name, const std::string& category, Fields fields) const;
  const std::shared_ptr<ILogService> log_;  // may be none
  const std::shared_ptr<track::Tracker> tracker_;
  const std::string appVersion_;
};

std::string phaseText(GamePhase phase, const std::string& userData);

}  // namespace sdk::analytics
