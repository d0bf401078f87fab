// Reports the progress of new players to the networks that advertise the game: first start, registration, the end of
// the introduction, levels, purchases.
//
//   tracker.OnFTUECompleted();
//   tracker.TrackCustomEvent("boss_beaten", {{"boss", "3"}});      // only with a token in the settings
//
// Events before the start of the session wait for it.
#pragma once

#include <deque>
#include <map>

#include "base/data/ordered.h"
#include "base/tasks/life.h"
#include "sdk/core/preferences.h"
#include "sdk/services/attribution/attribution_sdk.h"
#include "sdk/services/track/tracker.h"

namespace sdk::attribution {

// Events that every game may report. Negative ones need no token.
enum class TrackerEvent {
  AppOpen = 1,
  Registration,
  FTUEComplete,
  GameUpdated,
  Purchase,
  PurchaseFailed,
  PurchaseUnknown,
  PurchaseNotVerified,
  AdjustDeviceTracking,
  TutorialComplete = -1000,
  LeveledUp = -999
};

struct Settings {
  std::string AppToken;
  std::array<int64_t, 5> Secret{};  // its id and four parts; all zero: none
  bool EventBufferingEnabled = false, SendInBackground = false;
  bool UsingPurchaseVerification = false;  // its three events need tokens, too
  size_t MaxEventQueueSize = 500;
  base::OrderedMap<std::string, std::string> EventTokens;  // keyed by the names of `TrackerEvent` and of custom events
  bool AddCustomEvent(const std::string& name, const std::string& token);  // an event defined by the game
};

struct Session {
  std::string Qid, GameId, GameBundleVersion;
  bool Sandbox = false;
  attribution::LogLevel LogLevel = attribution::LogLevel::Info;
  bool IsValid() const;
};
bool IsValidQid(std::string_view text);  // eleven digits, of which the first is 2, 3, 4, 7, 8 or 9

struct TransactionInfo {
  std::string TransactionId, ReceiptData = {}, ReceiptSignature = {}, ProductId = {}, ItemSku = {},
                             DeveloperPayload = {}, PurchaseToken = {};
};

// Reports the start and end of an event, matched by its id.
struct TrackedEvent {
  std::string Name, Qid, Id;
  bool Success = false;
  std::string ErrorMessage;
};

// The connection to one advertising network.
class Strategy {
 public:
  virtual ~Strategy() = default;
  virtual bool StartTrackingSession(const Session& session) = 0;
  virtual bool TrackEvent(const std::string& name, const Parameters& parameters, double revenue,
                          const std::string& currency, const TransactionInfo* transaction) = 0;
  virtual bool HasCustomEventDefinition(const std::string& name) const = 0;
  bool IsTrackingEnabled() const { return hasStarted_; }  // whether its session has started
  virtual void OnApplicationPaused() {}
  virtual void OnApplicationResumed() {}
  virtual void SetEnabled(bool) {}  // false if the player refuses tracking
  base::Event<const TrackedEvent&> OnTrackEventStarted, OnTrackEventEnded;
  base::Event<const std::string&> OpenDeepLinkUrl;  // an advertisement leads to a place in the game

 protected:
  bool hasStarted_ = false;
};

class AdjustStrategy : public Strategy {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.UserAcquisition.AdjustTrackerStrategy";
  AdjustStrategy(std::shared_ptr<AttributionSdk> sdk, std::shared_ptr<track::Tracker> tracker, Settings settings);
  ~AdjustStrategy() override;

  bool StartTrackingSession(const Session& session) override;
  bool TrackEvent(const std::string& name, const Parameters& parameters, double revenue, const std::string& currency,
                  const TransactionInfo* transaction) override;
  bool HasCustomEventDefinition(const std::string& name) const override { return settings_.EventTokens.contains(name); }
  void SetEnabled(bool enabled) override;  // events are refused while disabled
  void UpdateAppLoadId(int64_t id);

  // The library's responses, unchanged.
  struct Responses {
    base::Event<const AttributionSdk::Response&> OnEventSuccess, OnEventFailure;
    base::Event<const AttributionSdk::Attribution&> OnAttributionChange;
  };
  Responses ResponseEvents;
  static Responses& SharedResponses();  // the same events for all strategies of the program

 protected:
  // Tells the tracking service the library's id for this device.
  virtual void associate(track::Associate device) { tracker_->Log(std::move(device)); }

 private:
  struct QueuedEvent {
    std::string name;
    Parameters parameters;
    double revenue;
    std::string currency;
    std::optional<TransactionInfo> transaction;
  };
  bool checkTokens() const;
  AttributionSdk::Config configFor(const Session& session);
  bool queueEvent(QueuedEvent event);
  void onResponse(const AttributionSdk::Response& response);
  void onAttribution(const AttributionSdk::Attribution& attribution);
  void finish(const AttributionSdk::Response& response);
  void trackDevice(const std::string& deviceId);

  std::shared_ptr<AttributionSdk> sdk_;
  const std::shared_ptr<track::Tracker> tracker_;
  const Settings settings_;
  Session session_;
  bool isDeviceReported_ = false, isEnabled_ = true;
  std::string appLoadId_;
  std::deque<QueuedEvent> queuedEvents_;
  std::map<std::string, std::deque<std::string>> pendingEvents_;  // ids of events without a response, by token
  base::Life life_;
};

class UATracker {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.UserAcquisition.UATracker";
  static constexpr const char* Version = "2.9.2";
  // The preferences store the version of the last run; if null, the engine's are used.
  UATracker(std::shared_ptr<PreferencesBase> preferences, std::vector<std::shared_ptr<Strategy>> strategies,
            bool checkGameUpdated = true);
  virtual ~UATracker() = default;

  void StartTrackingSession(const Session& session);
  bool OnApplicationPaused();
  bool OnApplicationResumed();  // also counts as opening the app
  void SetEnabled(bool enabled);

  // Each returns true if all strategies accept it; otherwise it logs the failure.
  bool OnFTUECompleted();
  bool OnRegistration(Snid network);
  bool OnLeveledUp(const std::string& level);
  bool OnGameUpdated();
  bool OnTutorialCompleted(const std::string& id);
  virtual bool TrackPurchase(const std::string& currency, double revenue, const TransactionInfo& transaction);
  bool TrackPurchase(const std::string& transactionId);  // the amount is unknown
  bool TrackCustomEvent(const std::string& name, const Parameters& parameters = {}) {
    return TrackCustomEvent(name, {}, 0, nullptr, parameters);
  }
  bool TrackCustomEvent(const std::string& name, const std::string& currency, double revenue,
                        const TransactionInfo* transaction, const Parameters& parameters);
  virtual bool HasEventDefinition(const std::string& name) const;

  base::Event<const TrackedEvent&> UATrackEventStarted, UATrackEventEnded;
  base::Event<const std::string&> OpenDeepLinkUrl;

 protected:
  virtual bool track(const std::string& name, const Parameters& parameters = {}, double revenue = 0,
                     const std::string& currency = {}, const TransactionInfo* transaction = nullptr);

 private:
  bool trackAppOpen() { return track("AppOpen", {{"UASDKVersion", Version}}); }
  bool logOutcome(const char* operation, bool hasSucceeded, const char* failure = "{0} call failed.") const;
  void checkUpdate(const std::string& version);

  const std::shared_ptr<PreferencesBase> preferences_;
  std::vector<std::shared_ptr<Strategy>> strategies_;
  const bool checksGameUpdated_;
  bool isEnabled_ = true;
  base::Subscriptions strategySubscriptions_;
};

}  // namespace sdk::attribution

template <>
struct base::Names<sdk::attribution::TrackerEvent> {
  using enum sdk::attribution::TrackerEvent;
  static constexpr EnumName list[] = {{"AppOpen", AppOpen},
                                      {"Registration", Registration},
                                      {"FTUEComplete", FTUEComplete},
                                      {"GameUpdated", GameUpdated},
                                      {"Purchase", Purchase},
                                      {"PurchaseFailed", PurchaseFailed},
                                      {"PurchaseUnknown", PurchaseUnknown},
                                      {"PurchaseNotVerified", PurchaseNotVerified},
                                      {"AdjustDeviceTracking", AdjustDeviceTracking},
                                      {"TutorialComplete", TutorialComplete},
                                      {"LeveledUp", LeveledUp}};
};
