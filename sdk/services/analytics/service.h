// Reports the player's sessions, device and actions to the tracking service:
//
//   analytics->OnAppStarted();                       // the SDK calls these: start, frames, pauses, login, end
//   analytics->OnStartInteractive();                 // the game: loading is over
//   analytics->OnFtueCompleted();
//   analytics->OnGameEconomyAction({"Coin", "building/upgrade@speedup", GameEconomy::Free, -50, 100});
//
// A session survives short pauses and even a restart: it continues if the player is back within a quarter of an hour.
// Every function returns whether the fact was accepted; none throws, whatever its listeners do. Main thread only.
#pragma once

#include "sdk/core/preferences.h"
#include "sdk/net/service_client.h"
#include "sdk/services/analytics/frame_times.h"
#include "sdk/services/analytics/telemetry.h"
#include "sdk/services/track/service.h"

namespace sdk::analytics {

class Service {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.Analytics.AnalyticsService";
  struct Needs {
    std::shared_ptr<track::Tracker> Tracker;
    std::function<void()> SendImmediately;  // sends all queued events
    std::shared_ptr<ILogService> Log;       // if null here and in the settings, performance is sent as counts
    std::shared_ptr<PreferencesBase> Preferences;
    ServiceClientPtr Client;
  };
  Service(Needs needs, SettingsPtr settings);
  ~Service();

  analytics::Hooks Hooks;
  analytics::Sampler Sampler;
  analytics::Telemetry& Telemetry() { return telemetry_; }
  const std::string& SessionId() const { return log_.SessionId; }  // empty between sessions
  bool EnableLoggerError = true;                                   // logs calls before the start

  // ---- sessions.cpp: life cycle of the app ----
  bool OnAppStarted();
  bool OnAppShutdown();
  bool OnAppPaused();
  bool OnAppResumed();
  bool OnHeartBeat();
  bool OnStartInteractive(const std::string& userData = {});  // the player can act
  bool OnStopInteractive();                                   // loading again
  bool OnRenewSession(bool isOffline);
  bool OnCrash(const std::string& info);
  bool SetOfflineStatus(bool isOffline);
  bool DoTrackFrameTime(GamePhase phase, const std::string& userData, double milliseconds);

  // ---- reports.cpp: player and device ----
  bool OnUserAuthenticated(Snid network);  // once per run
  bool OnSetGameLanguage(const std::string& locale, const std::string& localeType = {});
  static std::string GetOSLocale() { return DeviceInfo::LocaleCode(); }
  static bool CheckLocale(std::string_view locale);  // accepts "en-US" or "zh-CN-Hans"

  // ---- events.cpp: actions of the player; uses up to five parameters ----
  bool Count(const CountedEvent& what);
  Result<track::EventError> LogEvent(const track::EventPtr& event);  // from `track::MakeEvent`; also before the start
  bool OnGameAction(const CountedEvent& what);
  bool OnLevelUp(const std::string& level);
  bool OnFtueCompleted();
  bool OnTutorialCompleted(const std::string& name);
  bool OnUserRegistered(Snid network);
  bool OnSuccessfulPurchase(const SuccessfulPurchase& purchase);
  bool OnLocalNotification(const LocalNotification& notification);
  bool OnPushNotificationClicked(const std::string& sendKey);
  bool OnGameEconomyAction(const EconomyAction& action);

 private:
  enum class GameState { StartedApp, ShutDownApp, PausedApp, ResumedApp, StartedInteractive, StoppedInteractive };
  enum class Load { None, ColdBoot, AfterResume, AfterStopInteractive };
  struct Session {
    base::Date startedAt, activeSince, endedAt;  // zero: never
    std::string id;
  };

  std::string key(const char* name) const {
    return "Qorvane_Metrics_Analytics_" + std::string(name) + "_" + settings_->AppId;
  }
  base::Date storedDate(const std::string& key) const;
  void storeDate(const std::string& key, base::Date date);
  bool isDue(const std::string& key, base::TimeSpan interval) const;

  bool checkStarted(const char* operation) const;
  bool sendCount(const char* counter, int64_t value, track::Taxonomy levels, base::OptText attribute,
                 std::optional<base::Date> date = {});
  static bool logFailure(const char* operation);  // only inside a `catch`

  std::optional<Session> storedSession() const;
  void beginSession(const char* cause);
  // `player` is set if another player is logged in by now.
  void endSession(const Session& session, const char* cause, std::optional<Pid> player = {});
  std::optional<Pid> loggedInPlayer() const;
  Session sessionUntil(base::Date end) const { return {session_.startedAt, session_.activeSince, end, SessionId()}; }
  enum class Write : uint8_t { Now, Later };  // to the disk
  void recordPossibleEnd(Write write);
  void forgetPossibleEnd();
  base::Date playedUntil() const;
  void beat();
  void measureLoad(Load kind, double before);

  void reportInstall(Snid network);
  void reportVisit();
  void reportDevice();
  void reportVersions();

  const Needs needs_;
  const SettingsPtr settings_;
  PerformanceLog log_;
  analytics::Telemetry telemetry_;
  FrameTimes frames_;
  struct Keys {
    std::string installed, installedAt, start, active, end, id, language, demographic, notification, version;
  } const keys_;

  bool hasStarted_ = false, isPaused_ = false, isInteractive_ = false, wasInteractive_ = false, isOffline_ = false;
  GameState state_ = GameState::StartedApp;
  Session session_;
  base::Date foregroundSince_, backgroundSince_, visitReportedAt_;
  Load load_ = Load::ColdBoot;
  double loadedSeconds_ = 0;  // up to the last pause
  base::Date loadSince_;
  std::optional<Snid> network_;
  std::optional<Pid> player_;  // the one of this session
};

}  // namespace sdk::analytics
