#include "sdk/services/authentication/prompts.h"

#include "sdk/tasks/task.h"

namespace sdk {

namespace {

AttachResult refused(LoginError error, std::optional<LoginCredentials> login = {}) {
  return AttachResult::Error(LoginErrorInfo{error, std::move(login)});
}

}  // namespace

bool IsValidEmail(std::string_view email) {
  const size_t atSign = email.find('@');
  if (atSign == std::string_view::npos || email.find('@', atSign + 1) != std::string_view::npos) return false;
  if (base::trim(email).size() != email.size()) return false;
  if (email.find_first_of("\"<") != std::string_view::npos) return false;
  return !base::trim(email.substr(0, atSign)).empty() && !base::trim(email.substr(atSign + 1)).empty();
}

// ---- captcha ----
CaptchaChallengeFlow::CaptchaChallengeFlow(std::string captchaUrl, FlowTrackingPtr tracking)
    : url_(std::move(captchaUrl)), tracking_(std::move(tracking)) {
  tracking_->CaptchaChallengePrompt(TrackPromptAction::View);
}
CaptchaChallengeFlow::~CaptchaChallengeFlow() {
  if (!source_.task().ended()) Cancel();
}

void CaptchaChallengeFlow::Cancel() {
  using enum CaptchaChallengeFlowError;
  if (source_.task().ended()) {
    Log<CaptchaChallengeFlow>::Error("Captcha flow: Cancel Return - Completed/Faulted/Canceled task");
    return;
  }
  tracking_->CaptchaChallengePrompt(TrackPromptAction::Cancel, CaptchaChallengeFlowError::Cancel);
  source_.tryDone(CaptchaResult::Error(CaptchaChallengeFlowError::Cancel));
}

void CaptchaChallengeFlow::Fail(CaptchaChallengeFlowError error) {
  if (source_.task().ended()) {
    Log<CaptchaChallengeFlow>::Error("Captcha flow: Fail with {0} error Return - Completed/Faulted/Canceled task.",
                                     base::nameOf(error));
    return;
  }
  tracking_->CaptchaChallengePrompt(TrackPromptAction::Fail, error);
  source_.tryDone(CaptchaResult::Error(error));
}

void CaptchaChallengeFlow::CompleteChallenge(const std::string& token) {
  if (!Preconditions::NotNullOrEmpty(token, "Captcha flow: CompleteChallenge Return - Preconditions check failed"))
    return Fail(CaptchaChallengeFlowError::Preconditions);
  if (source_.task().ended()) {
    Log<CaptchaChallengeFlow>::Error("Captcha flow: CompleteChallenge Return - TrySetResult returned false");
    return;
  }
  tracking_->CaptchaChallengePrompt(TrackPromptAction::Submit);
  source_.tryDone(CaptchaResult::Success(token));
}

// ---- email address ----
QorvaneAccountLoginFlow::QorvaneAccountLoginFlow(AuthenticationMethod method, FlowTrackingPtr tracking,
                                                 bool isUpdateEmailFlow, Submit submit)
    : method_(method),
      tracking_(std::move(tracking)),
      isUpdateEmailFlow_(isUpdateEmailFlow),
      submit_(std::move(submit)) {
  track(TrackPromptAction::View);
}
QorvaneAccountLoginFlow::~QorvaneAccountLoginFlow() {
  if (!source_.task().ended()) Cancel();
}

void QorvaneAccountLoginFlow::track(TrackPromptAction action, base::OptText text) const {
  if (isUpdateEmailFlow_) {
    tracking_->EmailEditAction(action, std::move(text));
  } else {
    tracking_->FlowStep(method_, TrackFlowState::Connect, action, std::move(text));
  }
}

Task<AttachResult> QorvaneAccountLoginFlow::SubmitIdentifier(std::string identifier) {
  if (source_.task().ended()) return base::finished(refused(LoginError::Unknown));
  if (identifier.empty()) return base::finished(refused(LoginError::Preconditions));
  track(TrackPromptAction::Submit);
  const LoginCredentials login{method_, identifier, {}};
  if (IsEmail(method_) && !IsValidEmail(identifier)) {
    track(TrackPromptAction::Fail, "InvalidEmailAddress");
    return base::finished(refused(LoginError::InvalidEmailAddress, login));
  }
  track(TrackPromptAction::Success);
  // The screen may close before the answer arrives; a success still counts.
  const Task<AttachResult> submitted = submit_(login);
  submitted.onEnd([self = shared_from_this(), submitted] {
    if (submitted.succeeded() && submitted.value().PeekSuccessful()) self->source_.tryDone(submitted.value());
  });
  return submitted;
}

void QorvaneAccountLoginFlow::Cancel() {
  if (source_.task().ended()) {
    Log<QorvaneAccountLoginFlow>::Error("Account login flow: Cancel Return - Completed/Faulted/Canceled task");
    return;
  }
  track(TrackPromptAction::Cancel);
  source_.tryDone(refused(LoginError::SecuringCanceledLogin));
}

void QorvaneAccountLoginFlow::Fail(AttachResult::Info error) {
  if (source_.task().ended()) {
    Log<QorvaneAccountLoginFlow>::Error("Account login flow: Fail Return - Completed/Faulted/Canceled task");
  } else if (error) {
    source_.tryDone(AttachResult::Error(std::move(error)));
  }
}

// ---- code ----
QorvaneAccountAuthCodeFlow::QorvaneAccountAuthCodeFlow(AuthenticationMethod method, FlowTrackingPtr tracking,
                                                       std::string identifier, sdk::AuthContext context, Submit submit,
                                                       Request requestAuthCode)
    : method_(method),
      tracking_(std::move(tracking)),
      identifier_(std::move(identifier)),
      context_(context),
      submit_(std::move(submit)),
      request_(std::move(requestAuthCode)) {
  tracking_->AuthCode(TrackReason(), TrackPromptAction::View);
}
QorvaneAccountAuthCodeFlow::~QorvaneAccountAuthCodeFlow() {
  if (!source_.task().ended()) Cancel();
}

TrackAuthCodeReason QorvaneAccountAuthCodeFlow::TrackReason() const {
  if (context_ <= sdk::AuthContext::ChangeEmail) return static_cast<TrackAuthCodeReason>(context_);
  Log<QorvaneAccountAuthCodeFlow>::Warn("Unexpected AuthContext: {0} defaulting to  TrackAuthCodeReason.LoginExisting",
                                        IdentityServiceUtils::AuthContextToString(context_));
  return TrackAuthCodeReason::LoginExisting;
}

Task<QorvaneAccountAuthCodeFlow::CodeResult> QorvaneAccountAuthCodeFlow::SubmitCode(std::string code) {
  const auto self = shared_from_this();
  if (source_.task().ended()) co_return CodeResult::Error(AuthSecretError::Invalid);
  if (code.empty()) co_return CodeResult::Error(AuthSecretError::Preconditions);
  tracking_->AuthCode(TrackReason(), TrackPromptAction::Submit);
  const LoginCredentials login{AuthenticationMethod::QorvaneEmailAuthCode, identifier_, std::move(code)};
  const auto checking = submit_(login);
  const CodeResult result = co_await checking.inlined();
  if (result.PeekSuccessful()) {
    tracking_->AuthCode(TrackReason(), TrackPromptAction::Success);
    source_.tryDone(Accepted(login));
  } else {
    tracking_->AuthCode(TrackReason(), TrackPromptAction::Fail, base::nameOf(result.ErrorInfo()->Error));
  }
  co_return result;
}

Task<Result<IdentityServiceError>> QorvaneAccountAuthCodeFlow::ResendCode() {
  tracking_->AuthCode(TrackReason(), TrackPromptAction::Resend);
  return request_();
}

void QorvaneAccountAuthCodeFlow::Cancel() {
  if (source_.task().ended()) {
    Log<QorvaneAccountAuthCodeFlow>::Error("Auth code flow: Cancel Return - Completed/Faulted/Canceled task");
    return;
  }
  tracking_->AuthCode(TrackReason(), TrackPromptAction::Cancel);
  source_.tryDone(Accepted());
}

}  // namespace sdk
