// What analytics knows about the game, and how often it reports.
#pragma once

#include "sdk/services/analytics/facts.h"
#include "sdk/services/package.h"
#include "sdk/services/track/calls.h"

namespace sdk::analytics {

enum class Environment { Development, Sandbox, Production };

class LogServiceBase;
class Telemetry;

// Connects user acquisition to the events of analytics.
class UserAcquisitionAdapterBase {
 public:
  virtual ~UserAcquisitionAdapterBase() = default;
  virtual void Bind(Hooks& hooks, Telemetry& telemetry) = 0;
  virtual void Unbind(Hooks& hooks) = 0;
};

// What the game knows about the player.
struct Demographic : track::Demographic {
  Demographic() { Locale = DeviceInfo::LocaleCode(); }
  base::OptText Gender;  // "male", "female"
};

struct Settings : Buildable<Settings> {
  std::string AppId, AppVersion, EngineVersion;
  analytics::Environment Environment = analytics::Environment::Production;
  int32_t ColdStartLoadTime = 0;  // seconds that passed before analytics began
  bool IsOffline = false;         // for the code that creates these; a session uses `Service::SetOfflineStatus`
  bool TrackNonCritical = true;
  std::shared_ptr<LogServiceBase> LogServiceFacade;  // replaces the SDK's remote log
  bool LogServiceAnalyticsRequired = true;           // the sends of that log are measured, too
  std::shared_ptr<UserAcquisitionAdapterBase> UserAcquisitionAdapter;
  bool WasAlreadyInstalled = false;  // by a version that did not report it
  analytics::Demographic Demographic;

  base::TimeSpan NewSessionAfterInactivity = seconds(15 * 60), AutoSaveEndSessionAfter = seconds(60);
  base::TimeSpan BetweenLanguageLog = days(7), BetweenDemographicLog = days(7), BetweenNotificationLog = days(7),
                 BetweenVisitLog = seconds(12 * 3600);

  float LowFrameRateInMs = 1000.0f / 15;
  double FrameRateLimiterMultiplier = 2;
  base::TimeSpan SendFpsForHighFrameRates = seconds(60), SendFpsForLowFrameRates = seconds(15);
  int32_t MaxFrameTimeStored = 250;  // milliseconds; 0: frames are not measured

  base::TimeSpan DiscardRecordedEvent = seconds(300), MissingCodeFlow = seconds(300);
  base::TimeSpan SendRecordedEventEvery = seconds(60), SendCodeFlowEvery = seconds(60);
  // Each interval between reports is longer than the last by this factor.
  double SentRecordedEventLimiterMultiplier = 2, SentCodeFlowLimiterMultiplier = 2;
  base::TimeSpan MaxRecordedEventTime = seconds(60);
  double RecordedEventTimePowerBase = 1.5;
  size_t TelemetryCodeFlowLimit = 500, TelemetryRecordEventLimit = 500;
  base::TimeSpan TelemetryHeartBeatPeriod = seconds(1);

  void Check(MultiPreconditions& checks) const {
    checks.True(ColdStartLoadTime >= 0, "ColdStartLoadTime >= 0");
    checks.True(LowFrameRateInMs >= 0, "LowFrameRateInMs >= 0");
    checks.True(FrameRateLimiterMultiplier > 0, "FrameRateLimiterMultiplier > 0");
    checks.True(MaxFrameTimeStored >= 0, "MaxFrameTimeStored >= 0");
    checks.True(SentRecordedEventLimiterMultiplier >= 0, "SentRecordedEventLimiterMultiplier >= 0");
    checks.True(SentCodeFlowLimiterMultiplier >= 0, "SentCodeFlowLimiterMultiplier >= 0");
    checks.True(RecordedEventTimePowerBase >= 0, "RecordedEventTimePowerBase >= 0");
    checks.True(TelemetryHeartBeatPeriod.ticks > 0, "TelemetryHeartBeatPeriod > TimeSpan.Zero");
  }

 private:
  static constexpr base::TimeSpan seconds(double value) { return base::TimeSpan::exactSeconds(value); }
  static constexpr base::TimeSpan days(double value) { return base::TimeSpan::exactSeconds(value * 86400); }
};
using SettingsPtr = std::shared_ptr<const Settings>;

}  // namespace sdk::analytics

template <>
struct base::Names<sdk::analytics::Environment> {
  using enum sdk::analytics::Environment;
  static constexpr EnumName list[] = {{"Development", Development}, {"Sandbox", Sandbox}, {"Production", Production}};
};
