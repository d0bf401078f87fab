/*
 * Connects the game to the publisher's SDK and keeps that connection running. The free functions
 * turn the service address, the preferences and the folder into one settings object, from which
 * the constructor builds the SDK and then the client, the storage and the login on top of it.
 * `Start` tells the SDK that the app runs and begins the first login, and `Update` then drives
 * both in each frame. The object is itself the `LoginState` that `CityLogin` writes, so `LoggedIn`
 * and `LoginAttempted` read here are the login's own results. Without an address or an
 * authentication package `hasServices_` is false, no login is started, and the game goes on
 * offline.
 */
#include "game/account/client_packages.h"

#include "base/io/files.h"
#include "engine/device/facts.h"
#include "game/account/captcha_view.h"
#include "game/account/login_prompts.h"
#include "game/account/reconnection.h"
#include "game/account/sales.h"
#include "game/reports/debug_log.h"
#include "game/reports/local_crash_reporter.h"
#include "game/shell/build_info.h"
#include "game/shell/statistics.h"
#include "game/shell/web_pages.h"
#include "sdk/bootstrap/feature_switches.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/device/kiln_thread_dispatcher.h"
#include "sdk/services/analytics/service.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/authentication/network_stand_in.h"
#include "sdk/services/identity/identity_client.h"
#include "sdk/services/log/remote_log.h"
#include "sdk/services/player_id/player_id_client.h"
#include "sdk/services/profanity/profanity_service.h"
#include "sdk/services/realtime/package.h"
#include "sdk/services/storage/storage_client.h"
#include "sdk/services/track/package.h"

namespace game {

namespace {

using PackagesLog = sdk::Log<ClientPackages>;

// Set by the constructor. The destructor clears it only if it still points to the dying object, so
// a successor that was created earlier keeps its place.
ClientPackages* current = nullptr;

void setCommon(sdk::ZarediVireveSettings& settings, const base::LocalAddress& address,
               sdk::PreferencesBase& preferences, std::function<bool()> queueEverything) {
  sdk::NetSettings network;
  network.ActiveCheckPort = address.port;
  sdk::ServicesSettings services;
  services.QorvaneAppId = ClientPackages::AppId;
  services.QorvaneServiceUrl = address.url();
  sdk::CommonSettings& common = settings.CommonSettings;
  common.TaskExceptionDelegate = [](std::exception_ptr error) {
    PackagesLog::Error(error, "Uncaught UnobservedTaskException");
  };
  common.ConsoleLoggingLevel = sdk::LogLevel::Error;  // until the definitions set the level
  // The pointer shares an empty owner, so it never deletes the preferences. They belong to the
  // caller and must outlive the SDK.
  common.OverridePreferences = std::shared_ptr<sdk::PreferencesBase>(std::shared_ptr<void>(), &preferences);
  common.OverrideThreadDispatcher = sdk::KilnThreadDispatcher::Make(std::move(queueEverything));
  common.NetSettings = std::make_shared<const sdk::NetSettings>(network);
  common.ServicesSettings = services.Build();
}

void setRealtime(sdk::ZarediVireveSettings& settings, const base::LocalAddress& address) {
  // Null leaves the realtime connection switched off, which is why users of `Tessel()` test it
  // first.
  settings.TesselSettings = nullptr;
  if (!address) return;
  sdk::TesselSettings tessel;
  tessel.Port = address.port;  // all services share one port
  tessel.WebSocketUri = "ws" + address.url().substr(4) + "tessel";
  tessel.ReconnectionStrategy = sdk::ReconnectionStrategy::CustomFunction;
  tessel.ReconnectionDelayFunction = ReconnectionDelay;
  settings.TesselSettings = tessel.Build();
  settings.UseTesselNetStatus = true;
}

void setStatistics(sdk::ZarediVireveSettings& settings, const std::vector<int64_t>& attributionSecret) {
  settings.AnalyticsSettings.EngineVersion = engine::deviceFacts().engineVersion;
  settings.TrackerEnvironment = sdk::TrackerEnvironment::Production;
  settings.TrackerLogLevel = sdk::attribution::LogLevel::Error;
  settings.AdjustSettings.AppToken = "qm3rz8xv2bnp";
  // `copy` checks no bounds, so a longer list would write past the end and a shorter one would
  // replace only a part. With any other length, as with the empty default argument, the secret
  // stays as it was.
  if (auto& secret = settings.AdjustSettings.Secret; attributionSecret.size() == secret.size())
    std::ranges::copy(attributionSecret, secret.begin());
  settings.AdjustSettings.EventTokens = {
      {"AdjustDeviceTracking", "kelwab"}, {"AppOpen", "8h2dqe"},  {"FTUEComplete", "m4ccxo"},
      {"GameUpdated", "3gjpsk"},          {"Purchase", "ru9v2t"}, {"Registration", "fh7lxq"}};
}

// The SDK gets the same prompts object that `CityLogin` asks. The settings and the callbacks share
// its ownership, so it can outlive the pointer in `ClientPackages`.
void setLogins(sdk::ZarediVireveSettings& settings, sdk::PreferencesBase& preferences,
               const std::shared_ptr<LoginPrompts>& prompts) {
  settings.AuthenticationFlow.AuthFlowCallbacks = prompts;
  settings.AuthenticationFlow.DisableSso = true;
  settings.AuthenticationFlow.HandleFrictionlessRecovery = [prompts](sdk::FrictionlessRecovery) {
    return prompts->Recover();
  };
  const sdk::CommonSettings& common = settings.CommonSettings;
  // The factory copies both pointers now, not when it is called. `setCommon` must therefore have
  // filled them before, or the captcha's web client would get null for both.
  settings.CaptchaView =
      CaptchaView(prompts, [network = common.NetSettings, dispatcher = common.OverrideThreadDispatcher] {
        return sdk::MakeWebClient(sdk::KilnWebClient::FullName, network, dispatcher);
      });
  const auto friends = std::make_shared<sdk::FacebookWrapperStandIn>(&preferences);
  friends->AskUser = [prompts] { return prompts->NetworkUser(); };
  settings.FacebookSettings.FacebookAppId = "1";  // the local social network knows only this game
  settings.FacebookSettings.FacebookWrapper = friends;
  settings.FacebookSettings.FacebookPermissions = {"public_profile", "email", "user_friends"};
}

std::shared_ptr<const sdk::ZarediVireveSettings> settingsFor(const base::LocalAddress& address,
                                                             sdk::PreferencesBase& preferences,
                                                             const std::string& folder,
                                                             std::function<bool()> queueEverything,
                                                             const std::shared_ptr<LoginPrompts>& prompts,
                                                             const std::vector<int64_t>& attributionSecret) {
  const Sales& sales = Sales::Current();
  // These switches are global, not part of the settings. As this function runs to make the
  // argument of the SDK's constructor, they are set before the SDK exists.
  sdk::FeaturesEnabledSwitch::Current().PaymentsEnabled = sales.Shop != nullptr;
  sdk::FeaturesEnabledSwitch::Current().KilnAdsEnabled = sales.Advertisements;
  WebPages::UseServices(address.browserUrl());

  sdk::ZarediVireveSettings settings;
  settings.AppId = ClientPackages::AppId;
  settings.AppVersion = engine::deviceFacts().appVersion;
  settings.InAppPurchaseSettings = sales.Shop;
  // With an empty folder the paths keep their defaults, and no copy of the accounts is configured.
  if (!folder.empty()) {
    settings.TrackSettings.StoragePath = folder;
    settings.LogSettings.StoragePath = base::joinPath(folder, "logService");
    settings.AccountsCopy = base::joinPath(folder, ClientPackages::AccountsFile);
  }
  // Must come before `setLogins`, which reads the network settings and the dispatcher from the
  // common settings.
  setCommon(settings, address, preferences, std::move(queueEverything));
  setRealtime(settings, address);
  setStatistics(settings, attributionSecret);
  setLogins(settings, preferences, prompts);
  return settings.Build();
}

// Without a connection every request fails at once, and the game runs without the services.
std::shared_ptr<sdk::ServiceClientBase> clientOf(const sdk::ZarediVireve& sdk) {
  if (sdk.ServicesCommon()) return sdk.ServicesCommon()->Client();
  // A client that has no network behind it spares the login and the other users of `client_` a
  // test for null.
  return std::make_shared<sdk::ServiceClient>(std::make_shared<sdk::WebClientNoOp>(),
                                              sdk.Settings()->CommonSettings.ServicesSettings);
}

}  // namespace

// Adds the game's and the server's version to each log entry.
class ClientPackages::SplunkAppenderVersionInserter final : public sdk::LogServiceAppender::IEntryModifier {
 public:
  // A missing version is stored as an empty text, and `Modify` then leaves the field out instead
  // of writing an empty one.
  void SetServer(const base::OptText& version) {
    const std::lock_guard guard(lock_);
    server_ = version.value_or("");
  }
  void SetBuild(const std::string& commit) {
    const std::lock_guard guard(lock_);
    build_ = commit;
  }
  void Modify(sdk::LogEntry::Fields& entry) override {
    // Needs no lock, as `client_` never changes after construction. The other two texts can change
    // while another thread writes a log entry.
    entry.set("versionClient", client_);
    const std::lock_guard guard(lock_);
    if (!build_.empty()) entry.set("build", build_);
    if (!server_.empty()) entry.set("versionServer", server_);
  }

 private:
  const std::string client_ = engine::deviceFacts().appVersion;
  std::mutex lock_;  // log lines come from every thread
  std::string server_, build_;
};

void ClientPackages::SetBuild(const std::string& commit) { versionInserter_->SetBuild(commit); }

// Members are initialized in the order of their declaration in the header, not of this list.
// `client_`, `storage_` and `login_` use `sdk_`, and `login_` also needs `life_`, so moving a
// declaration there can break the start. Passing `*this` to the login is possible this early
// because the `LoginState` base is complete before the first member.
ClientPackages::ClientPackages(const base::LocalAddress& services, sdk::PreferencesBase& preferences,
                               const std::string& folder, std::function<bool()> queueEverything,
                               const std::vector<int64_t>& attributionSecret)
    : crashReporter_(std::make_shared<LocalCrashReporter>(QorvaneConstants::CrashReporterKey, folder)),
      crashReporterHold_(JXCrashReportingManager::InitCrashReporter(crashReporter_)),
      prompts_(std::make_shared<LoginPrompts>()),
      sdk_(std::make_unique<sdk::ZarediVireve>(
          settingsFor(services, preferences, folder, std::move(queueEverything), prompts_, attributionSecret))),
      client_(clientOf(*sdk_)),
      storage_(sdk_->Storage() ? sdk_->Storage()->Service() : std::make_shared<sdk::StorageService>(nullptr)),
      login_(std::make_unique<CityLogin>(*this, *sdk_, *client_, *prompts_, preferences, folder, life_)),
      versionInserter_(std::make_shared<SplunkAppenderVersionInserter>()),
      hasServices_(services && sdk_->Authentication()) {
  current = this;
  if (sdk_->Track()) SetCurrentTracker(sdk_->Track()->Service());
  PlayerId = std::make_unique<sdk::PlayerIdService>(client_);
  Qids = std::make_unique<sdk::QidsService>(client_);
  if (sdk_->Log()) sdk_->Log()->Appender().AddEntryModifier(versionInserter_);
  followConnection();
  if (sdk_->Log()) {
    // The handler uses `sdk_`. `subscriptions_` is declared after it and so is destroyed before
    // it.
    subscriptions_ += JXDebugLog::Logged().on([this](const std::string& level, const JXDebugLog::Fields& entry) {
      sdk_->Log()->Service()->Log(level, entry);
    });
  }
  if (const auto& attribution = sdk_->UserAcquisition()) {
    subscriptions_ += attribution->OpenDeepLinkUrl.on([this](const std::string& link) { HandleDeeplink(link); });
  }
  crashReporter_->ReportLastCrash();
}

// Notes whether the latest request found a connection.
void ClientPackages::followConnection() {
  if (!sdk_->Net()) return;
  const auto noteConnection = [this](const sdk::WebRequestEventArgs& request) {
    // Only a missing network or a failed name lookup counts as a lost connection; after any other
    // error the server may well have been reached. Example: a request fails with `NoDns` while
    // `IsOnline` is still true. `HasLostConnection` then returns true until a later request ends
    // differently.
    const auto error =
        request.Result->PeekSuccessful() ? sdk::WebError::None : request.Result->ErrorInfo()->Error.ErrorType;
    wasConnected_ = error != sdk::WebError::NoInternet && error != sdk::WebError::NoDns;
  };
  // Successes are followed too, as otherwise `wasConnected_` could stay false after the connection
  // has come back.
  subscriptions_ += sdk_->Net()->WebClient()->Events().OnSuccess.on(noteConnection);
  subscriptions_ += sdk_->Net()->WebClient()->Events().OnError.on(noteConnection);
}

ClientPackages* ClientPackages::Current() { return current; }

void ClientPackages::HandleDeeplink(const std::string& link) {
  PackagesLog::Info("ClientPackages.HandleDeeplink: {0}", link);
}

ClientPackages::~ClientPackages() {
  if (current == this) current = nullptr;
  // Ends the waits of the login and of this class while the members they use still exist.
  life_.end();
  prompts_->End();
  // The SDK hears of the shutdown only if `Start` has told it of the start.
  if (hasStarted_) sdk_->OnAppShutdown();
}

std::shared_ptr<sdk::WebClientBase> ClientPackages::Web() const {
  return sdk_->Net() ? sdk_->Net()->WebClient() : std::make_shared<sdk::WebClientNoOp>();
}

// `hasServices_` must be tested first: without services there may be no `Net()` to ask.
bool ClientPackages::IsOnline() const { return hasServices_ && sdk_->Net()->NetStatus()->IsOnline(); }

// Waits until the realtime connection is open, an attempt made for this call has failed, or a
// second has passed. It returns at once if the game is online already or has nothing to reconnect.
base::Task<bool> ClientPackages::TryToComeOnline() {
  const auto& realtime = sdk_->Tessel();
  login_->TryAtOnce();
  if (IsOnline() || !hasServices_ || !realtime) co_return IsOnline();
  constexpr double kLongestWaitSeconds = 1;
  sdk::TesselClientBase& connection = *realtime->Client();
  const base::TaskSource<> answered;
  // An attempt that is already under way may have begun before the connection was back: if it fails, another follows.
  const auto tried = std::make_shared<bool>(connection.IsDisconnected());
  // Subscribed before `Reconnect` below, so that no change is missed. If the connection was down
  // at the call, `tried` starts as true and the first failure ends the wait. If an attempt was
  // under way, it starts as false: the first failure sets it and reconnects, and the second ends
  // the wait. A report of a failure counts only if the connection is still down now.
  const base::Subscription stateSubscription =
      connection.StateChanged.on([answered, tried, &connection](const auto& change) {
        const bool hasFailed = change.State == sdk::tessel::State::Disconnected && connection.IsDisconnected();
        if (change.State == sdk::tessel::State::Connected || (hasFailed && *tried)) return void(answered.tryDone());
        if (hasFailed && !std::exchange(*tried, true)) connection.Reconnect();
      });
  // Captures only `answered`, by value, because the timer may fire after this function has
  // returned.
  base::delay(kLongestWaitSeconds).onEnd([answered] { answered.tryDone(); });
  // A connection that is already open sends no further change, and the wait would last the full
  // second.
  if (connection.IsConnected()) answered.tryDone();
  if (*tried) connection.Reconnect();
  const auto answering = answered.task();
  co_await base::within(life_, answering);
  // Before the first login, only the regular check of the network would notice.
  if (connection.IsConnected()) sdk_->Net()->NetStatus()->NotifyRequestSuccess();
  // An open realtime connection is enough, even if the network status does not say so yet.
  co_return IsOnline() || connection.IsConnected();
}

// As long as no screen has set `LogIn`, nobody can be asked, and the caller may go on.
base::Task<bool> ClientPackages::EnsureLoggedIn() {
  if (!prompts_->LogIn) co_return true;
  const auto loggingIn = prompts_->LogIn();
  co_return co_await base::within(life_, loggingIn);
}

// Once `StopTracking` has been called, a later consent, such as one read from the save, still
// arrives at the SDK as false.
void ClientPackages::SetAgreedToTracking(bool agreed) { sdk_->SetAgreedToTracking(agreed && !isTrackingStopped_); }

void ClientPackages::StopTracking() {
  isTrackingStopped_ = true;
  SetAgreedToTracking(false);
}

void ClientPackages::OnPaused(bool paused) {
  // Before the SDK resumes, or the realtime connection could use a token that expired during the
  // sleep.
  if (!paused) login_->DropOldToken();
  sdk_->Pause(paused);
}

// Does by hand what the frames otherwise do: it runs the dispatcher and the main queue. The limit
// counts rounds, not time: 100 idle rounds of 0.01 s wait one second at most, while a round that
// finds work does not wait. With 40 busy rounds the waiting adds up to 0.6 s at most, plus the
// time of the work itself.
void ClientPackages::AwaitAnswer(const std::function<bool()>& hasEnded) const {
  constexpr int kMaxChecks = 100;
  constexpr double kStepSeconds = 0.01;
  const auto dispatcher = std::dynamic_pointer_cast<sdk::FrameThreadDispatcher>(sdk_->ThreadDispatcher());
  for (int i = 0; i < kMaxChecks && !hasEnded(); ++i) {
    if (dispatcher) dispatcher->Update();
    if (!base::MainThread::queue()->run()) base::MainThread::queue()->wait(kStepSeconds);
  }
}

void ClientPackages::Start() {
  hasStarted_ = true;
  sdk_->OnAppStarted();
  const base::OptText crash = crashReporter_->TakeLastCrash();
  if (const auto& analytics = sdk_->Analytics(); analytics && crash) analytics->OnCrash(*crash);
  // Reports the attempt as made, so that nothing waits for a login that will not come. `CityLogin`
  // must not be started here: its own `hasStarted_` keeps `mayLogIn` from using `flow()`, which is
  // null without accounts, although `Update` still runs in each frame.
  if (!hasServices_) return LoginAttempted.SetValue(true);
  sdk_->Net()->NetStatus()->StartPeriodicCheck();
  login_->Start();
}

// The order matters. An expired token is dropped before the SDK's update can use it, and the
// login's update comes last, so it sees `LoggedIn` turned false and can begin a new login in the
// same frame.
void ClientPackages::Update(float seconds) {
  login_->DropOldToken();
  sdk_->Update(seconds);
  if (ServerVersion) versionInserter_->SetServer(ServerVersion());
  login_->Update(seconds);
}

base::Task<std::optional<bool>> ClientPackages::ContainsProfanity(std::string text, std::string languageCode) {
  // An empty result means that there is no verdict, not that the text is fine. It is also the
  // answer when the request fails.
  if (!LoggedIn.Value() || !sdk_->ProfanityFilter()) co_return std::nullopt;  // the server decides
  const auto request = sdk_->ProfanityFilter()->Service()->ContainsProfanity(std::move(text), std::move(languageCode));
  // This wait is not tied to `life_`, so the code after it uses no members. The same holds in
  // `Impersonate`.
  const auto verdict = co_await request.inlined();
  if (!verdict.IsSuccessful()) co_return std::nullopt;
  co_return verdict.SuccessValue();
}
base::Task<std::optional<PurchaseRecord>> ClientPackages::ValidateReceipt(sdk::Pid, std::string) {
  return base::finished(std::optional<PurchaseRecord>());
}
base::Task<sdk::Result<std::string, std::string>> ClientPackages::Impersonate(sdk::Pid playerId) {
  using R = sdk::Result<std::string, std::string>;
  if (!sdk_->Identity()) co_return R::Error("This game knows no accounts.");
  const auto request = sdk_->Identity()->Service()->Impersonate(playerId);
  const auto result = co_await request.inlined();
  if (result.IsSuccessful()) co_return R::Success(sdk::JsonText(sdk::ToJson(result.SuccessValue())));
  // The fallback text is used only if the service sends no message of its own.
  co_return R::Error(result.ErrorInfo()->Error.Message.value_or("Only developers may do that."));
}
// Sends an event that an action has created.
void ClientPackages::Track(std::string event, std::string version, base::Value data) {
  // Without the package the event is dropped, and the caller is not told.
  if (!sdk_->Track()) return;
  sdk::track::Data members;
  for (const auto& [key, value] : data.asMap()) members.Put(key.str(), value);
  members.PutTime();
  sdk_->Track()->Service()->Add(std::make_shared<sdk::track::Event>(
      sdk::track::Event{.Name = std::move(event), .Version = std::move(version), .Data = members.Take()}));
}

}  // namespace game
