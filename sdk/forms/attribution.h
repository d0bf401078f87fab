// Attribution for programs that start it themselves: with one tracker for the whole program, with promised settings, or
// with a tracker that does nothing.
#pragma once

#include "sdk/services/attribution/tracker.h"
#include "sdk/services/track/service.h"

namespace sdk::attribution {

// The networks for registration, numbered as in `Snid`.
enum class RegistrationMethod {
  Facebook = 1,
  Twitter = 13,
  Qorvane = 18,
  Email = 19,
  // Has the same number as `Google` below, so the two compare equal and a `switch` cannot have a
  // case for both.
  GooglePlay = 21,
  Google = 21,
  Anonymous = 24,
  WindowsPhone = 33,
  // Shares 36 with `GameCenter`, so code that holds the value cannot tell which of the two names
  // was used.
  AppleGameCenter = 36,
  GameCenter = 36,
  Steam = 37,
  AmazonGameCircle = 38,
  QorvaneVyr = 104
};

// For code that needs a tracker but has nowhere to send to.
class StubUATracker final : public UATracker {
 public:
  // Null preferences and an empty list of strategies: the base gets nothing to store in and nobody
  // to forward to.
  StubUATracker() : UATracker(nullptr, {}, false) {}
  using UATracker::TrackPurchase;
  void Disable() {}
  // Reports success without reading the arguments. An override hides the base's other overloads of
  // the same name, which is why the using-declaration above brings them back.
  bool TrackPurchase(const std::string&, double, const TransactionInfo&) override { return true; }
  bool HasEventDefinition(const std::string&) const override { return true; }

 private:
  // Answers true as well, so a caller that tests the result goes on as if the event had been
  // taken.
  bool track(const std::string&, const Parameters&, double, const std::string&, const TransactionInfo*) override {
    return true;
  }
};

struct InitializationOptions : Session {
  InitializationOptions(std::string qid, std::string gameId, bool sandbox, std::string bundleVersion = {},
                        std::shared_ptr<PreferencesBase> preferences = nullptr);
  // A memberwise copy: the strings become separate, but `Preferences` is a shared pointer, so the
  // original and the clone work on the same preferences object.
  InitializationOptions DeepClone() const { return *this; }
  std::string AndroidID;  // of this device; empty if preferences are given
  std::shared_ptr<PreferencesBase> Preferences;
};

// The program's one tracker. Before `Initialize`, all calls are refused.
class Tracker {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.UserAcquisition.TrackerLog";
  static constexpr const char* CurrentVersion = UATracker::Version;
  static bool Initialize(const InitializationOptions& options, std::vector<std::shared_ptr<Strategy>> strategies);
  static bool Initialize(const InitializationOptions& options);  // without strategies: sends nothing
  static bool TearDown();
  // There is no separate flag. The slot behind `held()` is the state, and a non-null tracker in it
  // means initialized.
  static bool IsInitialized() { return held() != nullptr; }

  static bool OnApplicationPaused();
  static bool OnApplicationResumed();
  static bool OnFTUECompleted();
  static bool OnGameUpdated();
  static bool OnLeveledUp(const std::string& level);
  // Turns the number into decimal text, so level 12 is reported exactly like the string "12".
  static bool OnLeveledUp(int32_t level) { return OnLeveledUp(std::to_string(level)); }
  static bool OnTutorialCompleted(const std::string& id);
  static bool OnRegistration(Snid network);
  static bool OnRegistration(RegistrationMethod method);
  static bool OnRegistration(const std::string& network);  // the network's name
  static bool TrackPurchase(const std::string& currency, double revenue);
  static bool TrackPurchase(const std::string& currency, double revenue, const TransactionInfo& transaction);
  // The amount goes through `double`, which keeps about 15 to 17 significant digits; a decimal
  // amount such as 0.1 has no exact counterpart there.
  static bool TrackPurchase(const std::string& currency, const base::Decimal& revenue,
                            const TransactionInfo& transaction) {
    return TrackPurchase(currency, revenue.toDouble(), transaction);
  }
  // A single string is taken as a transaction id. The overloads with an amount take the currency
  // first, so the number of arguments decides what the first string means.
  static bool TrackPurchase(const std::string& transactionId);
  static bool TrackCustomEvent(const std::string& name, const Parameters& parameters = {});
  static bool TrackCustomEvent(const std::string& name, const std::string& currency, double revenue,
                               const TransactionInfo* transaction, const Parameters& parameters);
  static bool HasEventDefinition(const std::string& name);

 private:
  // Returns a reference to the shared pointer itself, not a copy, so whoever assigns through it
  // changes what `IsInitialized` sees.
  static std::shared_ptr<UATracker>& held();
  static bool start(const InitializationOptions& options, std::shared_ptr<UATracker> tracker);
  template <class F>
  static bool with(const char* operation, F&& ask);
};

// What a partner needs of the tracking service; for programs with a service of their own.
class TrackServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.UserAcquisition.ExternalFacades.TrackServiceBase";
  virtual ~TrackServiceBase() = default;
  // The form with `value4`, and so the one to override in a new subclass. Neither form is pure, so
  // the compiler does not complain if both are left out.
  virtual void LogAssociate(const std::string& key, const std::string& value1, const std::string& kingdom,
                            const std::string& phylum, const std::string& clazz, const std::string& family,
                            const std::string& genus, const std::string& value4);
  // The first version. If a subclass overrides only this one, the last value is lost; if neither, it throws.
  virtual void LogAssociate(const std::string& key, const std::string& value1, const std::string& kingdom,
                            const std::string& phylum, const std::string& clazz, const std::string& family,
                            const std::string& genus);
  // The one pure function here, so a subclass must supply it. The plain integer has no room for
  // "no id"; `TrackService` below uses the lowest 64-bit number for that.
  virtual int64_t CurrentAppLoadId() = 0;
};
// Puts the SDK's own tracking service behind the partner interface, so that code written against
// `TrackServiceBase` can use either.
class TrackService final : public TrackServiceBase {
 public:
  // The pointer must not be null, because `CurrentAppLoadId` follows it without a check.
  explicit TrackService(std::shared_ptr<track::Service> tracker) : tracker_(std::move(tracker)) {}
  using TrackServiceBase::LogAssociate;
  // Declaring this override would hide the form with seven strings; the using-declaration above
  // keeps it callable on a `TrackService`.
  void LogAssociate(const std::string& key, const std::string& value1, const std::string& kingdom,
                    const std::string& phylum, const std::string& clazz, const std::string& family,
                    const std::string& genus, const std::string& value4) override;
  int64_t CurrentAppLoadId() override {
    // A missing id becomes -9223372036854775808, which a caller can still tell from an id of 0.
    // `AdjustTrackerStrategy` passes the number on unchanged.
    return tracker_->CurrentAppLoadId().value_or(std::numeric_limits<int64_t>::min());
  }

 private:
  const std::shared_ptr<track::Service> tracker_;
};

// An event that waits for the session.
struct UAEventParams {
  // The fields are objects rather than references, since the event may wait longer than the
  // arguments of the call that made it exist.
  std::string eventName, currencyCode;
  double revenue = 0;
  TransactionInfo transactionInfo;
  Parameters parameters;
};

// The token of each standard event under its own name: `AppOpenToken()` reads, `AppOpenToken("8h2dqe")` sets.
template <class T>
class UsualTokens {
 public:
// Defines a getter and a setter under one name. The casts to `T` are valid because `T` derives
// from `UsualTokens<T>`. Both go through `T`'s own `GetEventToken` and `AddEvent`, so the rules of
// that class apply: the builder also records the token in its shared map, while `AdjustOptions`
// takes a token only once. The setter returns `T&`, so calls can be chained.
#define ADJUST_TOKEN(Name, Event)                                                                                      \
  base::OptText Name() const { return static_cast<const T&>(*this).GetEventToken(base::nameOf(TrackerEvent::Event)); } \
  T& Name(const std::string& token) {                                                                                  \
    return static_cast<T&>(*this).AddEvent(base::nameOf(TrackerEvent::Event), token);                                  \
  }
  ADJUST_TOKEN(AppOpenToken, AppOpen)
  ADJUST_TOKEN(RegistrationToken, Registration)
  ADJUST_TOKEN(FTUECompleteToken, FTUEComplete)
  ADJUST_TOKEN(PurchaseToken, Purchase)
  ADJUST_TOKEN(PurchaseFailedToken, PurchaseFailed)
  ADJUST_TOKEN(PurchaseUnknownToken, PurchaseUnknown)
  ADJUST_TOKEN(PurchaseNotVerifiedToken, PurchaseNotVerified)
  ADJUST_TOKEN(AdjustDeviceTrackingToken, AdjustDeviceTracking)
  ADJUST_TOKEN(GameUpdatedToken, GameUpdated)
  ADJUST_TOKEN(TutorialCompleteToken, TutorialComplete)
  ADJUST_TOKEN(LeveledUpToken, LeveledUp)
#undef ADJUST_TOKEN
};

struct AdjustSettings : Settings {
  static constexpr std::string_view FullName = "Qorvane.Metrics.UserAcquisition.AdjustSettings";
  base::OptText GetEventToken(const std::string& name) const;
  // Asks `GetEventToken` instead of looking into `EventTokens` directly, so both methods give the
  // same answer about an event.
  bool HasEventDefinition(const std::string& name) const { return GetEventToken(name).has_value(); }
  // May stay null. The `AdjustTrackerStrategy` constructor that takes these settings then creates
  // a `MockAdjustWrapper`, which keeps events in memory.
  std::shared_ptr<AttributionSdk> AdjustWrapperOverride;
  // The five numbers are told apart by position alone: index 0 is this one, 1 to 4 are `Info1` to
  // `Info4`. The array given to the builder must keep that order.
  int64_t SecretID() const { return Secret[0]; }
  int64_t Info1() const { return Secret[1]; }
  int64_t Info2() const { return Secret[2]; }
  int64_t Info3() const { return Secret[3]; }
  int64_t Info4() const { return Secret[4]; }
  class Builder;

 protected:
  // Shared with the builder, so that these settings also know events that are added to it later.
  std::shared_ptr<base::OrderedMap<std::string, std::string>> added_ =
      std::make_shared<base::OrderedMap<std::string, std::string>>();
};
// The builder is itself an `AdjustSettings` that is filled step by step and then copied. Copies
// made by `Build` have their own `EventTokens` but point to the same `added_` map. If "x" is added
// after `Build`, the built settings lack it in `EventTokens` and still have it in `added_`.
class AdjustSettings::Builder : public AdjustSettings, public UsualTokens<AdjustSettings::Builder> {
 public:
  explicit Builder(std::string appToken, const std::array<int64_t, 5>& secret = {}) {
    AppToken = std::move(appToken);
    Secret = secret;
  }
  // Both maps are needed: `EventTokens` is what a copy as plain `Settings` carries along, `added_`
  // is what settings that were built earlier can still see.
  Builder& AddEvent(const std::string& name, const std::string& token) {
    EventTokens.set(name, token);
    added_->set(name, token);
    return *this;
  }
  Builder& AddEvent(TrackerEvent event, const std::string& token) { return AddEvent(base::nameOf(event), token); }
  bool AddCustomEvent(const std::string& name, const std::string& token) {
    // The qualified name runs the inherited version, which decides whether the event is accepted.
    // Without the qualifier the method would call itself without end.
    const bool isAdded = AdjustSettings::AddCustomEvent(name, token);
    // Only an accepted event goes on to the shared map; after a refusal this method writes nothing
    // itself.
    if (isAdded) AddEvent(name, token);
    return isAdded;
  }
  AdjustSettings Build() const {
    Log<AdjustSettings>::Trace("Building the AdjustSettings");
    // Copies just the `AdjustSettings` part of the builder. The pointer to the added events is
    // copied, not the map, and the builder can be used further.
    return *this;
  }
};

// Settings whose tokens can be set only once.
class AdjustOptions : public UsualTokens<AdjustOptions> {
 public:
  // A shorter name for the same token as `PurchaseNotVerifiedToken`; getter and setter forward to
  // it, so there is no second value to keep in step.
  base::OptText PurchaseNotVerified() const { return PurchaseNotVerifiedToken(); }
  AdjustOptions& PurchaseNotVerified(const std::string& token) { return PurchaseNotVerifiedToken(token); }
  static constexpr std::string_view FullName = "Qorvane.Metrics.UserAcquisition.AdjustOptions";
  explicit AdjustOptions(std::string appToken, std::shared_ptr<TrackServiceBase> trackService = nullptr)
      : TrackService(std::move(trackService)) {
    settings_.AppToken = std::move(appToken);
  }
  // May be null; the strategy then starts sessions without asking for an app load id. Inside this
  // class the name means this member, not the class `TrackService` above.
  std::shared_ptr<TrackServiceBase> TrackService;
  bool EventBufferingEnabled = false, UsingPurchaseVerification = false, SendInBackground = false;

  AdjustOptions& AddEvent(const std::string& name, const std::string& token);
  AdjustOptions& AddEvent(TrackerEvent event, const std::string& token) { return AddEvent(base::nameOf(event), token); }
  AdjustOptions& AddCustomEvent(const std::string& name, const std::string& token);
  base::OptText GetEventToken(const std::string& name) const;
  // Looks into the options' own map. There is no map shared between copies as in `AdjustSettings`,
  // so an event added to one copy stays unknown to the others.
  bool HasEventDefinition(const std::string& name) const { return settings_.EventTokens.contains(name); }
  // The tokens and flags are copied, but the clone uses the same `TrackService` object.
  AdjustOptions DeepClone() const { return *this; }
  Settings ToSettings() const;  // with the standard events only, without custom and purchase verification ones

 private:
  // A private member and not a base class, so that callers cannot write into `EventTokens` past
  // the `Add` methods.
  Settings settings_;
};

// ---- promised names for our own classes ----
using TrackerStrategyBase = Strategy;
using TrackerLogLevel = LogLevel;
using UATrackEventInfo = TrackedEvent;
using AdjustWrapperBase = AttributionSdk;
using AdjustEventSuccessful = std::function<void(const AttributionSdk::Response&)>;
using AdjustEventUnsuccessful = std::function<void(const AttributionSdk::Response&)>;
using AdjustAttributionChanged = std::function<void(const AttributionSdk::Attribution&)>;

// Inside this struct `RegistrationMethod` is the key "registrar" and not the enum of that name.
struct TrackerParameterKeys {
  static constexpr const char *AdjustDeviceTrackingEventName = "adjust_device_tracking", *SDKVersion = "UASDKVersion",
                              *RegistrationMethod = "registrar", *EventName = "event_name", *QID = "QID",
                              *AppLoadId = "AppLoadID", *NewLevel = "newLevel",
                              *TutorialIdentifier = "tutorialIdentifier", *ClientDeviceTs = "client_device_ts",
                              *TransactionId = "transaction_id";
};

// The tracker as a package of the SDK.
class UserAcquisitionPackage {
 public:
  UserAcquisitionPackage(std::shared_ptr<PreferencesBase> preferences,
                         std::vector<std::shared_ptr<Strategy>> strategies)
      : tracker_(std::make_shared<UATracker>(std::move(preferences), std::move(strategies))) {}
  explicit UserAcquisitionPackage(std::shared_ptr<UATracker> tracker) : tracker_(std::move(tracker)) {}
  // Refers to the member itself, so a kept reference turns null on `Dispose`. Copy the pointer to
  // hold on to the tracker.
  const std::shared_ptr<UATracker>& Tracker() const { return tracker_; }  // null after the end
  // Gives up this package's share only; the tracker lives on while somebody else holds it.
  void Dispose() { tracker_.reset(); }

 private:
  std::shared_ptr<UATracker> tracker_;
};
using UserAcquisitionPackageBase = UserAcquisitionPackage;

// A fake library for tests: records the calls and answers on demand.
struct MockAdjustWrapper : AttributionSdk {
  bool TestAdjustStarted = false, TestAddedSessionCallbackParameter = false;
  Config TestAdjustConfig;
  std::vector<Event> AdjustEvents;
  // Keeps the whole configuration, callbacks included. The `Fire` methods below call those
  // callbacks, so a test must have the library started before it uses them.
  void Start(Config config) override {
    TestAdjustConfig = std::move(config);
    TestAdjustStarted = true;
  }
  void SetEnabled(bool) override {}
  // Notes that a parameter was added, but neither its name nor its value.
  void AddSessionParameter(const std::string&, const std::string&) override {
    TestAddedSessionCallbackParameter = true;
  }
  // Events are kept in call order, whether or not `Start` has run.
  void Track(Event event) override { AdjustEvents.push_back(std::move(event)); }
  void FireAttributionChangedDelegate(const Attribution& attribution) const {
    TestAdjustConfig.AttributionChanged(attribution);
  }
  // Passes the response on as it is, so the test must set `Success` itself.
  void FireEventSuccessDelegate(const Response& response) const { TestAdjustConfig.Responded(response); }
  // Takes the response by value to clear `Success` without touching the caller's object. Success
  // and failure reach the same callback, which can tell them apart by this field.
  void FireEventFailureDelegate(Response response) const {
    response.Success = false;
    TestAdjustConfig.Responded(response);
  }
};

// The Adjust strategy for programs that bring their own tracking service. The settings are stored
// by value, so later changes to the caller's object do not reach a strategy that exists already.
class AdjustTrackerStrategy : public AdjustStrategy {
 public:
  // The base class gets null as its second argument; the partner's service is kept in this class
  // instead.
  AdjustTrackerStrategy(std::shared_ptr<TrackServiceBase> trackService, Settings settings,
                        std::shared_ptr<AttributionSdk> adjustWrapper)
      : AdjustStrategy(std::move(adjustWrapper), nullptr, std::move(settings)),
        trackService_(std::move(trackService)) {}
  // Without a library in the settings, events are only recorded.
  AdjustTrackerStrategy(std::shared_ptr<TrackServiceBase> trackService, const AdjustSettings& settings)
      : AdjustTrackerStrategy(
            std::move(trackService), settings,
            settings.AdjustWrapperOverride ? settings.AdjustWrapperOverride : std::make_shared<MockAdjustWrapper>()) {}
  // The id is updated before the base class starts the session, so that it is in place from the
  // beginning. Without a service this step is skipped and the session starts all the same.
  bool StartTrackingSession(const Session& session) override {
    if (trackService_) UpdateAppLoadId(trackService_->CurrentAppLoadId());
    return AdjustStrategy::StartTrackingSession(session);
  }

 private:
  void associate(track::Associate device) override;
  const std::shared_ptr<TrackServiceBase> trackService_;
};
// Converts the options once, on construction. Tokens that are added to the options afterwards have
// no effect here.
class AdjustTracker final : public AdjustTrackerStrategy {
 public:
  AdjustTracker(const AdjustOptions& options, std::shared_ptr<AttributionSdk> adjustWrapper)
      : AdjustTrackerStrategy(options.TrackService, options.ToSettings(), std::move(adjustWrapper)) {}
};

}  // namespace sdk::attribution

// Stands outside `sdk::attribution` because a specialization must be declared in a namespace that
// encloses the template.
template <>
struct base::Names<sdk::attribution::RegistrationMethod> {
  using enum sdk::attribution::RegistrationMethod;
  // Must be extended together with the enum; the compiler does not notice a missing entry. Names
  // are unique but values are not: 21 and 36 occur twice, so a search by value from the front
  // meets "GooglePlay" before "Google" and "AppleGameCenter" before "GameCenter".
  static constexpr EnumName list[] = {{"Facebook", Facebook},
                                      {"Twitter", Twitter},
                                      {"Qorvane", Qorvane},
                                      {"Email", Email},
                                      {"GooglePlay", GooglePlay},
                                      {"Google", Google},
                                      {"Anonymous", Anonymous},
                                      {"WindowsPhone", WindowsPhone},
                                      {"AppleGameCenter", AppleGameCenter},
                                      {"GameCenter", GameCenter},
                                      {"Steam", Steam},
                                      {"AmazonGameCircle", AmazonGameCircle},
                                      {"QorvaneVyr", QorvaneVyr}};
};
