#pragma once

#include "base/data/event.h"
#include "sdk/services/ads/plugin.h"

namespace sdk::ads {

// The player, and the data that may influence the choice of ads. The library keeps it all.
class TargetingContext {
 public:
  TargetingContext();
  void SetAppNetworkUserId(const std::string& id) { callNative(object_, "setAppNetworkUserId", {id}); }
  void SetPlayerId(const std::string& id) { callNative(object_, "setPlayerId", {id}); }
  void SetQLiveId(const std::string& id) { callNative(object_, "setQLiveId", {id}); }
  void SetQLiveToken(const std::string& token) { callNative(object_, "setQLiveToken", {token}); }
  void SetFacebookId(const std::string& id) { callNative(object_, "setFacebookId", {id}); }
  void SetFacebookToken(const std::string& token) { callNative(object_, "setFacebookToken", {token}); }
  void SetVyrId(const std::string& id) { callNative(object_, "setVyrId", {id}); }
  void SetVyrToken(const std::string& token) { callNative(object_, "setVyrToken", {token}); }
  void SetUserAuthInfo(const std::string& network, const std::string& id, const std::string& token) {
    callNative(object_, "setUserAuthInfo", {network, id, token});
  }
  void AddTargetingParameter(const std::string& key, const std::string& value) {
    callNative(object_, "addGlobalTargetingParameter", {key, value});
  }
  void RemoveTargetingParameter(const std::string& key) {
    callNative(object_, "removeGlobalTargetingParameter", {key});
  }
  void RemoveTargetingParameters() { callNative(object_, "removeAllGlobalTargetingParameters"); }

 private:
  friend class AdsRunner;
  const NativeObjectPtr object_;
};

// Unset options keep the library's defaults.
struct AdClientConfigOptions {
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
  static void Start(const base::OptText& appId, int32_t clientId);  // with an empty context
  static void StartStandInAdLoad();
  static void Pause() { callNative(library(), "pause"); }
  static void Resume() { callNative(library(), "resume"); }
  static bool Started() { return callNative<bool>(library(), "isStarted"); }
  static bool Paused() { return callNative<bool>(library(), "isPaused"); }
  static void SetProduction(bool production) {
    callNative(library(), "setEnvironment", {std::string(production ? "production" : "staging")});
  }
  static std::string LibraryVersion() { return callNative<std::string>(library(), "version"); }
  // With less free memory than this, no ad is loaded.
  static void SetMemoryThresholdEnabled(bool enabled) { callNative(library(), "enableMemoryThreshold", {enabled}); }
  static void SetMemoryThreshold(int64_t bytes) { callNative(library(), "setMemoryThresholdValue", {bytes}); }

  struct Events {
    base::Event<Network, const std::string&> SessionStartSuccess, SessionStartFailure,
        MediatorSdkInitializationFinished;
  };
  static Events& SharedEvents();
};

}  // namespace sdk::ads
