// What the login asks of the player. It hands the game one of these and waits; the game shows a screen, which submits,
// cancels or fails it. A screen that goes away without a word cancels: no login waits for ever.
#pragma once

#include "sdk/services/authentication/flow_tracking.h"
#include "sdk/services/identity/identity_service.h"

namespace sdk {

// The page of a captcha; its answer is a token.
class CaptchaChallengeFlow {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.CaptchaChallengeFlow";
  CaptchaChallengeFlow(std::string captchaUrl, FlowTrackingPtr tracking);
  ~CaptchaChallengeFlow();
  CaptchaChallengeFlow(const CaptchaChallengeFlow&) = delete;

  const std::string& CaptchaUrl() const { return url_; }
  void Cancel();
  void Fail(CaptchaChallengeFlowError error);
  void CompleteChallenge(const std::string& token);
  Task<CaptchaResult> CompletionTask() const { return source_.task(); }

 private:
  const std::string url_;
  const FlowTrackingPtr tracking_;
  const base::TaskSource<CaptchaResult> source_;
};
using CaptchaChallengeFlowPtr = std::shared_ptr<CaptchaChallengeFlow>;

// The entry of a mail address. A refused one leaves it open for another try.
class QorvaneAccountLoginFlow : public std::enable_shared_from_this<QorvaneAccountLoginFlow> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.QorvaneAccountLoginFlow";
  using Submit = std::function<Task<AttachResult>(LoginCredentials)>;
  QorvaneAccountLoginFlow(AuthenticationMethod method, FlowTrackingPtr tracking, bool isUpdateEmailFlow, Submit submit);
  ~QorvaneAccountLoginFlow();
  QorvaneAccountLoginFlow(const QorvaneAccountLoginFlow&) = delete;

  Task<AttachResult> SubmitIdentifier(std::string identifier);
  void Cancel();
  void Fail(AttachResult::Info error);
  Task<AttachResult> CompletionTask() const { return source_.task(); }

 private:
  void track(TrackPromptAction action, base::OptText text = {}) const;
  const AuthenticationMethod method_;
  const FlowTrackingPtr tracking_;
  const bool isUpdateEmailFlow_;
  const Submit submit_;
  const base::TaskSource<AttachResult> source_;
};
using LoginFlowPtr = std::shared_ptr<QorvaneAccountLoginFlow>;

// The entry of a code that went out by mail. It ends with the address and the code, or with nothing when the player
// gives up.
class QorvaneAccountAuthCodeFlow : public std::enable_shared_from_this<QorvaneAccountAuthCodeFlow> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.QorvaneAccountAuthCodeFlow";
  using Accepted = std::optional<LoginCredentials>;
  using CodeResult = Result<AuthSecretError>;
  using Submit = std::function<Task<CodeResult>(LoginCredentials)>;
  using Request = std::function<Task<Result<IdentityServiceError>>()>;
  QorvaneAccountAuthCodeFlow(AuthenticationMethod method, FlowTrackingPtr tracking, std::string identifier,
                             sdk::AuthContext context, Submit submit, Request requestAuthCode);
  ~QorvaneAccountAuthCodeFlow();
  QorvaneAccountAuthCodeFlow(const QorvaneAccountAuthCodeFlow&) = delete;

  const std::string& Identifier() const { return identifier_; }
  bool Optional() const { return context_ == sdk::AuthContext::Create; }  // the player may do it later
  sdk::AuthContext AuthContext() const { return context_; }
  bool RequestAuthCodeIsNull() const { return !request_; }
  AuthenticationMethod AuthMethod() const { return method_; }
  Task<CodeResult> SubmitCode(std::string code);
  Task<Result<IdentityServiceError>> ResendCode();
  void Cancel();
  Task<Accepted> CompletionTask() const { return source_.task(); }
  TrackAuthCodeReason TrackReason() const;

 private:
  const AuthenticationMethod method_;
  const FlowTrackingPtr tracking_;
  const std::string identifier_;
  const sdk::AuthContext context_;
  const Submit submit_;
  const Request request_;
  const base::TaskSource<Accepted> source_;
};
using AuthCodeFlowPtr = std::shared_ptr<QorvaneAccountAuthCodeFlow>;

// One "@" between two parts that are not blank, and nothing that makes a display name of it.
bool IsValidEmail(std::string_view email);

}  // namespace sdk
