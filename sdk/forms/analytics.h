// Analytics, experiments and reports under the names of their first versions.
#pragma once

#include "sdk/services/analytics/service.h"
#include "sdk/services/csreport/csreport_client.h"
#include "sdk/services/experiments/experiments_client.h"

namespace sdk::forms {

// ---- promised names for our own classes ----
using AnalyticsServiceBase = analytics::Service;
using AnalyticsHooksBase = analytics::Hooks;
using AnalyticsSamplerBase = analytics::Sampler;
using AnalyticsTelemetryBase = analytics::Telemetry;
using DefaultAnalyticsTelemetryBase = analytics::Telemetry;
using IAbexService = AbexServiceBase;
using AbexPackageBase = ServicePackageBase<AbexServiceBase>;
using IAbexPackage = AbexPackageBase;
using AbexAssignmentResult = AbexServiceBase::Assigned;
using AssignmentsResult = Result<base::OrderedMap<std::string, AbexAssignmentResult>, AbexServiceError>;
struct CreateParameters : PlayerReport {
  struct Builder : PlayerReport {
    std::optional<CreateParameters> Build() const {  // empty for a report of a picture without its address
      const bool isComplete = Service != Image || !OtherInfo["image"].isNull();
      if (!Preconditions::True(isComplete, "image reports must contain image data in OtherInfo")) return std::nullopt;
      return CreateParameters{*this};
    }
  };
};
using ReportId = std::string;
struct ReportService {
  static constexpr const char* Image = PlayerReport::Image;
};
// ---- event arguments: one record for all with the same members ----
using CountEventArgs = analytics::CountedEvent;
using GameActionEventArgs = analytics::CountedEvent;
using SuccessfulPurchaseEventArgs = analytics::SuccessfulPurchase;
using GameEconomyActionEventArgs = analytics::EconomyAction;
using LocalNotificationScheduledEventArgs = analytics::LocalNotification;
using LocalNotificationCanceledEventArgs = analytics::LocalNotification;
using LocalNotificationClickedEventArgs = analytics::LocalNotification;
using RecordedEventArgs = analytics::RecordedEvent;
using DiscardedRecordedEventArgs = analytics::RecordedEvent;
using CodeFlowEventArgs = analytics::CodeFlow;
using MissingCodeFlowEventArgs = analytics::CodeFlow;

// Events with one value or none pass it directly; a handler may still take it as a record.
struct HooksBaseEventArgs {};
using AppStartedEventArgs = HooksBaseEventArgs;
using AppShutdownEventArgs = HooksBaseEventArgs;
using AppPausedEventArgs = HooksBaseEventArgs;
using AppResumedEventArgs = HooksBaseEventArgs;
using StopInteractiveEventArgs = HooksBaseEventArgs;
using HeartBeatEventArgs = HooksBaseEventArgs;
using FtueCompletedEventArgs = HooksBaseEventArgs;
#define ANALYTICS_RECORD(Record, Type, Member)         \
  struct Record : HooksBaseEventArgs {                 \
    Record(Type member) : Member(std::move(member)) {} \
    Type Member;                                       \
  }
ANALYTICS_RECORD(UserAuthenticatedEventArgs, sdk::Snid, Snid);
ANALYTICS_RECORD(UserRegisteredEventArgs, sdk::Snid, Snid);
ANALYTICS_RECORD(RenewSessionEventArgs, bool, IsOffline);
ANALYTICS_RECORD(SetGameLanguageEventArgs, std::string, InGameLanguage);
ANALYTICS_RECORD(StartInteractiveEventArgs, std::string, UserData);
ANALYTICS_RECORD(CrashEventArgs, std::string, CrashInfo);
ANALYTICS_RECORD(LevelUpEventArgs, std::string, Level);
ANALYTICS_RECORD(TutorialCompletedEventArgs, std::string, TutorialName);
ANALYTICS_RECORD(PushNotificationClickedEventArgs, std::string, SendKey);
#undef ANALYTICS_RECORD
struct TrackFrameTimeEventArgs : HooksBaseEventArgs {
  analytics::GamePhase GamePhase;
  std::string UserData;
  double FrameTimeInMs;
};

// One type of decision for all facts that may be left out.
using SamplerBaseEventArgs = analytics::TrackingDecision;
using GameLanguageSamplerEventArgs = analytics::TrackingDecision;
using LevelUpSamplerEventArgs = analytics::TrackingDecision;
using FtueCompletedSamplerEventArgs = analytics::TrackingDecision;
using TutorialCompletedSamplerEventArgs = analytics::TrackingDecision;
using CountSamplerEventArgs = analytics::TrackingDecision;
using GameActionSamplerEventArgs = analytics::TrackingDecision;
using LocalNotificationSamplerEventArgs = analytics::TrackingDecision;
using PushNotificationSamplerEventArgs = analytics::TrackingDecision;
using GameEconomyActionSamplerEventArgs = analytics::TrackingDecision;
using TrackFrameTimeSamplerEventArgs = analytics::TrackingDecision;
using RecordedEventSamplerEventArgs = analytics::TrackingDecision;

struct TrackSoxServiceBase {  // for revenue reporting; not used
  virtual ~TrackSoxServiceBase() = default;
};

struct AutoTrack {  // has never tracked anything
  static AutoTrack Create(const analytics::Service&) { return {}; }
  void Dispose() {}
};

// Five texts in a row are easily confused; the first argument reminds callers to look twice.
struct Taxonomy : track::Taxonomy {
  enum class ParamEnforcer { UseNamedParameters };
  Taxonomy(ParamEnforcer, std::string kingdom, std::string phylum, std::string clazz, std::string family,
           std::string genus)
      : track::Taxonomy{std::move(kingdom), std::move(phylum), std::move(clazz), std::move(family), std::move(genus)} {}
};

// A question for each kind of fact. After the end each has the same answer.
class AnalyticsSampler : public analytics::Sampler {
 public:
  using Parameters = analytics::Parameters;
  using Fact = analytics::Fact;
  using Phase = analytics::GamePhase;
  explicit AnalyticsSampler(bool trackNonCritical) { DefaultTrackNonCritical = trackNonCritical; }
  void Dispose() { disposed_ = true; }
  bool ShouldTrackGameLanguage() const { return ask(__func__, Fact::GameLanguage); }
  bool ShouldTrackLevelUp() const { return ask(__func__, Fact::LevelUp); }
  bool ShouldTrackFtueCompleted() const { return ask(__func__, Fact::FtueCompleted); }
  bool ShouldTrackTutorialCompleted(const std::string& name) const {
    return ask(__func__, Fact::TutorialCompleted, name);
  }
  bool ShouldTrackCount(const std::string& counter, const Parameters& parameters) const {
    return ask(__func__, Fact::Count, counter, parameters);
  }
  bool ShouldTrackGameAction(const std::string& action, const Parameters& parameters) const {
    return ask(__func__, Fact::GameAction, action, parameters);
  }
  bool ShouldTrackLocalNotification(const std::string& templateName) const {
    return ask(__func__, Fact::LocalNotification, templateName);
  }
  bool ShouldTrackPushNotification() const { return ask(__func__, Fact::PushNotification); }
  bool ShouldTrackGameEconomyAction(const std::string& currency, const std::string& path) const {
    return ask(__func__, Fact::GameEconomyAction, currency, {path});
  }
  bool ShouldTrackFrameTime(Phase phase, const std::string& userData) const {
    return ask(__func__, Fact::TrackFrameTime, userData, {}, phase);
  }
  bool ShouldTrackRecordedEvent(Phase phase, const std::string& userData, const std::string& name) const {
    return ask(__func__, Fact::RecordedEvent, name, {userData}, phase);
  }

 private:
  bool ask(const char* operation, Fact fact, const std::string& name = {}, const Parameters& parameters = {},
           Phase phase = Phase::InGame) const {
    const bool answers =
        Preconditions::False(disposed_, "AnalyticsSampler was already disposed when calling {0}()", operation);
    return answers ? ShouldTrack(fact, name, parameters, phase) : DefaultTrackNonCritical;
  }
  bool disposed_ = false;
};

// Reports facts to analytics by hand: `hooks.RaiseLevelUp("7")`.
class AnalyticsHooks : public analytics::Hooks {
 public:
  using Text = std::string;
  using Phase = analytics::GamePhase;
  using Notification = analytics::LocalNotification;
  void Dispose() { disposed_ = true; }

#define ANALYTICS_RAISE(Fact, ...) \
  void Raise##Fact(__VA_ARGS__ __VA_OPT__(what)) { raise(__func__, Fact __VA_OPT__(, what)); }
  ANALYTICS_RAISE(AppStarted)
  ANALYTICS_RAISE(AppShutdown)
  ANALYTICS_RAISE(AppPaused)
  ANALYTICS_RAISE(AppResumed)
  ANALYTICS_RAISE(StopInteractive)
  ANALYTICS_RAISE(HeartBeat)
  ANALYTICS_RAISE(FtueCompleted)
  ANALYTICS_RAISE(UserAuthenticated, Snid)
  ANALYTICS_RAISE(UserRegistered, Snid)
  ANALYTICS_RAISE(RenewSession, bool)
  ANALYTICS_RAISE(SetGameLanguage, const Text&)
  ANALYTICS_RAISE(StartInteractive, const Text&)
  ANALYTICS_RAISE(Crash, const Text&)
  ANALYTICS_RAISE(LevelUp, const Text&)
  ANALYTICS_RAISE(TutorialCompleted, const Text&)
  ANALYTICS_RAISE(PushNotificationClicked, const Text&)
  ANALYTICS_RAISE(SuccessfulPurchase, const analytics::SuccessfulPurchase&)
  ANALYTICS_RAISE(GameEconomyAction, const analytics::EconomyAction&)
#undef ANALYTICS_RAISE
  void RaiseCountPerformed(Text counter, int32_t value, analytics::Parameters parameters) {
    if (alive(__func__))
      Raise("Count", Count, analytics::CountedEvent{std::move(counter), value, std::move(parameters)});
  }
  void RaiseGameAction(Text action, int32_t value, analytics::Parameters parameters) {
    raise(__func__, GameAction, analytics::CountedEvent{std::move(action), value, std::move(parameters)});
  }
  void RaiseTrackFrameTime(Phase phase, const Text& userData, double frameTimeInMs) {
    raise(__func__, TrackFrameTime, phase, userData, frameTimeInMs);
  }
  void RaiseRecordedEvent(Phase phase, Text userData, Text name, Text eventUserData, base::TimeSpan duration) {
    raise(__func__, RecordedEvent,
          analytics::RecordedEvent{phase, std::move(userData), std::move(name), std::move(eventUserData), duration});
  }
  void RaiseDiscardedRecordedEvent(Phase phase, Text userData, Text name, Text eventUserData) {
    raise(__func__, RecordedEvent,
          analytics::RecordedEvent{phase, std::move(userData), std::move(name), std::move(eventUserData), {}, true});
  }
  void RaiseCodeFlow(Phase phase, Text userData, Text name, Text flowUserData, analytics::CodeFlowState state,
                     Text info) {
    raise(__func__, CodeFlow,
          analytics::CodeFlow{phase, std::move(userData), std::move(name), std::move(flowUserData), state,
                              std::move(info)});
  }
  void RaiseMissingCodeFlow(Phase phase, Text userData, Text name, Text flowUserData) {
    raise(__func__, CodeFlow,
          analytics::CodeFlow{phase, std::move(userData), std::move(name), std::move(flowUserData),
                              analytics::CodeFlowState::Missing});
  }
  void RaiseLocalNotificationScheduled(Text templateName, Text notificationId, base::Date utcDeliveryTime) {
    raise(__func__, LocalNotification,
          Notification{Notification::Scheduled, std::move(templateName), std::move(notificationId), utcDeliveryTime});
  }
  void RaiseLocalNotificationCanceled(Text templateName, Text notificationId) {
    raise(__func__, LocalNotification,
          Notification{Notification::Canceled, std::move(templateName), std::move(notificationId)});
  }
  void RaiseLocalNotificationClicked(Text templateName, Text notificationId) {
    raise(__func__, LocalNotification,
          Notification{Notification::Clicked, std::move(templateName), std::move(notificationId)});
  }

 private:
  template <class... A, class... V>
  void raise(const char* operation, const base::Event<A...>& event, const V&... what) {
    if (alive(operation)) Raise(operation + std::string_view("Raise").size(), event, what...);
  }
  bool alive(const char* operation) const {
    return Preconditions::False(disposed_, "AnalyticsHooks was already disposed when calling {0}()", operation);
  }
  bool disposed_ = false;
};

// Measures tasks under the same user data.
class AnalyticsTelemetryWrapper {
 public:
  AnalyticsTelemetryWrapper(analytics::Telemetry& telemetry, std::string userData)
      : telemetry_(telemetry), userData_(std::move(userData)) {}
  template <class R>
  Task<R> WrapWithTelemetry(const std::string& methodId, Task<R> task) {
    return telemetry_.Measure(methodId, std::move(task), userData_);
  }
  Task<Result<>> WrapWithTelemetry(const std::string& methodId, Task<> task) {
    return WrapWithTelemetry(methodId, successOf(std::move(task)));
  }

 private:
  static Task<Result<>> successOf(Task<> task) {  // an error is passed on
    co_await task;
    co_return Result<>::Success();
  }
  analytics::Telemetry& telemetry_;
  const std::string userData_;
};

}  // namespace sdk::forms
