// Decides who is playing: logs in with stored accounts, creates and finds accounts, attaches logins, and logs out.
//
//   const auto logging = flow->Login(true);         // the last player of this device, or a new one
//   const LoginResult result = co_await logging;
//   flow->Attach(AuthenticationMethod::Facebook);   // the player can now be found from other devices
//
// Only one operation runs at a time; others wait for it. The exception is `Login` while the player is asked something:
// it refreshes the current account. A failed operation changes nothing: account, stores and session stay as they were.
// An account is only forgotten if the services say that they do not know it or refuse its credentials, never because of
// a server or network failure. For details see `README.md`.
#pragma once

#include "base/tasks/lock.h"
#include "sdk/net/service_client.h"
#include "sdk/services/authentication/account_store.h"
#include "sdk/services/authentication/flow_settings.h"
#include "sdk/services/authentication/sso_token_store.h"

namespace sdk {

ServiceSessionPtr SessionOf(const AccountDetails& account);  // the session for the other services
AdvertisementIds ReadAdvertisementIds();                     // of this device

class AuthenticationFlow : public std::enable_shared_from_this<AuthenticationFlow> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.AuthenticationFlow";
  using Security = std::optional<SecurityLoginCredentials>;  // the answer to a challenge
  struct Needs {
    AuthenticationFlowSettings Settings;
    std::shared_ptr<AccountStoreBase> AccountStore;
    std::shared_ptr<SingularSsoTokenStore> TokenStore;
    FlowTrackingPtr Tracking;
    std::shared_ptr<IdentityServiceBase> Identity;
    ServiceClientPtr Client;  // gets the session
    std::vector<std::shared_ptr<LoginChannelBase>> LoginChannels;
    EmailConsent Consent;
  };
  explicit AuthenticationFlow(Needs needs);  // throws BadArgument for two channels of one method

  // ---- logging in ----
  //
  // `createIfNotFound`: an unused login creates a new player.
  Task<LoginResult> Login(bool frictionlessRecover);     // the last account of this device, else a new player
  Task<LoginResult> LoginNew(bool frictionlessRecover);  // first looks for logins already on the device
  Task<LoginResult> LoginExisting();
  Task<LoginResult> Login(AccountDetails account);
  Task<LoginResult> Renew();  // a new token for the account that is current once all earlier calls have ended
  Task<LoginResult> Login(AuthenticationMethod method, bool createIfNotFound);
  Task<LoginResult> Login(SsoToken token, bool createIfNotFound);
  Task<LoginResult> Login(LoginCredentials login, bool createIfNotFound);

  // ---- the current account ----
  const AccountDetails* Account() const { return account_ ? &*account_ : nullptr; }
  void SetMetadata(base::Value metadata);  // custom data of the game; kept on the device
  Task<AttachResult> Attach(AuthenticationMethod method);
  Task<AttachResult> Attach(SsoToken token);
  base::Event<Snid> Registered;  // a login has been attached
  Task<AttachResult> UpdateEmail();
  Task<VerifyResult> VerifyAccount();
  // Uses another player's account until `Logout` or the next start.
  Task<Result<AccountDetails, ImpersonateError>> Impersonate(AccountImpersonated impersonated);
  // Forgets the account on this device, but only if a login leads back to it. Otherwise it is kept, and the next login
  // opens it.
  Task<Result<LogoutError>> Logout();
  // Logs out of every network whose login is not the current account's. Call once the player has decided about an
  // `AttachConflict`, and after any other failure.
  Task<> LogOutOfOtherNetworks();

  const std::vector<std::shared_ptr<LoginChannelBase>>& LoginChannels() const { return channels_; }
  // Whether requests for new and recovered accounts include the device's advertising ids; only with the player's
  // consent.
  bool SendsDeviceIds = false;
  // Called when all questions are answered, before another player, or none, replaces the current one. The answer false
  // keeps the current player, and the operation fails. For work that needs the current session.
  std::function<Task<bool>()> ConfirmPlayerChange;
  // True while an operation runs and a `Login` would have to wait.
  bool IsBusy() const { return running_ > 0 && !mayRefresh(); }
  bool IsAsking() const { return asking_ > answering_; }  // the player, or an external network
  void Dispose() { isDisposed_ = true; }

  // ---- for other login code ----
  Task<Result<SecurityLoginCredentials, LoginErrorInfo>> ResolveSecurityChallenge(
      SecurityChallengeInfo challenge, std::optional<LoginCredentials> login);
  // The same, with the challenge taken from a refused request.
  Task<Result<SecurityLoginCredentials, LoginErrorInfo>> ResolveSecurityChallenge(
      const IdentityServiceError& refusal, std::optional<LoginCredentials> login);
  void SaveAndSetSession(const AccountDetails& account);

 private:
  using MaybeLogin = std::optional<LoginCredentials>;
  using Act = std::function<Task<AttachResult>()>;

  class ScopedCount;
  template <class F>
  auto runAlone(F operation)
      -> std::invoke_result_t<F&>;  // waits for earlier operations; steps called `…Alone` rely on it
  template <class T>
  Task<T> awaitExternal(Task<T> answer);
  template <class F>
  auto handleAnswer(F operation) -> std::invoke_result_t<F&>;
  bool mayRefresh() const {
    return client_->IsOnItsThread() && account_ && !isImpersonating_ && running_ > 0 && IsAsking();
  }
  Task<LoginResult> refreshMeanwhile();
  Task<> waitForRefresh() const;
  bool usable() const { return static_cast<bool>(Preconditions::False(isDisposed_, "isDisposed")); }
  Task<bool> adopt(AccountDetails account);  // false: the current player stays
  Task<> forget(AccountDetails refusedAccount);
  Task<> logOutOfNetworks(std::function<bool(const LoginChannelBase&)> chosen);
  // Only those kept for others: the player may still decide about a new login.
  Task<> logOutOfNetworksOfOthers(Pid player);
  void keepLogin(const LoginCredentials& login);
  LoginChannelBase* channelOf(AuthenticationMethod method) const;
  LoginRequest request(MaybeLogin login, Security security) const;

  // login.cpp
  enum class Player : uint8_t { IsFree, IsBeingAsked };
  // While the player is being asked something, this neither asks nor forgets anything, as the open operation needs its
  // account.
  Task<LoginResult> refresh(AccountDetails account, Security security = {}, Player player = Player::IsFree);
  Task<LoginResult> loginDefault(bool frictionlessRecover);
  Task<LoginResult> loginNewAlone(bool frictionlessRecover);
  enum class IfNotFound : uint8_t { Fail, Create };
  Task<LoginResult> loginBy(AuthenticationMethod method, IfNotFound ifNotFound);
  Task<LoginResult> loginFrictionless();
  Task<MaybeLogin> findLogin();
  // creation.cpp
  Task<LoginResult> create(MaybeLogin login = {}, Security security = {});  // without a login: a guest
  Task<LoginResult> createOrRecover(LoginCredentials login, IfNotFound ifNotFound);
  std::optional<AccountDetails> unprovenAccountOf(const LoginCredentials& login) const;
  Task<std::variant<LoginCredentials, LoginResult>> askRecoveryCode(LoginCredentials login);
  Task<LoginResult> recover(LoginCredentials login, IfNotFound ifNotFound);
  Task<LoginResult> verifyNew(LoginCredentials login, std::optional<VerificationMethod> method);
  Task<> notifyOfLink(std::string address, TrackEmailLinkReason reason);
  Task<std::optional<LoginResult>> proveAddress(std::string address, AuthContext context);  // empty: postponed
  // challenges.cpp
  Task<Result<SecurityLoginCredentials, LoginErrorInfo>> proveByMail(SecurityChallengeInfo challenge);
  Task<Result<SecurityLoginCredentials, LoginErrorInfo>> proveByCaptcha(SecurityChallengeInfo challenge,
                                                                        MaybeLogin login);
  Task<MaybeLogin> promptAuthCode(std::string address, AuthContext context);
  Task<QorvaneAccountAuthCodeFlow::CodeResult> checkCode(LoginCredentials login, AuthContext context);
  Task<Result<IdentityServiceError>> sendCode(std::string address, AuthContext context);
  Task<MaybeLogin> promptConfirmAuthCode(std::string address);
  Task<QorvaneAccountAuthCodeFlow::CodeResult> confirmEmail(LoginCredentials login);
  // attach.cpp
  Task<AttachResult> attachBy(AuthenticationMethod method);
  Task<AttachResult> attachLogin(LoginCredentials login);
  Task<AttachResult> attachEmail(LoginCredentials login);
  Task<AttachResult> createOrAttachEmail(LoginCredentials login, Act act);
  Task<AttachResult> alreadyAttached(LoginCredentials login);
  // account_side.cpp
  Task<AttachResult> changeEmailTo(LoginCredentials login);
  Task<VerifyResult> verifyAccountAlone();
  Task<Result<LogoutError>> logoutAlone();
  void deleteStoredAccountsOfPlayer(const AccountDetails& account);
  enum class OnlyKey : uint8_t { Keep, Delete };  // the credentials of an account that has no login
  void clear(const AccountDetails& account, OnlyKey onlyKey);

  const AuthenticationFlowSettings settings_;
  const std::shared_ptr<AccountStoreBase> accountStore_;
  const std::shared_ptr<SingularSsoTokenStore> tokenStore_;
  const FlowTrackingPtr tracking_;
  const std::shared_ptr<IdentityServiceBase> identity_;
  const ServiceClientPtr client_;
  const EmailConsent consent_;
  std::vector<std::shared_ptr<LoginChannelBase>> channels_;
  std::optional<AccountDetails> account_;
  Pid lostPlayer_;  // the player before, if the services no longer know them: the game still shows their city
  base::AsyncLock gate_;
  int running_ = 0, asking_ = 0, answering_ = 0;
  Task<LoginResult> refreshTask_;  // set while the player is asked
  bool isImpersonating_ = false, isDisposed_ = false;
};

}  // namespace sdk
