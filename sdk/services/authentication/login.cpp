// Ways to log in: the stored account, a login found on the device, or a login chosen by the player.
#include "sdk/services/authentication/flow_failures.h"
#include "sdk/services/authentication/run_alone.h"

namespace sdk {

using FlowLog = Log<AuthenticationFlow>;
using flow::Category;
using flow::FailedLogin;
using enum TrackFlowState;

namespace {

LoginResult unusable() { return FailedLogin(LoginError::Preconditions); }

// What refresh() makes of a failed token request, by category. isFailedStep decides whether the
// failure is also tracked as a Fail step.
constexpr flow::Reaction kRefresh[] = {
    {Category::NotFound, LoginError::AccountNotFound, "Token issue failed - account not found"},
    {Category::NoConnection, LoginError::NoConnection, "Token issue failed - no Internet connection."},
    {Category::RequestDenied, LoginError::RequestDenied, "Token issue failed - "},
    {.category = Category::InvalidInstallCredentials,
     .error = LoginError::InvalidInstallCredentials,
     .message = "The install credentials are invalid or have been revoked.",
     .isFailedStep = true},
    {.category = Category::Unknown,
     .error = LoginError::Unknown,
     .message = "Token issue failed.",
     .isFailedStep = true}};

}  // namespace

// ---- entry points ----
Task<LoginResult> AuthenticationFlow::Login(bool frictionlessRecover) {
  // When mayRefresh() holds, the call is answered outside runAlone(), and frictionlessRecover has
  // no effect.
  if (mayRefresh()) return refreshMeanwhile();
  return runAlone([this, frictionlessRecover] { return loginDefault(frictionlessRecover); });
}
// Skips the stored account, which Login() would try first.
Task<LoginResult> AuthenticationFlow::LoginNew(bool frictionlessRecover) {
  return runAlone([this, frictionlessRecover] { return loginNewAlone(frictionlessRecover); });
}
// Creates no account: without a last used one the answer is NoLoginAvailable.
Task<LoginResult> AuthenticationFlow::LoginExisting() {
  return runAlone([this] {
    FlowLog::Trace("logging in existing flow");
    if (!usable()) return base::finished(unusable());
    const auto last = accountStore_->GetLastUsedAccount();
    return last ? refresh(*last) : base::finished(FailedLogin(LoginError::NoLoginAvailable));
  });
}
Task<LoginResult> AuthenticationFlow::Login(AccountDetails account) {
  return runAlone([this, account = std::move(account)] {
    // refresh() dereferences InstallCredentials and QisToken without a check, so both must be
    // there.
    MultiPreconditions checks;
    checks.True(account.InstallCredentials && account.QisToken, "accountToLogin");
    checks.False(isDisposed_, "isDisposed");
    return checks.IsSuccessful() ? refresh(account) : base::finished(unusable());
  });
}
Task<LoginResult> AuthenticationFlow::Renew() {
  if (mayRefresh()) return refreshMeanwhile();
  return runAlone([this] {
    if (!usable()) return base::finished(unusable());
    // Looks at the account in use, not at the last used one in the store, and needs the same two
    // fields for refresh().
    const bool isStored = account_ && account_->InstallCredentials && account_->QisToken;
    return isStored ? refresh(*account_) : base::finished(FailedLogin(LoginError::NoLoginAvailable));
  });
}
Task<LoginResult> AuthenticationFlow::Login(AuthenticationMethod method, bool createIfNotFound) {
  const IfNotFound ifNotFound = createIfNotFound ? IfNotFound::Create : IfNotFound::Fail;
  return runAlone([this, method, ifNotFound] { return loginBy(method, ifNotFound); });
}
Task<LoginResult> AuthenticationFlow::Login(SsoToken token, bool createIfNotFound) {
  FlowLog::Trace("logging in user account via sso token");
  // The id stays empty, as just the token is known here; the overload below then does the work.
  return Login(LoginCredentials{AuthenticationMethod::QorvaneSso, {}, std::move(token.Token)}, createIfNotFound);
}
Task<LoginResult> AuthenticationFlow::Login(LoginCredentials login, bool createIfNotFound) {
  const IfNotFound ifNotFound = createIfNotFound ? IfNotFound::Create : IfNotFound::Fail;
  return runAlone([this, login = std::move(login), ifNotFound] {
    FlowLog::Trace("logging in user account via login credentials");
    return usable() ? createOrRecover(login, ifNotFound) : base::finished(unusable());
  });
}

// Runs inside the runAlone() of Login(), and therefore calls loginNewAlone() and not LoginNew(),
// which would enter runAlone() a second time.
Task<LoginResult> AuthenticationFlow::loginDefault(bool frictionlessRecover) {
  FlowLog::Trace("logging in default flow");
  if (!usable()) return base::finished(unusable());
  const auto last = accountStore_->GetLastUsedAccount();
  return last ? refresh(*last) : loginNewAlone(frictionlessRecover);
}

Task<LoginResult> AuthenticationFlow::loginNewAlone(bool frictionlessRecover) {
  if (!usable()) return base::finished(unusable());
  // An empty handler switches the search off whatever the caller asks for, and loginFrictionless()
  // relies on the handler being set.
  const bool looksForLogin = settings_.HandleFrictionlessRecovery && frictionlessRecover;
  FlowLog::Trace(looksForLogin ? "attempting frictionless authentication" : "creating new");
  return looksForLogin ? loginFrictionless() : create();
}

// ---- the stored account ----
Task<LoginResult> AuthenticationFlow::refresh(AccountDetails account, Security security, Player player) {
  // Keeps this object alive while the coroutine waits, even if its owner lets go of it.
  const auto self = shared_from_this();
  const auto track = [this](TrackPromptAction action, base::OptText text = {}) {
    tracking_->FlowStep(TrackQisAccount::GameAccount, Refresh, action, std::move(text));
  };
  // The game may have been killed in the middle of a change of players. The services may not answer, so do it first.
  if (account.GameAccount) {
    const auto logoutTask = logOutOfNetworksOfOthers(account.GameAccount->PlayerId);
    co_await logoutTask;
  }
  // One round asks for a token once. A solved security challenge is the only way into another
  // round, which then sends the proof along; the other paths return.
  for (;;) {
    FlowLog::Trace("found previous account {0}, refresh token",
                   account.GameAccount ? account.GameAccount->PlayerId.ToString() : "");
    track(TrackPromptAction::Submit);
    const auto refreshTask = identity_->RefreshToken(
        *account.InstallCredentials, account.QisToken->Token, security,
        account.SsoToken ? base::OptText(account.SsoToken->Token) : std::nullopt, settings_.CustomAttributes);
    const auto response = co_await refreshTask;
    if (response.IsSuccessful()) {
      FlowLog::Trace("token refreshed: {0}", response.SuccessValue());
      track(TrackPromptAction::Success);
      const auto adopting = adopt(AccountDetails::From(response.SuccessValue(), account));
      // A fresh token is not yet a login: adopt() may still refuse the change of player. The
      // tracked Success refers to the token alone.
      if (!co_await adopting) co_return flow::PlayerChangeRefused();
      co_return LoginResult::Success(*account_);
    }
    const auto failure = response.ErrorInfo();
    const Category category = failure->Error.Category;
    const bool isLost = category == Category::NotFound || category == Category::InvalidInstallCredentials;
    // While the player is being asked something, the account is not forgotten and no challenge is
    // opened. Other failures, such as a missing connection, go on to the table below.
    if (player == Player::IsBeingAsked &&
        (isLost || category == Category::SecurityChallenge)) {  // the next refresh deals with it
      track(TrackPromptAction::Fail, flow::CategoryName(failure));
      co_return FailedLogin(LoginError::Unknown, {}, "Token issue failed.", failure);
    }
    if (category == Category::SecurityChallenge) {
      // The challenge ends this attempt as cancelled, not failed. With one solved challenge, the
      // refresh steps are Submit 1, Cancel 1, Submit 1, Success 2.
      track(TrackPromptAction::Cancel);
      const auto proofTask = ResolveSecurityChallenge(failure->Error, std::nullopt);
      const auto proof = co_await proofTask;
      if (!proof.IsSuccessful()) {
        co_return LoginResult::Error(proof.ErrorInfo()->Error, "Create account failed because of security challenge",
                                     proof.ErrorInfo());
      }
      security = proof.SuccessValue();
      continue;
    }
    // Only these responses mean that the account is lost; any other failure says nothing about it.
    if (isLost) {
      // Awaited before the failure is returned, so the caller hears of the loss after the account
      // has been dealt with.
      const auto forgetting = forget(account);
      co_await forgetting;
    }
    // Invalid install credentials, for example, have already led to forget() and now also give a
    // Fail step and the error InvalidInstallCredentials.
    const flow::Reaction& reaction = flow::ReactionTo(kRefresh, failure);
    if (reaction.error == LoginError::Unknown) FlowLog::Trace("token issue failed: {0}", failure->ToString());
    if (reaction.isFailedStep) track(TrackPromptAction::Fail, flow::CategoryName(failure));
    co_return FailedLogin(reaction, failure, std::nullopt);
  }
}

// ---- a login chosen by the player ----
Task<LoginResult> AuthenticationFlow::loginBy(AuthenticationMethod method, IfNotFound ifNotFound) {
  const auto self = shared_from_this();
  FlowLog::Trace("logging into account account for uth method: {0}, create if not found: {1}", base::nameOf(method),
                 ifNotFound == IfNotFound::Create);
  if (!usable()) co_return unusable();
  if (IsEmail(method)) {
    // Declared outside the block so that the wait comes after the local prompt pointer is gone.
    // Holding it during the wait would keep the prompt alive even when the game has dropped its
    // screen.
    Task<AttachResult> entered;
    {
      // The function runs for a login entered on the screen, possibly long after the callback
      // returned; the captured `self` keeps the flow alive until then.
      const auto prompt = std::make_shared<QorvaneAccountLoginFlow>(
          method, tracking_, false, [this, self, ifNotFound](LoginCredentials login) {
            return flow::AsAttachResult(
                handleAnswer([this, self, login, ifNotFound] { return createOrRecover(login, ifNotFound); }));
          });
      // Taken before the screen is asked for, since the callback may end the prompt at once, as
      // the no-op callbacks do by cancelling.
      entered = awaitExternal(prompt->CompletionTask());
      settings_.AuthFlowCallbacks->OnPromptUserAccountLogin(prompt);
    }  // now only the screen holds the prompt
    const AttachResult result = co_await entered;
    co_return flow::AsLoginResult(result);
  }
  if (method == AuthenticationMethod::QorvaneSso) {
    const auto info = tokenStore_->Get();
    if (!info) co_return FailedLogin(LoginError::NoLoginAvailable);
    const LoginCredentials login{method, {}, info->SsoToken->Token};
    // An SSO login does not create an account here, whatever ifNotFound says.
    const auto recovering = createOrRecover(login, IfNotFound::Fail);
    const LoginResult result = co_await recovering;
    co_return result;
  }
  LoginChannelBase* channel = channelOf(method);
  if (!channel) co_return FailedLogin(LoginError::ChannelNotConfigured);
  const auto loginTask = awaitExternal(channel->Login());
  const ChannelLoginResult login = co_await loginTask;
  if (!login.IsSuccessful()) co_return flow::FailedChannelLogin(method, login.ErrorInfo());
  const auto recovering = createOrRecover(login.SuccessValue(), ifNotFound);
  const LoginResult result = co_await recovering;
  co_return result;
}

// ---- a login found on the device ----
Task<AuthenticationFlow::MaybeLogin> AuthenticationFlow::findLogin() {
  // Tries the stored SSO token first and then the channels in their order; the first usable login
  // wins. A failed attempt just moves the search on, and an empty result means that nothing was
  // found.
  const auto self = shared_from_this();
  const auto info = settings_.DisableSso ? std::nullopt : tokenStore_->Get();
  if (info) {
    // Both events go out together, as the token is already on the device. They are sent before the
    // services have confirmed it.
    tracking_->FlowStep(AuthenticationMethod::QorvaneSso, ConnectFrictionless, TrackPromptAction::Submit);
    tracking_->FlowStep(AuthenticationMethod::QorvaneSso, ConnectFrictionless, TrackPromptAction::Success);
    const LoginCredentials login{AuthenticationMethod::QorvaneSso, info->UserAccount->Id.ToString(),
                                 info->SsoToken->Token};
    const auto lookup = flow::ResultUnlessFailed(identity_->UserAccountExists(login), login.Type);
    const auto exists = co_await lookup;
    // `exists` can be empty, an error, or an answer of yes or no. Only a yes ends the search here,
    // so a token without a user account is not offered to the player.
    if (exists && exists->IsSuccessful() && exists->SuccessValue()) co_return login;
    if (exists && exists->IsSuccessful()) {
      FlowLog::Error("login {0} failed frictionless login: SsoToken does not have user account",
                     base::nameOf(login.Type));
    } else if (exists) {
      FlowLog::Info("login {0} failed frictionless login: {1}", base::nameOf(login.Type), exists->ErrorInfo()->Error);
    }
  }
  // The channels are asked one after another, and channels_ must not change meanwhile, because the
  // loop keeps its place across the waits.
  for (const auto& channel : channels_) {
    if (!channel->SupportsFrictionless()) continue;
    const auto loginTask = flow::ResultUnlessFailed(channel->LoginFrictionless(), channel->AuthenticationMethod());
    const auto found = co_await loginTask;
    if (found && found->IsSuccessful()) co_return found->SuccessValue();
    if (found)
      FlowLog::Info("login {0} failed or canceled frictionless login: {1}",
                    base::nameOf(channel->AuthenticationMethod()), found->ErrorInfo()->Error);
  }
  co_return std::nullopt;
}

Task<LoginResult> AuthenticationFlow::loginFrictionless() {
  const auto self = shared_from_this();
  const auto looking = findLogin();
  const MaybeLogin login = co_await looking;
  // The branches that reach the final wait set `next` first; an unknown choice returns before it.
  Task<LoginResult> next;
  if (!login) {
    FlowLog::Trace("failed at frictionless login, creating new");
    next = create();
  } else {
    FlowLog::Trace("frictionless login successful, prompting game for option to recover");
    const auto track = [&](TrackPromptAction action, base::OptText text = {}) {
      tracking_->FlowStep(login->Type, FrictionlessChoice, action, std::move(text));
    };
    track(TrackPromptAction::View);
    // The handler was checked in loginNewAlone(); calling an empty std::function would throw.
    const auto choiceTask = awaitExternal(settings_.HandleFrictionlessRecovery(FrictionlessRecovery{login->Type}));
    const FrictionlessRecoveryChoice choice = co_await choiceTask;
    if (choice == FrictionlessRecoveryChoice::RecoverOrCreateAttached) {
      FlowLog::Trace("game requested account recover");
      track(TrackPromptAction::Success);
      // May still end in a new account, if none is found for this login.
      next = createOrRecover(*login, IfNotFound::Create);
    } else if (choice == FrictionlessRecoveryChoice::Cancel) {
      FlowLog::Trace("game denied account recover, creating new");
      track(TrackPromptAction::Cancel);
      // The refused login is passed along, whereas create() gets nothing when none was found.
      next = create(*login);
    } else {
      // The choice comes from the game and can hold a number outside the enum. The value 2, for
      // example, is tracked as "Unknown: 2", and the login fails without creating an account.
      const std::string message =
          "Unknown FrictionlessRecoveryChoice enum: " + std::to_string(static_cast<int32_t>(choice)) + ".";
      FlowLog::Trace("{0}", message);
      track(TrackPromptAction::Fail, "Unknown: " + std::to_string(static_cast<int32_t>(choice)));
      co_return FailedLogin(LoginError::Unknown, login, message);
    }
  }
  const LoginResult result = co_await next;
  co_return result;
}

}  // namespace sdk
