#include "sdk/services/track/areas.h"

namespace sdk::track {

using AreaLog = Log<Areas>;

// Names for the log: the area, the event, the missing argument, and the disposed class.
#define AREA(Event, ...) \
  template <>            \
  const AreaBase::Names Area<Event>::names = __VA_ARGS__
AREA(AdjustAttributionEvent, {"QTrackAdjust", "QTrackAdjustAttributionEvent", "attributionEvent", "QTrackAdjust"});
AREA(PlayerDemographicsData, {"QTrackPlayerDemographics", "QTrackPlayerDemographicsData", "playerDemographicsData",
                              "QTrackPlayerDemographics"});
AREA(GameEconomyAction, {"QTrackEconomy", "QTrackGameEconomyAction", "qTrackEvent", "QTrackEconomy"});
AREA(PlayerGraphAction, {"QTrackGraph", "QTrackFriendListEvent", "friendListEvent", "QTrackGraph"});
AREA(GuildEvent, {"QTrackGuilds", "QTrackGuildEvent", "guildEvent", "QTrackGuilds"});
AREA(InAppPurchaseEvent, {"InAppPurchase", "QTrackInAppPurchaseEvent", "inAppPurchaseEvent", "InAppPurchase"});
AREA(PlayerAuthEvent, {"QTrackInstall", "QTrackPlayerAuthEvent", "playerAuthEvent", "QTrackInstall"});
AREA(DeviceLocaleEvent, {"QTrackLocale", "QTrackDeviceLocaleEvent", "device locale", "QTrackDeviceLocaleEvent"});
AREA(GameLocaleEvent, {"QTrackLocale", "QTrackGameLocaleEvent", "game locale", "QTrackGameLocaleEvent"});
AREA(LocalNotificationAction,
     {"QTrackMessaging", "QTrackLocalNotificationAction", "notificationEvent", "QTrackMessaging"});
AREA(ScheduledNotificationAction,
     {"QTrackMessaging", "QTrackScheduledNotificationAction", "notificationEvent", "QTrackMessaging"});
AREA(PlayerGiftAction, {"QTrackSocial", "QTrackPlayerGiftAction", "qTrackEvent", "QTrackSocial"});
AREA(TermsOfServiceAction,
     {"QTrackTermsOfService", "QTrackTermsOfServiceAction", "termsOfServiceAction", "QTrackTermsOfService"});
AREA(PlayerActiveEvent, {"QTrackVisit", "QTrackPlayerActiveEvent", "playerActiveEvent", "QTrackVisit"});
#undef AREA

bool AreaBase::log(const Names& names, bool isGiven, const std::function<EventPtr()>& createEvent) const {
  MultiPreconditions checks;
  checks.False(isDisposed_, std::string(names.disposed) + " was already disposed when calling LogEvent");
  checks.True(state_.HasStarted, "LogEvent has been called before AppStarted");
  checks.True(isGiven, names.argument);
  if (!checks.IsSuccessful()) return false;
  AreaLog::Trace("{0}: LogEvent with {1} called", names.area, names.event);
  try {
    if (state_.TrackService->Add(createEvent())) return true;
    AreaLog::Error("LogEvent failed");
  } catch (...) {
    AreaLog::Error(std::current_exception(), "LogEvent failed");
  }
  return false;
}

bool DemographicsArea::LogEvent(std::optional<PlayerDemographicsData> event) {
  if (event) {
    if (event->SourceAppId.empty() || event->SourceLocation.empty() || event->SurfaceLocation.empty()) {
      AreaLog::Info("QTrackPlayerDemographics: LogEvent required field missing");
      return false;
    }
    event->SourceAppId = state_.Settings.AppId;
  }
  return Area::LogEvent(event);
}

// ---- the run of the app --------------------------------------------------------------------------------------------

Areas::Areas(AreaState state) : state_(std::move(state)) {
  for (const char* area :
       {"QTrackCore", "QTrackGraph", "QTrackGuilds", "QTrackPlayerDemographics", "QTrackVisit", "QTrackInstall"})
    AreaLog::Trace("{0} constructed.", area);
}

bool Areas::OnAppStarted() {
  state_.HasStarted = true;
  InitializeAppLoadId("QTrackCore.OnAppStarted", kByAnalytics);
  trackVisit();
  return true;
}
bool Areas::OnAppShutdown() {
  RefreshAppLoadId("QTrackCore.OnAppShutdown", kByAnalytics);
  state_.HasStarted = false;
  return true;
}
bool Areas::OnAppPaused() {
  RefreshAppLoadId("QTrackCore.OnAppPaused", kByAnalytics);
  return true;
}
bool Areas::OnAppResumed() {
  RefreshAppLoadId("QTrackCore.OnAppResumed", kByAnalytics);
  trackVisit();
  return true;
}
bool Areas::OnCrash() {
  RefreshAppLoadId("QTrackCore.OnCrash", kByAnalytics);
  return true;
}
bool Areas::OnStartInteractive() {
  isGameActive_ = true;
  RefreshAppLoadId("QTrackCore.OnStartInteractive", kByAnalytics);
  return true;
}
bool Areas::OnStopInteractive() {
  isGameActive_ = false;
  RefreshAppLoadId("QTrackCore.OnStopInteractive", kByAnalytics);
  return true;
}
bool Areas::OnAppLocaleUpdate(const std::string& localeType, const std::string& locale) {
  return Locale.LogEvent(GameLocaleEvent{.LocaleType = localeType, .Locale = locale});
}

bool Areas::checkStarted(const char* operation) const {
  MultiPreconditions checks;
  checks.False(isDisposed_, std::string("QTrackCore was already disposed when calling ") + operation + "()");
  checks.True(state_.HasStarted, "mSharedState.HasStarted");
  checks.NotNull(state_.TrackService, "mSharedState.TrackService");
  if (checks.IsSuccessful()) AreaLog::Trace("QTrackCore: {0}() called.", operation);
  return checks.IsSuccessful();
}
bool Areas::InitializeAppLoadId(const std::string& action, bool analyticsTriggered) {
  return checkStarted("InitializeAppLoadId") &&
         state_.TrackService->InitializeAppLoadId(action, analyticsTriggered) != 0;
}
bool Areas::RefreshAppLoadId(const std::string& action, bool analyticsTriggered) {
  return checkStarted("RefreshAppLoadId") && state_.TrackService->RefreshAppLoadId(action, analyticsTriggered) != 0;
}

static base::OptText networkOf(const ServiceClientBase& client) {
  const ServiceSessionPtr session = client.Session();
  return session ? base::OptText(base::nameOf(session->Snid())) : std::nullopt;
}

void Areas::trackVisit() {
  if (const base::OptText network = networkOf(*state_.Client))
    Visit.LogEvent(PlayerActiveEvent{.Active = isGameActive_, .SNUId = network});
}

bool Areas::OnUserAuthenticated() {
  const base::OptText network = networkOf(*state_.Client);
  if (!network) return true;
  const auto device = static_cast<int64_t>(DeviceInfo::ClientId());
  const std::string key = "Qorvane_QDK_20_Services_Track_Install_" + *network + "_" + std::to_string(device);
  if (!state_.Preferences->GetString(key).empty()) return true;
  Install.LogEvent(PlayerAuthEvent{.ClientId = device, .Channel = network});
  state_.Preferences->SetString(key, "1");
  return true;
}

void Areas::Dispose() {
  isDisposed_ = true;
  const auto end = [](auto&... areas) { (areas.Dispose(), ...); };
  end(Messaging, InAppPurchase, Graph, Economy, TermsOfService, Adjust, Guilds, Demographics, Locale, Visit, Install,
      Social);
}

}  // namespace sdk::track
