// Handles captchas for the game: if a challenge offers one, the device's own view shows it.
#pragma once

#include "sdk/core/plugin_callbacks.h"
#include "sdk/services/authentication/flow_settings.h"

namespace sdk {

// The view of the platform: shows the page and answers through the callback with that id: {"status": 0, "token": "…"}.
// If empty, this device cannot show one.
struct NativeCaptchaView {
  static constexpr const char* Adapter = "com.qorvane.authentication.kiln.CaptchaKilnAdapter";
  // Returns false if there is no view after all.
  std::function<bool(const std::string& callbackId, const std::string& url)> Display;
  PluginCallbacks* Callbacks = nullptr;

  static NativeCaptchaView OfPlatform(PluginCallbacks& callbacks);  // uses the platform's plugin
};

class CaptchaChallengeFlowHandler : public std::enable_shared_from_this<CaptchaChallengeFlowHandler> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.CaptchaChallengeFlowHandler";
  explicit CaptchaChallengeFlowHandler(NativeCaptchaView view = {}) : view_(std::move(view)) {}
  virtual ~CaptchaChallengeFlowHandler() = default;
  virtual Task<CaptchaResult> BeginCaptchaFlow(const std::string& url);  // one view at a time

  static CaptchaResult ResultOf(const PluginCallbackResult& native);

 private:
  const NativeCaptchaView view_;
  std::optional<base::TaskSource<CaptchaResult>> answerSource_;
};
using CaptchaHandlerFactory = std::function<std::shared_ptr<CaptchaChallengeFlowHandler>()>;

class AuthenticationFlowCallbacksCaptchaDecorator final : public AuthenticationFlowCallbacksBase {
 public:
  // Without a factory no captcha can be shown.
  explicit AuthenticationFlowCallbacksCaptchaDecorator(FlowCallbacksPtr inner, CaptchaHandlerFactory factory = {});
  void OnPromptUserAccountLogin(LoginFlowPtr flow) override { inner_->OnPromptUserAccountLogin(std::move(flow)); }
  Task<SecurityMethodChoice> OnHandleSecurityChallenge(base::OptText identifier,
                                                       SecurityChallengeInfo challenge) override {
    if (challenge.Captcha) return base::finished(SecurityMethodChoice::Captcha);
    return inner_->OnHandleSecurityChallenge(std::move(identifier), std::move(challenge));
  }
  void OnPromptAuthCode(AuthCodeFlowPtr flow) override { inner_->OnPromptAuthCode(std::move(flow)); }
  void OnPromptEmailChange(LoginFlowPtr flow) override { inner_->OnPromptEmailChange(std::move(flow)); }
  void OnPromptCaptcha(CaptchaChallengeFlowPtr flow) override;
  Task<ConfirmCreateResult> OnConfirmCreateAccount(std::string emailAddress, bool displayOptIn) override {
    return inner_->OnConfirmCreateAccount(std::move(emailAddress), displayOptIn);
  }
  Task<> OnVerificationLinkSent(std::string emailAddress) override {
    return inner_->OnVerificationLinkSent(std::move(emailAddress));
  }

 private:
  const FlowCallbacksPtr inner_;
  const CaptchaHandlerFactory factory_;
};

}  // namespace sdk
