// Measures how long each step of a start takes. A step is timed once per run; steps may overlap. Each is reported when
// it ends, with its place in the order of ends.
#pragma once

#include <functional>
#include <string>

#include "base/data/ordered.h"
#include "base/text/text.h"

namespace game {

class LoadingReport {
 public:
  using GetTimeHandler = std::function<float()>;  // the player's waiting time in seconds
  using TrackLoadingTimeHandler = std::function<void(const std::string& kingdom, const base::OptText& phylum,
                                                     float seconds, const base::OptText& step)>;
  LoadingReport(GetTimeHandler getTime, TrackLoadingTimeHandler track);

  void RecordAppStartup();
  void RecordStart(const std::string& step);
  void RecordEnd(const std::string& step, bool useDurationForStat = true);
  void LogStat(const std::string& step, float seconds) {
    track_("load_funnel", step, seconds, std::to_string(recordedSteps_++));
  }
  void LogLoadFinishedStat() const { track_("load_game_time", std::nullopt, EndTime, std::nullopt); }
  void LogReport() const;
  std::string DumpReport() const;
  size_t GetLoadingSegmentCount() const { return segments_.size(); }
  float EndTime = 0, StartTime = 0;

 private:
  struct LoadingSegment {
    float StartTime = 0, EndTime = -1, Duration = 0;
  };
  std::string formatSegment(const std::string& name, const LoadingSegment& segment) const;
  const GetTimeHandler getTime_;
  const TrackLoadingTimeHandler track_;
  base::OrderedMap<std::string, LoadingSegment> segments_;
  int32_t recordedSteps_ = 0;
};

// Times a step for as long as this object lives. Does nothing without a report.
class LoadingStep {
 public:
  LoadingStep(LoadingReport* report, const char* name) : report_(report), name_(name) {
    if (report_) report_->RecordStart(name_);
  }
  ~LoadingStep() {
    if (report_) report_->RecordEnd(name_);
  }
  LoadingStep(const LoadingStep&) = delete;

 private:
  LoadingReport* const report_;
  const char* const name_;
};

}  // namespace game
