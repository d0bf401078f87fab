#include "sdk/services/authentication/flow_settings.h"

#include "sdk/tasks/logging/log.h"

namespace sdk {

static void warn() {
  Log<AuthenticationFlowCallbacksNoOp>::Warn(
      "Implement AuthenticationFlowCallbacksBase and pass to AuthenticationFlowSettings");
}

void AuthenticationFlowCallbacksNoOp::OnPromptUserAccountLogin(LoginFlowPtr loginFlow) { warn(), loginFlow->Cancel(); }
void AuthenticationFlowCallbacksNoOp::OnPromptEmailChange(LoginFlowPtr loginFlow) { warn(), loginFlow->Cancel(); }
void AuthenticationFlowCallbacksNoOp::OnPromptAuthCode(AuthCodeFlowPtr authCodeFlow) { warn(), authCodeFlow->Cancel(); }
void AuthenticationFlowCallbacksNoOp::OnPromptCaptcha(CaptchaChallengeFlowPtr flow) { warn(), flow->Cancel(); }
Task<SecurityMethodChoice> AuthenticationFlowCallbacksNoOp::OnHandleSecurityChallenge(base::OptText,
                                                                                      SecurityChallengeInfo) {
  warn();
  return base::cancelled<SecurityMethodChoice>();
}
Task<ConfirmCreateResult> AuthenticationFlowCallbacksNoOp::OnConfirmCreateAccount(std::string, bool) {
  warn();
  return base::finished(ConfirmCreateResult{false, false});
}
Task<> AuthenticationFlowCallbacksNoOp::OnVerificationLinkSent(std::string) {
  warn();
  return base::finished();
}

}  // namespace sdk
