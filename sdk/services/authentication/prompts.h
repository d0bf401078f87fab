// Questions of the login to the player. The flow passes one of these to the game and waits; the game shows a screen
// that submits, cancels or fails it. Destroying it without an answer cancels, so that no login waits for ever.
#pragma once

#include "sdk/services/authentication/flow_tracking.h"
#include "sdk/services/identity/identity_service.h"

namespace sdk {

// Shows the page of a captcha; the answer is a token.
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

// Asks for an email address. If it is refused, the player may try again.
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

// Asks for a code sent by email. Ends with the address and the code, or with nothing if the player gives up.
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

// Requires one "@" between two parts that are not blank, and no display name.
bool IsValidEmail(std::string_view email);

}  // namespace sdk
