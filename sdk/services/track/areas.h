// Typed events, grouped by area, for callers that need to know whether an event was accepted; and events for the life
// cycle of the app:
//
//   tracking.OnAppStarted();
//   tracking.TermsOfService.LogEvent(TermsOfServiceAction{.Action = "accept"});
//
// Nothing is accepted before the start or after the end, and nothing throws. Callers that need no result use the
// service itself.
#pragma once

#include "base/tasks/clock.h"
#include "sdk/core/preferences.h"
#include "sdk/net/service_client.h"
#include "sdk/services/track/tracker.h"
#include "sdk/services/track/typed_events.h"

namespace sdk::track {

struct AreaSettings {
  std::string AppId, AppVersion;
  bool DisableDataModelTwoTracking = false;
};

// Shared by all areas.
struct AreaState {
  AreaSettings Settings;
  std::shared_ptr<Tracker> TrackService;
  PreferencesBase* Preferences = nullptr;
  ServiceClientPtr Client;
  bool HasStarted = false;
  std::function<base::Date()> UtcNowFunction = base::utcNow;

  std::string GetPrefsKey(const std::string& name) const {
    return "Qorvane_Metrics_QTrack_" + name + "_" + Settings.AppId;
  }
  base::Date UtcNow() const { return UtcNowFunction(); }
  static int64_t DateTimeToTimestampUtc(base::Date date) {
    return date.ticks == 0 ? 0 : TimeUtil::DateTimeToTimestamp(date);
  }
};

class AreaBase {
 public:
  explicit AreaBase(const AreaState& state) : state_(state) {}
  AreaBase(const AreaBase&) = delete;
  void Dispose() { isDisposed_ = true; }

 protected:
  // The names of an event for the log.
  struct Names {
    std::string_view area, event, argument, disposed;
  };
  bool log(const Names& names, bool isGiven, const std::function<EventPtr()>& createEvent) const;
  const AreaState& state_;

 private:
  bool isDisposed_ = false;
};

// Accepts one type of event; refuses empty and incomplete ones.
template <Trackable E>
class Area : public AreaBase {
 public:
  using AreaBase::AreaBase;
  bool LogEvent(const std::optional<E>& event) {
    return log(names, event.has_value(), [&] { return MakeEvent(*event); });
  }

 private:
  static const Names names;
};

class DemographicsArea final : public Area<PlayerDemographicsData> {
 public:
  using Area::Area;
  bool LogEvent(std::optional<PlayerDemographicsData> event);  // sets the app's id
};
class LocaleArea final : public Area<DeviceLocaleEvent>, public Area<GameLocaleEvent> {
 public:
  explicit LocaleArea(const AreaState& state) : Area<DeviceLocaleEvent>(state), Area<GameLocaleEvent>(state) {}
  using Area<DeviceLocaleEvent>::LogEvent;
  using Area<GameLocaleEvent>::LogEvent;
  void Dispose() {
    Area<DeviceLocaleEvent>::Dispose();
    Area<GameLocaleEvent>::Dispose();
  }
};
class MessagingArea final : public Area<LocalNotificationAction>, public Area<ScheduledNotificationAction> {
 public:
  explicit MessagingArea(const AreaState& state)
      : Area<LocalNotificationAction>(state), Area<ScheduledNotificationAction>(state) {}
  using Area<LocalNotificationAction>::LogEvent;
  using Area<ScheduledNotificationAction>::LogEvent;
  void Dispose() {
    Area<LocalNotificationAction>::Dispose();
    Area<ScheduledNotificationAction>::Dispose();
  }
};

class Areas {
  AreaState state_;
  bool isDisposed_ = false, isGameActive_ = false;

 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.QTrack.QTrackPackage";
  explicit Areas(AreaState state);
  ~Areas() { Dispose(); }
  Areas(const Areas&) = delete;

  Area<AdjustAttributionEvent> Adjust{state_};
  Area<TermsOfServiceAction> TermsOfService{state_};
  Area<GameEconomyAction> Economy{state_};
  Area<PlayerGraphAction> Graph{state_};
  Area<InAppPurchaseEvent> InAppPurchase{state_};
  MessagingArea Messaging{state_};
  Area<GuildEvent> Guilds{state_};
  DemographicsArea Demographics{state_};
  LocaleArea Locale{state_};
  Area<PlayerActiveEvent> Visit{state_};
  Area<PlayerAuthEvent> Install{state_};
  Area<PlayerGiftAction> Social{state_};

  // The life cycle of the app. Each of these gives the run a new number for the server.
  bool OnAppStarted();
  bool OnAppShutdown();
  bool OnAppPaused();
  bool OnAppResumed();
  bool OnCrash();
  bool OnStartInteractive();
  bool OnStopInteractive();
  bool OnAppLocaleUpdate(const std::string& localeType, const std::string& locale);
  bool OnUserAuthenticated();  // reports each network only once per kind of device
  // These return false before the start and after the end.
  bool InitializeAppLoadId(const std::string& action, bool analyticsTriggered);
  bool RefreshAppLoadId(const std::string& action, bool analyticsTriggered);
  void Dispose();

  const AreaState& State() const { return state_; }

 private:
  bool checkStarted(const char* operation) const;
  void trackVisit();
};

}  // namespace sdk::track
