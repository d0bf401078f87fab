#include "sdk/services/attribution/tracker.h"

#include "base/data/guid.h"
#include "engine/device/preferences.h"
#include "sdk/core/events_util.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk::attribution {

using AdjustLog = Log<AdjustStrategy>;
using TrackerLog = Log<UATracker>;

namespace {

constexpr const char* kDeviceEvent = "adjust_device_tracking";
constexpr const char* kBundleVersionKey = "UASDK_BundleVersion";

}  // namespace

bool isValidQid(std::string_view text) {
  int64_t number = 0;
  if (base::parse(text, number) != base::Parse::Ok) return false;
  const int64_t first = number / 10'000'000'000;
  return first >= 2 && first <= 9 && first != 5 && first != 6;
}
bool Session::IsValid() const { return static_cast<bool>(Preconditions::True(isValidQid(Qid), "IsValidQID(qid)")); }

bool Settings::AddCustomEvent(const std::string& name, const std::string& token) {
  if (base::parseName<TrackerEvent>(name)) {
    AdjustLog::Error(
        "Event {0} conflicts with a predefined Tracker event. Please specify the event token for this event through "
        "the provided property.",
        name);
    return false;
  }
  EventTokens.set(name, token);
  return true;
}

// ---- the library ----

bool AdjustStrategy::hasTokens() const {
  bool all = true;
  for (const auto& [name, value] : base::Names<TrackerEvent>::list) {
    const auto event = static_cast<TrackerEvent>(value);
    const bool verification = event == TrackerEvent::PurchaseFailed || event == TrackerEvent::PurchaseUnknown ||
                              event == TrackerEvent::PurchaseNotVerified;
    if (value <= 0 || (verification && !settings_.UsingPurchaseVerification)) continue;
    if (settings_.EventTokens.contains(std::string(name))) continue;
    AdjustLog::Error("Required event \"{0}\" has not been given a specified token in the Adjust Settings instance.",
                     name);
    all = false;
  }
  return all;
}

bool AdjustStrategy::StartTrackingSession(const Session& session) {
  session_ = session;
  if (started_) return true;
  if (settings_.AppToken.empty()) {
    AdjustLog::Error("Adjust failed to initialize: Invalid app token.");
    return false;
  }
  if (!hasTokens()) {
    AdjustLog::Error("Adjust failed to initialize: Not all of the required events have had their tokens defined.");
    return false;
  }
  AttributionSdk::Config config{.AppToken = settings_.AppToken,
                                .Sandbox = session.Sandbox,
                                .LogLevel = session.LogLevel,
                                .EventBuffering = settings_.EventBufferingEnabled,
                                .SendInBackground = settings_.SendInBackground};
  const auto guarded = [alive = std::weak_ptr(alive_)](auto call) {
    return [alive, call](const auto& what) {
      if (!alive.expired()) call(what);
    };
  };
  config.Answered = guarded([this](const AttributionSdk::Answer& answer) { onAnswer(answer); });
  config.AttributionChanged =
      guarded([this](const AttributionSdk::Attribution& attribution) { onAttribution(attribution); });
  config.DeepLinkOpened = guarded([this](const std::string& url) {
    if (!url.empty()) EventsUtil::SafeInvoke(OpenDeepLinkUrl, AdjustLog::Instance(), url);
  });
  const bool secret =
      std::all_of(settings_.Secret.begin(), settings_.Secret.end(), [](int64_t part) { return part > 0; });
  if (secret)
    config.Secret = settings_.Secret;
  else
    AdjustLog::Warn("Adjust starts without an app secret: somebody else could tell it wrong installs.");
  sdk_->AddSessionParameter("QID", session.Qid);
  sdk_->AddSessionParameter("AppLoadID",
                            appLoadId_.empty() ? std::to_string(std::numeric_limits<int64_t>::min()) : appLoadId_);
  sdk_->Start(std::move(config));
  sdk_->SetEnabled(enabled_);
  started_ = true;
  for (const Waiting& one : std::exchange(waiting_, {})) {
    TrackEvent(one.name, one.parameters, one.revenue, one.currency, one.transaction ? &*one.transaction : nullptr);
  }
  const std::string now = std::to_string(TimeUtil::CurrentTimestamp());
  return TrackEvent(kDeviceEvent, {{"client_device_ts", now}}, 0, {}, nullptr);
}

void AdjustStrategy::SetEnabled(bool enabled) {
  if (std::exchange(enabled_, enabled) != enabled && started_) sdk_->SetEnabled(enabled);
}

void AdjustStrategy::UpdateAppLoadId(int64_t id) {
  appLoadId_ = std::to_string(id);
  if (started_) sdk_->AddSessionParameter("AppLoadID", appLoadId_);
}

bool AdjustStrategy::TrackEvent(const std::string& name, const Parameters& parameters, double revenue,
                                const std::string& currency, const TransactionInfo* transaction) {
  if (!started_) {
    if (waiting_.size() >= settings_.MaxEventQueueSize) {
      AdjustLog::Error("Failed to queue up event {0}: too many are waiting.", name);
      return false;
    }
    waiting_.push_back({name, parameters, revenue, currency, transaction ? std::optional(*transaction) : std::nullopt});
    return true;
  }
  if (!enabled_) return false;
  const std::string* token =
      settings_.EventTokens.find(name == kDeviceEvent ? std::string("AdjustDeviceTracking") : name);
  if (!token) {
    AdjustLog::Error("TrackCustomEvent call failed, no token defined for event \"{0}\".", name);
    return false;
  }
  const std::string id = base::Guid::random().text();
  EventsUtil::SafeInvoke(OnTrackEventStarted, AdjustLog::Instance(), TrackedEvent{name, session_.Qid, id});
  open_[*token].push_back(id);
  AttributionSdk::Event event{.Token = *token, .Parameters = {{"event_name", name}}};
  if (revenue != 0 && !currency.empty()) {
    event.Revenue = revenue;
    event.Currency = currency;
  }
  if (transaction) event.Parameters.emplace_back("transaction_id", transaction->TransactionId);
  event.Parameters.insert(event.Parameters.end(), parameters.begin(), parameters.end());
  sdk_->Track(std::move(event));
  return true;
}

AdjustStrategy::Answers& AdjustStrategy::HeardByAll() {
  static Answers heard;
  return heard;
}

void AdjustStrategy::onAttribution(const AttributionSdk::Attribution& attribution) {
  for (Answers* heard : {&Heard, &HeardByAll()})
    EventsUtil::SafeInvoke(heard->OnAttributionChange, AdjustLog::Instance(), attribution);
}

void AdjustStrategy::onAnswer(const AttributionSdk::Answer& answer) {
  if (answer.Success) {
    if (!std::exchange(deviceTold_, true)) tellDevice(answer.DeviceId);
  } else if (answer.Message.find("unique") == std::string::npos) {  // else it was told before
    AdjustLog::Warn("Tracking for event with token \"{0}\" failed: {1}", answer.Token, answer.Message);
  }
  const auto event = answer.Success ? &Answers::OnEventSuccess : &Answers::OnEventFailure;
  EventsUtil::SafeInvoke(Heard.*event, AdjustLog::Instance(), answer);
  finish(answer);
  EventsUtil::SafeInvoke(HeardByAll().*event, AdjustLog::Instance(), answer);
}

void AdjustStrategy::finish(const AttributionSdk::Answer& answer) {
  const auto found = open_.find(answer.Token);
  if (found == open_.end()) return;
  const std::string id = found->second.front();
  found->second.pop_front();
  if (found->second.empty()) open_.erase(found);
  EventsUtil::SafeInvoke(OnTrackEventEnded, AdjustLog::Instance(),
                         TrackedEvent{"", session_.Qid, id, answer.Success, answer.Message});
}

// Leads the tracking service from its players to the library's devices.
void AdjustStrategy::tellDevice(const std::string& deviceId) {
  std::string id = DeviceInfo::GoogleAdvertisingId(), kind = "gpsadid";
  if (id == DeviceInfo::UnknownValue) id = DeviceInfo::AndroidId(), kind = "aid";
  if (id == DeviceInfo::UnknownValue) id = DeviceInfo::DeviceUniqueIdentifier(), kind = "duid";
  associate({.Attribute = kDeviceEvent,
             .Value1 = id,
             .Levels = {DeviceInfo::OperatingSystem(), base::nameOf(DeviceInfo::Platform()), DeviceInfo::DeviceModel(),
                        kind, session_.GameBundleVersion},
             .Value4 = deviceId});
}

// ---- the tracker ----

UATracker::UATracker(std::shared_ptr<PreferencesBase> preferences, std::vector<std::shared_ptr<Strategy>> strategies,
                     bool checkGameUpdated)
    : preferences_(std::move(preferences)), checkGameUpdated_(checkGameUpdated) {
  PackageInfo::Register("Qorvane.Metrics.UserAcquisition", Version);
  for (size_t i = 0; i < strategies.size(); ++i) {
    const auto& strategy = strategies_.emplace_back(std::move(strategies[i]));
    if (!strategy) {
      TrackerLog::Warn("Tracker {0} is null - skipping.", i);
      strategies_.pop_back();
      continue;
    }
    relays_ +=
        strategy->OnTrackEventStarted.on([this](const TrackedEvent& event) { UATrackEventStarted.raise(event); });
    relays_ += strategy->OnTrackEventEnded.on([this](const TrackedEvent& event) { UATrackEventEnded.raise(event); });
    relays_ += strategy->OpenDeepLinkUrl.on([this](const std::string& link) { OpenDeepLinkUrl.raise(link); });
  }
}

void UATracker::StartTrackingSession(const Session& session) {
  if (!session.IsValid()) return;
  for (const auto& strategy : strategies_) strategy->StartTrackingSession(session);
  opened();
  if (checkGameUpdated_) checkUpdate(session.GameBundleVersion);
}

bool UATracker::OnApplicationPaused() {
  for (const auto& strategy : strategies_) strategy->OnApplicationPaused();
  return true;
}
bool UATracker::OnApplicationResumed() {
  for (const auto& strategy : strategies_) strategy->OnApplicationResumed();
  return opened();
}

void UATracker::SetEnabled(bool enabled) {
  enabled_ = enabled;
  for (const auto& strategy : strategies_) strategy->SetEnabled(enabled);
}

bool UATracker::taken(const char* operation, bool all) const {
  if (!all && enabled_) TrackerLog::Error("{0} failed.", operation);
  return all;
}

void UATracker::checkUpdate(const std::string& version) {
  if (version.empty()) {
    return TrackerLog::Warn(
        "GameBundleVersion is not specified in the sessionStartSettings. A manual game updated tracking "
        "implementation will be necessary.");
  }
  engine::Preferences& own = engine::preferences();
  const std::string before =
      preferences_ ? preferences_->GetString(kBundleVersionKey) : own.getText(kBundleVersionKey).value_or("");
  if (before == version) return;
  if (!before.empty()) OnGameUpdated();
  preferences_ ? preferences_->SetString(kBundleVersionKey, version) : own.set(kBundleVersionKey, version);
}

bool UATracker::track(const std::string& name, const Parameters& parameters, double revenue,
                      const std::string& currency, const TransactionInfo* transaction) {
  if (name.empty()) {
    TrackerLog::Error("TrackCustomEvent call failed. Please provide a valid event name.");
    return false;
  }
  bool all = true;
  for (const auto& strategy : strategies_)
    all &= strategy->TrackEvent(name, parameters, revenue, currency, transaction);
  return all;
}

bool UATracker::TrackPurchase(const std::string& currency, double revenue, const TransactionInfo& transaction) {
  return Preconditions::NotNullOrEmpty(currency, "currencyCode") &&
         Preconditions::True(revenue != 0, "revenue != 0.0") &&
         taken("TrackPurchase call", track("Purchase", {}, revenue, currency, &transaction));
}

bool UATracker::TrackPurchase(const std::string& transactionId) {
  const TransactionInfo transaction{.TransactionId = transactionId};
  return taken("TrackPurchase call", track("Purchase", {}, 0, {}, &transaction));
}

bool UATracker::HasEventDefinition(const std::string& name) const {
  return !name.empty() && std::all_of(strategies_.begin(), strategies_.end(),
                                      [&](const auto& strategy) { return strategy->HasCustomEventDefinition(name); });
}

}  // namespace sdk::attribution
