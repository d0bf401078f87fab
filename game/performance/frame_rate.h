// Measures the frame rate. Each mode of play has a counter of its own, which regularly reports the average rate of the
// last frames; the performance system subscribes and adapts.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "game/performance/frame_rate_display.h"

namespace game {

class FrameRateCounter {
 public:
  // An interval of 0 never ends. Frames slower than `droppedFrameFpsThreshold` count as dropped; with 0, those that
  // take 10% longer than the average.
  FrameRateCounter(float calibrationInterval, int32_t droppedFrameFpsThreshold);

  std::optional<float> Update(float seconds, bool isInteractive);  // the average rate if an interval has ended
  void RestartInterval();

  float GetFPS() const { return rate(frames_, seconds_); }
  float GetInteractiveFPS() const { return rate(interactiveFrames_, interactiveSeconds_); }
  float GetNonInteractiveFPS() const { return rate(frames_ - interactiveFrames_, seconds_ - interactiveSeconds_); }
  float GetDroppedFramePercentage() const { return frames_ ? PercentOf(dropped_) : 0; }

  int32_t FrameCount() const { return frames_; }
  int32_t FrameCountInteractive() const { return interactiveFrames_; }
  int32_t FrameCountNonInteractive() const { return frames_ - interactiveFrames_; }
  int32_t GetDroppedFrameCount() const { return dropped_; }
  float GetCurrentDelta() const { return lastFrameSeconds_; }  // seconds of the last frame
  float GetAccumulatedDelta() const { return seconds_; }
  float LowestDeltaTime = std::numeric_limits<float>::max(), HighestDeltaTime = -std::numeric_limits<float>::max();
  int32_t DroppedFrameSetCount = 0;                  // runs of dropped frames
  int32_t HighestConsecutiveDroppedFrameCount = 0;   // not counting the first of the run
  float HighestDeltaInSet = 0, HitchBoggedTime = 0;  // the last run's longest frame, and its delay
  int32_t Bands[5] = {};                             // frames below 15, 30, 45 and 53 fps, and faster ones
  float PercentOf(int32_t frames) const { return static_cast<float>(frames) / static_cast<float>(frames_) * 100; }

 private:
  static float rate(int32_t frames, float seconds) { return frames ? static_cast<float>(frames) / seconds : 0; }
  void countDropped(float seconds);
  float intervalSeconds_, longestFrameSeconds_;
  int32_t frames_ = 0, interactiveFrames_ = 0, intervalStartFrames_ = 0, dropped_ = 0, droppedInRow_ = 0;
  float lastFrameSeconds_ = 0, seconds_ = 0, interactiveSeconds_ = 0, intervalStartSeconds_ = 0;
  bool hasDroppedLast_ = false;
};

class FrameRateSystem : public FrameRateDisplay {
 public:
  explicit FrameRateSystem(const IProtoDatabase& db);
  base::Event<float> CalibrationRefreshed;  // average rate of the finished interval

  void Update(bool isTracking, bool isInteractive);  // call each frame
  // Selects the counter for a mode. It starts again at 0, unless `preserveLastData` is set.
  void SetTrackingFPS(const std::string& mode, float recalibrationTime, bool preserveLastData = false);
  const std::map<std::string, FrameRateCounter, std::less<>>& Counters() const { return counters_; }  // by mode
  const FrameRateCounter* FrameCounter(const std::string& mode) const;
  const FrameRateCounter* Current() const { return FrameCounter(current_); }
  bool EnableCollection = true;                         // off during loading screens
  void IgnoreThisFrame() { ignoresNextFrame_ = true; }  // call after the game was suspended

 private:
  FrameRateCounter newCounter(float calibrationInterval) const;

  const IProtoDatabase& db_;
  std::map<std::string, FrameRateCounter, std::less<>> counters_;
  std::string current_ = "Loading", next_ = "Loading";
  bool ignoresNextFrame_ = false;
};

}  // namespace game
