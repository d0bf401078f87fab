#include "sdk/forms/attribution.h"

#include "sdk/core/native_plugins.h"
#include "sdk/device/kiln_preferences.h"

namespace sdk::attribution {

using TrackerLog = Log<Tracker>;

namespace {

std::string androidId() {
  NativePlugins& plugins = NativePlugins::Current();
  const auto resolver = CallNative<NativeObjectPtr>(plugins.CurrentActivity(), "getContentResolver");
  return CallNative<std::string>(plugins.Class("android.provider.Settings$Secure"), "getString",
                                 {resolver, std::string("android_id")});
}

}  // namespace

InitializationOptions::InitializationOptions(std::string qid, std::string gameId, bool sandbox,
                                             std::string bundleVersion, std::shared_ptr<PreferencesBase> preferences)
    : Session{.Qid = std::move(qid),
              .GameId = std::move(gameId),
              .GameBundleVersion = std::move(bundleVersion),
              .Sandbox = sandbox},
      Preferences(std::move(preferences)) {
  if (!Preferences) AndroidID = androidId();
}

// ---- the program's tracker ----

std::shared_ptr<UATracker>& Tracker::held() {
  static std::shared_ptr<UATracker> tracker;
  return tracker;
}

bool Tracker::start(const InitializationOptions& options, std::shared_ptr<UATracker> tracker) {
  if (held()) {
    TrackerLog::Error(
        "Tracker is already initialized. Please call Tracker.TearDown to initialize it again with new initialization "
        "parameters.");
    return false;
  }
  held() = std::move(tracker);
  held()->StartTrackingSession(options);
  return true;
}
bool Tracker::Initialize(const InitializationOptions& options, std::vector<std::shared_ptr<Strategy>> strategies) {
  TrackerLog::Trace("Entering Initialize. Currently the oldInitialized value of Tracker is {0}", IsInitialized());
  const auto preferences = options.Preferences ? options.Preferences : std::make_shared<KilnPreferences>();
  const bool started = start(options, std::make_shared<UATracker>(preferences, std::move(strategies)));
  if (started) TrackerLog::Trace("Finished Initialize.");
  return started;
}
bool Tracker::Initialize(const InitializationOptions& options) {
  TrackerLog::Trace("Entering Initialize.");
  const bool started =
      start(options, std::make_shared<UATracker>(options.Preferences, std::vector<std::shared_ptr<Strategy>>(), false));
  if (started) TrackerLog::Info("Initialization successful.");
  return started;
}

template <class F>
bool Tracker::with(const char* operation, F&& ask) {
  if (const auto tracker = held()) return ask(*tracker);
  TrackerLog::Error("Tracker not initialized. Please call Tracker.Initialize method before {0}.", operation);
  return false;
}
bool Tracker::TearDown() {
  TrackerLog::Trace("Attempting to tear down trackers.");
  return with("calling TearDown", [](UATracker&) {
    held().reset();
    return true;
  });
}

bool Tracker::OnApplicationPaused() {
  TrackerLog::Trace("Attempting to handle application pause.");
  return with("OnApplicationPaused", [](UATracker& it) { return it.OnApplicationPaused(); });
}
bool Tracker::OnApplicationResumed() {
  TrackerLog::Trace("Attempting to handle application resume.");
  return with("OnApplicationResumed", [](UATracker& it) { return it.OnApplicationResumed(); });
}
bool Tracker::OnFTUECompleted() {
  return with("OnFTUECompleted", [](UATracker& it) { return it.OnFTUECompleted(); });
}
bool Tracker::OnGameUpdated() {
  return with("OnGameUpdated", [](UATracker& it) { return it.OnGameUpdated(); });
}
bool Tracker::OnLeveledUp(const std::string& level) {
  return with("OnLeveledUp", [&](UATracker& it) { return it.OnLeveledUp(level); });
}
bool Tracker::OnTutorialCompleted(const std::string& id) {
  return with("OnTutorialCompleted", [&](UATracker& it) { return it.OnTutorialCompleted(id); });
}
bool Tracker::OnRegistration(Snid network) {
  return with("OnRegistration", [&](UATracker& it) { return it.OnRegistration(network); });
}
bool Tracker::OnRegistration(RegistrationMethod method) {
  const bool told = TrackCustomEvent("Registration", {{"registrar", base::nameOf(method)}});
  if (told)
    TrackerLog::Info("OnRegistration call successful.");
  else
    TrackerLog::Error("OnRegistration call failed.");
  return told;
}

bool Tracker::OnRegistration(const std::string& network) {
  TrackerLog::Trace("Attempting to track registration for {0} (string).", network);
  if (const auto named = base::parseName<Snid>(network)) return OnRegistration(*named);
  if (const auto named = base::parseName<RegistrationMethod>(network)) return OnRegistration(*named);
  for (const char* kind : {"Snid", "RegistrationMethod"}) {
    if (network.empty())
      TrackerLog::Error("Conversion to {0} failed: SnId is null or empty.", kind);
    else
      TrackerLog::Error("Conversion to {0} failed: {1} is an invalid registration method.", kind, network);
  }
  TrackerLog::Error("{0} is not a valid social network ID. Registration will not be tracked.", network);
  return false;
}
bool Tracker::TrackPurchase(const std::string& currency, double revenue) {
  return with("TrackPurchase", [&](UATracker& it) {
    return !currency.empty() && revenue != 0 && it.TrackCustomEvent("Purchase", currency, revenue, nullptr, {});
  });
}
bool Tracker::TrackPurchase(const std::string& currency, double revenue, const TransactionInfo& transaction) {
  return with("TrackPurchase", [&](UATracker& it) { return it.TrackPurchase(currency, revenue, transaction); });
}
bool Tracker::TrackPurchase(const std::string& transactionId) {
  return with("TrackPurchase", [&](UATracker& it) { return it.TrackPurchase(transactionId); });
}
bool Tracker::TrackCustomEvent(const std::string& name, const Parameters& parameters) {
  return with("TrackCustomEvent", [&](UATracker& it) { return it.TrackCustomEvent(name, parameters); });
}
bool Tracker::TrackCustomEvent(const std::string& name, const std::string& currency, double revenue,
                               const TransactionInfo* transaction, const Parameters& parameters) {
  return with("TrackCustomEvent",
              [&](UATracker& it) { return it.TrackCustomEvent(name, currency, revenue, transaction, parameters); });
}
bool Tracker::HasEventDefinition(const std::string& name) {
  return with("HasEventDefinition", [&](UATracker& it) { return it.HasEventDefinition(name); });
}

// ---- the tracking service for partners ----

void TrackServiceBase::LogAssociate(const std::string& key, const std::string& value1, const std::string& kingdom,
                                    const std::string& phylum, const std::string& clazz, const std::string& family,
                                    const std::string& genus, const std::string&) {
  Log<TrackServiceBase>::Warn(
      "[Deprecation Notice] Please implement LogAssociate(string key, string value1, string kingdom, string phylum, "
      "string clazz, string family, string genus, string value4)");
  LogAssociate(key, value1, kingdom, phylum, clazz, family, genus);
}
void TrackServiceBase::LogAssociate(const std::string&, const std::string&, const std::string&, const std::string&,
                                    const std::string&, const std::string&, const std::string&) {
  Log<TrackServiceBase>::Error(
      "Please implement LogAssociate(string key, string value1, string kingdom, string phylum, string clazz, string "
      "family, string genus, string value4)");
  throw base::Error(
      "LogAssociate not implemented, no data sent to qTrack for the install/dau (adjust_device_tracking) stat");
}
void TrackService::LogAssociate(const std::string& key, const std::string& value1, const std::string& kingdom,
                                const std::string& phylum, const std::string& clazz, const std::string& family,
                                const std::string& genus, const std::string& value4) {
  tracker_->Log(track::Associate{
      .Attribute = key, .Value1 = value1, .Levels = {kingdom, phylum, clazz, family, genus}, .Value4 = value4});
}

void AdjustTrackerStrategy::associate(track::Associate device) {
  if (!trackService_) return;
  const auto& [kingdom, phylum, clazz, family, genus] = device.Levels;
  const auto text = [](const base::OptText& level) { return level.value_or(""); };
  trackService_->LogAssociate(device.Attribute, text(device.Value1), text(kingdom), text(phylum), text(clazz),
                              text(family), text(genus), text(device.Value4));
}

// ---- promised settings ----

base::OptText AdjustSettings::GetEventToken(const std::string& name) const {
  const std::string* token = added_->find(name);
  if (!token) token = EventTokens.find(name);
  return token ? base::OptText(*token) : std::nullopt;
}

AdjustOptions& AdjustOptions::AddEvent(const std::string& name, const std::string& token) {
  if (!settings_.EventTokens.add(name, token)) {
    Log<AdjustOptions>::Error(
        "Event \"{0}\" has already been defined with token \"{1}\". Event tokens can only be set once. The event will "
        "keep its already configured definition.",
        name, settings_.EventTokens.at(name));
  }
  return *this;
}
AdjustOptions& AdjustOptions::AddCustomEvent(const std::string& name, const std::string& token) {
  if (!base::parseName<TrackerEvent>(name)) return AddEvent(name, token);
  Log<AdjustOptions>::Error(
      "Event \"{0}\" conflicts with a predefined Tracker event. Please specify the event token for this event through "
      "the provided property.",
      name);
  return *this;
}
base::OptText AdjustOptions::GetEventToken(const std::string& name) const {
  const std::string* token = settings_.EventTokens.find(name);
  return token ? base::OptText(*token) : std::nullopt;
}
Settings AdjustOptions::ToSettings() const {
  Settings settings{.AppToken = settings_.AppToken,
                    .EventBufferingEnabled = EventBufferingEnabled,
                    .SendInBackground = SendInBackground,
                    .UsingPurchaseVerification = UsingPurchaseVerification};
  using enum TrackerEvent;
  for (const TrackerEvent event : {AppOpen, Registration, FTUEComplete, Purchase, AdjustDeviceTracking, GameUpdated,
                                   TutorialComplete, LeveledUp}) {
    if (const auto token = GetEventToken(base::nameOf(event))) settings.EventTokens.set(base::nameOf(event), *token);
  }
  return settings;
}

}  // namespace sdk::attribution
