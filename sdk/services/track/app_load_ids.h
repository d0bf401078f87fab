// Identifies each run of the app by a random number, and each part of it between pauses and changes of the session by
// another one, so that the server can group the events. A new run also sends the device's data.
#pragma once

#include <functional>

#include "sdk/core/preferences.h"
#include "sdk/net/service_client.h"
#include "sdk/services/track/event.h"
#include "sdk/services/track/hooks.h"

namespace sdk::track {

class AppLoadIds {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.TrackAppLoadIdProvider";
  // `forServer` is for programs that are servers: their numbers are even, those of devices odd.
  AppLoadIds(PreferencesBase& preferences, ServiceClientPtr client, Hooks& hooks, std::string appVersion,
             bool forServer);

  std::function<bool(EventPtr)> LogEvent;  // receives the events about the numbers

  // Empty only after a failure.
  std::optional<int64_t> Current() {
    if (!current_) Initialize("CurrentAppLoadId");
    return current_;
  }
  std::optional<int64_t> Cold() { return cold_ ? cold_ : Initialize("ColdAppLoadId"); }
  // Creates the number once per run; later calls return the same one. `action` is the cause, for the server.
  std::optional<int64_t> Initialize(const std::string& action, bool analyticsTriggered = false);
  std::optional<int64_t> Refresh(const std::string& action, bool analyticsTriggered = false);

  static int64_t Generate(bool forServer = false);
  static int64_t ServerForm(int64_t id);  // the even number that belongs to it

 private:
  void renew();
  void reportNewRun(int64_t previous, const std::string& action, bool analyticsTriggered);

  PreferencesBase& preferences_;
  const ServiceClientPtr client_;
  Hooks& hooks_;
  const std::string appVersion_;
  const bool isForServer_;
  std::optional<int64_t> current_, cold_;
  int64_t refreshes_ = 0;
};

}  // namespace sdk::track
