// Further operations on the current account: change and verify its email address, impersonate another player, log out.
#include "sdk/services/authentication/flow_failures.h"
#include "sdk/services/authentication/run_alone.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

using flow::Category;
using flow::FailedAttach;

namespace {

constexpr flow::Reaction kUpdateEmail[] = {
    {Category::InvalidEmailAddress, LoginError::InvalidEmailAddress, ""},
    {Category::AccountAlreadyExists, LoginError::AuthMethodAlreadyAttached, ""},
    {Category::RequestDenied, LoginError::RequestDenied, "Update Email failed - "},
    {Category::InvalidInstallCredentials, LoginError::InvalidInstallCredentials,
     "The install credentials are invalid or have been revoked."},
    {Category::Unknown, LoginError::Unknown, ""}};

VerifyResult unverified(VerifyError error, base::OptText message = {}) {
  return VerifyResult::Error({error, std::move(message)});
}

}  // namespace

// ---- email address ----
Task<AttachResult> AuthenticationFlow::UpdateEmail() {
  return runAlone([this, self = shared_from_this()] {
    if (!usable()) return base::finished(FailedAttach(LoginError::Preconditions));
    const auto prompt = std::make_shared<QorvaneAccountLoginFlow>(
        AuthenticationMethod::QorvaneEmailUnverified, tracking_, true, [this, self](LoginCredentials login) {
          return handleAnswer([this, self, login] { return changeEmailTo(login); });
        });
    const Task<AttachResult> entered = prompt->CompletionTask();
    settings_.AuthFlowCallbacks->OnPromptEmailChange(prompt);
    return awaitExternal(entered);
  });
}

Task<AttachResult> AuthenticationFlow::changeEmailTo(LoginCredentials login) {
  const auto self = shared_from_this();
  if (!Preconditions::NotNullStruct(account_)) co_return FailedAttach(LoginError::Preconditions);
  const auto updating = identity_->UpdateEmail(login, *account_->InstallCredentials);
  const auto updated = co_await updating;
  if (!updated.IsSuccessful()) {
    const auto failure = updated.ErrorInfo();
    co_return flow::AsAttachResult(flow::FailedLogin(flow::ReactionTo(kUpdateEmail, failure), failure, std::nullopt));
  }
  const auto entering = promptConfirmAuthCode(login.Identifier.value_or(""));
  const MaybeLogin code = co_await entering;
  if (code && account_) co_return AttachResult::Success(*account_);
  co_return FailedAttach(LoginError::SecuringCanceledLogin, login, "User canceled getting an auth code");
}

Task<VerifyResult> AuthenticationFlow::VerifyAccount() {
  return runAlone([this] { return verifyAccountAlone(); });
}

Task<VerifyResult> AuthenticationFlow::verifyAccountAlone() {
  const auto self = shared_from_this();
  const bool hasEmail = account_ && account_->UserAccount && account_->UserAccount->Email;
  if (!Preconditions::True(hasEmail, "User Email")) co_return unverified(VerifyError::Preconditions);
  if (account_->UserAccount->Email->Verified) co_return unverified(VerifyError::AlreadyVerified);
  const auto track = [this](TrackPromptAction action, base::OptText text = {}) {
    tracking_->FlowStep(TrackQisAccount::UserAccount, TrackFlowState::Verify, action, std::move(text));
  };
  track(TrackPromptAction::Submit);
  const std::string address = account_->UserAccount->Email->Id;
  const LoginCredentials login{AuthenticationMethod::QorvaneEmailAuthCode, address, {}};
  const auto requesting = identity_->RequestAuthCode(login, settings_.Locale, AuthContext::Verify);
  const auto response = co_await requesting;
  if (!response.IsSuccessful()) {
    const base::OptText message = response.ErrorInfo()->Error.Message;
    track(TrackPromptAction::Fail, message);
    co_return unverified(VerifyError::ServiceError, message);
  }
  track(TrackPromptAction::Success, base::nameOf(response.SuccessValue()));
  if (response.SuccessValue() == VerificationMethod::Link) {
    const auto notification = notifyOfLink(address, TrackEmailLinkReason::ManualVerification);
    co_await notification;
    co_return VerifyResult::Success(*account_);
  }
  const auto proofTask = proveAddress(address, AuthContext::Verify);
  const std::optional<LoginResult> refreshed = co_await proofTask;
  if (!refreshed) co_return unverified(VerifyError::ServiceError);
  if (refreshed->IsSuccessful()) co_return VerifyResult::Success(refreshed->SuccessValue());
  co_return unverified(VerifyError::ServiceError, refreshed->ErrorInfo()->ToString());
}

// ---- impersonation ----
Task<Result<AccountDetails, ImpersonateError>> AuthenticationFlow::Impersonate(AccountImpersonated impersonated) {
  using R = Result<AccountDetails, ImpersonateError>;
  return runAlone([this, impersonated = std::move(impersonated)] {
    if (!usable() || !Preconditions::NotNullOrEmpty(impersonated.Token.Token, "impersonated"))
      return base::finished(R::Error(ImpersonateError::Preconditions));
    isImpersonating_ = true;
    account_ = AccountDetails::From(impersonated);  // never stored
    client_->SetSession(SessionOf(*account_));
    return base::finished(R::Success(*account_));
  });
}

// ---- logging out ----
Task<Result<LogoutError>> AuthenticationFlow::Logout() {
  return runAlone([this] { return logoutAlone(); });
}

Task<Result<LogoutError>> AuthenticationFlow::logoutAlone() {
  using R = Result<LogoutError>;
  const auto self = shared_from_this();
  if (!usable()) co_return R::Error(LogoutError::Preconditions);
  if (!account_) co_return R::Error(LogoutError::NotLoggedIn);
  if (ConfirmPlayerChange) {
    const auto confirmation = ConfirmPlayerChange();
    const bool mayLeave = co_await confirmation;
    if (!mayLeave) co_return R::Error(LogoutError::Unknown, "The game could not release its player.");
  }
  const AccountDetails account = *account_;
  const auto networks = logOutOfNetworks([user = account.UserAccount.value_or(UserAccount())](const auto& channel) {
    const auto method = channel.AuthenticationMethod();
    return IsEmail(method) ? user.Email.has_value() : method != AuthenticationMethod::Facebook || user.Facebook;
  });
  co_await networks;
  clear(account, OnlyKey::Keep);
  co_return R::Success();
}

Task<> AuthenticationFlow::logOutOfNetworks(std::function<bool(const LoginChannelBase&)> chosen) {
  const auto self = shared_from_this();
  if (isDisposed_) co_return;  // the game has ended, and what the channels keep on the device is closed
  std::vector<Task<ChannelLogoutResult>> channels;
  for (const auto& channel : channels_) {
    if (chosen(*channel)) channels.push_back(channel->Logout());
  }
  const Task<> left = base::allOf(std::move(channels));
  co_await left;
}

Task<> AuthenticationFlow::logOutOfNetworksOfOthers(Pid player) {
  return logOutOfNetworks([player](const LoginChannelBase& channel) {
    return channel.LoginKeptFor().Value() != 0 && channel.LoginKeptFor() != player;
  });
}

Task<> AuthenticationFlow::LogOutOfOtherNetworks() {
  const Pid player = account_ ? account_->GameAccount->PlayerId : Pid();
  return logOutOfNetworks([player](const LoginChannelBase& channel) {
    return channel.LoginKeptFor().Value() == 0 ? channel.IsAuthenticated() : channel.LoginKeptFor() != player;
  });
}

// The login now belongs to the current account, so the device may remember it.
void AuthenticationFlow::keepLogin(const LoginCredentials& login) {
  LoginChannelBase* channel = channelOf(login.Type);
  if (channel && account_ && account_->UserAccount) channel->KeepLoginFor(account_->GameAccount->PlayerId);
}

// A device that has found its player by a login may hold an older key to the same player.
void AuthenticationFlow::deleteStoredAccountsOfPlayer(const AccountDetails& account) {
  for (const AccountDetails& stored : accountStore_->GetAccounts()) {
    if (stored.IsComplete() && stored.GameAccount->PlayerId == account.GameAccount->PlayerId)
      accountStore_->Delete(stored.InstallCredentials->Identifier);
  }
}

void AuthenticationFlow::clear(const AccountDetails& account, OnlyKey onlyKey) {
  const auto isSame = [&](const AccountDetails& other) {
    return account.InstallCredentials->Identifier == other.InstallCredentials->Identifier;
  };
  if (onlyKey == OnlyKey::Delete) accountStore_->Delete(account.InstallCredentials->Identifier);
  if (account.CanBeRecovered()) deleteStoredAccountsOfPlayer(account);
  const auto token = tokenStore_->Get();
  if (token && account.UserAccount && token->UserAccount->Id == account.UserAccount->Id) tokenStore_->Delete();
  if (!account_ || !isSame(*account_)) return;
  client_->SetSession(nullptr);
  account_.reset();
  isImpersonating_ = false;
}

// The services no longer accept the account, so it cannot be opened again. A new player on this device must not find
// the previous player's logins.
Task<> AuthenticationFlow::forget(AccountDetails refusedAccount) {
  const auto self = shared_from_this();
  Log<AuthenticationFlow>::Warn("The services refuse the stored account {0}, so this device removes it.",
                                refusedAccount.GameAccount ? refusedAccount.GameAccount->PlayerId.ToString() : "");
  const bool isAnotherCurrent =
      account_ && account_->InstallCredentials->Identifier != refusedAccount.InstallCredentials->Identifier;
  clear(refusedAccount, OnlyKey::Delete);
  if (isAnotherCurrent) co_return;
  if (refusedAccount.GameAccount) lostPlayer_ = refusedAccount.GameAccount->PlayerId;
  const auto networks = logOutOfNetworks([](const LoginChannelBase&) { return true; });
  co_await networks;
}

}  // namespace sdk
