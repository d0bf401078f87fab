/*
 * Keeps one segment for each named step, with its start, end and duration, and passes a figure to
 * the tracking handler when the step ends. RecordStart must come before RecordEnd for the same
 * name. The segments stay after their end, so that the whole report can be logged or dumped as
 * text.
 */
#include "game/reports/loading_report.h"

#include "base/text/format.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using ReportLog = sdk::Log<LoadingReport>;

static constexpr const char* kReportHeading = "(Segment: Duration, Start)";

LoadingReport::LoadingReport(GetTimeHandler getTime, TrackLoadingTimeHandler track)
    : getTime_(std::move(getTime)), track_(std::move(track)) {
  // Checks the members, as the parameters have been moved from.
  if (!getTime_) throw base::BadArgument("getTimeHandler");
  if (!track_) throw base::BadArgument("trackLoadingTimeHandler");
}

void LoadingReport::RecordAppStartup() {
  StartTime = getTime_();
  EndTime = 0;
  // This step ends at once, so its start time is reported instead of a duration near zero.
  RecordStart("start");
  RecordEnd("start", false);
}

void LoadingReport::RecordStart(const std::string& step) {
  if (!segments_.add(step, LoadingSegment{getTime_()})) ReportLog::Warn("Duplicate start step {0}", step);
}

void LoadingReport::RecordEnd(const std::string& step, bool useDurationForStat) {
  LoadingSegment* segment = segments_.find(step);
  if (!segment) return ReportLog::Error("LoadingReport.RecordEnd without calling RecordStart for step={0}", step);
  // An end of -1 marks a step that is still running. A second end changes nothing and is not
  // reported, so the numbering of steps stays intact.
  if (segment->EndTime != -1) return;
  EndTime = segment->EndTime = getTime_();
  segment->Duration = segment->EndTime - segment->StartTime;
  // A step from 2 s to 5 s reports 3, or 2 if `useDurationForStat` is false.
  LogStat(step, useDurationForStat ? segment->Duration : segment->StartTime);
}

// A step that is still running shows a duration of 0.00.
std::string LoadingReport::formatSegment(const std::string& name, const LoadingSegment& segment) const {
  return base::format("{0} - {1:F2}s; {2:F2}", name, segment.Duration, segment.StartTime);
}

void LoadingReport::LogReport() const {
  ReportLog::Info("-- Loading Report -- {0}", kReportHeading);
  for (const auto& [name, segment] : segments_) ReportLog::Info("{0}", formatSegment(name, segment));
}

std::string LoadingReport::DumpReport() const {
  std::vector<std::string> lines{kReportHeading};
  for (const auto& [name, segment] : segments_) lines.push_back("*" + formatSegment(name, segment));
  return base::join(lines, "\n") + "\n";
}

}  // namespace game
