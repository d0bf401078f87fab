// Proofs of identity that the services require: codes sent by email, and captchas.
#include "sdk/services/authentication/flow_failures.h"
#include "sdk/services/authentication/run_alone.h"
#include "sdk/services/identity/private_address.h"

namespace sdk {

using FlowLog = Log<AuthenticationFlow>;
using flow::AuthSecretErrorOf;
using flow::Category;
using ProofResult = Result<SecurityLoginCredentials, LoginErrorInfo>;
using CodeResult = QorvaneAccountAuthCodeFlow::CodeResult;

namespace {

ProofResult unproven(LoginError error, std::optional<LoginCredentials> login = {}, base::OptText message = {},
                     ErrorInfo<>::Inner inner = nullptr) {
  return ProofResult::Error({error, std::move(login)}, std::move(message), std::move(inner));
}

}  // namespace

AuthSecretError flow::AuthSecretErrorOf(Category category) {
  switch (category) {
    case Category::AuthMalformed:
    case Category::MalformedRequest:
    case Category::InvalidAuthCode:
      return AuthSecretError::Invalid;
    case Category::InvalidAuthToken:
    case Category::EmailUpdateRequestExpired:
      return AuthSecretError::Expired;
    case Category::NotFound:
      return AuthSecretError::NotFound;
    case Category::Inactive:
      return AuthSecretError::Inactive;
    case Category::ServerInternal:
      return AuthSecretError::ServerInternal;
    case Category::RequestDenied:
      return AuthSecretError::RequestDenied;
    default:
      return AuthSecretError::Unknown;
  }
}

Task<ProofResult> AuthenticationFlow::ResolveSecurityChallenge(const IdentityServiceError& refusal, MaybeLogin login) {
  const auto challenge = SecurityChallengeInfo::ParseUnwrapping(refusal.Detail);
  if (challenge) return ResolveSecurityChallenge(*challenge, std::move(login));
  return base::finished(
      unproven(LoginError::SecurityChallenge, std::move(login), "The services ask for a proof and do not say which."));
}

Task<ProofResult> AuthenticationFlow::ResolveSecurityChallenge(SecurityChallengeInfo challenge, MaybeLogin login) {
  const auto self = shared_from_this();
  if (!usable()) co_return unproven(LoginError::Preconditions);
  tracking_->SecurityChallengePrompt(TrackPromptAction::View);
  const base::OptText identifier = login ? login->Identifier : std::nullopt;
  const auto choosing = awaitExternal(settings_.AuthFlowCallbacks->OnHandleSecurityChallenge(identifier, challenge));
  const SecurityMethodChoice choice = co_await choosing;
  tracking_->SecurityChallengePrompt(TrackPromptAction::Submit, choice);
  Task<ProofResult> proofTask;
  if (choice == SecurityMethodChoice::EmailAuth && challenge.EmailAuthId) {
    proofTask = proveByMail(challenge);
  } else if (choice == SecurityMethodChoice::Captcha && challenge.Captcha) {
    proofTask = proveByCaptcha(challenge, login);
  } else {  // not offered by the services, or not supported here
    const bool isKnown = base::isDeclared(choice);
    tracking_->SecurityChallengePrompt(TrackPromptAction::Fail, choice, isKnown ? "not implemented" : "unknown");
    const char* reason = !isKnown                                        ? "Unknown SecurityMethodChoice enum: "
                         : choice == SecurityMethodChoice::Facebook      ? "Fb security challenge not implemented "
                         : choice == SecurityMethodChoice::EmailPassword ? "Password not implemented enum: "
                                                                         : "The services did not offer ";
    co_return unproven(LoginError::NoLoginAvailable, {}, reason + base::nameOf(choice) + ".");
  }
  const ProofResult result = co_await proofTask;
  co_return result;
}

Task<ProofResult> AuthenticationFlow::proveByMail(SecurityChallengeInfo challenge) {
  const auto self = shared_from_this();
  const auto track = [this](TrackPromptAction action, base::OptText text = {}) {
    tracking_->SecurityChallengePrompt(action, SecurityMethodChoice::EmailAuth, std::move(text));
  };
  const std::string address = challenge.EmailAuthId->Id;
  const LoginCredentials login{AuthenticationMethod::QorvaneEmailAuthCode, address, {}};
  const auto requesting = identity_->RequestAuthCode(login, settings_.Locale, AuthContext::SecurityChallenge);
  const auto response = co_await requesting;
  if (!response.IsSuccessful()) {
    const auto failure = response.ErrorInfo();
    const std::string message = failure->Error.Message.value_or("");
    track(TrackPromptAction::Fail, message);
    if (failure->Error.Category == Category::RequestDenied)
      co_return unproven(LoginError::RequestDenied, {}, "Request auth code failed - " + message, failure);
    co_return unproven(LoginError::SecuringCanceledLogin, login, message);
  }
  if (response.SuccessValue() != VerificationMethod::Code) {
    const std::string message =
        "Verification method not supported for security challenge: " + base::nameOf(response.SuccessValue());
    track(TrackPromptAction::Fail, message);
    co_return unproven(LoginError::SecuringCanceledLogin, login, message);
  }
  const auto entering = promptAuthCode(address, AuthContext::SecurityChallenge);
  const MaybeLogin code = co_await entering;
  if (!code) {
    track(TrackPromptAction::Fail);
    co_return unproven(LoginError::SecuringCanceledLogin, login, "User canceled getting an auth code");
  }
  track(TrackPromptAction::Success);
  co_return ProofResult::Success({SecurityLoginType::QorvaneEmailAuth, address, code->Secret});
}

Task<ProofResult> AuthenticationFlow::proveByCaptcha(SecurityChallengeInfo challenge, MaybeLogin login) {
  const auto self = shared_from_this();
  if (!IsEncryptedOrLocal(challenge.Captcha->Label)) {
    const std::string message = "SecurityMethodChoice.Captcha: Uri is not valid.";
    FlowLog::Error("{0}", message);
    co_return unproven(LoginError::Unknown, login, message);
  }
  Task<CaptchaResult> answering;
  {
    const auto prompt = std::make_shared<CaptchaChallengeFlow>(challenge.Captcha->Label, tracking_);
    answering = awaitExternal(prompt->CompletionTask());
    settings_.AuthFlowCallbacks->OnPromptCaptcha(prompt);
  }
  const CaptchaResult answer = co_await answering;
  if (answer.IsSuccessful())
    co_return ProofResult::Success({SecurityLoginType::Captcha, challenge.Captcha->Id, answer.SuccessValue()});
  const bool wasCancelled = answer.ErrorInfo()->Error == CaptchaChallengeFlowError::Cancel;
  tracking_->SecurityChallengePrompt(wasCancelled ? TrackPromptAction::Cancel : TrackPromptAction::Fail,
                                     SecurityMethodChoice::Captcha);
  co_return unproven(wasCancelled ? LoginError::SecuringCanceledLogin : LoginError::CaptchaVerificationFailed, login,
                     wasCancelled ? "User canceled resolving the captcha challenge." : "Captcha flow failed.",
                     answer.ErrorInfo());
}

// ---- codes ----
Task<AuthenticationFlow::MaybeLogin> AuthenticationFlow::promptAuthCode(std::string address, AuthContext context) {
  const auto self = shared_from_this();
  const auto prompt = std::make_shared<QorvaneAccountAuthCodeFlow>(
      AuthenticationMethod::QorvaneEmailUnverified, tracking_, address, context,
      [this, self, context](LoginCredentials login) { return checkCode(std::move(login), context); },
      [this, self, address, context] { return sendCode(address, context); });
  const Task<MaybeLogin> entered = awaitExternal(prompt->CompletionTask());
  settings_.AuthFlowCallbacks->OnPromptAuthCode(prompt);
  return entered;
}

Task<CodeResult> AuthenticationFlow::checkCode(LoginCredentials login, AuthContext context) {
  const auto self = shared_from_this();
  const auto infoTask = identity_->Info(login, settings_.CustomAttributes);
  const auto info = co_await infoTask;
  if (info.IsSuccessful()) {
    FlowLog::Trace("Successfully used auth token to get account info: {0}", info.SuccessValue());
    co_return CodeResult::Success();
  }
  const Category category = info.ErrorInfo()->Error.Category;
  if (category != Category::AuthMalformed && category != Category::MalformedRequest)
    co_return CodeResult::Error(AuthSecretErrorOf(category));
  const auto newRequest = identity_->RequestAuthCode(login, settings_.Locale, context);  // a new code has been sent
  const auto response = co_await newRequest;
  response.DiscardErrors();
  co_return CodeResult::Error(AuthSecretError::Expired);
}

Task<Result<IdentityServiceError>> AuthenticationFlow::sendCode(std::string address, AuthContext context) {
  const LoginCredentials login{AuthenticationMethod::QorvaneEmailUnverified, std::move(address), {}};
  using R = Result<IdentityServiceError>;
  const auto requesting = identity_->RequestAuthCode(login, settings_.Locale, context);
  const auto response = co_await requesting.inlined();
  if (!response.IsSuccessful()) co_return R::Error(response.ErrorInfo());
  if (response.SuccessValue() == VerificationMethod::Code) co_return R::Success();
  co_return R::Error({400,
                      Category::InvalidAuthToken,
                      "Wrong Verification method in response: " + base::nameOf(response.SuccessValue()),
                      {}});
}

// ---- a new address for the account ----
Task<AuthenticationFlow::MaybeLogin> AuthenticationFlow::promptConfirmAuthCode(std::string address) {
  const auto self = shared_from_this();
  const auto prompt = std::make_shared<QorvaneAccountAuthCodeFlow>(
      AuthenticationMethod::QorvaneEmailUnverified, tracking_, address, AuthContext::ChangeEmail,
      [this, self](LoginCredentials login) {
        return handleAnswer([this, self, login] { return confirmEmail(login); });
      },
      [this, self, address]() -> Task<Result<IdentityServiceError>> {
        tracking_->EmailEditVerifyAction(TrackPromptAction::Resend, address);
        if (!account_)
          return base::finished(Result<IdentityServiceError>::Error({1, Category::PreconditionFailure, {}, {}}));
        const LoginCredentials login{AuthenticationMethod::QorvaneEmailUnverified, address, {}};
        return identity_->UpdateEmail(login, *account_->InstallCredentials);
      });
  tracking_->EmailEditVerifyAction(TrackPromptAction::View, address);
  const Task<MaybeLogin> entered = awaitExternal(prompt->CompletionTask());
  settings_.AuthFlowCallbacks->OnPromptAuthCode(prompt);
  return entered;
}

Task<CodeResult> AuthenticationFlow::confirmEmail(LoginCredentials login) {
  const auto self = shared_from_this();
  tracking_->EmailEditVerifyAction(TrackPromptAction::Submit);
  if (!account_) co_return CodeResult::Error(AuthSecretError::Preconditions);
  const AccountDetails account = *account_;
  const auto confirming = identity_->ConfirmUpdateEmail(login, *account.InstallCredentials, settings_.CustomAttributes);
  const auto confirmed = co_await confirming;
  if (!confirmed.IsSuccessful()) {
    const AuthSecretError error = AuthSecretErrorOf(confirmed.ErrorInfo()->Error.Category);
    tracking_->EmailEditVerifyAction(TrackPromptAction::Fail, base::nameOf(error));
    co_return CodeResult::Error(error);
  }
  FlowLog::Info("account updated and verified: {0}", confirmed.SuccessValue());
  const auto adopting = adopt(AccountDetails::From(confirmed.SuccessValue(), account));
  co_await adopting;
  FlowLog::Trace("Successfully used auth token to change email: {0}", login);
  tracking_->EmailEditVerifyAction(TrackPromptAction::Success);
  co_return CodeResult::Success();
}

}  // namespace sdk
