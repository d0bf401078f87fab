// Everything the SDK is told at its start. Fill the structs in, `Build` them, and hand the result to `ZarediVireve`.
#pragma once

#include "sdk/core/preferences.h"
#include "sdk/net/net_settings.h"
#include "sdk/services/analytics/settings.h"
#include "sdk/services/attribution/tracker.h"
#include "sdk/services/authentication/facebook_channel.h"
#include "sdk/services/authentication/flow_settings.h"
#include "sdk/services/package.h"
#include "sdk/services/payments/settings.h"
#include "sdk/services/realtime/settings.h"
#include "sdk/services/track/settings.h"

namespace sdk {

struct CommonSettings {
  static constexpr std::string_view FullName = "Qorvane.ZarediVireve.CommonSettings";

  std::function<void(std::exception_ptr)>
      TaskExceptionDelegate;                        // faults of tasks that nobody read, on the main thread
  base::OptText ConsoleLoggingMatchPattern = ".*";  // none: the rules of the log stay as they are
  LogLevel ConsoleLoggingLevel = LogLevel::Trace;
  bool ForwardKilnLogs = false;  // the engine's own messages go into the log, too
  base::OptText QorvaneServiceUrl;
  std::shared_ptr<const sdk::NetSettings> NetSettings;   // none: the defaults
  ServicesSettingsPtr ServicesSettings;                  // goes before the address above
  std::shared_ptr<PreferencesBase> OverridePreferences;  // none: the engine's
  std::shared_ptr<ThreadDispatcherBase> OverrideThreadDispatcher;
  std::function<ReachabilityKind()> Reachability;  // none: the network is judged by how requests fare
};

struct LogSettings {
  base::OptText SplunkLoggingMatchPattern = ".*";  // none: no rule of its own
  LogLevel SplunkLoggingLevel = LogLevel::Error;
  int32_t SplunkLoggingSampleRate = 1;
  std::string StoragePath;  // for what waits; empty: it is lost when the app ends
};

struct ZarediVireveSettings : Buildable<ZarediVireveSettings> {
  static constexpr std::string_view FullName = "Qorvane.ZarediVireve.ZarediVireveSettings";
  using AuthenticationAcquiredSession = std::function<void(Snid sessionSnid)>;

  std::string AppId, AppVersion;
  sdk::CommonSettings CommonSettings;
  sdk::LogSettings LogSettings;
  track::Settings TrackSettings;          // its version is that of the app
  analytics::Settings AnalyticsSettings;  // app and version are the SDK's
  attribution::Settings AdjustSettings;
  std::shared_ptr<attribution::AttributionSdk> AttributionSdk;         // none: a stand-in
  payments::InAppPurchaseSettingsPtr InAppPurchaseSettings;            // none: nothing is sold
  std::function<base::OptText(const std::string& path)> FindResource;  // texts that came with the game
  AuthenticationFlowSettings AuthenticationFlow{.AuthFlowCallbacks =
                                                    std::make_shared<AuthenticationFlowCallbacksNoOp>()};
  AuthenticationAcquiredSession AcquiredSessionDelegate;  // once, when somebody is first logged in
  std::vector<std::shared_ptr<LoginChannelBase>> InitialLoginChannels;
  LoginChannelFacebookSettings FacebookSettings;
  TesselSettingsPtr TesselSettings;  // none: there is no realtime channel, and nothing that needs it
  bool UseTesselNetStatus = false;   // from its first session on, online is who has a realtime line
  std::string AccountsCopy;          // a file for the second copy of this device's accounts

  void check(MultiPreconditions& checks) const;
};

}  // namespace sdk
