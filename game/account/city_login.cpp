#include "game/account/city_login.h"

#include "base/tasks/clock.h"
#include "game/account/login_prompts.h"
#include "game/reports/local_crash_reporter.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/realtime/package.h"
#include "sdk/tasks/logging/config.h"

namespace game {

namespace {

using LoginLog = sdk::Log<CityLogin>;

constexpr float kLongCooldownSeconds = 60;          // before the next login after an unanswered prompt
constexpr float kLongestOfflineSeconds = 90;        // after a server has closed the connection for good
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

}  // namespace

CityLogin::CityLogin(LoginState& state, sdk::ZarediVireve& sdk, sdk::ServiceClientBase& client, LoginPrompts& prompts,
                     sdk::PreferencesBase& preferences, const std::string& folder, base::LifeRef life)
    : state_(state),
      sdk_(sdk),
      client_(client),
      prompts_(prompts),
      life_(std::move(life)),
      accounts_(flow() ? sdk.Authentication()->AccountStore()
                       : std::make_shared<sdk::AccountStorePreferences>(preferences, sdk.Settings()->AppId)),
      cityAccount_(folder, *accounts_) {
  cityAccount_.FinishStartOver();
  needsNewAccount_ = cityAccount_.NeedsNewAccount();
  importOldAccount(preferences, *accounts_);
  // Known before the login: what the player does offline can then be sent as it is. Otherwise it would be repeated
  // first, perhaps with newer content, in which a finished quest may ask for more.
  if (const auto account = cityAccount_.NextLogin(); account && account->IsComplete())
    state_.AuthCredentialsDeviceId.SetValue(account->InstallCredentials->Identifier);
  followSession();
  subscriptions_ += prompts.AnswerNeeded.on([this] { state_.LoginAttempted.SetValue(true); });
}

sdk::AuthenticationFlow* CityLogin::flow() const {
  return sdk_.Authentication() ? sdk_.Authentication()->Flow().get() : nullptr;
}

void CityLogin::followSession() {
  subscriptions_ += client_.Events().Ready.on([this] {
    applySession();
    LoginLog::Info("session is set: {0}", state_.Pid.Value());
  });
  subscriptions_ += client_.SessionExpired.on([this] {
    LoginLog::Info("session is expired: {0}", state_.Pid.Value());
    state_.LoggedIn.SetValue(false);
  });
  subscriptions_ += client_.AccountDeleted.on([this] {  // the next login finds out what is left of the account
    LoginLog::Warn("The services no longer know the account: {0}", state_.Pid.Value());
    state_.LoggedIn.SetValue(false);
  });
}

// After a long sleep of the device the token has expired, and requests would be refused.
void CityLogin::DropOldToken() {
  if (!state_.LoggedIn.Value() || tokenAge() <= tokenLifetime_) return;
  if (const auto& connection = sdk_.Tessel()) connection->Client()->ForgetToken();
  state_.LoggedIn.SetValue(false);
}

base::TimeSpan CityLogin::tokenAge() const {
  return tokenLifetime_.ticks > 0 ? base::steadyNow() - tokenRenewedAt_ : base::TimeSpan();
}

void CityLogin::Start() {
  hasStarted_ = true;
  sdk::LogExceptions(attemptLogin());
}

void CityLogin::RetryNow() {
  if (!state_.LoggedIn.Value() && !isAccountLost_) cooldownSeconds_ = 0;
}

bool CityLogin::mayLogIn() const {
  return hasStarted_ && !isLoggingIn_ && cooldownSeconds_ <= 0 && !flow()->IsBusy() &&
         sdk_.Net()->NetStatus()->IsOnline();
}

void CityLogin::Update(float seconds) {
  if (cooldownSeconds_ > 0) cooldownSeconds_ -= seconds;
  const auto& connection = sdk_.Tessel();
  offlineSeconds_ = hasStarted_ && connection && connection->Client()->IsDisconnected() ? offlineSeconds_ + seconds : 0;
  if (offlineSeconds_ > kLongestOfflineSeconds) {
    offlineSeconds_ = 0;
    connection->Client()->Reconnect();
  }
  const bool isTokenOld = tokenAge().ticks / kRenewAfterTenths * 10 > tokenLifetime_.ticks;
  if (state_.LoggedIn.Value() && isTokenOld && mayLogIn()) sdk::LogExceptions(renewToken());
  if (state_.LoggedIn.Value() && !client_.HasUserAuth()) {  // the player has logged out, perhaps to log in as another
    sdk::Config::SetPlayerId({});
    state_.LoggedIn.SetValue(false);
    cooldownSeconds_ = CooldownSeconds;
  }
  if (!state_.LoggedIn.Value() && mayLogIn()) sdk::LogExceptions(attemptLogin());
}

// The city on this device belongs to one account, so the login must not create a new one.
bool CityLogin::prepareLogin() {
  if (needsNewAccount_ || cityAccount_.PrepareLogin()) return true;
  LoginLog::Error("The account of the city on this device is unknown. The player continues without the services.");
  isAccountLost_ = true;
  cooldownSeconds_ = kSecondsWhenAccountLost;
  return false;
}

CityLogin::AfterLogin CityLogin::noteLoginError(sdk::LoginError error) {
  using enum sdk::LoginError;
  const bool isUnknownAccount = error == AccountNotFound || error == InvalidInstallCredentials;
  isAccountLost_ = isUnknownAccount && cityAccount_.HasSyncedCity();
  if (error == CaptchaVerificationFailed) cooldownSeconds_ = kLongCooldownSeconds;
  if (isAccountLost_) cooldownSeconds_ = kSecondsWhenAccountLost;
  if (error == SecuringCanceledLogin) return AfterLogin::AskPlayer;
  // The device has forgotten an unknown account, so the next try creates a new one. Try at once, not after the loading
  // screen.
  return isUnknownAccount && !isAccountLost_ ? AfterLogin::RetryNow : AfterLogin::Rest;
}

base::Task<> CityLogin::attemptLogin() {
  if (!prepareLogin()) {
    state_.LoginAttempted.SetValue(true);
    co_return;
  }
  isLoggingIn_ = true;
  for (bool hasRetried = false;;) {
    cooldownSeconds_ = CooldownSeconds;
    const auto loggingIn = needsNewAccount_ ? flow()->LoginNew(true) : flow()->Login(true);
    auto next = AfterLogin::Rest;
    try {
      const sdk::LoginResult result = co_await base::within(life_, loggingIn);
      if (result.IsSuccessful()) {
        applySession();
      } else {
        LoginLog::Warn("The player could not log in: {0}", result.ErrorInfo()->Message);
        next = noteLoginError(result.ErrorInfo()->Error.LoginError);
      }
    } catch (const base::Error& error) {
      LoginLog::Error("LoginTask failed: {0}", error.message());
    }
    if (next == AfterLogin::RetryNow && !std::exchange(hasRetried, true)) continue;
    // Even while the player is asked: loading the city does not wait for the answer.
    state_.LoginAttempted.SetValue(true);
    if (next != AfterLogin::AskPlayer) break;
    if (!prompts_.TryAgain) {
      cooldownSeconds_ = kLongCooldownSeconds;
      break;
    }
    const auto prompt = prompts_.TryAgain(cityAccount_.HasSyncedCity());
    if (co_await base::within(life_, prompt)) continue;
    if (cityAccount_.HasSyncedCity()) {  // the city is not the new player's
      cityAccount_.ScheduleStartOver();
      StartOverRequested.raise();
      co_return;
    }
    needsNewAccount_ = true;
    cityAccount_.RequireNewAccount();
  }
  isLoggingIn_ = false;
}

// Renews the token before it expires, so the player notices nothing.
base::Task<> CityLogin::renewToken() {
  cooldownSeconds_ = kLongCooldownSeconds;  // in case it fails
  const sdk::AccountDetails* account = flow()->Account();
  if (!account || account->InstallCredentials->Identifier == 0) co_return;  // a guest session: it simply expires
  const auto renewing = flow()->Renew();
  const sdk::LoginResult result = co_await base::within(life_, renewing);
  if (!result.IsSuccessful()) LoginLog::Info("The token could not be renewed yet: {0}", result.ErrorInfo()->Message);
}

void CityLogin::LogInWithNewAccount() {
  if (!isAccountLost_ || (ReleaseCity && !ReleaseCity())) return;
  needsNewAccount_ = true;
  cooldownSeconds_ = 0;
}

void CityLogin::RestartForNewCity() {
  cityAccount_.ScheduleStartOver(true);
  StartOverRequested.raise();
}

void CityLogin::AssignSaveToAccount() {
  if (const auto* account = flow() ? flow()->Account() : nullptr) cityAccount_.AssignTo(*account);
}

bool CityLogin::IsOwnCity() const {
  const auto* account = flow() ? flow()->Account() : nullptr;
  return account && cityAccount_.IsAssignedTo(*account);
}

sdk::Pid CityLogin::Player() const { return state_.LoggedIn.Value() ? state_.Pid.Value() : cityAccount_.Player(); }

// Takes the player from the session.
void CityLogin::applySession() {
  const sdk::ServiceSessionPtr session = client_.Session();
  if (!session) return;
  isAccountLost_ = false;
  const auto* account = flow()->Account();
  tokenRenewedAt_ = base::steadyNow();
  tokenLifetime_ = account ? account->QisToken->ExpiresAt - account->QisToken->IssuedAt : base::TimeSpan();
  if (std::exchange(needsNewAccount_, false) || !cityAccount_.HasSyncedCity() || IsOwnCity())
    AssignSaveToAccount();  // it may have a login now
  JXCrashReportingManager::SetUser(session->PlayerId().ToString());
  sdk::Config::SetPlayerId(session->PlayerId().ToString());  // some log rules apply to single players
  // The device id belongs to the player.
  if (state_.Pid.Value() != session->PlayerId()) state_.AuthCredentialsDeviceId.SetValue(0);
  state_.Pid.SetValue(session->PlayerId());
  state_.AuthCredentialsDeviceId.SetValue(session->DeviceIdentifier().value_or(0));
  state_.LoggedIn.SetValue(true);
}

}  // namespace game
