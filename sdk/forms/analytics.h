// Analytics, experiments and reports by the names of their first versions.
#pragma once

#include "sdk/services/analytics/service.h"
#include "sdk/services/csreport/csreport_client.h"
#include "sdk/services/experiments/experiments_client.h"

namespace sdk::forms {

// ---- one class today ----
using AnalyticsServiceBase = analytics::Service;
using AnalyticsHooksBase = analytics::Hooks;
using AnalyticsSamplerBase = analytics::Sampler;
using AnalyticsTelemetryBase = analytics::Telemetry;
using DefaultAnalyticsTelemetryBase = analytics::Telemetry;
using AnalyticsPackage = analytics::Service;
using RecordedEventId = uint32_t;
using CodeFlowId = uint32_t;
using IAbexService = AbexServiceBase;
using AbexPackageBase = ServicePackageBase<AbexServiceBase>;
using IAbexPackage = AbexPackageBase;
using AbexAssignmentResult = AbexServiceBase::Assigned;
using AssignmentsResult = Result<base::OrderedMap<std::string, AbexAssignmentResult>, AbexServiceError>;
using CreateParameters = PlayerReport;
using ReportId = std::string;
struct ReportService {
  static constexpr const char* Image = PlayerReport::Image;
};
// ---- what is told: one record for all that carry the same ----
using CountEventArgs = analytics::Counted;
using GameActionEventArgs = analytics::Counted;
using SuccessfulPurchaseEventArgs = analytics::SuccessfulPurchase;
using GameEconomyActionEventArgs = analytics::EconomyAction;
using LocalNotificationScheduledEventArgs = analytics::LocalNotification;
using LocalNotificationCanceledEventArgs = analytics::LocalNotification;
using LocalNotificationClickedEventArgs = analytics::LocalNotification;
using RecordedEventArgs = analytics::RecordedEvent;
using DiscardedRecordedEventArgs = analytics::RecordedEvent;
using CodeFlowEventArgs = analytics::CodeFlow;
using MissingCodeFlowEventArgs = analytics::CodeFlow;

// What is one word or less at its event: a handler may take it as its record.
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

// One question for all that may be left untold.
using SamplerBaseEventArgs = analytics::Question;
using GameLanguageSamplerEventArgs = analytics::Question;
using LevelUpSamplerEventArgs = analytics::Question;
using FtueCompletedSamplerEventArgs = analytics::Question;
using TutorialCompletedSamplerEventArgs = analytics::Question;
using CountSamplerEventArgs = analytics::Question;
using GameActionSamplerEventArgs = analytics::Question;
using LocalNotificationSamplerEventArgs = analytics::Question;
using PushNotificationSamplerEventArgs = analytics::Question;
using GameEconomyActionSamplerEventArgs = analytics::Question;
using TrackFrameTimeSamplerEventArgs = analytics::Question;
using RecordedEventSamplerEventArgs = analytics::Question;

struct TrackSoxServiceBase {  // for whoever tells figures of money to the books; nobody does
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

// A question for each kind of fact.
struct AnalyticsSampler : analytics::Sampler {
  using Parameters = analytics::Parameters;
  using Fact = analytics::Fact;
  explicit AnalyticsSampler(bool trackNonCritical) { DefaultTrackNonCritical = trackNonCritical; }
  bool ShouldTrackGameLanguage() const { return ShouldTrack(Fact::GameLanguage); }
  bool ShouldTrackLevelUp() const { return ShouldTrack(Fact::LevelUp); }
  bool ShouldTrackFtueCompleted() const { return ShouldTrack(Fact::FtueCompleted); }
  bool ShouldTrackTutorialCompleted(const std::string& name) const {
    return ShouldTrack(Fact::TutorialCompleted, name);
  }
  bool ShouldTrackCount(const std::string& counter, const Parameters& parameters) const {
    return ShouldTrack(Fact::Count, counter, parameters);
  }
  bool ShouldTrackGameAction(const std::string& action, const Parameters& parameters) const {
    return ShouldTrack(Fact::GameAction, action, parameters);
  }
  bool ShouldTrackLocalNotification(const std::string& templateName) const {
    return ShouldTrack(Fact::LocalNotification, templateName);
  }
  bool ShouldTrackPushNotification() const { return ShouldTrack(Fact::PushNotification); }
  bool ShouldTrackGameEconomyAction(const std::string& currency, const std::string& path) const {
    return ShouldTrack(Fact::GameEconomyAction, currency, {path});
  }
  bool ShouldTrackFrameTime(analytics::GamePhase phase, const std::string& userData) const {
    return ShouldTrack(Fact::TrackFrameTime, userData, {}, phase);
  }
  bool ShouldTrackRecordedEvent(analytics::GamePhase phase, const std::string& userData,
                                const std::string& name) const {
    return ShouldTrack(Fact::RecordedEvent, name, {userData}, phase);
  }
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

 private:
  analytics::Telemetry& telemetry_;
  const std::string userData_;
};

}  // namespace sdk::forms
