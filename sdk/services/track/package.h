// The tracking client, as created at the start of the SDK.
#pragma once

#include "sdk/core/preferences.h"
#include "sdk/services/track/direct.h"
#include "sdk/services/track/heartbeat.h"

namespace sdk::track {

class Package {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.TrackPackage";
  Package(track::Service::Needs needs, PreferencesBase& preferences, const Settings& settings)
      : settings_(std::make_shared<const Settings>(settings)),
        ids_(preferences, needs.Client, Hooks, settings.AppVersion, settings.InitializeForServer),
        direct_(needs.Client, ids_, Hooks, settings.StandardPropsStrategy),
        service_(std::make_shared<track::Service>(needs, preferences, settings_, ids_, Hooks)),
        heartbeat_(std::make_unique<Heartbeat>(*service_, Hooks, needs.Client, needs.HeartBeat, settings_)) {}
  ~Package() { Dispose(); }

  const std::shared_ptr<track::Service>& Service() const { return service_; }
  DirectCalls& Direct() { return direct_; }
  AppLoadIds& LoadIds() { return ids_; }
  const Heartbeat* TrackHeartbeat() const { return heartbeat_.get(); }  // null after the end
  void Dispose() {
    heartbeat_.reset();
    service_->Dispose();
  }

  track::Hooks Hooks;

 protected:
  const std::shared_ptr<const Settings> settings_;

 private:
  AppLoadIds ids_;
  DirectCalls direct_;
  const std::shared_ptr<track::Service> service_;
  std::unique_ptr<Heartbeat> heartbeat_;
};

}  // namespace sdk::track
