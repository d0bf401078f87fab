// Analytics under its promised API: a package with a service, the state its parts share, and a record for each event.
#pragma once

#include "sdk/core/time_util.h"
#include "sdk/forms/analytics.h"
#include "sdk/services/track/package.h"

namespace sdk::forms {

// The number of a running measurement. The older of two compares as less, even if the counter has wrapped.
struct WorkId {
  static constexpr uint32_t InvalidId = 0, FirstValidId = 1;
  uint32_t Id = InvalidId;
  int32_t CompareTo(WorkId other) const { return analytics::CompareAges(Id, other.Id); }
  friend bool operator==(WorkId, WorkId) = default;
};
using RecordedEventId = WorkId;
using CodeFlowId = WorkId;

class AnalyticsTelemetry {
 public:
  using Text = std::string;
  explicit AnalyticsTelemetry(analytics::Telemetry& telemetry) : telemetry_(telemetry) {}
  // Each returns whether it succeeded. A refused measurement gets an invalid id.
  bool BeginRecordedEvent(const Text& name, const Text& userData, RecordedEventId& id) {
    return begun(id, alive(__func__) ? telemetry_.BeginRecordedEvent(name, userData) : 0);
  }
  bool BeginRecordedEvent(const Text& name, RecordedEventId& id) { return BeginRecordedEvent(name, {}, id); }
  bool EndRecordedEvent(RecordedEventId id) { return alive(__func__) && telemetry_.EndRecordedEvent(id.Id); }
  bool OnRecordedEvent(const Text& name, const Text& userData, base::TimeSpan duration) {
    return alive(__func__) && telemetry_.OnRecordedEvent(name, userData, duration);
  }
  bool OnRecordedEvent(const Text& name, base::TimeSpan duration) { return OnRecordedEvent(name, {}, duration); }
  bool BeginCodeFlow(const Text& name, const Text& userData, CodeFlowId& id) {
    return begun(id, alive(__func__) ? telemetry_.BeginCodeFlow(name, userData) : 0);
  }
  bool EndCodeFlowWithSuccess(CodeFlowId id, const Text& info) {
    return alive("EndCodeFlow") && telemetry_.EndCodeFlowWithSuccess(id.Id, info);
  }
  bool EndCodeFlowWithFailure(CodeFlowId id, const Text& error) {
    return alive("EndCodeFlow") && telemetry_.EndCodeFlowWithFailure(id.Id, error);
  }
  bool IsActive() const { return !disposed_ && telemetry_.IsActive; }
  void Dispose() { disposed_ = true; }

 private:
  static bool begun(WorkId& id, uint32_t given) { return (id.Id = given) != WorkId::InvalidId; }
  bool alive(const char* operation) const {
    return Preconditions::False(disposed_, "AnalyticsTelemetry was already disposed when calling {0}()", operation);
  }
  analytics::Telemetry& telemetry_;
  bool disposed_ = false;
};

struct TransactionInfo {
  std::string TransactionId, ReceiptData, ReceiptSignature, ProductId = {};
};

class AnalyticsService : public analytics::Service {
 public:
  using Text = std::string;
  using Strings = analytics::Parameters;
  using Economy = analytics::GameEconomy;
  using Step = analytics::LocalNotification;
  using analytics::Service::Count;
  using analytics::Service::DoTrackFrameTime;
  using analytics::Service::OnGameAction;
  using analytics::Service::OnGameEconomyAction;
  using analytics::Service::OnSuccessfulPurchase;
  using analytics::Service::Service;

  bool Count(Text counter, int32_t value, Strings parameters) {
    return Count(analytics::CountedEvent{std::move(counter), value, std::move(parameters)});
  }
  bool Count(Text counter, Strings parameters) { return Count(std::move(counter), 1, std::move(parameters)); }
  bool OnGameAction(Text gameAction, int32_t value, Strings parameters) {
    return OnGameAction(analytics::CountedEvent{std::move(gameAction), value, std::move(parameters)});
  }
  bool OnGameAction(Text gameAction, Strings parameters = {}) {
    return OnGameAction(std::move(gameAction), 1, std::move(parameters));
  }
  bool OnLocalNotificationScheduled(Text templateName, Text notificationId, base::Date utcDeliveryTime) {
    return OnLocalNotification({Step::Scheduled, std::move(templateName), std::move(notificationId), utcDeliveryTime});
  }
  bool OnLocalNotificationCanceled(Text templateName, Text notificationId) {
    return OnLocalNotification({Step::Canceled, std::move(templateName), std::move(notificationId)});
  }
  bool OnLocalNotificationClicked(Text templateName, Text notificationId) {
    return OnLocalNotification({Step::Clicked, std::move(templateName), std::move(notificationId)});
  }
  bool OnGameEconomyAction(Text currency, Text categoryAndFeaturePath, Economy economy, double amount,
                           double balanceAfter, std::optional<double> paidAmountIfMixedSpend = {}) {
    return OnGameEconomyAction(analytics::EconomyAction{std::move(currency), std::move(categoryAndFeaturePath), economy,
                                                        amount, balanceAfter, paidAmountIfMixedSpend});
  }
  bool OnSuccessfulPurchase(const TransactionInfo& transaction, Text localCurrency, double priceInLocalCurrency,
                            Text gameCurrency, double amountOfGameCurrencyPurchased, double priceInUSD);
  bool DoTrackFrameTime(analytics::GamePhase phase, double frameTimeInMs) {
    return DoTrackFrameTime(phase, {}, frameTimeInMs);
  }
};

// All getters return null if a dependency was missing, and after `Dispose`.
class AnalyticsPackage {
 public:
  AnalyticsPackage(const analytics::SettingsPtr& settings, const std::shared_ptr<track::Package>& trackPackage,
                   const std::shared_ptr<PreferencesBase>& preferences,
                   const std::shared_ptr<ServicesCommonPackageBase>& servicesCommon);
  explicit AnalyticsPackage(std::shared_ptr<forms::AnalyticsService> service) : service_(std::move(service)) {}
  std::shared_ptr<forms::AnalyticsService> AnalyticsService() const { return held(__func__); }
  analytics::Hooks* AnalyticsHooks() const { return held(__func__) ? &service_->Hooks : nullptr; }
  analytics::Sampler* AnalyticsSampler() const { return held(__func__) ? &service_->Sampler : nullptr; }
  analytics::Telemetry* AnalyticsTelemetry() const { return held(__func__) ? &service_->Telemetry() : nullptr; }
  void Dispose() {  // does not end the session: call `OnAppShutdown` first
    disposed_ = true;
    service_.reset();
  }

 private:
  std::shared_ptr<forms::AnalyticsService> held(const char* part) const {
    Preconditions::False(disposed_, "AnalyticsPackage was already disposed when getting {0}", part);
    return service_;
  }
  std::shared_ptr<forms::AnalyticsService> service_;
  bool disposed_ = false;
};

using AnalyticsPackageBase = AnalyticsPackage;

// The state that the parts of analytics share.
class SharedState {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.Analytics.SharedState";
  SharedState(analytics::SettingsPtr settings, std::shared_ptr<track::Tracker> trackService,
              std::shared_ptr<PreferencesBase> preferences);
  bool EnableLoggerError = true;
  analytics::SettingsPtr Settings;
  std::function<base::Date()> UtcNowFunction = TimeUtil::CurrentDateTime;
  std::shared_ptr<track::Tracker> TrackService;
  std::shared_ptr<PreferencesBase> Preferences;
  bool IsOffline = false, HasStarted = false;
  std::string SessionId;
  analytics::GamePhase CurrentGamePhase = analytics::GamePhase::InGame;
  std::string CurrentUserData;

  base::Date UtcNow() const { return UtcNowFunction ? UtcNowFunction() : TimeUtil::CurrentDateTime(); }
  std::shared_ptr<analytics::LogServiceBase> LogServiceFacade() const {
    return Settings ? Settings->LogServiceFacade : nullptr;
  }
  bool CheckStarted(const std::string& methodName) const {
    if (!HasStarted) LogError("{0}() has been called before OnAppStarted().", methodName);
    return HasStarted;
  }
  template <class... A>
  void LogError(const char* errorText, const A&... parameters) const {
    if (EnableLoggerError) Log<SharedState>::Error(errorText, parameters...);
  }
  static std::string GetCurrentGamePhase(analytics::GamePhase phase, const std::string& userData) {
    return analytics::PhaseText(phase, userData);
  }
  // Sets everything but the category.
  void FillBuilder(analytics::LogBuilderBase& builder, analytics::GamePhase phase, const std::string& userData) const;
  void FillBuilder(analytics::LogBuilderBase& builder) const {
    FillBuilder(builder, CurrentGamePhase, CurrentUserData);
  }
};

struct AnalyticsSettings {
  // Settings under their longer names; `Build` returns null if a value is invalid.
  struct Builder : analytics::Settings {
    Builder(const base::OptText& appId, const base::OptText& appVersion);  // both, or neither
    explicit Builder(const analytics::SettingsPtr& settings);
    Builder(const Builder&) = delete;  // its members refer to this object
    base::TimeSpan &NewSessionAfterInactivityTimeSpan = NewSessionAfterInactivity,
                   &AutoSaveEndSessionAfterTimeSpan = AutoSaveEndSessionAfter,
                   &BetweenLanguageLogTimeSpan = BetweenLanguageLog,
                   &BetweenDemographicLogTimeSpan = BetweenDemographicLog,
                   &BetweenNotificationLogTimeSpan = BetweenNotificationLog, &BetweenVisitLogTimeSpan = BetweenVisitLog,
                   &SendFpsToBackendForHighFrameRatesTimeSpan = SendFpsForHighFrameRates,
                   &SendFpsToBackendForLowFrameRatesTimeSpan = SendFpsForLowFrameRates,
                   &DiscardRecordedEventTimeSpan = DiscardRecordedEvent, &MissingCodeFlowTimeSpan = MissingCodeFlow,
                   &SendRecordedEventEveryTimeSpan = SendRecordedEventEvery,
                   &SendCodeFlowEveryTimeSpan = SendCodeFlowEvery;
  };
};

}  // namespace sdk::forms
