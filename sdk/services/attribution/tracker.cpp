/*
 * Passes each event of the game to all strategies and combines their answers into one result. The
 * public methods build a name and parameters, call track, and let logOutcome log the result.
 * Starting a session starts the strategies, reports the opening of the app and then compares the
 * game's version with the stored one. Events raised by the strategies are raised again by the
 * tracker, so listeners need only subscribe here.
 */
#include "sdk/services/attribution/tracker.h"

#include "engine/device/preferences.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk::attribution {

using TrackerLog = Log<UATracker>;

static constexpr const char* kBundleVersionKey = "UASDK_BundleVersion";

bool IsValidQid(std::string_view text) {
  int64_t number = 0;
  if (base::parse(text, number) != base::Parse::Ok) {
    TrackerLog::Error("Invalid QID.");
    return false;
  }
  // Dividing by ten billion leaves the first of eleven digits: 23456789012 gives 2 and is valid. A
  // ten-digit number gives 0, a twelve-digit one at least 10, and a negative one at most 0, so all
  // of these fail the range.
  const int64_t first = number / 10'000'000'000;
  return first >= 2 && first <= 9 && first != 5 && first != 6;
}
bool Session::IsValid() const { return static_cast<bool>(Preconditions::True(IsValidQid(Qid), "IsValidQID(qid)")); }

UATracker::UATracker(std::shared_ptr<PreferencesBase> preferences, std::vector<std::shared_ptr<Strategy>> strategies,
                     bool checkGameUpdated)
    : preferences_(std::move(preferences)), checksGameUpdated_(checkGameUpdated) {
  TrackerLog::Trace("Creating UATracker.");
  PackageInfo::Register("Qorvane.Metrics.UserAcquisition", Version);
  for (size_t i = 0; i < strategies.size(); ++i) {
    // The pointer is moved into the list before the test, so a null one has to be taken out again.
    // The logged index is the position in the caller's list.
    const auto& strategy = strategies_.emplace_back(std::move(strategies[i]));
    if (!strategy) {
      TrackerLog::Warn("Tracker {0} is null - skipping.", i);
      strategies_.pop_back();
      continue;
    }
    // The lambdas hold `this`, and a shared strategy may outlive the tracker, so the subscriptions
    // are kept in a member of the tracker.
    strategySubscriptions_ +=
        strategy->OnTrackEventStarted.on([this](const TrackedEvent& event) { UATrackEventStarted.raise(event); });
    strategySubscriptions_ +=
        strategy->OnTrackEventEnded.on([this](const TrackedEvent& event) { UATrackEventEnded.raise(event); });
    strategySubscriptions_ +=
        strategy->OpenDeepLinkUrl.on([this](const std::string& link) { OpenDeepLinkUrl.raise(link); });
  }
}

// An invalid session starts nothing and tracks nothing. The strategies start first, so those that
// succeed have replayed their earlier events before AppOpen. Their results are ignored, as one
// that fails may still queue events.
void UATracker::StartTrackingSession(const Session& session) {
  if (!session.IsValid()) return;
  for (const auto& strategy : strategies_) strategy->StartTrackingSession(session);
  trackAppOpen();
  if (checksGameUpdated_) checkUpdate(session.GameBundleVersion);
}

bool UATracker::OnApplicationPaused() {
  for (const auto& strategy : strategies_) strategy->OnApplicationPaused();
  TrackerLog::Trace("OnApplicationPaused call successful.");
  return true;
}
// Returns true even if a strategy refuses AppOpen.
bool UATracker::OnApplicationResumed() {
  for (const auto& strategy : strategies_) strategy->OnApplicationResumed();
  trackAppOpen();
  TrackerLog::Trace("OnApplicationResumed call successful.");
  return true;
}

void UATracker::SetEnabled(bool enabled) {
  // In the tracker the flag only silences the errors of logOutcome. Events are still passed on,
  // and each strategy decides whether to refuse them.
  isEnabled_ = enabled;
  for (const auto& strategy : strategies_) strategy->SetEnabled(enabled);
}

// Logs a failure only if tracking is enabled, as the player may have refused it.
bool UATracker::logOutcome(const char* operation, bool hasSucceeded, const char* failure) const {
  if (hasSucceeded)
    TrackerLog::Trace("{0} call successful.", operation);
  else if (isEnabled_)
    TrackerLog::Error(failure, operation);
  return hasSucceeded;
}

// The names given to track here and below must match those in base::Names<TrackerEvent>, as
// strategies look up tokens by them.
bool UATracker::OnFTUECompleted() {
  TrackerLog::Trace("Attempting to track FTUE completion.");
  return logOutcome("OnFTUECompleted", track("FTUEComplete"), "{0} failed.");
}
bool UATracker::OnRegistration(Snid network) {
  TrackerLog::Trace("Attempting to track registration for {0}.", network);
  return logOutcome("OnRegistration", track("Registration", {{"registrar", base::nameOf(network)}}));
}
bool UATracker::OnLeveledUp(const std::string& level) {
  TrackerLog::Trace("Attempting to track level up to {0}", level);
  return logOutcome("OnLeveledUp", track("LeveledUp", {{"newLevel", level}}));
}
bool UATracker::OnGameUpdated() {
  TrackerLog::Trace("Attempting to track game updated.");
  return logOutcome("OnGameUpdated", track("GameUpdated"));
}
bool UATracker::OnTutorialCompleted(const std::string& id) {
  TrackerLog::Trace("Attempting to track tutorial completion for \"{0}\".", id);
  return logOutcome("OnTutorialCompleted", track("TutorialComplete", {{"tutorialIdentifier", id}}));
}
bool UATracker::TrackCustomEvent(const std::string& name, const std::string& currency, double revenue,
                                 const TransactionInfo* transaction, const Parameters& parameters) {
  TrackerLog::Trace("Attempting to track custom event: {0}.", name);
  return logOutcome("TrackCustomEvent", track(name, parameters, revenue, currency, transaction));
}

// Any difference counts as an update, even a lower version. With "1.0" stored and "1.1" running,
// GameUpdated is tracked and "1.1" stored; a further start with "1.1" does nothing.
void UATracker::checkUpdate(const std::string& version) {
  if (version.empty()) {
    return TrackerLog::Warn(
        "GameBundleVersion is not specified in the sessionStartSettings. A manual game updated tracking "
        "implementation will be necessary.");
  }
  engine::Preferences& enginePreferences = engine::preferences();
  const std::string before = preferences_ ? preferences_->GetString(kBundleVersionKey)
                                          : enginePreferences.getText(kBundleVersionKey).value_or("");
  if (before == version) return TrackerLog::Debug("Game has not updated.");
  // An empty text means that no version was stored, as on a first run. The version is then only
  // saved.
  if (!before.empty()) {
    TrackerLog::Debug("Game updated to new version: {0}.", version);
    OnGameUpdated();
  }
  // Saved whatever OnGameUpdated returned, so a refused event is not tried again on the next run.
  if (preferences_)
    preferences_->SetString(kBundleVersionKey, version);
  else
    enginePreferences.set(kBundleVersionKey, version);
}

bool UATracker::track(const std::string& name, const Parameters& parameters, double revenue,
                      const std::string& currency, const TransactionInfo* transaction) {
  if (name.empty()) {
    TrackerLog::Error("TrackCustomEvent call failed. Please provide a valid event name.");
    return false;
  }
  bool hasSucceeded = true;
  // Unlike &&, the &= still calls the remaining strategies after one has refused: false from the
  // first and true from the second give false, but both got the event. Without strategies the
  // result is true.
  for (const auto& strategy : strategies_)
    hasSucceeded &= strategy->TrackEvent(name, parameters, revenue, currency, transaction);
  return hasSucceeded;
}

bool UATracker::TrackPurchase(const std::string& currency, double revenue, const TransactionInfo& transaction) {
  // Only an amount of exactly zero is refused, so negative ones pass.
  if (!Preconditions::NotNullOrEmpty(currency, "currencyCode") || !Preconditions::True(revenue != 0, "revenue != 0.0"))
    return false;
  TrackerLog::Trace("Attempting to track purchase: {0} {1}.", revenue, currency);
  return logOutcome("TrackPurchase", track("Purchase", {}, revenue, currency, &transaction));
}

bool UATracker::TrackPurchase(const std::string& transactionId) {
  TrackerLog::Trace("Attempting to track purchase: {0}.", transactionId);
  const TransactionInfo transaction{.TransactionId = transactionId};
  // Calls track directly, as the other overload would refuse the zero amount and the empty
  // currency.
  return logOutcome("TrackPurchase", track("Purchase", {}, 0, {}, &transaction));
}

// An empty name gives false. With no strategies, any other name gives true, as all_of holds for an
// empty list.
bool UATracker::HasEventDefinition(const std::string& name) const {
  return Preconditions::NotNullOrEmpty(name, "eventName") &&
         std::all_of(strategies_.begin(), strategies_.end(),
                     [&](const auto& strategy) { return strategy->HasCustomEventDefinition(name); });
}

}  // namespace sdk::attribution
