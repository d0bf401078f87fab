// Sends performance figures: to a separate log, or without one as counts to the tracking service.
#pragma once

#include "sdk/services/analytics/log_facade.h"
#include "sdk/services/analytics/settings.h"
#include "sdk/services/track/tracker.h"

namespace sdk::analytics {

struct Figure {
  std::string Category;    // name in the log: "fps_p50"
  double Value;            // milliseconds, or a number of outcomes
  track::Taxonomy Levels;  // for the tracking service
};

class PerformanceLog {
 public:
  PerformanceLog(std::shared_ptr<LogServiceBase> log, std::shared_ptr<track::Tracker> tracker, std::string appVersion)
      : log_(std::move(log)), tracker_(std::move(tracker)), appVersion_(std::move(appVersion)) {}

  std::string SessionId;
  std::string Phase;  // "InGame", or "InGame-shop"

  // Figures for the same samples are sent together.
  void LogPerformance(const char* counter, int64_t samples, const std::vector<Figure>& figures) const;
  void LogLoadTime(const std::string& category, double seconds, const std::string& userData) const;
  void LogCrash(const std::string& info, double sessionSeconds) const;
  const std::shared_ptr<LogServiceBase>& Facade() const { return log_; }  // null: sent as counts

 private:
  template <class T>
  T builder(std::string category) const;
  const std::shared_ptr<LogServiceBase> log_;
  const std::shared_ptr<track::Tracker> tracker_;
  const std::string appVersion_;
};

std::string PhaseText(GamePhase phase, const std::string& userData);
// The fields of every record, with data about the device.
LogBuilderBase MakeLogRecord(std::string category, std::string phase, std::string appVersion, std::string sessionId);

}  // namespace sdk::analytics
