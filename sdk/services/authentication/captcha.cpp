#include "sdk/services/authentication/captcha.h"

#include "sdk/core/collections_util.h"
#include "sdk/tasks/task.h"

namespace sdk {

using CaptchaLog = Log<CaptchaChallengeFlowHandler>;

Task<CaptchaResult> CaptchaChallengeFlowHandler::BeginCaptchaFlow(const std::string& url) {
  if (!view_.Display || !view_.Callbacks) {
    CaptchaLog::Info("This device has no view for a captcha.");
    return base::finished(CaptchaResult::Error(CaptchaChallengeFlowError::NotSupported));
  }
  if (open_ && !open_->task().ended()) {
    CaptchaLog::Info("A captcha is open already; its answer serves both.");
    return open_->task();
  }
  open_.emplace();
  const std::string page =
      url + (url.find('?') == std::string::npos ? "?" : "&") + "platform=android&engine=kiln&auth-version=3.1.0";
  const std::string id = view_.Callbacks->RegisterPluginCallback(
      [source = *open_](const PluginCallbackResult& native) {
        if (!source.tryDone(ResultOf(native)))
          CaptchaLog::Warn("Unable to set the result for the native Captcha Task, has it already ran to completion?");
      },
      false);
  const Task<CaptchaResult> answer = open_->task();
  view_.Display(id, page);
  return answer;
}

CaptchaResult CaptchaChallengeFlowHandler::ResultOf(const PluginCallbackResult& native) {
  const base::Value data = native.DataAsDictionary();
  const int32_t status = CollectionsUtil::GetNullableInt(data, "status").value_or(-1);
  if (status == 0) {
    const base::Value& token = data["token"];
    return CaptchaResult::Success(token.isText() ? std::string(token.asText()) : "");
  }
  const auto error = static_cast<CaptchaChallengeFlowError>(status);
  if (!base::isDeclared(error)) return CaptchaResult::Error(CaptchaChallengeFlowError::Internal, "Unknown status code");
  return CaptchaResult::Error(error, native.Error());
}

AuthenticationFlowCallbacksCaptchaDecorator::AuthenticationFlowCallbacksCaptchaDecorator(FlowCallbacksPtr inner,
                                                                                         CaptchaHandlerFactory factory)
    : inner_(std::move(inner)),
      factory_(factory ? std::move(factory) : [] { return std::make_shared<CaptchaChallengeFlowHandler>(); }) {}

void AuthenticationFlowCallbacksCaptchaDecorator::OnPromptCaptcha(CaptchaChallengeFlowPtr flow) {
  const auto handler = factory_();
  const Task<CaptchaResult> answer = handler->BeginCaptchaFlow(flow->CaptchaUrl());
  answer.onEnd([handler, flow, answer] {
    if (!answer.done()) {  // the login must not wait for a view that broke
      (void)answer.errors();
      return flow->Fail(CaptchaChallengeFlowError::Internal);
    }
    const CaptchaResult& result = answer.value();
    if (result.IsSuccessful()) {
      flow->CompleteChallenge(result.SuccessValue());
    } else if (result.ErrorInfo()->Error == CaptchaChallengeFlowError::Cancel) {
      flow->Cancel();
    } else {
      flow->Fail(result.ErrorInfo()->Error);
    }
  });
}

}  // namespace sdk
