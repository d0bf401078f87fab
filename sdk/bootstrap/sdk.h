// The publisher's SDK as one object: it builds the connection that all services share, then every service that is
// switched on, in the order of the table in sdk.cpp.
//
//   base::MainThread::adopt();  // the game has done this already
//   FeaturesEnabledSwitch::Current().PaymentsEnabled = false;
//   ZarediVireve sdk(settings.Build());
//   const auto logging = sdk.Authentication()->Flow()->Login(true);
//
// Only the main thread may call the SDK and its services. `sdk/README.md` has a program that uses them without the
// game.
//
// A service that is off, or lacks something it needs, is not built: its accessor returns null. Only the constructor
// throws: without a main thread, or without a thread dispatcher if no game is running.
//
// This header only declares names. To call a service, include that service; to read the settings, settings.h.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "base/data/event.h"
#include "base/tasks/life.h"
#include "base/text/text.h"

namespace sdk {

class IHeartBeat;
class PreferencesBase;
class ThreadDispatcherBase;
class NetPackageBase;
class ServiceSession;
class ServicesCommonPackageBase;
struct ZarediVireveSettings;

// ---- the services: each package as its own header has it ----
template <class TService>
class ServicePackageBase;
template <class TService, class TClient>
class ServicePackage;
template <class TService, class TClient, class TNotifier>
class NotifyingPackage;

class AuthenticationPackage;
class InAppPurchasePackage;
class ProfilePackage;
class RemoteLog;
class TesselPackage;
namespace analytics {
class Service;
enum class GamePhase;
}  // namespace analytics
namespace attribution {
class UATracker;
}
namespace payments {
struct PurchaseEventArgs;
}
namespace track {
class Areas;
class Package;
}  // namespace track
using ConversationPackage =
    NotifyingPackage<class ConversationServiceBase, class ConversationService, class ConversationNotifierBase>;
using AbexPackage = ServicePackage<class AbexServiceBase, class AbexService>;
using CsReportPackage = ServicePackage<class CsReportServiceBase, class CsReportService>;
using GuildsPackage = NotifyingPackage<class GuildsServiceBase, class GuildsService, class GuildsNotifierBase>;
using IdentityPackageBase = ServicePackageBase<class IdentityServiceBase>;
using LeaderboardV2Package = ServicePackage<class LeaderboardServiceBase, class LeaderboardV2ServiceJson>;
using MessagingPackage = ServicePackage<class MessagingServiceBase, class MessagingService>;
using ProfanityFilterPackage = ServicePackage<class ProfanityFilterServiceBase, class ProfanityFilterService>;
using StoragePackageBase = ServicePackageBase<class StorageServiceBase>;

struct EmailConsent;
class LogCallbackForwarder;

class ZarediVireve {
 public:
  static constexpr std::string_view FullName = "Qorvane.ZarediVireve.ZarediVireve";
  explicit ZarediVireve(std::shared_ptr<const ZarediVireveSettings> settings);
  ~ZarediVireve();
  ZarediVireve(const ZarediVireve&) = delete;

  const std::shared_ptr<const ZarediVireveSettings>& Settings() const { return settings_; }
  const std::shared_ptr<PreferencesBase>& Preferences() const { return preferences_; }
  const std::shared_ptr<ThreadDispatcherBase>& ThreadDispatcher() const { return threadDispatcher_; }
  const std::shared_ptr<IHeartBeat>& HeartBeatCallback() const { return heartBeat_; }
  const std::shared_ptr<NetPackageBase>& Net() const { return net_; }
  const std::shared_ptr<ServicesCommonPackageBase>& ServicesCommon() const { return servicesCommon_; }
  const std::shared_ptr<RemoteLog>& Log() const { return log_; }
  const std::shared_ptr<track::Package>& Track() const { return track_; }
  const std::shared_ptr<track::Areas>& TrackAreas() const { return trackAreas_; }
  const std::shared_ptr<analytics::Service>& Analytics() const { return analytics_; }
  const std::shared_ptr<attribution::UATracker>& UserAcquisition() const { return attribution_; }
  const std::shared_ptr<IdentityPackageBase>& Identity() const { return identity_; }
  const std::shared_ptr<AuthenticationPackage>& Authentication() const { return authentication_; }
  const std::shared_ptr<StoragePackageBase>& Storage() const { return storage_; }
  const std::shared_ptr<ProfilePackage>& Profile() const { return profile_; }
  const std::shared_ptr<TesselPackage>& Tessel() const { return tessel_; }
  const std::shared_ptr<ConversationPackage>& Conversation() const { return conversation_; }
  const std::shared_ptr<GuildsPackage>& Guilds() const { return guilds_; }
  const std::shared_ptr<MessagingPackage>& Messaging() const { return messaging_; }
  const std::shared_ptr<LeaderboardV2Package>& Leaderboard() const { return leaderboard_; }
  const std::shared_ptr<ProfanityFilterPackage>& ProfanityFilter() const { return profanityFilter_; }

  const std::shared_ptr<CsReportPackage>& CsReport() const { return csReport_; }
  const std::shared_ptr<AbexPackage>& Abex() const { return abex_; }
  const std::shared_ptr<InAppPurchasePackage>& Payments() const { return payments_; }

  // The application's lifecycle. Packages subscribe to the events they need. Features switched off meanwhile get no
  // more events.
  void OnAppStarted() { AppStarted.raise(); }
  void Update(float seconds) { Frame.raise(seconds); }
  void Pause(bool paused);
  void OnAppShutdown() { AppShutdown.raise(); }
  // The game phase to which frame times are assigned.
  void SetGamePhase(analytics::GamePhase phase, base::OptText userData = {});
  void Dispose();
  base::Event<> AppStarted, AppShutdown;
  base::Event<float> Frame;
  base::Event<bool> Paused;

  // Until the player agrees to tracking, no data about their play or device is sent: events and measurements wait.
  // Errors are sent anyway, without device ids.
  void SetAgreedToTracking(bool agreed);
  bool HasAgreedToTracking() const { return hasAgreed_; }

  // Work for the first login of this run, in the order in which it was asked for.
  using ForSession = std::function<void(const ServiceSession&)>;
  void WhenLoggedIn(ForSession work);
  // The same, but only once the player has agreed to tracking. Dropped if they withdraw that before the login.
  void WhenTrackingAllowed(ForSession work);

 private:
  struct Step;
  static const Step kSteps[];

  void buildCommon();
  void buildLog();
  void buildTrack();
  void buildTrackAreas();
  void buildAnalytics();
  void buildAttribution();
  void forwardAnalyticsToAttribution();
  void buildPayments();
  void buildAds();
  void trackPurchase(const payments::PurchaseEventArgs& bought);
  void buildAuthentication();
  EmailConsent consent() const;
  void buildTessel();
  void releaseCommon();

  std::shared_ptr<const ZarediVireveSettings> settings_;
  std::shared_ptr<PreferencesBase> preferences_;
  std::shared_ptr<ThreadDispatcherBase> threadDispatcher_;
  std::shared_ptr<IHeartBeat> heartBeat_;
  std::shared_ptr<NetPackageBase> net_;
  std::shared_ptr<ServicesCommonPackageBase> servicesCommon_;
  std::shared_ptr<RemoteLog> log_;
  std::shared_ptr<track::Package> track_;
  std::shared_ptr<track::Areas> trackAreas_;
  base::Subscriptions trackAreasSubscriptions_;
  std::shared_ptr<analytics::Service> analytics_;
  base::Subscriptions analyticsSubscriptions_;
  std::string measuredAccount_;  // the account of the current analytics session
  analytics::GamePhase phase_{};
  std::string phaseData_;
  std::shared_ptr<IdentityPackageBase> identity_;
  std::shared_ptr<AuthenticationPackage> authentication_;
  std::shared_ptr<attribution::UATracker> attribution_;
  base::Subscriptions attributionSubscriptions_;
  std::shared_ptr<StoragePackageBase> storage_;
  std::shared_ptr<ProfilePackage> profile_;
  std::shared_ptr<TesselPackage> tessel_;
  base::Subscriptions tesselSubscriptions_;
  std::shared_ptr<ConversationPackage> conversation_;
  std::shared_ptr<GuildsPackage> guilds_;
  std::shared_ptr<MessagingPackage> messaging_;
  std::shared_ptr<LeaderboardV2Package> leaderboard_;
  std::shared_ptr<ProfanityFilterPackage> profanityFilter_;
  std::shared_ptr<CsReportPackage> csReport_;
  std::shared_ptr<AbexPackage> abex_;
  base::Subscriptions adsSubscriptions_;
  std::shared_ptr<InAppPurchasePackage> payments_;
  base::Subscriptions paymentsSubscriptions_;
  bool hasAgreed_ = false;
  std::vector<ForSession> waitingForConsent_;
  std::shared_ptr<LogCallbackForwarder> consoleForwarder_;
  class TerminateLog;
  std::unique_ptr<TerminateLog> terminateLog_;
  base::Subscription faultSubscription_;
  base::Life life_;
};

}  // namespace sdk
