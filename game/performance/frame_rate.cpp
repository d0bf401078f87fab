/*
 * Counts frames and their durations separately for each mode, and raises the average rate when an
 * interval ends. `FrameRateSystem::Update` feeds the current mode's counter, then switches to the
 * mode last asked for and refreshes the display. A counter's totals run on for its whole life; an
 * interval is just a note of the totals at its start, so restarting it loses none of them.
 */
#include "game/performance/frame_rate.h"

#include "engine/scene/frame_time.h"

namespace game {

static constexpr int32_t kStartingFrames = 300;  // frames before dropped frames are counted

// A threshold of 20 gives a limit of 0.05 seconds. The 0 stored for other values makes
// `countDropped` use the average instead.
FrameRateCounter::FrameRateCounter(float calibrationInterval, int32_t droppedFrameFpsThreshold)
    : intervalSeconds_(calibrationInterval),
      longestFrameSeconds_(droppedFrameFpsThreshold > 0 ? 1 / static_cast<float>(droppedFrameFpsThreshold) : 0) {}

std::optional<float> FrameRateCounter::Update(float seconds, bool isInteractive) {
  ++frames_;
  lastFrameSeconds_ = seconds;
  seconds_ += seconds;
  if (isInteractive) {
    ++interactiveFrames_;
    interactiveSeconds_ += seconds;
  }
  std::optional<float> intervalRate;
  if (intervalSeconds_ != 0 && seconds_ - intervalStartSeconds_ >= intervalSeconds_) {
    // The difference to the totals at the start: 300 frames in 10 seconds give 30.
    intervalRate = static_cast<float>(frames_ - intervalStartFrames_) / (seconds_ - intervalStartSeconds_);
    RestartInterval();
  }
  size_t band = 0;
  // Adds one for each limit reached. At 40 fps these are 15 and 30, so the frame goes into
  // `Bands[2]`.
  for (const float minRate : {15.0f, 30.0f, 45.0f, 53.0f}) band += 1 / seconds >= minRate;
  ++Bands[band];
  if (frames_ > kStartingFrames) countDropped(seconds);
  return intervalRate;
}

void FrameRateCounter::RestartInterval() {
  intervalStartSeconds_ = seconds_;
  intervalStartFrames_ = frames_;
}

void FrameRateCounter::countDropped(float seconds) {
  LowestDeltaTime = std::min(LowestDeltaTime, seconds);
  HighestDeltaTime = std::max(HighestDeltaTime, seconds);
  // The average already includes this frame. At 0.02 seconds, the limit is 0.022.
  const float maxFrameSeconds =
      longestFrameSeconds_ > 0 ? longestFrameSeconds_ : seconds_ / static_cast<float>(frames_) * 1.1f;
  const bool hadDropped = std::exchange(hasDroppedLast_, seconds > maxFrameSeconds);
  // The first dropped frame of a run gives 0, so a run of three ends at 2.
  droppedInRow_ = hadDropped && hasDroppedLast_ ? droppedInRow_ + 1 : 0;
  if (!hasDroppedLast_) return;
  ++dropped_;
  DroppedFrameSetCount += !hadDropped;
  HighestDeltaInSet = std::max(hadDropped ? HighestDeltaInSet : 0, seconds);
  // Adds up the time over the limit: with 0.05, frames of 0.07 and 0.06 seconds give 0.03. The sum
  // stays readable until the next run begins.
  HitchBoggedTime = (hadDropped ? HitchBoggedTime : 0) + seconds - maxFrameSeconds;
  HighestConsecutiveDroppedFrameCount = std::max(HighestConsecutiveDroppedFrameCount, droppedInRow_);
}

FrameRateSystem::FrameRateSystem(const IProtoDatabase& db) : FrameRateDisplay(db), db_(db) {}

FrameRateCounter FrameRateSystem::newCounter(float calibrationInterval) const {
  return {calibrationInterval, db_.SettingAsInt("performance_tiers_dropped_frame_threshold")};
}

// The counter is replaced now, but the mode changes at the end of the next `Update`, so the frame
// measured there still counts for the old one.
void FrameRateSystem::SetTrackingFPS(const std::string& mode, float recalibrationTime, bool preserveLastData) {
  next_ = mode;
  if (preserveLastData && counters_.contains(mode)) return;
  counters_.insert_or_assign(mode, newCounter(recalibrationTime));
}

const FrameRateCounter* FrameRateSystem::FrameCounter(const std::string& mode) const {
  const auto found = counters_.find(mode);
  return found == counters_.end() ? nullptr : &found->second;
}

void FrameRateSystem::Update(bool isTracking, bool isInteractive) {
  const auto seconds = static_cast<float>(engine::frameTime().realDelta);
  if (isTracking && EnableCollection) {
    const bool isWatched = engine::frameTime().isWatched;
    // A mode nobody set up, such as the initial "Loading", gets a counter without intervals, which
    // never reports a rate.
    if (!counters_.contains(current_)) counters_.emplace(current_, newCounter(0));
    FrameRateCounter& counter = counters_.at(current_);
    // Leaves out unwatched frames and the first one after them. The exchange stands first so that
    // the flag is updated in either case.
    if (std::exchange(ignoresNextFrame_, !isWatched) || !isWatched)
      counter.RestartInterval();
    else if (const auto rate = counter.Update(seconds, isInteractive))
      CalibrationRefreshed.raise(*rate);
  }
  current_ = next_;
  updateDisplay(seconds);
}

}  // namespace game
