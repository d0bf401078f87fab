/*
 * Sends the game's events to the attribution library under their tokens and matches the library's
 * later responses to them. Before StartTrackingSession succeeds, TrackEvent keeps events in
 * queuedEvents_; the start then configures the library and sends them. Each sent event leaves an
 * id in pendingEvents_ under its token, and onResponse hands the response to finish, which takes
 * the oldest id and reports the end. The first successful response also makes trackDevice pass the
 * device's ids to the tracking service.
 */
#include "base/data/guid.h"
#include "sdk/core/events_util.h"
#include "sdk/services/attribution/tracker.h"

namespace sdk::attribution {

using AdjustLog = Log<AdjustStrategy>;

// The token for this event is stored under "AdjustDeviceTracking", not under this text, so
// TrackEvent translates the name for its lookup.
static constexpr const char* kDeviceEvent = "adjust_device_tracking";

// A predefined name such as "Purchase" is refused and leaves EventTokens as it was. A strategy
// keeps its own constant settings, so events must be added before it is constructed.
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

// The settings hold secrets, so only their number is logged.
AdjustStrategy::AdjustStrategy(std::shared_ptr<AttributionSdk> sdk, std::shared_ptr<track::Tracker> tracker,
                               Settings settings)
    : sdk_(std::move(sdk)), tracker_(std::move(tracker)), settings_(std::move(settings)) {
  const auto presenceOf = [](const auto& part) { return part ? "given" : "none"; };
  // Reads the members, as the parameters have already been moved from.
  AdjustLog::Trace("AdjustTrackerStrategy instantiated with adjustSettings {0}, trackService {1}, adjustWrapper {2}.",
                   settings_.EventTokens.size(), presenceOf(tracker_), presenceOf(sdk_));
}

AdjustStrategy::~AdjustStrategy() {
  if (!hasStarted_) return;
  AdjustLog::Trace("Attempting to tear down Adjust.");
  // Gives up only this strategy's share of the library. Another owner can keep it running, which
  // is why the callbacks from configFor check life_ before they touch the strategy.
  sdk_.reset();
  AdjustLog::Debug("Adjust tear down successful.");
}

// Goes on after a missing token, so that one start logs all the gaps. Six events need a token
// without purchase verification, and nine with it.
bool AdjustStrategy::checkTokens() const {
  bool isComplete = true;
  for (const auto& [name, value] : base::Names<TrackerEvent>::list) {
    const auto event = static_cast<TrackerEvent>(value);
    const bool needsVerification = event == TrackerEvent::PurchaseFailed || event == TrackerEvent::PurchaseUnknown ||
                                   event == TrackerEvent::PurchaseNotVerified;
    // Negative values mark optional events: LeveledUp is -999 and is skipped here, while Purchase
    // is 5 and goes on to the lookup.
    if (value <= 0 || (needsVerification && !settings_.UsingPurchaseVerification)) continue;
    if (settings_.EventTokens.contains(std::string(name))) continue;
    AdjustLog::Error("Required event \"{0}\" has not been given a specified token in the Adjust Settings instance.",
                     name);
    isComplete = false;
  }
  return isComplete;
}

AttributionSdk::Config AdjustStrategy::configFor(const Session& session) {
  AttributionSdk::Config config{.AppToken = settings_.AppToken,
                                .Sandbox = session.Sandbox,
                                .LogLevel = session.LogLevel,
                                .EventBuffering = settings_.EventBufferingEnabled,
                                .SendInBackground = settings_.SendInBackground};
  // The callbacks capture a bare `this`, and the library may outlive the strategy. The wrapper
  // therefore tests a reference to life_ before each call.
  const auto guarded = [alive = life_.ref()](auto call) {
    return [alive, call](const auto& argument) {
      if (alive) call(argument);
    };
  };
  config.Responded = guarded([this](const AttributionSdk::Response& response) { onResponse(response); });
  config.AttributionChanged =
      guarded([this](const AttributionSdk::Attribution& attribution) { onAttribution(attribution); });
  config.DeepLinkOpened = guarded([this](const std::string& url) {
    if (url.empty()) return AdjustLog::Trace("Deep link URL is empty");
    EventsUtil::SafeInvoke(OpenDeepLinkUrl, AdjustLog::Instance(), url);
  });
  // All five numbers must be positive. A secret with a single zero among them counts as none:
  // config.Secret then stays all zero, and the warning is logged.
  const bool hasSecret =
      std::all_of(settings_.Secret.begin(), settings_.Secret.end(), [](int64_t part) { return part > 0; });
  if (hasSecret)
    config.Secret = settings_.Secret;
  else
    AdjustLog::Warn(
        "Setting up Adjust in the UA SDK without an app secret is deprecated. Not having this means your game may not "
        "securely transmit correct install data. Ask your attribution team for it.");
  return config;
}

// A repeated call replaces session_ and returns true without starting the library again. If a
// check fails, hasStarted_ stays false and later events continue to be queued.
bool AdjustStrategy::StartTrackingSession(const Session& session) {
  AdjustLog::Trace("Attempting to initialize Adjust.");
  session_ = session;
  if (hasStarted_) {
    AdjustLog::Info("Adjust is already enabled.");
    return true;
  }
  if (settings_.AppToken.empty()) {
    AdjustLog::Error("Adjust failed to initialize: Invalid app token.");
    return false;
  }
  if (!checkTokens()) {
    AdjustLog::Error("Adjust failed to initialize: Not all of the required events have had their tokens defined.");
    return false;
  }
  sdk_->AddSessionParameter("QID", session.Qid);
  // Until UpdateAppLoadId has supplied an id, the smallest 64-bit number, -9223372036854775808,
  // takes its place.
  sdk_->AddSessionParameter("AppLoadID",
                            appLoadId_.empty() ? std::to_string(std::numeric_limits<int64_t>::min()) : appLoadId_);
  sdk_->Start(configFor(session));
  // Passes on a choice made before the start, which SetEnabled could only store in isEnabled_.
  sdk_->SetEnabled(isEnabled_);
  // Must be set before the queue is replayed, or TrackEvent would put each event back into the
  // queue.
  hasStarted_ = true;
  AdjustLog::Debug("Adjust initialized successfully.");
  if (!queuedEvents_.empty()) AdjustLog::Debug("Tracking events in untracked event queue.");
  // The exchange empties the member first, so the loop runs over a deque of its own. Events that
  // TrackEvent refuses here, for example while tracking is disabled, are not queued again.
  for (const QueuedEvent& event : std::exchange(queuedEvents_, {})) {
    TrackEvent(event.name, event.parameters, event.revenue, event.currency,
               event.transaction ? &*event.transaction : nullptr);
  }
  AdjustLog::Trace("Tracking Install/DAU stat for Adjust and qTrack.");
  const std::string now = std::to_string(TimeUtil::CurrentTimestamp());
  // Comes after the queued events. A refusal only omits the log line; the session still counts as
  // started.
  if (TrackEvent(kDeviceEvent, {{"client_device_ts", now}}, 0, {}, nullptr))
    AdjustLog::Trace("Succesfully dispatched the {0} stat to Adjust.", kDeviceEvent);
  return true;
}

void AdjustStrategy::SetEnabled(bool enabled) {
  // The exchange yields the former value, so the library is called only on a real change, and only
  // once it has started.
  if (std::exchange(isEnabled_, enabled) != enabled && hasStarted_) sdk_->SetEnabled(enabled);
}

void AdjustStrategy::UpdateAppLoadId(int64_t id) {
  appLoadId_ = std::to_string(id);
  if (hasStarted_) sdk_->AddSessionParameter("AppLoadID", appLoadId_);
}

// When the queue is full, the new event is refused and the older ones stay: with the default limit
// of 500, the 501st returns false. The token is not checked yet, so an event accepted here can
// still fail when it is replayed.
bool AdjustStrategy::queueEvent(QueuedEvent event) {
  AdjustLog::Debug(
      "StartTrackingSession has not been called yet. Keeping {0} in a queue for sending when StartTrackingSession has "
      "been called.",
      event.name);
  if (queuedEvents_.size() < settings_.MaxEventQueueSize) {
    queuedEvents_.push_back(std::move(event));
    return true;
  }
  AdjustLog::Error(
      "Failed to queue up event {0} because we hit the max number of events to keep in memory. Please change your "
      "AdjustSettings to store more.",
      event.name);
  return false;
}

// True means that the event was queued or handed to the library, not that it was delivered; the
// outcome comes later through onResponse.
bool AdjustStrategy::TrackEvent(const std::string& name, const Parameters& parameters, double revenue,
                                const std::string& currency, const TransactionInfo* transaction) {
  // Copies the transaction, as the caller's pointer need not stay valid until the session starts.
  // This test precedes the one for isEnabled_, so events are queued even while tracking is
  // disabled.
  if (!hasStarted_)
    return queueEvent({name, parameters, revenue, currency, transaction ? std::optional(*transaction) : std::nullopt});
  if (!isEnabled_) return false;
  const std::string* token =
      settings_.EventTokens.find(name == kDeviceEvent ? std::string("AdjustDeviceTracking") : name);
  // Also refuses the optional events that checkTokens lets pass, such as LeveledUp, if they have
  // no token.
  if (!token) {
    AdjustLog::Error("TrackCustomEvent call failed, no token defined for event \"{0}\".", name);
    return false;
  }
  const std::string id = base::Guid::random().text();
  EventsUtil::SafeInvoke(OnTrackEventStarted, AdjustLog::Instance(), TrackedEvent{name, session_.Qid, id});
  // Recorded before Track, so that the response finds the id. Events may share a token, hence a
  // list for each: two events under one token leave two ids, oldest first.
  pendingEvents_[*token].push_back(id);
  AdjustLog::Trace("Tracking {0} with {1}", name, "AdjustTrackerStrategy");
  AttributionSdk::Event event{.Token = *token, .Parameters = {{"event_name", name}}};
  // An amount needs both a value and a currency. A purchase known only by its transaction id
  // arrives with 0 and an empty currency, and is sent without revenue.
  if (revenue != 0 && !currency.empty()) {
    event.Revenue = revenue;
    event.Currency = currency;
  }
  if (transaction) event.Parameters.emplace_back("transaction_id", transaction->TransactionId);
  event.Parameters.insert(event.Parameters.end(), parameters.begin(), parameters.end());
  sdk_->Track(std::move(event));
  AdjustLog::Debug("Successfully dispatched event tracking for {0} to Adjust.", name);
  return true;
}

AdjustStrategy::Responses& AdjustStrategy::SharedResponses() {
  // Created at the first call and shared by all strategies, so its listeners hear the responses to
  // every one of them.
  static Responses responses;
  return responses;
}

void AdjustStrategy::onAttribution(const AttributionSdk::Attribution& attribution) {
  AdjustLog::Trace("Attribution changed.");
  for (Responses* responses : {&ResponseEvents, &SharedResponses()})
    EventsUtil::SafeInvoke(responses->OnAttributionChange, AdjustLog::Instance(), attribution);
}

void AdjustStrategy::onResponse(const AttributionSdk::Response& response) {
  if (response.Success) {
    AdjustLog::Trace("Tracking for event with token \"{0}\" succeeded.", response.Token);
    // The exchange returns the old flag, so only the first success reports the device. Failures
    // leave the flag alone, and a later success can still do it.
    if (!std::exchange(isDeviceReported_, true)) trackDevice(response.DeviceId);
  } else if (response.Message.find("unique") != std::string::npos) {
    AdjustLog::Info("Tracking for event \"{0}\" failed because it is unique and has already been tracked.",
                    response.Token);
  } else {
    AdjustLog::Warn("Tracking for event with token \"{0}\" failed: {1}", response.Token, response.Message);
  }
  // A pointer to member selects the same event in both the strategy's own and the shared
  // Responses. Own listeners are called first, then finish reports the end, then the shared
  // listeners follow.
  const auto event = response.Success ? &Responses::OnEventSuccess : &Responses::OnEventFailure;
  EventsUtil::SafeInvoke(ResponseEvents.*event, AdjustLog::Instance(), response);
  finish(response);
  EventsUtil::SafeInvoke(SharedResponses().*event, AdjustLog::Instance(), response);
}

// A response names only its token, so responses are taken to come in the order of sending: with
// ids A and B waiting under one token, the first response ends A and the second B.
void AdjustStrategy::finish(const AttributionSdk::Response& response) {
  const auto found = pendingEvents_.find(response.Token);
  if (found == pendingEvents_.end()) {
    return AdjustLog::Info("No event could be found for the eventToken {0} in the eventToken dictionary.",
                           response.Token);
  }
  // Copied, because pop_front destroys the element.
  const std::string id = found->second.front();
  found->second.pop_front();
  // Removing the empty list keeps the rule that a list found in the map has a front element.
  if (found->second.empty()) pendingEvents_.erase(found);
  // The name is left empty, as only ids were stored. Listeners match the id with the one from
  // OnTrackEventStarted.
  EventsUtil::SafeInvoke(OnTrackEventEnded, AdjustLog::Instance(),
                         TrackedEvent{"", session_.Qid, id, response.Success, response.Message});
}

// Lets the tracking service match its players with the library's devices.
void AdjustStrategy::trackDevice(const std::string& deviceId) {
  // Takes the first known id of three, and `kind` records which one it is. If the advertising id
  // is unknown but the Android id is known, the latter is sent with "aid".
  std::string id = DeviceInfo::GoogleAdvertisingId(), kind = "gpsadid";
  if (id == DeviceInfo::UnknownValue) {
    id = DeviceInfo::AndroidId();
    kind = "aid";
  }
  if (id == DeviceInfo::UnknownValue) {
    id = DeviceInfo::DeviceUniqueIdentifier();
    kind = "duid";
  }
  const track::Taxonomy levels{DeviceInfo::OperatingSystem(), base::nameOf(DeviceInfo::Platform()),
                               DeviceInfo::DeviceModel(), kind, session_.GameBundleVersion};
  // Both device ids are masked, so that they stay out of the log.
  AdjustLog::Trace(
      "[adjust_device_tracking qTrack call] key: {0}, value1: {1}, kingdom: {2}, phylum: {3}, class: {4}, family: {5}, "
      "genus: {6}, value4: {7}",
      kDeviceEvent, "***", levels.Kingdom, levels.Phylum, levels.Class, levels.Family, levels.Genus, "***");
  associate({.Attribute = kDeviceEvent, .Value1 = id, .Levels = levels, .Value4 = deviceId});
  AdjustLog::Trace("Succesfully dispatched the {0} stat to qTrack.", kDeviceEvent);
}

}  // namespace sdk::attribution
