// Creates new players, and recovers existing ones by their logins.
#include "sdk/core/device_info.h"
#include "sdk/services/authentication/flow_failures.h"
#include "sdk/services/authentication/run_alone.h"

namespace sdk {

using FlowLog = Log<AuthenticationFlow>;
using flow::Category;
using flow::FailedLogin;
using enum TrackFlowState;

namespace {

// These name the two positional flags that can end a table row, in the order in which Reaction
// declares them: includesLogin, then isFailedStep.
constexpr bool kIncludesLogin = true, kIsFailedStep = true;

// Used for a creation without a login, so no row includes one. The last row names its fields
// because isFailedStep is set while includesLogin, which comes before it, stays false. ReactionTo
// falls back to that row: NotFound, for example, has no row here and gives LoginError::Unknown.
constexpr flow::Reaction kCreateGuest[] = {
    {Category::NoConnection, LoginError::NoConnection, "Create account failed - no Internet connection."},
    {Category::InvalidEmailAddress, LoginError::InvalidEmailAddress, "Create account failed - invalid email address."},
    {Category::RequestDenied, LoginError::RequestDenied, "Create account failed - "},
    {.category = Category::Unknown,
     .error = LoginError::Unknown,
     .message = "Create account failed.",
     .isFailedStep = true}};
// Unlike for a guest, a missing connection counts as a failed step here. An invalid address or a
// denied request returns no login and tracks no failure.
constexpr flow::Reaction kCreate[] = {
    {Category::NoConnection, LoginError::NoConnection, "Create account failed - no Internet connection.",
     kIncludesLogin, kIsFailedStep},
    {Category::InvalidEmailAddress, LoginError::InvalidEmailAddress, "Create account failed - invalid email address."},
    {Category::RequestDenied, LoginError::RequestDenied, "Create account failed - "},
    {Category::Unknown, LoginError::Unknown, "Create account failed.", kIncludesLogin, kIsFailedStep}};
// createOrRecover tracks no step when the lookup fails, so no row sets isFailedStep. A denied
// request has no row and ends as LoginError::Unknown.
constexpr flow::Reaction kExists[] = {
    {Category::NoConnection, LoginError::NoConnection, "User account exists failed - no Internet connection.",
     kIncludesLogin},
    {Category::InvalidEmailAddress, LoginError::InvalidEmailAddress,
     "User account exists failed - invalid email address", kIncludesLogin},
    {Category::Unknown, LoginError::Unknown, "User account exists failed.", kIncludesLogin}};
// NotFound has no row: recover handles it itself while it may create an account, and otherwise it
// ends in the last row. That is also the only row here that tracks a failed step.
constexpr flow::Reaction kRecover[] = {
    {Category::RequestDenied, LoginError::RequestDenied, "Recover account failed - "},
    {Category::InvalidEmailAddress, LoginError::InvalidEmailAddress, "Recover account failed - invalid email address",
     kIncludesLogin},
    {Category::NoConnection, LoginError::NoConnection,
     "Error while attempting to recover the account - no Internet connection.", kIncludesLogin},
    {Category::Unknown, LoginError::Unknown, "Error while attempting to recover the account.", kIncludesLogin,
     kIsFailedStep}};

}  // namespace

AdvertisementIds ReadAdvertisementIds() {
  AdvertisementIds ids;
  ids.set(AdvertisementIdentitifer::AndroidId, DeviceInfo::AndroidId());
  ids.set(AdvertisementIdentitifer::GoogleAdvertisingId, DeviceInfo::GoogleAdvertisingId());
  return ids;
}

// Each pass of the loop sends one request. A security challenge leads to another pass with the
// proof; every other answer ends the coroutine. Without a login the new account is a guest's,
// which skips keepLogin and verifyNew. The local self keeps the flow alive across the waits.
Task<LoginResult> AuthenticationFlow::create(MaybeLogin login, Security security) {
  const auto self = shared_from_this();
  const auto track = [&](TrackPromptAction action, base::OptText text = {}) {
    if (login) return tracking_->FlowStep(login->Type, Create, action, std::move(text));
    tracking_->FlowStep(TrackQisAccount::GameAccount, Create, action, std::move(text));
  };
  for (;;) {
    // With one solved challenge the tracked steps are Submit, Cancel, Submit and, if the second
    // request succeeds, Success.
    track(TrackPromptAction::Submit);
    // Built anew in each pass, because a solved challenge changes security.
    LoginRequest loginRequest = request(login, security);
    if (!login) loginRequest.Locale = "en_US";
    if (SendsDeviceIds) loginRequest.AdvertisementIdentifiers = ReadAdvertisementIds();
    const auto createTask = identity_->Create(loginRequest);
    const auto response = co_await createTask;
    if (response.IsSuccessful()) {
      const AccountCreated& created = response.SuccessValue();
      track(TrackPromptAction::Success);
      FlowLog::Info(login ? "secure account created: {0}" : "account created: {0}", created);
      const auto adopting = adopt(AccountDetails::From(created, nullptr));
      // The service has already created the account at this point; a refusal only means that the
      // flow does not switch to it. The login is kept after this check, so that a refused change
      // does not store it while the current player stays.
      if (!co_await adopting) co_return flow::PlayerChangeRefused();
      if (!login) co_return LoginResult::Success(*account_);
      keepLogin(*login);
      const auto verifying = verifyNew(*login, created.VerificationMethod);
      const LoginResult result = co_await verifying;
      co_return result;
    }
    const auto failure = response.ErrorInfo();
    // Neither table has a row for a challenge, so it must be sorted out first, or it would end as
    // LoginError::Unknown.
    if (failure->Error.Category != Category::SecurityChallenge) {
      const flow::Reaction& reaction =
          login ? flow::ReactionTo(kCreate, failure) : flow::ReactionTo(kCreateGuest, failure);
      // A guest without a connection tracks nothing here, while the same failure with a login
      // tracks Fail and the name of the category.
      if (reaction.isFailedStep) track(TrackPromptAction::Fail, flow::CategoryName(failure));
      co_return FailedLogin(reaction, failure, login);
    }
    track(TrackPromptAction::Cancel);
    const auto proofTask = ResolveSecurityChallenge(failure->Error, login);
    const auto proof = co_await proofTask;
    if (!proof.IsSuccessful()) {
      // With a login, the error of the challenge is passed on unchanged and no Fail is tracked.
      // For a guest it is tracked and gets a message about the creation.
      if (login) co_return LoginResult::Error(proof.ErrorInfo());
      const LoginErrorInfo& error = proof.ErrorInfo()->Error;
      track(TrackPromptAction::Fail, base::nameOf(error.LoginError));
      co_return LoginResult::Error(error, "Create account failed because of security challenge", proof.ErrorInfo());
    }
    security = proof.SuccessValue();
  }
}

// The address already belongs to the account; the player may verify it now or later.
Task<LoginResult> AuthenticationFlow::verifyNew(LoginCredentials login, std::optional<VerificationMethod> method) {
  const auto self = shared_from_this();
  // Only an unverified email login for which the service has named a method goes on; other
  // creations are complete here.
  if (login.Type != AuthenticationMethod::QorvaneEmailUnverified || !method) co_return LoginResult::Success(*account_);
  const std::string address = login.Identifier.value_or("");
  // A link leaves no code to enter, so success follows as soon as the callback has ended, whether
  // or not the link has been opened.
  if (*method == VerificationMethod::Link) {
    const auto notification = notifyOfLink(address, TrackEmailLinkReason::OptionalVerification);
    co_await notification;
    co_return LoginResult::Success(*account_);
  }
  const auto proofTask = proveAddress(address, AuthContext::Create);
  const std::optional<LoginResult> refreshed = co_await proofTask;
  // A failed refresh becomes the result only if the account is gone as well. While account_ is
  // still set, the failure is just logged, because the account was created and adopted before the
  // code was asked for.
  if (refreshed && (refreshed->IsSuccessful() || !account_)) co_return *refreshed;
  if (refreshed) FlowLog::Warn("The address stays unverified for now: {0}", refreshed->ErrorInfo()->Message);
  co_return LoginResult::Success(*account_);
}

// The tracked Success means that the game's callback has ended, not that the address is verified.
Task<> AuthenticationFlow::notifyOfLink(std::string address, TrackEmailLinkReason reason) {
  const auto self = shared_from_this();
  tracking_->EmailLink(reason, TrackPromptAction::View);
  const auto notification = awaitExternal(settings_.AuthFlowCallbacks->OnVerificationLinkSent(address));
  co_await notification;
  tracking_->EmailLink(reason, TrackPromptAction::Success);
}

Task<std::optional<LoginResult>> AuthenticationFlow::proveAddress(std::string address, AuthContext context) {
  const auto self = shared_from_this();
  const auto entering = promptAuthCode(address, context);
  const MaybeLogin code = co_await entering;
  // Empty tells the caller that no refresh was tried, as distinct from a refresh that failed.
  if (!code || !account_) co_return std::nullopt;
  // The Secret of the returned login is the entered code. Together with the address it forms the
  // security login for the refresh.
  const auto refreshTask =
      refresh(*account_, SecurityLoginCredentials{SecurityLoginType::QorvaneEmailAuth, address, code->Secret});
  const LoginResult refreshed = co_await refreshTask;
  co_return refreshed;
}

// Puts the chosen task in next and awaits it in one place at the end. With IfNotFound::Fail and no
// unproven account, recover runs without a lookup. Otherwise the service is asked whether the
// login exists. If so, recover runs; if not, an unproven account is refreshed with a code, and
// without one createOrAttachEmail takes over.
Task<LoginResult> AuthenticationFlow::createOrRecover(LoginCredentials login, IfNotFound ifNotFound) {
  const auto self = shared_from_this();
  FlowLog::Trace("CreateOrRecoverAccount loginCredentials={0} createGameAccountIfNotFound={1}", login,
                 ifNotFound == IfNotFound::Create);
  const auto unproven = unprovenAccountOf(login);
  Task<LoginResult> next;
  if (ifNotFound == IfNotFound::Fail && !unproven) {
    next = recover(login, IfNotFound::Fail);
  } else {
    // With IfNotFound::Fail this is reached only if unproven is set. The last branch below, which
    // can create an account, therefore runs only with IfNotFound::Create.
    const auto lookup = identity_->GameAccountExists(login);
    const auto exists = co_await lookup;
    if (!exists.IsSuccessful()) {
      const auto failure = exists.ErrorInfo();
      co_return FailedLogin(flow::ReactionTo(kExists, failure), failure, login);
    }
    if (exists.SuccessValue()) {
      tracking_->FlowStep(login.Type, AccountRecovery, TrackPromptAction::View);
      next = recover(login, ifNotFound);
    } else if (unproven) {
      const auto asking = askRecoveryCode(login);
      const auto code = co_await asking.inlined();
      if (const auto* failure = std::get_if<LoginResult>(&code)) co_return *failure;
      // The service has just said that it knows no account for this login, so recover would not
      // find it. The stored account is refreshed instead, with the code as the proof.
      next = refresh(*unproven, SecurityLoginCredentials{SecurityLoginType::QorvaneEmailAuth, login.Identifier,
                                                         std::get<LoginCredentials>(code).Secret});
    } else {
      // A mistyped login must not lead a player who has signed in away to a new city.
      if (account_ && account_->UserAccount) {
        // A current guest is not asked. A refusal ends the operation before anything is created.
        const auto confirming =
            awaitExternal(settings_.AuthFlowCallbacks->OnConfirmCreateAccount(login.Identifier.value_or(""), false));
        const ConfirmCreateResult confirmed = co_await confirming;
        if (!confirmed.Confirmed) co_return FailedLogin(LoginError::SecuringCanceledLogin, login);
      }
      FlowLog::Info("failed to recover account, creating new with attached credentials");
      // The action holds copies of self and login, so it does not depend on this coroutine's
      // variables. create gives a LoginResult but an Act needs an AttachResult, hence the
      // conversion here and the one back below.
      const Act act = [this, self, login] { return flow::AsAttachResult(create(login)); };
      next = flow::AsLoginResult(createOrAttachEmail(login, act));
    }
  }
  const LoginResult result = co_await next;
  co_return result;
}

// The services know no owner of an address before it is verified. The player may have put that off, and another one of
// this device plays now.
std::optional<AccountDetails> AuthenticationFlow::unprovenAccountOf(const LoginCredentials& login) const {
  // The first match in the order of the store wins. It is returned as a copy, which
  // createOrRecover can still use after its waits.
  for (const AccountDetails& stored : accountStore_->GetAccounts()) {
    // An account that can be recovered is passed over here; the service's own lookup finds it.
    const bool isUnproven = stored.IsComplete() && stored.UserAccount && !stored.CanBeRecovered();
    if (isUnproven && base::equalIgnoringCase(stored.UserAccount->Email->Id, login.Identifier.value_or("")))
      return stored;
  }
  return std::nullopt;
}

// Before an account can be recovered by its email address, the player must enter the code that is sent there.
Task<std::variant<LoginCredentials, LoginResult>> AuthenticationFlow::askRecoveryCode(LoginCredentials login) {
  const auto self = shared_from_this();
  // The same text goes to tracking and into the result. A player who cancels the prompt below does
  // not pass through here, so that is not tracked as a Fail.
  const auto fail = [&](LoginError error, const std::string& message) {
    tracking_->FlowStep(login.Type, AccountRecovery, TrackPromptAction::Fail, message);
    return FailedLogin(error, login, message);
  };
  const auto requesting = identity_->RequestAuthCode(login, settings_.Locale, AuthContext::Recover);
  const auto response = co_await requesting;
  if (!response.IsSuccessful())
    co_return fail(LoginError::RequestAuthCodeError, "Failed Server response on Account Verification Request: " +
                                                         response.ErrorInfo()->Error.Message.value_or(""));
  // The callers need a code to go on, so any other method, such as Link, ends here.
  if (response.SuccessValue() != VerificationMethod::Code)
    co_return fail(LoginError::InvalidVerificationMethod,
                   "Verification method not implemented yet: " + base::nameOf(response.SuccessValue()));
  const auto entering = promptAuthCode(login.Identifier.value_or(""), AuthContext::Recover);
  const MaybeLogin code = co_await entering;
  if (!code) co_return FailedLogin(LoginError::SecuringCanceledLogin, login, "User canceled getting an auth code");
  co_return *code;
}

// An unverified email login must first be proven with a code, and the login from that prompt
// replaces the parameter. The track lambda holds login by reference, so later steps report the
// type of the replacement. The loop then works as in create: only a solved challenge leads to
// another pass.
Task<LoginResult> AuthenticationFlow::recover(LoginCredentials login, IfNotFound ifNotFound) {
  const auto self = shared_from_this();
  FlowLog::Trace("RecoverExistingAccount loginCredentials={0} createGameAccountIfNotFound={1}", login,
                 ifNotFound == IfNotFound::Create);
  const auto track = [&](TrackPromptAction action, base::OptText text = {}) {
    tracking_->FlowStep(login.Type, AccountRecovery, action, std::move(text));
  };
  if (login.Type == AuthenticationMethod::QorvaneEmailUnverified) {
    const auto asking = askRecoveryCode(login);
    const auto code = co_await asking.inlined();
    if (const auto* failure = std::get_if<LoginResult>(&code)) co_return *failure;
    login = std::get<LoginCredentials>(code);
  }
  Security security;
  for (;;) {
    track(TrackPromptAction::Submit);
    LoginRequest loginRequest = request(login, security);
    if (SendsDeviceIds) loginRequest.AdvertisementIdentifiers = ReadAdvertisementIds();
    const auto recoverTask = identity_->Recover(loginRequest);
    const auto response = co_await recoverTask;
    if (response.IsSuccessful()) {
      FlowLog::Info("account recovered: {0}", response.SuccessValue());
      track(TrackPromptAction::Success);
      const auto adopting = adopt(AccountDetails::From(response.SuccessValue(), nullptr));
      if (!co_await adopting) co_return flow::PlayerChangeRefused();
      // For an unverified email this is the login that came back from the prompt, not the one the
      // caller passed.
      keepLogin(login);
      co_return LoginResult::Success(*account_);
    }
    const auto failure = response.ErrorInfo();
    const Category category = failure->Error.Category;
    if (category == Category::SecurityChallenge) {
      const auto proofTask = ResolveSecurityChallenge(failure->Error, std::nullopt);
      const auto proof = co_await proofTask;
      if (!proof.IsSuccessful()) co_return LoginResult::Error(proof.ErrorInfo());
      // Unlike in create, Cancel is tracked only after the challenge is solved. A failed one
      // returns its error with no further step.
      track(TrackPromptAction::Cancel);
      security = proof.SuccessValue();
      // After a challenge, NotFound no longer creates an account. For example, with
      // IfNotFound::Create, a challenge and then NotFound in the second pass end in the last row
      // of kRecover, as LoginError::Unknown.
      ifNotFound = IfNotFound::Fail;
      continue;
    }
    // create tracks its own steps from Submit on, under Create instead of AccountRecovery.
    if (category == Category::NotFound && ifNotFound == IfNotFound::Create) {
      const auto creating = create(login, security);
      const LoginResult result = co_await creating;
      co_return result;
    }
    const flow::Reaction& reaction = flow::ReactionTo(kRecover, failure);
    if (reaction.isFailedStep) FlowLog::Info("failed to recover account");
    if (reaction.isFailedStep) track(TrackPromptAction::Fail, flow::CategoryName(failure));
    co_return FailedLogin(reaction, failure, login);
  }
}

}  // namespace sdk
