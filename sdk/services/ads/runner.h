/*
 * Lets the game describe the player to the native ads library, and start, pause and query that
 * library. A TargetingContext wraps one native object and passes values straight to it, keeping no
 * copy. AdsRunner hands that object over at the start and has only static members, so the whole
 * program shares one library and one set of events. Start comes before the other calls, as it
 * loads the class they go to.
 */
#pragma once

#include "base/data/event.h"
#include "sdk/services/ads/plugin.h"

namespace sdk::ads {

// The player, and the data that may influence the choice of ads. The library keeps it all.
class TargetingContext {
 public:
  TargetingContext();
  void SetAppNetworkUserId(const std::string& id) { CallNative(object_, "setAppNetworkUserId", {id}); }
  void SetPlayerId(const std::string& id) { CallNative(object_, "setPlayerId", {id}); }
  void SetQLiveId(const std::string& id) { CallNative(object_, "setQLiveId", {id}); }
  void SetQLiveToken(const std::string& token) { CallNative(object_, "setQLiveToken", {token}); }
  void SetFacebookId(const std::string& id) { CallNative(object_, "setFacebookId", {id}); }
  void SetFacebookToken(const std::string& token) { CallNative(object_, "setFacebookToken", {token}); }
  void SetVyrId(const std::string& id) { CallNative(object_, "setVyrId", {id}); }
  void SetVyrToken(const std::string& token) { CallNative(object_, "setVyrToken", {token}); }
  void SetUserAuthInfo(const std::string& network, const std::string& id, const std::string& token) {
    CallNative(object_, "setUserAuthInfo", {network, id, token});
  }
  // AdsRunner::Start uses this too, to add the runner's version under "client.kilnVersion".
  void AddTargetingParameter(const std::string& key, const std::string& value) {
    CallNative(object_, "addGlobalTargetingParameter", {key, value});
  }
  void RemoveTargetingParameter(const std::string& key) {
    CallNative(object_, "removeGlobalTargetingParameter", {key});
  }
  void RemoveTargetingParameters() { CallNative(object_, "removeAllGlobalTargetingParameters"); }

 private:
  friend class AdsRunner;
  // Made by the constructor and never replaced. AdsRunner is a friend because it must pass this
  // object to the library's start.
  const NativeObjectPtr object_;
};

// Unset options keep the library's defaults.
struct AdClientConfigOptions {
  // Read once, while Start builds the native options, so a later change has no effect. A new field
  // also needs a row in the table there, which pairs it with its native setter.
  std::optional<bool> DevelopmentModeEnabled, BannerHiddenLoadEnabled, StandInAdLoadEnabled,
      AdaptiveBannerRotateEnabled, ContinueLoadingI12Enabled, MopubTracingEnabled, MoatEnabled, AmazonPrebidEnabled;
};

class AdsRunner {
 public:
  static constexpr const char* Version = "7.4.0";
  enum class Network { orlin, mopub };

  // Without an app id, the library is loaded but not started.
  static void Start(TargetingContext& context, const base::OptText& appId, int32_t clientId,
                    const AdClientConfigOptions& options = {.DevelopmentModeEnabled = false});
  // The default options apply here too, so development mode is explicitly switched off.
  static void Start(const base::OptText& appId, int32_t clientId);  // with an empty context
  static void StartStandInAdLoad();
  static void Pause() { CallNative(GetLibrary(), "pause"); }
  static void Resume() { CallNative(GetLibrary(), "resume"); }
  static bool Started() { return CallNative<bool>(GetLibrary(), "isStarted"); }
  static bool Paused() { return CallNative<bool>(GetLibrary(), "isPaused"); }
  static void SetProduction(bool production) {
    CallNative(GetLibrary(), "setEnvironment", {std::string(production ? "production" : "staging")});
  }
  static std::string LibraryVersion() { return CallNative<std::string>(GetLibrary(), "version"); }
  // With less free memory than this, no ad is loaded.
  static void SetMemoryThresholdEnabled(bool enabled) { CallNative(GetLibrary(), "enableMemoryThreshold", {enabled}); }
  static void SetMemoryThreshold(int64_t bytes) { CallNative(GetLibrary(), "setMemoryThresholdValue", {bytes}); }

  struct Events {
    base::Event<Network, const std::string&> SessionStartSuccess, SessionStartFailure,
        MediatorSdkInitializationFinished;
  };
  // The object is made on the first call, and later calls return the same one.
  static Events& SharedEvents();
};

}  // namespace sdk::ads
