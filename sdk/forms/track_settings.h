// The settings of the tracking client, built in the promised way:
//
//   TrackSettings::Builder builder;
//   builder.StoragePath = folder;
//   const std::optional<TrackSettings> settings = builder.Build();  // empty if something is missing
#pragma once

#include "sdk/services/track/settings.h"

namespace sdk::forms {

struct BatchedTrackSettings : track::FloodLimits {
  // Not explicit, so track::Settings converts to this type wherever it is expected. Without an
  // argument it takes the limits and both priorities from default settings.
  BatchedTrackSettings(const track::Settings& settings = {})
      : FloodLimits(settings), NormalPrioritySettings(settings.Normal), HighPrioritySettings(settings.HighPriority) {}
  BatcherSettings NormalPrioritySettings, HighPrioritySettings;
  // Whole milliseconds; the division drops the rest, so 2.9 ms gives 2.
  int64_t FloodTimeInMilliseconds() const { return FloodTime.ticks / base::TimeSpan::kMillisecond; }

  struct Builder : track::FloodLimits {
    // Starts with zero limits and both priorities empty, so Build gives nothing until both are
    // set. The other constructor copies complete settings, which then pass those checks unless a
    // caller clears one.
    Builder() : FloodLimits{0, 0, 0, {}} {}
    explicit Builder(const BatchedTrackSettings& settings)
        : FloodLimits(settings),
          NormalPrioritySettings(settings.NormalPrioritySettings),
          HighPrioritySettings(settings.HighPrioritySettings) {}
    std::optional<BatcherSettings> NormalPrioritySettings, HighPrioritySettings;
    std::optional<BatchedTrackSettings> Build() const;
  };
};

struct TrackSettings : track::Settings {
  struct Builder {
    Builder() = default;
    explicit Builder(const track::Settings& settings);
    // Starts from the default batched settings instead of an empty builder, which leaves
    // StoragePath as the one required field that a caller must fill.
    forms::BatchedTrackSettings::Builder BatchedTrackSettings{forms::BatchedTrackSettings()};
    base::OptText StoragePath;
    track::StandardProps StandardPropsStrategy = nullptr;
    std::string AppVersion;
    bool InitializeForServer = false;
    int32_t TrackHeartbeatIntervalSecs = 60;
    std::optional<TrackSettings> Build() const;
  };
};

struct TrackHeartbeatSettings {
  base::TimeSpan Interval;
  bool InitializeForServer;

  struct Builder {
    // One minute, the same default as the 60 seconds in TrackSettings::Builder.
    base::TimeSpan Interval{60 * base::TimeSpan::kSecond};
    bool InitializeForServer = false;
    std::optional<TrackHeartbeatSettings> Build() const;
  };
};

}  // namespace sdk::forms
