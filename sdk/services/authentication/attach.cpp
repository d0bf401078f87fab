// Attaches another login to the current account, so that its player can be found from other devices.
#include "sdk/services/authentication/flow_failures.h"
#include "sdk/services/authentication/run_alone.h"

namespace sdk {

using FlowLog = Log<AuthenticationFlow>;
using flow::Category;
using flow::FailedAttach;
using enum TrackFlowState;

namespace {

constexpr flow::Reaction kAttach[] = {{.category = Category::NoConnection,
                                       .error = LoginError::NoConnection,
                                       .message = "Attach failed - no Internet connection",
                                       .includesLogin = true,
                                       .logsOut = true},
                                      {.category = Category::InvalidCaptcha,
                                       .error = LoginError::CaptchaVerificationFailed,
                                       .message = "Attach failed - could not validate captcha token",
                                       .includesLogin = true,
                                       .logsOut = true},
                                      {Category::RequestDenied, LoginError::RequestDenied, "Attach failed - "},
                                      {Category::InvalidInstallCredentials, LoginError::InvalidInstallCredentials,
                                       "The install credentials are invalid or have been revoked."},
                                      {.category = Category::Unknown,
                                       .error = LoginError::Unknown,
                                       .message = "Unexpected securing error: ",
                                       .includesLogin = true,
                                       .logsOut = true}};

}  // namespace

Task<AttachResult> AuthenticationFlow::Attach(AuthenticationMethod method) {
  const auto self = shared_from_this();
  const auto attaching = runAlone([this, method] { return attachBy(method); });
  const AttachResult result = co_await attaching.inlined();
  if (result.PeekSuccessful()) Registered.raise(IdentityServiceUtils::ToSnid(method));
  co_return result;
}

Task<AttachResult> AuthenticationFlow::Attach(SsoToken token) {
  const auto self = shared_from_this();
  const auto attaching = runAlone([this, token] {
    if (isImpersonating_) return base::finished(FailedAttach(LoginError::Impersonating));
    FlowLog::Trace("Attaching user account via sso token");
    MultiPreconditions checks;
    checks.NotNullStruct(account_, "_accountDetails");
    checks.NotNullOrEmpty(token.Token, "ssoToken");
    checks.False(isDisposed_, "isDisposed");
    if (!checks.IsSuccessful()) return base::finished(FailedAttach(LoginError::Preconditions));
    return attachLogin({AuthenticationMethod::QorvaneSso, {}, token.Token});
  });
  const AttachResult result = co_await attaching.inlined();
  if (result.PeekSuccessful()) {
    for (const auto method : token.AuthenticationContexts) Registered.raise(IdentityServiceUtils::ToSnid(method));
  }
  co_return result;
}

Task<AttachResult> AuthenticationFlow::attachBy(AuthenticationMethod method) {
  const auto self = shared_from_this();
  if (isImpersonating_) co_return FailedAttach(LoginError::Impersonating);
  MultiPreconditions checks;
  checks.False(isDisposed_, "isDisposed");
  checks.NotNullStruct(account_, "_accountDetails");
  if (!checks.IsSuccessful()) co_return FailedAttach(LoginError::Preconditions);
  if (method == AuthenticationMethod::QorvaneEmailAuthCode) {
    co_return FailedAttach(LoginError::Preconditions, {},
                           "Attach QorvaneEmailUnverified: it asks for the address, and then for the code.");
  }
  Task<AttachResult> next;
  if (IsEmail(method)) {
    const auto prompt =
        std::make_shared<QorvaneAccountLoginFlow>(method, tracking_, false, [this, self](LoginCredentials login) {
          return handleAnswer([this, self, login] { return attachEmail(login); });
        });
    next = awaitExternal(prompt->CompletionTask());
    settings_.AuthFlowCallbacks->OnPromptUserAccountLogin(prompt);
  } else if (method == AuthenticationMethod::QorvaneSso) {
    const auto info = tokenStore_->Get();
    if (!info) co_return FailedAttach(LoginError::NoLoginAvailable);
    next = attachLogin({method, {}, info->SsoToken->Token});
  } else {
    LoginChannelBase* channel = channelOf(method);
    if (!channel) co_return FailedAttach(LoginError::ChannelNotConfigured);
    const auto loginTask = awaitExternal(channel->Login());
    const ChannelLoginResult login = co_await loginTask;
    if (!login.IsSuccessful()) co_return flow::AsAttachResult(flow::FailedChannelLogin(method, login.ErrorInfo()));
    next = attachLogin(login.SuccessValue());
  }
  const AttachResult result = co_await next;
  co_return result;
}

// An address that the player has typed. If it is already in use, it must be verified first.
Task<AttachResult> AuthenticationFlow::attachEmail(LoginCredentials login) {
  const auto self = shared_from_this();
  const auto lookup = identity_->UserAccountExists(login);
  const auto exists = co_await lookup;
  if (!exists.IsSuccessful()) {
    const auto failure = exists.ErrorInfo();
    const Category category = failure->Error.Category;
    co_return FailedAttach(category == Category::NoConnection          ? LoginError::NoConnection
                           : category == Category::InvalidEmailAddress ? LoginError::InvalidEmailAddress
                                                                       : LoginError::SecuringCanceledLogin,
                           login, {}, failure);
  }
  Task<AttachResult> next;
  if (!exists.SuccessValue()) {
    const auto unproven = unprovenAccountOf(login);
    if (unproven && account_ && unproven->GameAccount->PlayerId != account_->GameAccount->PlayerId)
      co_return AttachResult::Error(AttachConflict{login, unproven->GameAccount->PlayerId});
    const Act act = [this, self, login] { return attachLogin(login); };
    next = createOrAttachEmail(login, act);
  } else {
    const auto requesting = identity_->RequestAuthCode(login, settings_.Locale, AuthContext::Recover);
    const auto response = co_await requesting;
    if (!response.IsSuccessful()) {
      co_return FailedAttach(LoginError::RequestAuthCodeError, login,
                             "Failed Server response on Account Verification Request: " +
                                 response.ErrorInfo()->Error.Message.value_or(""));
    }
    if (response.SuccessValue() != VerificationMethod::Code) {
      co_return FailedAttach(LoginError::InvalidVerificationMethod, login,
                             "Verification method not implemented yet: " + base::nameOf(response.SuccessValue()));
    }
    const auto entering = promptAuthCode(login.Identifier.value_or(""), AuthContext::Recover);
    const MaybeLogin code = co_await entering;
    if (!code) co_return FailedAttach(LoginError::SecuringCanceledLogin, login);
    next = attachLogin(*code);
  }
  const AttachResult result = co_await next;
  co_return result;
}

// For an address that is new to the services, the player confirms again and may agree to the publisher's emails.
Task<AttachResult> AuthenticationFlow::createOrAttachEmail(LoginCredentials login, Act act) {
  const auto self = shared_from_this();
  Task<AttachResult> acting;
  if ((account_ && account_->UserAccount) || !IsEmail(login.Type)) {
    acting = act();
    const AttachResult attached = co_await acting;
    co_return attached;
  }
  const std::string address = login.Identifier.value_or("");
  bool showsConsent = static_cast<bool>(consent_.SaveEmailContact);
  if (showsConsent && account_ && consent_.ShouldShowConsentPrompt) {
    const auto promptTask = consent_.ShouldShowConsentPrompt(address);
    const std::optional<bool> shouldShow = co_await promptTask;
    showsConsent = shouldShow.value_or(true);
  }
  const std::string consentState = showsConsent ? "optin_requested" : "na";
  tracking_->FlowStep(login.Type, CreateConfirm, TrackPromptAction::View, consentState);
  const auto confirming = awaitExternal(settings_.AuthFlowCallbacks->OnConfirmCreateAccount(address, showsConsent));
  const ConfirmCreateResult confirmed = co_await confirming;
  if (!confirmed.Confirmed) {
    tracking_->FlowStep(login.Type, CreateConfirm, TrackPromptAction::Cancel, consentState);
    co_return FailedAttach(LoginError::SecuringCanceledLogin, login);
  }
  const std::optional<bool> optIn = showsConsent ? confirmed.OptIn : std::nullopt;
  const std::string decision = !optIn ? "na" : *optIn ? "optin" : "optout";
  tracking_->FlowStep(login.Type, CreateConfirm, TrackPromptAction::Submit, decision);
  acting = act();
  const AttachResult result = co_await acting;
  if (result.IsSuccessful()) {
    tracking_->FlowStep(login.Type, Create, TrackPromptAction::Success, decision);
    if (consent_.SaveEmailContact) consent_.SaveEmailContact(address, settings_.Locale, optIn);
  } else {
    const auto* error = std::get_if<LoginErrorInfo>(&result.ErrorInfo()->Error);
    tracking_->FlowStep(login.Type, Create, TrackPromptAction::Fail,
                        error ? base::nameOf(error->LoginError) : "AttachConflict");
  }
  co_return result;
}

Task<AttachResult> AuthenticationFlow::attachLogin(LoginCredentials login) {
  const auto self = shared_from_this();
  Security security;
  AttachResult result = FailedAttach(LoginError::Unknown, login);
  bool leavesChannel = true;
  for (;;) {
    if (!account_) co_return FailedAttach(LoginError::Preconditions);
    const AccountDetails account = *account_;
    const auto attachTask = identity_->Attach(*account.InstallCredentials, request(login, security));
    const auto response = co_await attachTask;
    if (response.IsSuccessful()) {
      FlowLog::Info("account secured: {0}", response.SuccessValue());
      const auto adopting = adopt(AccountDetails::From(response.SuccessValue(), account));
      if (!co_await adopting) co_return flow::AsAttachResult(flow::PlayerChangeRefused());
      keepLogin(login);
      const auto verifying = verifyNew(login, response.SuccessValue().VerificationMethod);
      const LoginResult verified = co_await verifying;
      co_return flow::AsAttachResult(verified);
    }
    const auto failure = response.ErrorInfo();
    const Category category = failure->Error.Category;
    if (category == Category::SecurityChallenge) {
      const auto proofTask = ResolveSecurityChallenge(failure->Error, std::nullopt);
      const auto proof = co_await proofTask;
      if (proof.IsSuccessful()) {
        security = proof.SuccessValue();
        continue;
      }
      result = AttachResult::Error(proof.ErrorInfo()->Error, "Attach account failed because of security challenge",
                                   proof.ErrorInfo());
    } else if (category == Category::ExtLoginAttachedToDifferentAccount ||
               category == Category::LoginAttachedToDifferentUserAccount) {
      const auto player = ConflictingPlayer(failure->Error.Detail);
      FlowLog::Info("Attach failed due to conflicting game state for player ID: {0}", player ? player->ToString() : "");
      co_return AttachResult::Error(AttachConflict{login, player});  // the channel stays, as the player may switch
    } else if (category == Category::AuthMethodAlreadyAttached) {
      const auto checking = alreadyAttached(login);
      result = co_await checking;
      if (result.PeekSuccessful()) keepLogin(login);
    } else {
      const flow::Reaction& reaction = flow::ReactionTo(kAttach, failure);
      leavesChannel = reaction.logsOut;
      result = flow::AsAttachResult(flow::FailedLogin(reaction, failure, login));
    }
    break;
  }
  LoginChannelBase* channel = channelOf(login.Type);
  if (!result.IsSuccessful() && leavesChannel && channel) {
    const auto logoutTask = channel->Logout();
    const auto left = co_await logoutTask;
    left.DiscardErrors();
  }
  co_return result;
}

// Finds out to which player. It is a success if that is the current one.
Task<AttachResult> AuthenticationFlow::alreadyAttached(LoginCredentials login) {
  const auto self = shared_from_this();
  if (account_ && account_->UserAccount) {
    const auto infoTask = identity_->Info(login, settings_.CustomAttributes);
    const auto info = co_await infoTask;
    if (info.IsSuccessful() && account_ && account_->UserAccount) {
      const auto& owner = info.SuccessValue().UserAccount;
      if (owner && owner->Id == account_->UserAccount->Id) co_return AttachResult::Success(*account_);
    }
  }
  co_return FailedAttach(LoginError::AuthMethodAlreadyAttached, login,
                         "Login already bound to account under different snuid");
}

}  // namespace sdk
