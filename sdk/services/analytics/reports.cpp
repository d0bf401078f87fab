// Reports about the player and the device.
#include "sdk/core/time_util.h"
#include "sdk/services/analytics/service.h"
#include "sdk/services/track/call_words.h"
#include "sdk/services/track/typed_events.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk::analytics {

namespace {

// The constructor of Service registers the same version as a literal of its own, so the two must
// change together.
constexpr const char* kClientVersion = "2.1.1";

// A state that is neither true nor false stays "unknown", so a missing answer is not reported as a
// no.
const char* choose(TriState state, const char* yes, const char* no) {
  return state == TriState::True ? yes : state == TriState::False ? no : "unknown";
}

}  // namespace

// The tracking client stores accepted events until the server has them, so each is reported only once.
bool Service::OnUserAuthenticated(Snid network) try {
  if (!checkStarted("OnUserAuthenticated")) return false;
  if (!Preconditions::False(network_.has_value(), "OnUserAuthenticated() has been called twice.")) return false;
  // Must be set before reportVisit, which sends it as the channel. OnRenewSession also relies on
  // it to see that a login took place.
  network_ = network;
  // Remembered because OnRenewSession ends the session in the name of this player, when another
  // may already be logged in.
  player_ = loggedInPlayer();
  reportInstall(network);
  reportVisit();
  reportDevice();
  Hooks::Raise("UserAuthenticated", Hooks.UserAuthenticated, network);
  beat();
  return true;
} catch (...) {
  return logFailure("OnUserAuthenticated");
}

void Service::reportInstall(Snid network) {
  // The flag is also set by the constructor if the settings say that the app was already
  // installed, so such players are not reported as new.
  if (needs_.Preferences->GetInt(keys_.installed) != 0) return;
  const base::Date installDate = storedDate(keys_.installedAt);
  // The date comes from the first OnAppStarted, which may be long before this login. The flag is
  // stored only if the tracker accepts the event; otherwise the next run tries again.
  if (needs_.Tracker->Log(track::Install{.Channel = base::nameOf(network)},
                          installDate.ticks == 0 ? std::nullopt : std::optional(installDate)))
    needs_.Preferences->SetInt(keys_.installed, 1);
}

void Service::reportVisit() {
  const base::Date now = TimeUtil::CurrentDateTime();
  // This date is kept in memory only, so the interval between visits does not carry over a
  // restart, unlike the stored dates in reportDevice.
  if (!TimeUtil::HasPassed(visitReportedAt_, now, settings_->BetweenVisitLog)) return;
  needs_.Tracker->Log(
      track::Visit{.IsActive = wasInteractive_, .Channel = network_ ? base::nameOf(*network_) : std::string()});
  visitReportedAt_ = now;
}

void Service::reportDevice() {
  const base::Date now = TimeUtil::CurrentDateTime();
  // The date is stored only after the tracker has accepted the event, so a refused report stays
  // due. The demographic and notification reports follow the same rule.
  if (isDue(keys_.language, settings_->BetweenLanguageLog) &&
      needs_.Tracker->Log(track::Language{.Code = GetOSLocale(), .Levels = {"os_locale"}, .IsChanged = false}))
    storeDate(keys_.language, now);
  if (isDue(keys_.demographic, settings_->BetweenDemographicLog)) {
    track::Demographic player = settings_->Demographic;
    // Works on a copy, so the settings keep the gender as it was given.
    player.Gender = track::StringToGender(settings_->Demographic.Gender);
    if (needs_.Tracker->Log(player)) storeDate(keys_.demographic, now);
  }
  // Has no interval, so it is sent at each call, as are the identifiers, the screen and the device
  // name below.
  sendCount("sku", 1,
            {settings_->AppVersion, DeviceInfo::OperatingSystem(), DeviceInfo::DeviceModel(), DeviceInfo::CarrierName(),
             DeviceInfo::ConnectionType()},
            SessionId());
  if (isDue(keys_.notification, settings_->BetweenNotificationLog) &&
      sendCount(
          "notification", 1,
          {"game", "push_notif", "all", choose(DeviceInfo::AreRemoteNotificationsEnabled(), "enabled", "disabled"),
           choose(DeviceInfo::AreNotificationsDisplayed(), "displayed", "hidden")},
          SessionId()))
    storeDate(keys_.notification, now);

  // The answers are swapped because the level says whether tracking is limited: enabled tracking
  // gives "false".
  const char* limited = choose(DeviceInfo::IsAdTrackingEnabled(), "false", "true");
  const std::pair<const char*, std::string> ids[] = {{"Android_id", DeviceInfo::AndroidId()},
                                                     {"Google_aid", DeviceInfo::GoogleAdvertisingId()}};
  for (const auto& [kind, id] : ids) {
    needs_.Tracker->Log(
        track::Associate{.Attribute = "unique_device_identifier",
                         .Value1 = id,
                         .Levels = {limited, kClientVersion, base::nameOf(settings_->Environment), kind, "Client"}});
  }
  const std::string size = std::to_string(DeviceInfo::ScreenWidth()) + "*" + std::to_string(DeviceInfo::ScreenHeight());
  // The fraction is dropped, so 420.5 becomes "420".
  const std::string dpi = std::to_string(static_cast<int>(DeviceInfo::ScreenDpi()));
  needs_.Tracker->Log(
      track::Associate{.Attribute = "screen_details", .Value1 = "", .Levels = {.Class = size, .Family = dpi}});
  sendCount("device_name", 1, {.Genus = DeviceInfo::DeviceName()}, SessionId());
}

// Reports the versions of the app's packages, once for each version of the app.
void Service::reportVersions() {
  if (needs_.Preferences->GetString(keys_.version) == settings_->AppVersion) return;
  for (const PackageInfo& package : PackageInfo::All()) {
    if (package.PackageVersion.empty()) continue;
    // The prefix decides the labels: a package such as "Qorvane.Metrics.Analytics" is sent with
    // "c++" and "qdk", others with no language and "3p_sdk".
    const bool isOwn = package.PackageName.starts_with("Qorvane.");
    sendCount("package_version", 1,
              {package.PackageName, package.PackageVersion, isOwn ? base::OptText("c++") : std::nullopt,
               isOwn ? "qdk" : "3p_sdk"},
              SessionId());
  }
  // The engine is reported separately from the package list, with its version taken from the
  // settings.
  sendCount("package_version", 1, {.Kingdom = "kiln_3d", .Phylum = settings_->EngineVersion, .Family = "3p_sdk"},
            SessionId());
  // Stored last, so an exception in the loop leaves the version unreported and a later new session
  // at startup tries again.
  needs_.Preferences->SetString(keys_.version, settings_->AppVersion);
  needs_.Preferences->Save();
}

bool Service::CheckLocale(std::string_view locale) {
  const size_t dash = locale.find('-'), size = locale.size();
  // Also rejects text without a dash, where `find` returns `npos` and the sums below would wrap.
  if (dash != 2 && dash != 3) return false;
  // "en-US" has its dash at 2 and size 5. "zh-CN-Hans" has size 10, within 9 to 14, and a second
  // dash at 5, so the third part may have 3 to 8 characters. Only lengths and dashes are checked,
  // not letters.
  return size == dash + 3 || (size >= dash + 7 && size <= dash + 12 && locale[dash + 3] == '-');
}

bool Service::OnSetGameLanguage(const std::string& locale, const std::string& localeType) try {
  if (!checkStarted("OnSetGameLanguage") ||
      !Preconditions::NotNullOrEmpty(locale, "OnSetGameLanguage() has been called with an empty or null inGameLocale."))
    return false;
  // Sampling decides only about the events. Listeners are told and the call succeeds either way.
  if (Sampler.ShouldTrack(Fact::GameLanguage, locale)) {
    const std::string type = localeType.empty() ? track::GameLocaleEvent::GameUiLang : localeType;
    needs_.Tracker->Log(track::Language{.Code = locale, .Levels = {"game_locale"}, .IsChanged = true});
    sendCount("locale", 1, {locale, type}, std::nullopt);
    needs_.Tracker->Log(track::GameLocaleEvent{type, locale});
  }
  Hooks::Raise("SetGameLanguage", Hooks.SetGameLanguage, locale);
  beat();
  return true;
} catch (...) {
  return logFailure("OnSetGameLanguage");
}

}  // namespace sdk::analytics
