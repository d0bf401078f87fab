/*
 * Builds the packages of the SDK in the order of their dependencies and takes them down in
 * reverse. The table kSteps pairs a feature switch with a build and a release function; the
 * constructor walks it forwards and Dispose backwards. The first step creates the preferences,
 * dispatcher, network and service connection, which later steps read from members. A build that
 * lacks something leaves its member null, and whoever uses that member has to test it. Work that
 * needs a player goes through WhenLoggedIn, which runs it once the services are ready and only
 * while the SDK is alive.
 */
#include "sdk/bootstrap/packages.h"

#include "sdk/core/authoritative_thread.h"
#include "sdk/core/device_info.h"
#include "sdk/core/events_util.h"
#include "sdk/device/console_appender.h"
#include "sdk/device/kiln_preferences.h"
#include "sdk/device/kiln_thread_dispatcher.h"
#include "sdk/device/plugin_callback_bridge.h"
#include "sdk/device/reachability.h"
#include "sdk/services/authentication/captcha.h"
#include "sdk/services/realtime/net_status.h"
#include "sdk/tasks/logging/type_registry.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

using SdkLog = Log<ZarediVireve>;
using FlowLog = Log<AuthenticationFlow>;

// Logs exceptions that end the program, so that developers can see the cause.
class ZarediVireve::TerminateLog {
 public:
  // The old handler is kept twice: in the member for the destructor, and in a static because a
  // terminate handler is a plain function that cannot reach this object.
  TerminateLog() : before_(std::set_terminate(logAndEnd)) { previousHandler() = before_; }
  ~TerminateLog() {
    // Restores the old handler only if ours is still installed. If other code has set its own
    // since, putting ours back to before_ would remove theirs.
    if (std::get_terminate() == logAndEnd) std::set_terminate(before_);
  }
  // A copy would put the old handler back when it is destroyed, while the original is still in
  // use.
  TerminateLog(const TerminateLog&) = delete;

 private:
  static std::terminate_handler& previousHandler() {
    // Starts as std::abort, so that a crash between installing the handler and storing the old one
    // still ends the program.
    static std::terminate_handler handler = std::abort;
    return handler;
  }
  static void logAndEnd() {
    // std::terminate can also be called with no exception in flight. The pointer is then null and
    // nothing is logged.
    if (const std::exception_ptr error = std::current_exception()) SdkLog::Error(error, "Unhandled exception");
    // A terminate handler must not return, so the earlier one gets the last word and ends the
    // program.
    previousHandler()();
  }
  const std::terminate_handler before_;
};

FeaturesEnabledSwitch& FeaturesEnabledSwitch::Current() {
  // Created on first use, so it can also be read while other static objects are being set up.
  static FeaturesEnabledSwitch current;
  return current;
}

void FeaturesEnabledSwitch::DisableAll() {
  // Zero bytes turn every bool into false, so a switch added later is covered without a change
  // here. std::bit_cast demands a trivially copyable type of the same size, so a member such as a
  // std::string would stop this from compiling.
  Current() = std::bit_cast<FeaturesEnabledSwitch>(std::array<char, sizeof(FeaturesEnabledSwitch)>());
}

// The id and version are recorded as preconditions in `checks`, while the contradictions below
// only cause warnings, because buildCommon settles each of them by a fixed rule.
void ZarediVireveSettings::Check(MultiPreconditions& checks) const {
  checks.NotNullOrEmpty(AppId, "zarediVireveId: AppId");
  checks.NotNullOrEmpty(AppVersion, "zarediVireveVersion: AppVersion");
  const ServicesSettingsPtr& services = CommonSettings.ServicesSettings;
  // On a mismatch AppId wins: buildCommon writes it over the id in the service settings.
  if (services && services->QorvaneAppId && *services->QorvaneAppId != AppId) {
    Log<ZarediVireveSettings>::Warn(
        "ZarediVireveSettings.CommonSettings.ServicesSettings.QorvaneAppId of {0} does not match "
        "ZarediVireveSettings.AppId of {1}",
        *services->QorvaneAppId, AppId);
  }
  // Here the address in ServicesSettings wins. buildCommon uses the one in CommonSettings only if
  // no ServicesSettings were given.
  if (services && CommonSettings.QorvaneServiceUrl &&
      services->QorvaneServiceUrl != *CommonSettings.QorvaneServiceUrl) {
    Log<sdk::CommonSettings>::Warn(
        "CommonSettings.ServicesSettings.QorvaneServiceUrl of {0} does not match CommonSettings.QorvaneServiceUrl of "
        "{1}",
        services->QorvaneServiceUrl, *CommonSettings.QorvaneServiceUrl);
  }
  if (services && services->ThreadDispatcher) {
    Log<sdk::CommonSettings>::Warn(
        "CommonSettings.ServicesSettings.ThreadDispatcher is not null, this thread dispatcher will not be used.");
  }
}

// ---- the packages, in order of their dependencies ----
struct ZarediVireve::Step {
  // A pointer to the member rather than its value, so the table can be constant while the switch
  // is read when the SDK is constructed.
  bool FeaturesEnabledSwitch::*enabled;
  const char* disabled;  // for the log
  void (*build)(ZarediVireve& sdk);
  // Runs for each step on disposal, also if the step was disabled or its build gave up, so it must
  // cope with null members.
  void (*release)(ZarediVireve& sdk);

  // The member is a template argument, not a captured value, which lets one function serve many
  // packages and still fit the plain function pointer in `release`.
  template <auto Package>
  static void drop(ZarediVireve& sdk) {
    if (sdk.*Package) (sdk.*Package)->Dispose();
    (sdk.*Package).reset();
  }
  // A package that needs nothing but the shared connection.
  template <auto Package, class T>
  static constexpr Step forPackage(bool FeaturesEnabledSwitch::*enabled, const char* disabled) {
    // A lambda converts to a function pointer only if it captures nothing. Package and T are known
    // at compile time, so none is needed.
    return {enabled, disabled,
            [](ZarediVireve& sdk) {
              if (Preconditions::NotNull(sdk.servicesCommon_, "ServicesCommon"))
                sdk.*Package = std::make_shared<T>(*sdk.servicesCommon_);
            },
            drop<Package>};
  }
  // The same, with notifications from the realtime channel.
  template <auto Package, class T, class Notifier>
  static constexpr Step forPackageWithNotifier(bool FeaturesEnabledSwitch::*enabled, const char* disabled) {
    return {enabled, disabled,
            [](ZarediVireve& sdk) {
              // Absent settings are the game's choice and end the build quietly. If there are
              // settings but no channel, the precondition check below deals with it.
              if (!sdk.settings_->TesselSettings) return;  // no realtime channel configured
              if (Preconditions::NotNull(sdk.servicesCommon_, "ServicesCommon") &&
                  Preconditions::NotNull(sdk.tessel_, "tesselPackage"))
                sdk.*Package =
                    std::make_shared<T>(*sdk.servicesCommon_, std::make_shared<Notifier>(sdk.tessel_->Client()));
            },
            drop<Package>};
  }
};

using Switch = FeaturesEnabledSwitch;
// A step may use only what the steps above it have built. Authentication, for example, reads
// identity_, messaging_, track_ and attribution_, so it has to stay below all four. Releasing in
// reverse lets users go before the things they use. When adding a package, place it by these
// needs.
const ZarediVireve::Step ZarediVireve::kSteps[] = {
    {&Switch::CommonEnabled, "Common disabled", [](ZarediVireve& sdk) { sdk.buildCommon(); },
     [](ZarediVireve& sdk) { sdk.releaseCommon(); }},
    {&Switch::TesselEnabled, "ZarediVireveTessel disabled", [](ZarediVireve& sdk) { sdk.buildTessel(); },
     [](ZarediVireve& sdk) {
       // Subscriptions end before the package goes, since their handlers use the member without
       // testing it. The other steps with subscriptions keep the same order.
       sdk.tesselSubscriptions_.end();
       Step::drop<&ZarediVireve::tessel_>(sdk);
     }},
    {&Switch::LogEnabled, "ZarediVireveLog disabled", [](ZarediVireve& sdk) { sdk.buildLog(); },
     [](ZarediVireve& sdk) { sdk.log_.reset(); }},
    {&Switch::TrackEnabled, "ZarediVireveTrack disabled", [](ZarediVireve& sdk) { sdk.buildTrack(); },
     Step::drop<&ZarediVireve::track_>},
    {&Switch::AnalyticsEnabled, "ZarediVireveAnalytics disabled", [](ZarediVireve& sdk) { sdk.buildAnalytics(); },
     [](ZarediVireve& sdk) {
       sdk.analyticsSubscriptions_.end();
       sdk.analytics_.reset();
     }},
    {&Switch::UserAcquisitionEnabled, "ZarediVireveUserAcquisition disabled",
     [](ZarediVireve& sdk) { sdk.buildAttribution(); },
     [](ZarediVireve& sdk) {
       sdk.attributionSubscriptions_.end();
       sdk.attribution_.reset();
     }},
    Step::forPackage<&ZarediVireve::identity_, IdentityPackage>(&Switch::IdentityEnabled,
                                                                "ZarediVireveIdentity disabled"),
    Step::forPackage<&ZarediVireve::messaging_, MessagingPackage>(&Switch::MessagingEnabled,
                                                                  "ZarediVireveMessaging disabled"),
    {&Switch::AuthenticationEnabled, "ZarediVireveAuthentication disabled",
     [](ZarediVireve& sdk) { sdk.buildAuthentication(); }, Step::drop<&ZarediVireve::authentication_>},
    Step::forPackage<&ZarediVireve::storage_, StoragePackage>(&Switch::StorageEnabled, "ZarediVireveStorage disabled"),
    Step::forPackage<&ZarediVireve::profile_, ProfilePackage>(&Switch::ProfileEnabled, "ZarediVireveProfile disabled"),
    Step::forPackageWithNotifier<&ZarediVireve::conversation_, ConversationPackage, TesselConversationNotifier>(
        &Switch::ConversationEnabled, "ZarediVireveConversation disabled"),
    Step::forPackageWithNotifier<&ZarediVireve::guilds_, GuildsPackage, TesselGuildsNotifier>(
        &Switch::GuildsEnabled, "ZarediVireveGuilds disabled"),
    {&Switch::PaymentsEnabled, "ZarediVirevePayments disabled", [](ZarediVireve& sdk) { sdk.buildPayments(); },
     [](ZarediVireve& sdk) {
       sdk.paymentsSubscriptions_.end();
       Step::drop<&ZarediVireve::payments_>(sdk);
     }},
    Step::forPackage<&ZarediVireve::leaderboard_, LeaderboardV2Package>(&Switch::LeaderboardEnabled,
                                                                        "ZarediVireveLeaderboard disabled"),
    Step::forPackage<&ZarediVireve::csReport_, CsReportPackage>(&Switch::CsReportEnabled,
                                                                "ZarediVireveCsReport disabled"),
    Step::forPackage<&ZarediVireve::abex_, AbexPackage>(&Switch::AbexEnabled, "ZarediVireveAbex disabled"),
    {&Switch::KilnAdsEnabled, "ZarediVireveKilnAds disabled", [](ZarediVireve& sdk) { sdk.buildAds(); },
     [](ZarediVireve& sdk) { sdk.adsSubscriptions_.end(); }},
    Step::forPackage<&ZarediVireve::profanityFilter_, ProfanityFilterPackage>(&Switch::ProfanityFilterEnabled,
                                                                              "ZarediVireve Profanity Filter disabled"),
    {&Switch::QTrackEnabled, "ZarediVireveQTrack disabled", [](ZarediVireve& sdk) { sdk.buildTrackAreas(); },
     [](ZarediVireve& sdk) {
       sdk.trackAreasSubscriptions_.end();
       sdk.trackAreas_.reset();
     }},
};

// With null settings no step runs and the object stays empty; its members are null and it can
// still be disposed of.
ZarediVireve::ZarediVireve(std::shared_ptr<const ZarediVireveSettings> settings) {
  if (!Preconditions::NotNull(settings, "settings")) return;
  // Checked before any state changes, so the exception leaves nothing to undo.
  if (!base::MainThread::isCurrent())
    throw base::BadOperation("Call base::MainThread::adopt() on the thread that starts the SDK.");
  settings_ = std::move(settings);
  MarkAuthoritativeThread();
  DeviceInfo::InitCachedValues();  // on the main thread, as others read them later
  for (const Step& step : kSteps) {
    // Decides only whether the package is built. Turning a switch on later does not build a
    // package that was skipped here.
    if (FeaturesEnabledSwitch::Current().*step.enabled) {
      step.build(*this);
    } else {
      SdkLog::Info("{0}", step.disabled);
    }
  }
  // Comes after the loop so that each package that was built hears of it. Until the game reports
  // consent, work that needs it stays queued.
  SetAgreedToTracking(false);
}

// Harmless if the game has called Dispose itself, as a second call returns at once.
ZarediVireve::~ZarediVireve() { Dispose(); }

// Pauses the realtime channel last, as other packages may still use it.
void ZarediVireve::Pause(bool paused) {
  Paused.raise(paused);
  if (tessel_ && FeaturesEnabledSwitch::Current().TesselEnabled) tessel_->Client()->OnApplicationPause(paused);
}

void ZarediVireve::Dispose() {
  // Once life_ has ended there is no reference to get, so each release runs at most once.
  if (!life_.ref()) return;
  // Must come before the releases: waiting login work checks this reference and would otherwise
  // run on members that are already gone.
  life_.end();
  // The index is unsigned, so it is tested before it is decreased. Three steps give 2, 1, 0 and
  // then stop, without wrapping around.
  for (size_t i = std::size(kSteps); i-- > 0;) kSteps[i].release(*this);
}

// `waiting` owns this coroutine until then, so holding it strongly would be a cycle.
static Task<> workWhenReady(Task<bool> ready, std::weak_ptr<ServiceClientBase> waiting, base::LifeRef alive,
                            std::function<void(const ServiceSession&)> work) {
  // The parameters are taken by value because they live in the coroutine's frame, which outlasts
  // the call that started it.
  co_await WaitForEnd(ready);
  if (!CheckSucceeded(ready, SdkLog::Instance(), "Faulted while waiting for services available.")) co_return;
  const auto client = waiting.lock();
  // The SDK, the client and the session may each have gone during the wait. The locked pointer
  // keeps the client alive while the work runs.
  if (alive && client && client->Session()) co_return work(*client->Session());
  // Also reached when the SDK is alive but the client has no session.
  SdkLog::Warn("Received Task callback but owner ZarediVireveApp class has been disposed. Ignoring body invocation");
}

// Starts the wait and returns at once; nobody receives the task, so its exceptions go to
// LogExceptions. The work runs at most once, not at each later login; handlers that need every
// login use SessionIsSet. Without the service connection the work is dropped.
void ZarediVireve::WhenLoggedIn(ForSession work) {
  if (!Preconditions::NotNull(servicesCommon_, "ServicesCommon")) return;
  const auto client = servicesCommon_->Client();
  LogExceptions(workWhenReady(client->WaitForReady(), client, life_, std::move(work)));
}

// Adds to the error the setting that helps, then lets it end the construction, as the network and
// services below cannot be built without a dispatcher.
static std::shared_ptr<ThreadDispatcherBase> dispatcherOfTheGame() {
  try {
    return KilnThreadDispatcher::Make();
  } catch (const base::BadOperation& error) {
    throw base::BadOperation(error.message() + " Without one, set CommonSettings.OverrideThreadDispatcher.");
  }
}

// The order follows the needs: the network takes the dispatcher, and the service connection takes
// the network. Values that the game overrides are used in place of the defaults.
void ZarediVireve::buildCommon() {
  const CommonSettings& common = settings_->CommonSettings;
  preferences_ = common.OverridePreferences ? common.OverridePreferences : std::make_shared<KilnPreferences>();
  threadDispatcher_ = common.OverrideThreadDispatcher ? common.OverrideThreadDispatcher : dispatcherOfTheGame();
  heartBeat_ = threadDispatcher_->GenerateHeartBeat();
  // Raised on any thread.
  faultSubscription_ = base::unseenFaults().on(
      [report = common.TaskExceptionDelegate, dispatcher = threadDispatcher_](std::exception_ptr error) {
        // A delegate from the game replaces the log entry rather than adding to it. The handler
        // holds copies of the delegate and the dispatcher and never touches the SDK's members,
        // which may be changing on another thread.
        const auto deliver = [report, error] {
          if (report) return report(error);
          SdkLog::Error(error, "Encountered unobserved task exception.");
        };
        // Normally the report goes through the dispatcher. Once that is disposed, the fault is
        // delivered on the thread that raised it.
        if (dispatcher->IsDisposed())
          deliver();
        else
          dispatcher->Invoke(deliver);
      });
  if (common.ForwardKilnLogs) consoleForwarder_ = std::make_shared<LogCallbackForwarder>();
  terminateLog_ = std::make_unique<TerminateLog>();
  // The new configuration consists of this one rule and replaces the current one. Without a
  // pattern, or in unit tests, the existing configuration stays.
  if (common.ConsoleLoggingMatchPattern && common.RuntimeEnvironment != RuntimeEnvironment::UnitTest) {
    const auto rule = Config::RuleFor("console", common.ConsoleLoggingLevel, *common.ConsoleLoggingMatchPattern);
    Config::SetCurrent(std::make_shared<Config>(std::vector{rule}));
  }

  const auto net = common.NetSettings ? common.NetSettings : std::make_shared<const NetSettings>();
  const auto web = MakeWebClient(KilnWebClient::FullName, net, threadDispatcher_);
  std::shared_ptr<NetStatusBase> status;
  // A Reachability function is enough by itself to choose this status; the flag alone uses
  // CurrentReachability. With neither, NetPackage is given a null status.
  if (common.UseReachabilityNetStatus || common.Reachability) {
    const auto ask = common.Reachability ? common.Reachability : CurrentReachability;
    status = std::make_shared<ReachabilityNetStatus>(ask, net, threadDispatcher_);
  }
  net_ = std::make_shared<NetPackage>(web, threadDispatcher_, net, status);

  // Works on a copy, as the game's settings are constant. The id and dispatcher are then
  // overwritten in any case, so that all packages share the same ones.
  ServicesSettings services = common.ServicesSettings ? *common.ServicesSettings : ServicesSettings();
  if (!common.ServicesSettings && common.QorvaneServiceUrl) services.QorvaneServiceUrl = *common.QorvaneServiceUrl;
  services.QorvaneAppId = settings_->AppId;
  services.ThreadDispatcher = threadDispatcher_;
  servicesCommon_ = std::make_shared<ServicesCommonPackage>(*net_, services.Build());
}

// Takes apart what buildCommon made, users first: the connection, then the network, then the
// dispatcher. It runs last on disposal, when the other packages have been released.
void ZarediVireve::releaseCommon() {
  servicesCommon_.reset();
  net_.reset();
  heartBeat_.reset();
  threadDispatcher_.reset();
  preferences_.reset();
  // Can wait until after the dispatcher was reset, because the fault handler has its own reference
  // to it.
  faultSubscription_.end();
  terminateLog_.reset();
  consoleForwarder_.reset();
  // Without settings the constructor stopped early and no task of this SDK was started, so there
  // is nothing to clean up.
  if (settings_) TaskUtil::Cleanup();
}

void ZarediVireve::buildLog() {
  if (!Preconditions::NotNull(servicesCommon_, "ServicesCommon")) return;
  const LogSettings& log = settings_->LogSettings;
  // The engine version comes from the analytics settings, even if analytics itself is switched
  // off.
  log_ = std::make_shared<RemoteLog>(RemoteLog::Needs{.client = servicesCommon_->Client(),
                                                      .mainThread = threadDispatcher_,
                                                      .storagePath = log.StoragePath,
                                                      .matchPattern = log.SplunkLoggingMatchPattern.value_or(""),
                                                      .level = log.SplunkLoggingLevel,
                                                      .sampleRate = static_cast<double>(log.SplunkLoggingSampleRate),
                                                      .logBatcher = log.LogBatcherSettings,
                                                      .performanceBatcher = log.PerformanceBatcherSettings,
                                                      .engineVersion = settings_->AnalyticsSettings.EngineVersion});
}

void ZarediVireve::buildTrack() {
  if (!Preconditions::NotNull(servicesCommon_, "ServicesCommon")) return;
  track::Settings settings = settings_->TrackSettings;
  // Fills only the blanks, so values the game gave for tracking come before the general ones.
  if (settings.AppVersion.empty()) settings.AppVersion = settings_->AppVersion;
  if (settings.StoragePath.empty()) settings.StoragePath = DeviceInfo::PersistentDataPath();
  // track_ then stays null, and with it analytics, attribution and payments are not built either,
  // as each of them requires it.
  if (!settings.AreUsable()) return;
  track_ = std::make_shared<track::Package>(
      track::Service::Needs{servicesCommon_->Client(), [this] { return net_->NetStatus()->IsOnline(); }, heartBeat_,
                            threadDispatcher_},
      *preferences_, settings);
}

void ZarediVireve::buildTessel() {
  if (!settings_->TesselSettings || !Preconditions::NotNull(servicesCommon_, "ServicesCommon")) return;
  tessel_ = std::make_shared<TesselPackage>(servicesCommon_.get(), threadDispatcher_, settings_->TesselSettings);
  // Replaces net_ by one with the same web client and settings but another status. This step must
  // therefore stay above those that subscribe to NetStatus(), such as analytics and payments; they
  // would otherwise listen to the old one.
  if (settings_->UseTesselNetStatus) {
    const auto fallback = std::make_shared<NetStatus>(net_->WebClient(), threadDispatcher_, net_->Settings());
    net_ = std::make_shared<NetPackage>(net_->WebClient(), threadDispatcher_, net_->Settings(),
                                        std::make_shared<TesselNetStatus>(tessel_->Client(), fallback));
  }
  // Each login has a new token. This handler comes first, so that the channel is connected before others learn of the
  // login.
  const auto client = servicesCommon_->Client();
  tesselSubscriptions_ += client->Events().SessionIsSet.on([this, client = client.get()] {
    // The event does not prove that a player is signed in. Without user authorisation there is no
    // token to connect with.
    if (!client->HasUserAuth()) return;
    const ServiceSessionPtr session = client->Session();
    SdkLog::Debug("Connecting to tessel with PlayerId: {0}", session->PlayerId());
    tessel_->Client()->EstablishSession(session->Token(), session->Snid(), settings_->AppId);
  });
  // Restarted services do not know the token. A program that only listens notices it here, as it makes no calls.
  tesselSubscriptions_ +=
      tessel_->Client()->EstablishingSessionFailed.on([this, client = client.get()](const TesselError& error) {
        // Only a rejected token is handled here; other errors leave the token and the session as
        // they are.
        if (error.Code != tessel::ErrorCode::SessionUnauhtorizedInvalidAuthenticationToken) return;
        // The rejected token is forgotten before the expiry is announced. When a login then sets a
        // new session, the handler above connects with the new token.
        tessel_->Client()->ForgetToken();
        if (client->HasUserAuth()) EventsUtil::SafeInvoke(client->SessionExpired, SdkLog::Instance());
      });
}

// Whether to ask the player about the publisher's emails, and their answer.
EmailConsent ZarediVireve::consent() const {
  // Without messaging both functions are empty, so whoever receives the result must test them
  // before a call.
  if (!messaging_) return {};
  const auto service = messaging_->Service();
  return {
      .ShouldShowConsentPrompt = [service](std::string address) -> Task<std::optional<bool>> {
        const auto request = service->ShouldShowConsentPrompt(std::move(address), {});
        // Code after this line must not use `service`: captures live in the lambda object, not in
        // the coroutine's frame, and the lambda may be gone when the coroutine continues.
        const auto result = co_await request.inlined();
        // An empty result means that the answer is unknown because the request failed, which
        // differs from a clear no.
        co_return result.IsSuccessful() ? std::optional(result.SuccessValue().ShowConsent) : std::nullopt;
      },
      .SaveEmailContact =
          [service](std::string address, std::string locale, std::optional<bool> optIn) {
            const auto saving = service->SaveEmailContact(std::move(address), std::move(locale), optIn, {});
            // The callback holds its own copy of the task, so the result can still be read after
            // this function has returned.
            saving.onEnd([saving] {
              // There are two ways to fail: the task itself can break, which CheckSucceeded
              // reports, or it can complete with an error from the service, which is logged below.
              if (CheckSucceeded(saving, FlowLog::Instance(), "Save Email Contact") && !saving.value().IsSuccessful())
                FlowLog::Error("Save Email Contact Failed - {0}", base::nameOf(saving.value().ErrorValue()));
            });
          }};
}

// The game's own channels, and the social network's if the game brings none.
static std::vector<std::shared_ptr<LoginChannelBase>> loginChannels(const ZarediVireveSettings& settings) {
  auto channels = settings.InitialLoginChannels;
  const bool hasNetwork = std::any_of(channels.begin(), channels.end(), [](const auto& channel) {
    return channel->AuthenticationMethod() == AuthenticationMethod::Facebook;
  });
  // The switch only withholds the default channel. One that the game supplied itself stays in the
  // list.
  if (!FeaturesEnabledSwitch::Current().AuthenticationFacebookEnabled) {
    SdkLog::Info("ZarediVireveAuthenticationFacebook disabled");
  } else if (!hasNetwork) {
    constexpr const char* kNetworkType = "Qorvane.Authentication.Facebook.FacebookWrapper";
    // The wrapper is sought in three places: the settings, then the type registry, then the one
    // that does nothing. The last is logged as an error but keeps the channel from holding a null
    // wrapper.
    auto network = settings.FacebookSettings.FacebookWrapper;
    if (!network) network = TypeRegistry::TryResolve<FacebookWrapperBase>(kNetworkType);
    if (!network) {
      SdkLog::Error("Could not reflect {0}", kNetworkType);
      network = std::make_shared<FacebookWrapperNoOp>();
    }
    channels.push_back(std::make_shared<LoginChannelFacebook>(network, settings.FacebookSettings));
  }
  return channels;
}

// The game's answers to the questions of a login. Captchas are shown by the platform or, if it cannot, by the game.
static FlowCallbacksPtr loginCallbacks(const ZarediVireveSettings& settings) {
  const FlowCallbacksPtr& callbacks = settings.AuthenticationFlow.AuthFlowCallbacks;
  if (!FeaturesEnabledSwitch::Current().AuthenticationCaptchaEnabled) {
    SdkLog::Info("ZarediVireveAuthenticationCaptchaEnabled disabled");
    return callbacks;
  }
  // The view is put together anew for each captcha, so it uses the plugin callbacks in force at
  // that moment.
  return std::make_shared<AuthenticationFlowCallbacksCaptchaDecorator>(callbacks, [own = settings.CaptchaView] {
    NativeCaptchaView view = NativeCaptchaView::OfPlatform(*PluginCallbackBridge::Instance().Callbacks());
    // The platform is asked first, and the game's view only if that returns false. If both
    // decline, or the game has none, the result is false. The old Display is copied into the
    // capture before the assignment, so the new one does not call itself.
    view.Display = [own, platform = view.Display](const std::string& id, const std::string& url) {
      return platform(id, url) || (own && own(id, url));
    };
    return std::make_shared<CaptchaChallengeFlowHandler>(view);
  });
}

// Holds the tracker weakly, so a login flow that keeps the sink does not keep the tracker alive.
// Counts that arrive after it is gone are dropped.
static CountSink countsOf(const std::shared_ptr<track::Service>& service) {
  return [weak = std::weak_ptr(service)](const std::string& counter, int32_t value, const CountTaxonomy& names) {
    if (const auto tracker = weak.lock())
      tracker->Log(track::Count{.Counter = counter,
                                .Value = value,
                                .Levels = {names.Kingdom, names.Phylum, names.Class, names.Family, names.Genus}});
  };
}

// Only identity and the service connection are required. Without tracking the flow gets no count
// sink, without messaging an empty consent, and without attribution registrations are not
// reported.
void ZarediVireve::buildAuthentication() {
  MultiPreconditions checks;
  checks.NotNull(identity_, "identityPackage");
  checks.NotNull(servicesCommon_, "common.ServicesCommon");
  if (!checks.IsSuccessful()) return;
  auto channels = loginChannels(*settings_);
  AuthenticationFlowSettings flow = settings_->AuthenticationFlow;
  // Changes the copy, so the callbacks in the game's settings stay unwrapped.
  flow.AuthFlowCallbacks = loginCallbacks(*settings_);
  authentication_ = std::make_shared<AuthenticationPackage>(
      flow, *servicesCommon_, *preferences_,
      AuthenticationPackage::Needs{.Identity = identity_->Service(),
                                   .LoginChannels = std::move(channels),
                                   .Counts = track_ ? countsOf(track_->Service()) : nullptr,
                                   .Consent = consent(),
                                   .AccountsCopy = settings_->AccountsCopy});
  // Attribution is built before the login flow exists, so this link can only be made here. It
  // still joins the attribution group and ends with it.
  if (attribution_) {
    attributionSubscriptions_ +=
        authentication_->Flow()->Registered.on([this](Snid network) { attribution_->OnRegistration(network); });
  }
  // Called once, for the first session that becomes ready, and not again when another player logs
  // in.
  if (settings_->AcquiredSessionDelegate) {
    WhenLoggedIn(
        [acquired = settings_->AcquiredSessionDelegate](const ServiceSession& session) { acquired(session.Snid()); });
  }
}

}  // namespace sdk
