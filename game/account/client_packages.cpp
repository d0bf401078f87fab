#include "game/account/client_packages.h"

#include "base/io/files.h"
#include "base/tasks/clock.h"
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
#include "sdk/tasks/logging/config.h"

namespace game {

namespace {

using PackagesLog = sdk::Log<ClientPackages>;

ClientPackages* current = nullptr;
constexpr float kLongCooldownSeconds = 60;          // before the next login after an unanswered prompt
constexpr int64_t kRenewAfterTenths = 9;            // tenths of a token's time
constexpr float kSecondsWhenAccountLost = 20 * 60;  // before services that have lost the player are asked again

// The first versions of the game kept accounts in settings of their own.
void importOldAccount(sdk::PreferencesBase& preferences, sdk::AccountStoreBase& accounts) {
  constexpr const char *id = "install.id", *secret = "install.secret", *token = "install.token";
  if (!preferences.HasKey(id)) return;
  int64_t install = 0;
  base::parse(preferences.GetString(id), install);
  if (install != 0 && accounts.GetAccounts().empty()) {
    sdk::AccountDetails account;
    account.InstallCredentials = sdk::InstallCredentials{install, preferences.GetString(secret)};
    account.GameAccount.emplace();
    account.QisToken = sdk::QisToken{.Token = preferences.GetString(token)};
    accounts.Save(account);
  }
  for (const char* key : {id, secret, token}) preferences.DeleteKey(key);
  preferences.Save();
}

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
  common.OverridePreferences = std::shared_ptr<sdk::PreferencesBase>(std::shared_ptr<void>(), &preferences);
  common.OverrideThreadDispatcher = sdk::KilnThreadDispatcher::Make(std::move(queueEverything));
  common.NetSettings = std::make_shared<const sdk::NetSettings>(network);
  common.ServicesSettings = services.Build();
}

void setRealtime(sdk::ZarediVireveSettings& settings, const base::LocalAddress& address) {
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
  if (auto& secret = settings.AdjustSettings.Secret; attributionSecret.size() == secret.size())
    std::ranges::copy(attributionSecret, secret.begin());
  settings.AdjustSettings.EventTokens = {
      {"AdjustDeviceTracking", "kelwab"}, {"AppOpen", "8h2dqe"},  {"FTUEComplete", "m4ccxo"},
      {"GameUpdated", "3gjpsk"},          {"Purchase", "ru9v2t"}, {"Registration", "fh7lxq"}};
}

void setLogins(sdk::ZarediVireveSettings& settings, sdk::PreferencesBase& preferences,
               const std::shared_ptr<LoginPrompts>& prompts) {
  settings.AuthenticationFlow.AuthFlowCallbacks = prompts;
  settings.AuthenticationFlow.DisableSso = true;
  settings.AuthenticationFlow.HandleFrictionlessRecovery = [prompts](sdk::FrictionlessRecovery) {
    return prompts->Recover();
  };
  const sdk::CommonSettings& common = settings.CommonSettings;
  settings.CaptchaView =
      CaptchaView(prompts, [network = common.NetSettings, dispatcher = common.OverrideThreadDispatcher] {
        return sdk::makeWebClient(sdk::KilnWebClient::FullName, network, dispatcher);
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
  sdk::FeaturesEnabledSwitch::Current().PaymentsEnabled = sales.Shop != nullptr;
  sdk::FeaturesEnabledSwitch::Current().KilnAdsEnabled = sales.Advertisements;
  WebPages::UseServices(address.browserUrl());

  sdk::ZarediVireveSettings settings;
  settings.AppId = ClientPackages::AppId;
  settings.AppVersion = engine::deviceFacts().appVersion;
  settings.InAppPurchaseSettings = sales.Shop;
  if (!folder.empty()) {
    settings.TrackSettings.StoragePath = folder;
    settings.LogSettings.StoragePath = base::joinPath(folder, "logService");
    settings.AccountsCopy = base::joinPath(folder, ClientPackages::AccountsFile);
  }
  setCommon(settings, address, preferences, std::move(queueEverything));
  setRealtime(settings, address);
  setStatistics(settings, attributionSecret);
  setLogins(settings, preferences, prompts);
  return settings.Build();
}

// Without a connection every request fails at once, and the game runs without the services.
std::shared_ptr<sdk::ServiceClientBase> clientOf(const sdk::ZarediVireve& sdk) {
  if (sdk.ServicesCommon()) return sdk.ServicesCommon()->Client();
  return std::make_shared<sdk::ServiceClient>(std::make_shared<sdk::WebClientNoOp>(),
                                              sdk.Settings()->CommonSettings.ServicesSettings);
}

}  // namespace

// Adds the game's and the server's version to each log entry.
class ClientPackages::SplunkAppenderVersionInserter final : public sdk::LogServiceAppender::IEntryModifier {
 public:
  void SetServer(const base::OptText& version) {
    const std::lock_guard guard(lock_);
    server_ = version.value_or("");
  }
  void SetBuild(const std::string& commit) {
    const std::lock_guard guard(lock_);
    build_ = commit;
  }
  void Modify(sdk::LogEntry::Fields& entry) override {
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
      accounts_(flow() ? sdk_->Authentication()->AccountStore()
                       : std::make_shared<sdk::AccountStorePreferences>(preferences, AppId)),
      versionInserter_(std::make_shared<SplunkAppenderVersionInserter>()),
      cityAccount_(folder, *accounts_),
      hasServices_(services && flow()) {
  current = this;
  needsNewAccount_ = cityAccount_.FinishStartOver();
  if (sdk_->Track()) SetCurrentTracker(sdk_->Track()->Service());
  PlayerId = std::make_unique<sdk::PlayerIdService>(client_);
  Qids = std::make_unique<sdk::QidsService>(client_);
  if (sdk_->Log()) sdk_->Log()->Appender().AddEntryModifier(versionInserter_);
  importOldAccount(preferences, *accounts_);
  followSession();
  followConnection();
  if (sdk_->Log()) {
    subscriptions_ += JXDebugLog::Logged().on([this](const std::string& level, const JXDebugLog::Fields& entry) {
      sdk_->Log()->Service()->Log(level, entry);
    });
  }
  subscriptions_ += prompts_->AnswerNeeded.on([this] { LoginAttempted.SetValue(true); });
  if (const auto& attribution = sdk_->UserAcquisition()) {
    subscriptions_ += attribution->OpenDeepLinkUrl.on([this](const std::string& link) { HandleDeeplink(link); });
  }
  crashReporter_->ReportLastCrash();
}

void ClientPackages::followSession() {
  subscriptions_ += client_->Events().Ready.on([this] {
    applySession();
    PackagesLog::Info("session is set: {0}", Pid.Value());
  });
  subscriptions_ += client_->SessionExpired.on([this] {
    PackagesLog::Info("session is expired: {0}", Pid.Value());
    LoggedIn.SetValue(false);
  });
  // Restarted services do not know the token; the open realtime connection notices it first.
  if (const auto& connection = sdk_->Tessel()) {
    subscriptions_ += connection->Client()->EstablishingSessionFailed.on([this](const sdk::TesselError& error) {
      if (error.Code != sdk::tessel::ErrorCode::SessionUnauhtorizedInvalidAuthenticationToken) return;
      sdk_->Tessel()->Client()->ForgetToken();
      LoggedIn.SetValue(false);
    });
  }
  subscriptions_ += client_->AccountDeleted.on([this] {  // the next login finds out what is left of the account
    PackagesLog::Warn("The services no longer know the account: {0}", Pid.Value());
    LoggedIn.SetValue(false);
  });
}

// Notes whether the latest request found a connection.
void ClientPackages::followConnection() {
  if (!sdk_->Net()) return;
  const auto noteConnection = [this](const sdk::WebRequestEventArgs& request) {
    const auto error =
        request.Result->PeekSuccessful() ? sdk::WebError::None : request.Result->ErrorInfo()->Error.ErrorType;
    wasConnected_ = error != sdk::WebError::NoInternet && error != sdk::WebError::NoDns;
  };
  subscriptions_ += sdk_->Net()->WebClient()->Events().OnSuccess.on(noteConnection);
  subscriptions_ += sdk_->Net()->WebClient()->Events().OnError.on(noteConnection);
}

ClientPackages* ClientPackages::Current() { return current; }

void ClientPackages::HandleDeeplink(const std::string& link) {
  PackagesLog::Info("ClientPackages.HandleDeeplink: {0}", link);
}

ClientPackages::~ClientPackages() {
  if (current == this) current = nullptr;
  life_.end();
  prompts_->End();
  if (started_) sdk_->OnAppShutdown();
}

sdk::AuthenticationFlow* ClientPackages::flow() const {
  return sdk_->Authentication() ? sdk_->Authentication()->Flow().get() : nullptr;
}

std::shared_ptr<sdk::WebClientBase> ClientPackages::Web() const {
  return sdk_->Net() ? sdk_->Net()->WebClient() : std::make_shared<sdk::WebClientNoOp>();
}

bool ClientPackages::IsOnline() const { return hasServices_ && sdk_->Net()->NetStatus()->IsOnline(); }

base::Task<bool> ClientPackages::TryToComeOnline() {
  const auto& realtime = sdk_->Tessel();
  if (!LoggedIn.Value() && !accountLost_) cooldownSeconds_ = 0;
  if (IsOnline() || !hasServices_ || !realtime) co_return IsOnline();
  constexpr double kLongestWaitSeconds = 1;
  sdk::TesselClientBase& connection = *realtime->Client();
  const base::TaskSource<> answered;
  // An attempt that is already under way may have begun before the connection was back: if it fails, another follows.
  const auto tried = std::make_shared<bool>(connection.IsDisconnected());
  const base::Subscription answer = connection.StateChanged.on([answered, tried, &connection](const auto& change) {
    const bool failed = change.State == sdk::tessel::State::Disconnected && connection.IsDisconnected();
    if (change.State == sdk::tessel::State::Connected || (failed && *tried)) return void(answered.tryDone());
    if (failed && !std::exchange(*tried, true)) connection.Reconnect();
  });
  base::delay(kLongestWaitSeconds).onEnd([answered] { answered.tryDone(); });
  if (connection.IsConnected()) answered.tryDone();
  if (*tried) connection.Reconnect();
  const auto answering = answered.task();
  co_await base::within(life_, answering);
  // Before the first login, only the regular check of the network would notice.
  if (connection.IsConnected()) sdk_->Net()->NetStatus()->NotifyRequestSuccess();
  co_return IsOnline() || connection.IsConnected();
}

base::Task<bool> ClientPackages::EnsureLoggedIn() {
  if (!prompts_->LogIn) co_return true;
  const auto loggingIn = prompts_->LogIn();
  co_return co_await base::within(life_, loggingIn);
}

void ClientPackages::SetAgreedToTracking(bool agreed) { sdk_->SetAgreedToTracking(agreed && !trackingStopped_); }

void ClientPackages::StopTracking() {
  trackingStopped_ = true;
  SetAgreedToTracking(false);
}

void ClientPackages::OnPaused(bool paused) {
  if (!paused) dropOldToken();  // before the realtime connection uses it again
  sdk_->Pause(paused);
}

void ClientPackages::AwaitAnswer(const std::function<bool()>& hasEnded) const {
  constexpr int kMaxChecks = 100;
  constexpr double kStepSeconds = 0.01;
  const auto dispatcher = std::dynamic_pointer_cast<sdk::FrameThreadDispatcher>(sdk_->ThreadDispatcher());
  for (int i = 0; i < kMaxChecks && !hasEnded(); ++i) {
    if (dispatcher) dispatcher->Update();
    if (!base::MainThread::queue()->run()) base::MainThread::queue()->wait(kStepSeconds);
  }
}

// After a long sleep of the device the token has expired, and requests would be refused.
void ClientPackages::dropOldToken() {
  if (!LoggedIn.Value() || tokenAge() <= tokenLifetime_) return;
  if (const auto& connection = sdk_->Tessel()) connection->Client()->ForgetToken();
  LoggedIn.SetValue(false);
}

base::TimeSpan ClientPackages::tokenAge() const {
  return tokenLifetime_.ticks > 0 ? base::steadyNow() - tokenRenewedAt_ : base::TimeSpan();
}

void ClientPackages::Start() {
  started_ = true;
  sdk_->OnAppStarted();
  const base::OptText crash = crashReporter_->TakeLastCrash();
  if (const auto& analytics = sdk_->Analytics(); analytics && crash) analytics->OnCrash(*crash);
  if (!hasServices_) return LoginAttempted.SetValue(true);
  sdk_->Net()->NetStatus()->StartPeriodicCheck();
  sdk::LogExceptions(attemptLogin());
}

void ClientPackages::Update(float seconds) {
  dropOldToken();
  sdk_->Update(seconds);
  if (ServerVersion) versionInserter_->SetServer(ServerVersion());
  if (cooldownSeconds_ > 0) cooldownSeconds_ -= seconds;
  if (LoggedIn.Value() && tokenAge().ticks / kRenewAfterTenths * 10 > tokenLifetime_.ticks && !loggingIn_ &&
      cooldownSeconds_ <= 0 && !sdk_->Authentication()->Flow()->IsBusy() && IsOnline()) {
    sdk::LogExceptions(renewToken());
  }
  if (LoggedIn.Value() && !client_->HasUserAuth()) {  // the player has logged out, perhaps to log in as another
    sdk::Config::SetPlayerId({});
    LoggedIn.SetValue(false);
    cooldownSeconds_ = LoginCooldownSeconds;
  }
  if (started_ && hasServices_ && !LoggedIn.Value() && !loggingIn_ && cooldownSeconds_ <= 0 && !flow()->IsBusy() &&
      sdk_->Net()->NetStatus()->IsOnline())
    sdk::LogExceptions(attemptLogin());
}

// The city on this device belongs to one account, so the login must not create a new one.
bool ClientPackages::prepareLogin() {
  if (needsNewAccount_ || cityAccount_.PrepareLogin()) return true;
  PackagesLog::Error("The account of the city on this device is unknown. The player continues without the services.");
  accountLost_ = true;
  cooldownSeconds_ = kSecondsWhenAccountLost;
  return false;
}

ClientPackages::AfterLogin ClientPackages::noteLoginError(sdk::LoginError error) {
  using enum sdk::LoginError;
  const bool isUnknownAccount = error == AccountNotFound || error == InvalidInstallCredentials;
  accountLost_ = isUnknownAccount && cityAccount_.HasSyncedCity();
  if (error == CaptchaVerificationFailed) cooldownSeconds_ = kLongCooldownSeconds;
  if (accountLost_) cooldownSeconds_ = kSecondsWhenAccountLost;
  if (error == SecuringCanceledLogin) return AfterLogin::AskPlayer;
  // The device has forgotten an unknown account, so the next try creates a new one. Try at once, not after the loading
  // screen.
  return isUnknownAccount && !accountLost_ ? AfterLogin::TryAtOnce : AfterLogin::Rest;
}

base::Task<> ClientPackages::attemptLogin() {
  if (!prepareLogin()) {
    LoginAttempted.SetValue(true);
    co_return;
  }
  loggingIn_ = true;
  for (bool hasRetried = false;;) {
    cooldownSeconds_ = LoginCooldownSeconds;
    const auto loggingIn = needsNewAccount_ ? flow()->LoginNew(true) : flow()->Login(true);
    auto next = AfterLogin::Rest;
    try {
      const sdk::LoginResult result = co_await base::within(life_, loggingIn);
      if (result.IsSuccessful()) {
        applySession();
      } else {
        PackagesLog::Warn("The player could not log in: {0}", result.ErrorInfo()->Message);
        next = noteLoginError(result.ErrorInfo()->Error.LoginError);
      }
    } catch (const base::Error& error) {
      PackagesLog::Error("LoginTask failed: {0}", error.message());
    }
    if (next == AfterLogin::TryAtOnce && !std::exchange(hasRetried, true)) continue;
    LoginAttempted.SetValue(true);  // even while the player is asked: loading the city does not wait for the answer
    if (next != AfterLogin::AskPlayer) break;
    if (!prompts_->TryAgain) {
      cooldownSeconds_ = kLongCooldownSeconds;
      break;
    }
    const auto prompt = prompts_->TryAgain(cityAccount_.HasSyncedCity());
    if (co_await base::within(life_, prompt)) continue;
    if (cityAccount_.HasSyncedCity()) {  // the city is not the new player's
      cityAccount_.ScheduleStartOver();
      StartOverRequested.raise();
      co_return;
    }
    needsNewAccount_ = true;
  }
  loggingIn_ = false;
}

// Renews the token before it expires, so the player notices nothing.
base::Task<> ClientPackages::renewToken() {
  cooldownSeconds_ = kLongCooldownSeconds;  // in case it fails
  const auto& flow = sdk_->Authentication()->Flow();
  const sdk::AccountDetails* account = flow->Account();
  if (!account || account->InstallCredentials->Identifier == 0) co_return;  // a guest session: it simply expires
  const auto renewing = flow->Renew();
  const sdk::LoginResult result = co_await base::within(life_, renewing);
  if (!result.IsSuccessful()) PackagesLog::Info("The token could not be renewed yet: {0}", result.ErrorInfo()->Message);
}

void ClientPackages::LogInWithNewAccount() {
  if (!accountLost_ || (ReleaseCity && !ReleaseCity())) return;
  needsNewAccount_ = true;
  cooldownSeconds_ = 0;
}

void ClientPackages::RestartForNewCity() {
  cityAccount_.ScheduleStartOver(true);
  StartOverRequested.raise();
}

void ClientPackages::AssignSaveToAccount() {
  if (const auto* account = flow() ? flow()->Account() : nullptr) cityAccount_.Keep(*account);
}

bool ClientPackages::IsOwnCity() const {
  const auto* account = flow() ? flow()->Account() : nullptr;
  return account && cityAccount_.IsOf(*account);
}

sdk::Pid ClientPackages::Player() const { return LoggedIn.Value() ? Pid.Value() : cityAccount_.Player(); }

// Takes the player from the session.
void ClientPackages::applySession() {
  const sdk::ServiceSessionPtr session = client_->Session();
  if (!session) return;
  accountLost_ = false;
  const auto* account = sdk_->Authentication()->Flow()->Account();
  tokenRenewedAt_ = base::steadyNow();
  tokenLifetime_ = account ? account->QisToken->ExpiresAt - account->QisToken->IssuedAt : base::TimeSpan();
  if (std::exchange(needsNewAccount_, false) || !cityAccount_.HasSyncedCity() || IsOwnCity())
    AssignSaveToAccount();  // it may have a login now
  JXCrashReportingManager::SetUser(session->PlayerId().ToString());
  sdk::Config::SetPlayerId(session->PlayerId().ToString());  // some log rules apply to single players
  if (Pid.Value() != session->PlayerId()) AuthCredentialsDeviceId.SetValue(0);  // the device id belongs to the player
  Pid.SetValue(session->PlayerId());
  AuthCredentialsDeviceId.SetValue(session->DeviceIdentifier().value_or(0));
  LoggedIn.SetValue(true);
}

base::Task<std::optional<bool>> ClientPackages::ContainsProfanity(std::string text, std::string languageCode) {
  if (!LoggedIn.Value() || !sdk_->ProfanityFilter()) co_return std::nullopt;  // the server decides
  const auto request = sdk_->ProfanityFilter()->Service()->ContainsProfanity(std::move(text), std::move(languageCode));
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
  co_return R::Error(result.ErrorInfo()->Error.Message.value_or("Only developers may do that."));
}
// Sends an event that an action has created.
void ClientPackages::Track(std::string event, std::string version, base::Value data) {
  if (!sdk_->Track()) return;
  sdk::track::Data members;
  for (const auto& [key, value] : data.asMap()) members.put(key.str(), value);
  members.time();
  sdk_->Track()->Service()->Add(std::make_shared<sdk::track::Event>(
      sdk::track::Event{.Name = std::move(event), .Version = std::move(version), .Data = members.take()}));
}

}  // namespace game
