/*
 * Turns partly filled builders into complete settings, or into an empty optional when a check
 * fails. The builder of the whole settings first builds its inner batched part, then joins that
 * with the storage path and the plain fields. The heartbeat builder stands apart and has a single
 * range check. Each build is const and returns a new value, so a builder can be changed and used
 * again.
 */
#include "sdk/forms/track_settings.h"

namespace sdk::forms {

std::optional<BatchedTrackSettings> BatchedTrackSettings::Builder::Build() const {
  // Both checks run before the verdict, so one missing struct does not hide the other.
  MultiPreconditions checks;
  checks.NotNullStruct(NormalPrioritySettings, "NormalPrioritySettings");
  checks.NotNullStruct(HighPrioritySettings, "HighPrioritySettings");
  Check(checks);
  if (!checks.IsSuccessful()) return std::nullopt;
  BatchedTrackSettings built;
  // Assigns just the flood limits; the two priority settings are optionals in the builder and must
  // be unwrapped separately.
  static_cast<FloodLimits&>(built) = *this;
  built.NormalPrioritySettings = *NormalPrioritySettings;
  built.HighPrioritySettings = *HighPrioritySettings;
  return built;
}

TrackSettings::Builder::Builder(const track::Settings& settings)
    : BatchedTrackSettings(forms::BatchedTrackSettings(settings)),
      StoragePath(settings.StoragePath),
      StandardPropsStrategy(settings.StandardPropsStrategy),
      AppVersion(settings.AppVersion),
      InitializeForServer(settings.InitializeForServer),
      TrackHeartbeatIntervalSecs(settings.HeartbeatIntervalSecs) {}

std::optional<TrackSettings> TrackSettings::Builder::Build() const {
  const bool hasPath = Preconditions::NotNullStruct(StoragePath, "StoragePath");
  // Built before the return below, so a missing path does not keep the batched checks from
  // running.
  const auto batched = BatchedTrackSettings.Build();
  if (!hasPath || !batched) return std::nullopt;
  TrackSettings built;
  static_cast<track::FloodLimits&>(built) = *batched;
  built.Normal = batched->NormalPrioritySettings;
  built.HighPriority = batched->HighPrioritySettings;
  built.StoragePath = *StoragePath;
  // A null strategy means "not chosen" and leaves the default of track::Settings in place.
  if (StandardPropsStrategy) built.StandardPropsStrategy = StandardPropsStrategy;
  built.AppVersion = AppVersion;
  built.InitializeForServer = InitializeForServer;
  built.HeartbeatIntervalSecs = TrackHeartbeatIntervalSecs;
  return built;
}

std::optional<TrackHeartbeatSettings> TrackHeartbeatSettings::Builder::Build() const {
  // Zero and negative intervals are both refused.
  if (!Preconditions::True(Interval.ticks > 0, "Interval > TimeSpan.Zero")) return std::nullopt;
  return TrackHeartbeatSettings{Interval, InitializeForServer};
}

}  // namespace sdk::forms
