// Attribution as programs of their own start it: with one tracker for the whole program, with older settings, or with a
// tracker that does nothing.
#pragma once

#include "sdk/services/attribution/tracker.h"

namespace sdk::attribution {

// The networks by which somebody may register, numbered as in `Snid`.
enum class RegistrationMethod {
  Facebook = 1,
  Twitter = 13,
  Qorvane = 18,
  Email = 19,
  GooglePlay = 21,
  Google = 21,
  Anonymous = 24,
  WindowsPhone = 33,
  AppleGameCenter = 36,
  GameCenter = 36,
  Steam = 37,
  AmazonGameCircle = 38,
  QorvaneVyr = 104
};

// For whoever must hold a tracker and has nobody to tell.
class StubUATracker final : public UATracker {
 public:
  StubUATracker() : UATracker(nullptr, {}, false) {}
  using UATracker::TrackPurchase;
  bool TrackPurchase(const std::string&, double, const TransactionInfo&) override { return true; }
  bool HasEventDefinition(const std::string&) const override { return true; }

 private:
  bool track(const std::string&, const Parameters&, double, const std::string&, const TransactionInfo*) override {
    return true;
  }
};

struct InitializationOptions : Session {
  InitializationOptions(std::string qid, std::string gameId, bool sandbox, std::string bundleVersion = {},
                        std::shared_ptr<PreferencesBase> preferences = nullptr);
  InitializationOptions DeepClone() const { return *this; }
  std::string AndroidID;  // of this device; left out where preferences are given
  std::shared_ptr<PreferencesBase> Preferences;
};

// The program's one tracker. Before `Initialize` there is none, and what is asked of it is refused.
class Tracker {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.UserAcquisition.TrackerLog";
  static constexpr const char* CurrentVersion = UATracker::Version;
  static bool Initialize(const InitializationOptions& options, std::vector<std::shared_ptr<Strategy>> strategies);
  static bool Initialize(const InitializationOptions& options);  // tells nobody
  static bool TearDown();
  static bool IsInitialized() { return held() != nullptr; }

  static bool OnApplicationPaused();
  static bool OnApplicationResumed();
  static bool OnFTUECompleted();
  static bool OnGameUpdated();
  static bool OnLeveledUp(const std::string& level);
  static bool OnLeveledUp(int32_t level) { return OnLeveledUp(std::to_string(level)); }
  static bool OnTutorialCompleted(const std::string& id);
  static bool OnRegistration(Snid network);
  static bool OnRegistration(RegistrationMethod method);
  static bool OnRegistration(const std::string& network);  // by its name
  static bool TrackPurchase(const std::string& currency, double revenue);
  static bool TrackPurchase(const std::string& currency, double revenue, const TransactionInfo& transaction);
  static bool TrackPurchase(const std::string& transactionId);
  static bool TrackCustomEvent(const std::string& name, const Parameters& parameters = {});
  static bool HasEventDefinition(const std::string& name);

 private:
  static std::shared_ptr<UATracker>& held();
  static bool start(const InitializationOptions& options, std::shared_ptr<UATracker> tracker);
  template <class F>
  static bool with(const char* operation, F&& ask);
};

// Settings whose tokens can be set once; the first one stays.
class AdjustOptions {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.UserAcquisition.AdjustOptions";
  explicit AdjustOptions(std::string appToken) { settings_.AppToken = std::move(appToken); }
  bool EventBufferingEnabled = false, UsingPurchaseVerification = false, SendInBackground = false;

  AdjustOptions& AddEvent(const std::string& name, const std::string& token);
  AdjustOptions& AddEvent(TrackerEvent event, const std::string& token) { return AddEvent(base::nameOf(event), token); }
  AdjustOptions& AddCustomEvent(const std::string& name, const std::string& token);
  base::OptText GetEventToken(const std::string& name) const;
  bool HasEventDefinition(const std::string& name) const { return settings_.EventTokens.contains(name); }
  AdjustOptions DeepClone() const { return *this; }
  Settings ToSettings() const;  // with the usual events: neither custom ones nor those of purchase verification

 private:
  Settings settings_;
};

class AdjustTracker final : public AdjustStrategy {
 public:
  AdjustTracker(std::shared_ptr<AttributionSdk> sdk, std::shared_ptr<track::Tracker> tracker,
                const AdjustOptions& options)
      : AdjustStrategy(std::move(sdk), std::move(tracker), options.ToSettings()) {}
};

}  // namespace sdk::attribution

template <>
struct base::Names<sdk::attribution::RegistrationMethod> {
  using enum sdk::attribution::RegistrationMethod;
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
