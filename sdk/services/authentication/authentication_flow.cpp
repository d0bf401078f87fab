// Shared by all operations of the flow: the current account, its session, and the conversion of failures.
#include "sdk/services/authentication/authentication_flow.h"

#include "sdk/services/authentication/flow_failures.h"
#include "sdk/services/authentication/run_alone.h"

namespace sdk {

AuthenticationFlow::AuthenticationFlow(Needs needs)
    : settings_(std::move(needs.Settings)),
      accountStore_(std::move(needs.AccountStore)),
      tokenStore_(std::move(needs.TokenStore)),
      tracking_(std::move(needs.Tracking)),
      identity_(std::move(needs.Identity)),
      client_(std::move(needs.Client)),
      consent_(std::move(needs.Consent)) {
  for (auto& channel : needs.LoginChannels) {
    if (channelOf(channel->AuthenticationMethod())) throw base::BadArgument("Two login channels have the same method.");
    channels_.push_back(std::make_shared<LoginChannelTracked>(std::move(channel), tracking_));
  }
}

LoginChannelBase* AuthenticationFlow::channelOf(AuthenticationMethod method) const {
  for (const auto& channel : channels_) {
    if (channel->AuthenticationMethod() == method) return channel.get();
  }
  return nullptr;
}

LoginRequest AuthenticationFlow::request(MaybeLogin login, Security security) const {
  return {.Login = std::move(login),
          .Locale = settings_.Locale,
          .Security = std::move(security),
          .CustomAttributes = settings_.CustomAttributes};
}

Task<bool> AuthenticationFlow::adopt(AccountDetails account) {
  const auto self = shared_from_this();
  if (isDisposed_) co_return false;  // the answer came after the end of the game
  const auto isAnother = [&] {
    const Pid current = account_ && account_->GameAccount ? account_->GameAccount->PlayerId : lostPlayer_;
    return current != Pid() && current != account.GameAccount->PlayerId;
  };
  if (ConfirmPlayerChange && isAnother()) {
    const auto confirmation = ConfirmPlayerChange();
    const bool mayLeave = co_await confirmation;
    if (!mayLeave) co_return false;
  }
  const auto logoutTask = logOutOfNetworksOfOthers(account.GameAccount->PlayerId);
  co_await logoutTask;
  // As after a logout: if a login leads back to the player, their key does not stay on the device.
  if (account_ && isAnother() && !isImpersonating_ && account_->CanBeRecovered())
    deleteStoredAccountsOfPlayer(*account_);
  account_ = std::move(account);
  lostPlayer_ = {};
  SaveAndSetSession(*account_);
  co_return true;
}

LoginResult flow::PlayerChangeRefused() {
  return FailedLogin(LoginError::Unknown, {}, "The game could not release its player.");
}

// Saved first: setting the session notifies all listeners, and requests are sent for this player from then on.
void AuthenticationFlow::SaveAndSetSession(const AccountDetails& account) {
  accountStore_->Save(account);
  if (account.UserAccount && account.SsoToken) tokenStore_->Save({account.UserAccount, account.SsoToken});
  client_->SetSession(SessionOf(account));
}

void AuthenticationFlow::SetMetadata(base::Value metadata) {
  if (!Preconditions::True(account_ && metadata.isMap(), "metadata")) return;
  account_->Metadata = std::move(metadata);
  if (!isImpersonating_) accountStore_->Save(*account_);
}

// ---- refreshing while the player is asked ----
Task<LoginResult> AuthenticationFlow::refreshMeanwhile() {
  if (!refreshTask_ || refreshTask_.ended()) refreshTask_ = refresh(*account_, {}, Player::IsBeingAsked);
  return refreshTask_;
}

Task<> AuthenticationFlow::waitForRefresh() const {
  const auto open = refreshTask_;
  if (!open) co_return;
  try {
    (void)co_await open;
  } catch (...) {  // reported to the caller of the refresh
  }
}

ServiceSessionPtr SessionOf(const AccountDetails& account) {
  const Pid player = account.GameAccount->PlayerId;
  const auto session =
      std::make_shared<ServiceSession>(std::nullopt, player.ToQid(), Snid::QisGameAccount, Snuid(player.ToString()),
                                       account.InstallCredentials->Identifier);
  session->SetPlayerId(player);
  session->SetToken(account.QisToken->Token, account.QisToken->ExpiresAt);
  return session;
}

// ---- failures ----
LoginResult flow::FailedLogin(LoginError error, std::optional<LoginCredentials> login, base::OptText message,
                              ErrorInfo<>::Inner inner) {
  return LoginResult::Error({error, std::move(login)}, std::move(message), std::move(inner));
}

LoginResult flow::FailedLogin(const Reaction& reaction, const IdentityFailure& failure,
                              const std::optional<LoginCredentials>& login) {
  std::string message = reaction.message;
  if (message.empty()) return FailedLogin(reaction.error, reaction.includesLogin ? login : std::nullopt);
  if (message.ends_with(' ')) message += failure->Error.Message.value_or(base::nameOf(failure->Error.Category));
  return FailedLogin(reaction.error, reaction.includesLogin ? login : std::nullopt, message, failure);
}

LoginResult flow::FailedChannelLogin(AuthenticationMethod method, const ChannelLoginResult::Info& info) {
  const auto& [failure, login] = info->Error;
  const std::string prefix = "login " + base::nameOf(method);
  if (failure == LoginChannelFailure::Canceled)
    return FailedLogin(LoginError::SecuringCanceledLogin, login, prefix + " canceled login");
  if (failure == LoginChannelFailure::NotSupported)
    return FailedLogin(LoginError::ChannelNotSupported, login, prefix + " not supported");
  return FailedLogin(LoginError::ChannelFailedLogin, login, prefix + " failed to login", info);
}

AttachResult flow::AsAttachResult(const LoginResult& result) {
  if (result.IsSuccessful()) return AttachResult::Success(result.SuccessValue());
  const auto info = result.ErrorInfo();
  return AttachResult::Error(info->Error, info->Message, info->InnerError, info->Exception);
}

LoginResult flow::AsLoginResult(const AttachResult& result) {
  if (result.IsSuccessful()) return LoginResult::Success(result.SuccessValue());
  const auto info = result.ErrorInfo();
  const auto* loginError = std::get_if<LoginErrorInfo>(&info->Error);
  return LoginResult::Error(loginError ? *loginError : LoginErrorInfo{}, info->Message, info->InnerError,
                            info->Exception);
}
Task<AttachResult> flow::AsAttachResult(Task<LoginResult> login) {
  const LoginResult result = co_await login.inlined();
  co_return AsAttachResult(result);
}
Task<LoginResult> flow::AsLoginResult(Task<AttachResult> attaching) {
  const AttachResult result = co_await attaching.inlined();
  co_return AsLoginResult(result);
}

}  // namespace sdk
