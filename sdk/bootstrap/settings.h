// All settings of the SDK. Fill in the structs, call `Build`, and pass the result to `ZarediVireve`.
#pragma once

#include "sdk/core/device_info.h"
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
#include "sdk/tasks/batcher.h"

namespace sdk {

enum class RuntimeEnvironment : int32_t { Production, UnitTest };
enum class TrackerEnvironment : int32_t { Sandbox, Production };

struct CommonSettings {
  static constexpr std::string_view FullName = "Qorvane.ZarediVireve.CommonSettings";

  // Gets exceptions that no code has read, on the main thread.
  std::function<void(std::exception_ptr)> TaskExceptionDelegate;
  // Which loggers write to the console. If this is empty, and in unit tests, the log keeps its rules.
  base::OptText ConsoleLoggingMatchPattern = ".*";
  sdk::RuntimeEnvironment RuntimeEnvironment = sdk::RuntimeEnvironment::Production;
  LogLevel ConsoleLoggingLevel = LogLevel::Trace;
  bool ForwardKilnLogs = false;  // the engine's own messages go into the log, too
  base::OptText QorvaneServiceUrl;
  std::shared_ptr<const sdk::NetSettings> NetSettings;   // null: the defaults
  ServicesSettingsPtr ServicesSettings;                  // takes precedence over QorvaneServiceUrl
  std::shared_ptr<PreferencesBase> OverridePreferences;  // null: the engine's
  std::shared_ptr<ThreadDispatcherBase> OverrideThreadDispatcher;
  bool UseReachabilityNetStatus = false;           // a device with a network counts as online, even if requests fail
  std::function<ReachabilityKind()> Reachability;  // replaces what the device reports
};

struct LogSettings {
  base::OptText SplunkLoggingMatchPattern = ".*";  // empty: no separate rule
  LogLevel SplunkLoggingLevel = LogLevel::Error;
  int32_t SplunkLoggingSampleRate = 1;
  std::string StoragePath = DeviceInfo::PersistentDataPath();  // for unsent entries; empty: they end with the app
  // These queues are shorter than those of other services.
  std::shared_ptr<BatcherSettings> LogBatcherSettings = std::make_shared<BatcherSettings>(10000, 16, 2000, 5, 3);
  std::shared_ptr<BatcherSettings> PerformanceBatcherSettings =
      std::make_shared<BatcherSettings>(10000, 16, 2000, 5, 3);
};

struct ZarediVireveSettings : Buildable<ZarediVireveSettings> {
  static constexpr std::string_view FullName = "Qorvane.ZarediVireve.ZarediVireveSettings";
  using AuthenticationAcquiredSession = std::function<void(Snid sessionSnid)>;

  std::string AppId, AppVersion;
  sdk::CommonSettings CommonSettings;
  sdk::LogSettings LogSettings;
  track::Settings TrackSettings;          // without a version, the app's is used
  analytics::Settings AnalyticsSettings;  // without app and version: the SDK's
  attribution::Settings AdjustSettings;
  sdk::TrackerEnvironment TrackerEnvironment = sdk::TrackerEnvironment::Sandbox;
  attribution::LogLevel TrackerLogLevel = attribution::LogLevel::Verbose;
  std::shared_ptr<attribution::AttributionSdk> AttributionSdk;         // null: a simulated one
  payments::InAppPurchaseSettingsPtr InAppPurchaseSettings;            // null: nothing is sold
  std::function<base::OptText(const std::string& path)> FindResource;  // finds a shop's catalogue; null: built in
  AuthenticationFlowSettings AuthenticationFlow{.AuthFlowCallbacks =
                                                    std::make_shared<AuthenticationFlowCallbacksNoOp>()};
  AuthenticationAcquiredSession AcquiredSessionDelegate;  // called once, at the first login
  std::vector<std::shared_ptr<LoginChannelBase>> InitialLoginChannels;
  LoginChannelFacebookSettings FacebookSettings;
  // Shows a captcha page if the platform has no view for it, and returns the result the same way; false: not possible.
  std::function<bool(const std::string& callbackId, const std::string& url)> CaptchaView;
  // Null: no realtime channel, and nothing that needs it.
  TesselSettingsPtr TesselSettings = sdk::TesselSettings().Build();
  bool UseTesselNetStatus = false;  // from the first session on, online means connected to the realtime channel
  std::string AccountsCopy;         // a file for the second copy of this device's accounts

  void Check(MultiPreconditions& checks) const;
};

}  // namespace sdk
