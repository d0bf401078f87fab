/*
 * Sorts frame durations into one histogram for each pair of phase and user data, and turns them
 * into percentile figures once a waiting time is over. Add does both: it counts the frame and then
 * checks the wait, so a report can go out only while frames arrive. Begin sets the date from which
 * the first wait counts, so it belongs before the first Add. A report clears the counts but keeps
 * the histograms, and the next wait is longer or shorter by a factor from the settings.
 */
#include "sdk/services/analytics/frame_times.h"

#include <cmath>

namespace sdk::analytics {

size_t FrameBucketOf(double milliseconds, size_t buckets) {
  double bucket = std::ceil(milliseconds);
  // At 60 per second the period is 16.67 ms: 16.5 rounds up to 17, as the period does, and is
  // lowered to 16, while 16.8 stays in 17.
  for (const double rate : {60.0, 30.0, 15.0}) {
    const double period = 1000 / rate;
    if (milliseconds < period && bucket == std::ceil(period)) --bucket;
  }
  // The last bucket takes every longer frame. There must be at least one bucket, as `buckets - 1`
  // would wrap around at 0.
  return static_cast<size_t>(std::min(std::max(bucket, 0.0), static_cast<double>(buckets - 1)));
}

void FrameTimes::Begin(base::Date now) {
  intervalFactor_ = 1;
  reportedAt_ = now;
}

auto FrameTimes::histogramOf(GamePhase phase, const std::string& userData) -> Histogram& {
  for (Histogram& histogram : histograms_) {
    if (histogram.phase == phase && histogram.userData == userData) return histogram;
  }
  // Growth of the vector moves its elements, so the returned reference holds only until the next
  // new histogram.
  return histograms_.emplace_back(
      Histogram{phase, userData, std::vector<uint16_t>(static_cast<size_t>(settings_->MaxFrameTimeStored))});
}

void FrameTimes::Add(GamePhase phase, const std::string& userData, double milliseconds, base::Date now,
                     PerformanceLog& log) {
  Histogram& histogram = histogramOf(phase, userData);
  uint16_t& bucket = histogram.buckets[FrameBucketOf(milliseconds, histogram.buckets.size())];
  // A full counter would wrap to 0. Halving all counts roughly keeps the shape of the
  // distribution, but a count of 1 becomes 0 and the reported samples fall below the frames added.
  if (bucket == std::numeric_limits<uint16_t>::max()) {
    for (uint16_t& count : histogram.buckets) count /= 2;
  }
  ++bucket;
  histogram.longest = std::max(histogram.longest, static_cast<float>(milliseconds));
  ++frames_;
  totalMilliseconds_ += milliseconds;
  const bool isSlow =
      totalMilliseconds_ / static_cast<double>(frames_) >= static_cast<double>(settings_->LowFrameRateInMs);
  const base::TimeSpan wait = isSlow ? settings_->SendFpsForLowFrameRates : settings_->SendFpsForHighFrameRates;
  // With a wait of 60 s and a multiplier of 2, reports are due after 60, then 120, then 240 s.
  if (static_cast<double>((now - reportedAt_).ticks) < static_cast<double>(wait.ticks) * intervalFactor_) return;
  for (Histogram& entry : histograms_) report(entry, log);
  frames_ = 0;
  totalMilliseconds_ = 0;
  intervalFactor_ *= settings_->FrameRateLimiterMultiplier;
  reportedAt_ = now;
}

void FrameTimes::report(Histogram& histogram, PerformanceLog& log) {
  int64_t samples = 0, sum = 0;
  for (size_t i = 0; i < histogram.buckets.size(); ++i) {
    samples += histogram.buckets[i];
    sum += static_cast<int64_t>(i) * histogram.buckets[i];
  }
  if (samples == 0) return;
  // Of 10 samples, the 95th percentile has rank 950 / 100 = 9, the ninth shortest. A single sample
  // gives rank 0, which is raised to 1.
  const auto atRank = [&](int64_t rank) {  // counted from 1
    int64_t before = 0;
    for (size_t i = 0; i < histogram.buckets.size(); ++i) {
      before += histogram.buckets[i];
      if (before >= std::max<int64_t>(rank, 1)) return static_cast<double>(i);
    }
    return 0.0;
  };
  log.Phase = PhaseText(histogram.phase, histogram.userData);
  std::vector<Figure> figures;
  const auto addFigure = [&](const std::string& name, double value) {
    figures.push_back(
        {"fps_" + name, value, {name == "average" ? "fps" : "fps_" + name, log.Phase, name, std::to_string(samples)}});
  };
  // The average is taken over bucket numbers in whole milliseconds, so a frame beyond the last
  // bucket counts as that bucket. Only p100 shows its real length.
  addFigure("average", static_cast<double>(sum / samples));
  for (const int percent : {50, 90, 95, 99}) addFigure("p" + std::to_string(percent), atRank(samples * percent / 100));
  addFigure("p100", std::floor(static_cast<double>(histogram.longest) + 0.5));
  log.LogPerformance("performance", samples, figures);
  std::fill(histogram.buckets.begin(), histogram.buckets.end(), uint16_t{0});
  histogram.longest = 0;
}

}  // namespace sdk::analytics
