// Frame times: counts frames per millisecond of duration and reports percentiles, at growing intervals.
#pragma once

#include "sdk/services/analytics/performance_log.h"

namespace sdk::analytics {

class FrameTimes {
 public:
  explicit FrameTimes(SettingsPtr settings) : settings_(std::move(settings)) {}
  void Begin(base::Date now);
  void Add(GamePhase phase, const std::string& userData, double milliseconds, base::Date now, PerformanceLog& log);

 private:
  struct Histogram {
    GamePhase phase;
    std::string userData;
    std::vector<uint16_t> buckets;
    float longest = 0;
  };
  Histogram& histogramOf(GamePhase phase, const std::string& userData);
  static void report(Histogram& histogram, PerformanceLog& log);

  const SettingsPtr settings_;
  std::vector<Histogram> histograms_;  // hardly ever more than one
  int64_t frames_ = 0;
  double totalMilliseconds_ = 0, intervalFactor_ = 1;
  base::Date reportedAt_;
};

// Rounds milliseconds up, but puts frames that just reach 60, 30 or 15 per second one lower, apart from those that miss
// it.
size_t FrameBucketOf(double milliseconds, size_t buckets);

}  // namespace sdk::analytics
