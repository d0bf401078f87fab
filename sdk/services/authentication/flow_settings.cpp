/*
 * Answers the requests for player input with a logged warning and a refusal. Flows are cancelled
 * at once, a security challenge ends as a cancelled task and a new account is not confirmed. A
 * sent verification link needs no answer, so that callback finishes normally after the warning.
 */
#include "sdk/services/authentication/flow_settings.h"

#include "sdk/tasks/logging/log.h"

namespace sdk {

static void warn() {
  Log<AuthenticationFlowCallbacksNoOp>::Warn(
      "Implement AuthenticationFlowCallbacksBase and pass to AuthenticationFlowSettings");
}

template <class Flow>
static void refuse(Flow& flow) {
  warn();
  flow.Cancel();
}

void AuthenticationFlowCallbacksNoOp::OnPromptUserAccountLogin(LoginFlowPtr loginFlow) { refuse(*loginFlow); }
void AuthenticationFlowCallbacksNoOp::OnPromptEmailChange(LoginFlowPtr loginFlow) { refuse(*loginFlow); }
void AuthenticationFlowCallbacksNoOp::OnPromptAuthCode(AuthCodeFlowPtr authCodeFlow) { refuse(*authCodeFlow); }
void AuthenticationFlowCallbacksNoOp::OnPromptCaptcha(CaptchaChallengeFlowPtr flow) { refuse(*flow); }
Task<SecurityMethodChoice> AuthenticationFlowCallbacksNoOp::OnHandleSecurityChallenge(base::OptText,
                                                                                      SecurityChallengeInfo) {
  warn();
  return base::cancelled<SecurityMethodChoice>();
}
Task<ConfirmCreateResult> AuthenticationFlowCallbacksNoOp::OnConfirmCreateAccount(std::string, bool) {
  warn();
  // OptIn is an explicit no here, whereas the base class confirms and leaves it empty.
  return base::finished(ConfirmCreateResult{.Confirmed = false, .OptIn = false});
}
Task<> AuthenticationFlowCallbacksNoOp::OnVerificationLinkSent(std::string) {
  warn();
  return base::finished();
}

}  // namespace sdk
