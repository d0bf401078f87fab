#include "sdk/services/authentication/captcha.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/native_plugins.h"
#include "sdk/tasks/task.h"

namespace sdk {

using CaptchaLog = Log<CaptchaChallengeFlowHandler>;

NativeCaptchaView NativeCaptchaView::OfPlatform(PluginCallbacks& callbacks) {
  const auto adapter = std::make_shared<NativeObjectPtr>();  // lives as long as its view
  return {[adapter](const std::string& id, const std::string& url) {
            *adapter = NativePlugins::Current().Create(Adapter, {std::string("PluginCallbackBridge"), id});
            CallNative(*adapter, "DisplayCaptcha", {url});
            return *adapter != nullptr;
          },
          &callbacks};
}

Task<CaptchaResult> CaptchaChallengeFlowHandler::BeginCaptchaFlow(const std::string& url) {
  const auto notSupported = [] {
    CaptchaLog::Info("CaptchaViewControllerNoOp: GetCaptchaToken");
    return base::finished(CaptchaResult::Error(CaptchaChallengeFlowError::NotSupported));
  };
  if (!view_.Display || !view_.Callbacks) return notSupported();
  if (answerSource_ && !answerSource_->task().ended()) {
    CaptchaLog::Info("nativeTaskCompletionSource hasn't ran to completion, returning existing instance.");
    return answerSource_->task();
  }
  answerSource_.emplace();
  const size_t fragment = std::min(url.find('#'), url.size());
  std::string page = url.substr(0, fragment);
  page += page.find('?') == std::string::npos ? "?" : "&";
  page += "platform=android&engine=kiln&auth-version=3.1.0" + url.substr(fragment);
  const std::string id = view_.Callbacks->RegisterPluginCallback(
      [source = *answerSource_](const PluginCallbackResult& native) {
        CaptchaLog::Trace("Received native Captcha complete callback");
        if (!source.tryDone(ResultOf(native)))
          CaptchaLog::Warn("Unable to set the result for the native Captcha Task, has it already ran to completion?");
      },
      false);
  const Task<CaptchaResult> answer = answerSource_->task();
  CaptchaLog::Trace(
      "Calling into native methods for displaying the captcha view controller, gameObjectName:{0}, callbackId:{1} "
      "uri:{2}",
      "PluginCallbackBridge", id, page);
  if (view_.Display(id, page)) return answer;
  view_.Callbacks->UnregisterCallback(id);
  answerSource_.reset();
  return notSupported();
}

CaptchaResult CaptchaChallengeFlowHandler::ResultOf(const PluginCallbackResult& native) {
  const base::Value data = native.DataAsDictionary();
  const int32_t status = CollectionsUtil::GetNullableInt(data, "status").value_or(-1);
  if (status == 0) {
    const base::Value& token = data["token"];
    return CaptchaResult::Success(token.isText() ? std::string(token.asText()) : "");
  }
  const auto error = static_cast<CaptchaChallengeFlowError>(status);
  if (!base::isDeclared(error)) {
    return CaptchaResult::Error(CaptchaChallengeFlowError::Internal, "Unknown status code");
  }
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
    if (!answer.succeeded()) {  // the login must not wait for a view that broke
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
