/*
 * Runs a captcha as a conversation between a web page and the player. `CaptchaView` starts
 * `runCaptcha`, which loads the page, takes the question from it, waits for the player's answer
 * and posts it to the same address. A wrong answer starts another round with a freshly loaded
 * page. The result goes to `sendAnswer`, which passes it on under the callback id.
 */
#include "game/account/captcha_view.h"

#include "base/data/json.h"
#include "game/account/login_prompts.h"
#include "game/shell/translate.h"
#include "sdk/device/plugin_callback_bridge.h"
#include "sdk/net/web_client.h"

namespace game {

using base::Value;

namespace {

// The captcha question: the page's label text.
base::OptText questionIn(const sdk::WebResult& page) {
  static constexpr std::string_view begin = "<label>";
  const std::string text = page.IsSuccessful() ? page.Response->Text.value_or("") : "";
  const size_t found = text.find(begin);
  if (found == std::string::npos) return std::nullopt;
  const size_t from = found + begin.size();
  // "<label> What is 2+3? </label>" gives "What is 2+3?". If no "<" follows, the count is so large
  // that substr takes the rest of the text.
  return std::string(base::trim(text.substr(from, text.find('<', from) - from)));
}

void sendAnswer(const std::string& callbackId, sdk::CaptchaChallengeFlowError error, const std::string& token = {}) {
  // A token means status 0, whatever error was passed. That is why a successful reply can pass
  // `Internal`: it counts only if the reply holds no token.
  const Value data = Value::map({{"status", token.empty() ? static_cast<int32_t>(error) : 0}, {"token", token}});
  sdk::PluginCallbackBridge::Instance().InvokeCallback(
      base::writeJson(Value::map({{"callbackId", callbackId}, {"data", data}})));
}

base::Task<sdk::WebResult> requestPage(sdk::WebClientBase& web, sdk::WebMethod method, const std::string& url,
                                       base::OptText body = {}) {
  const auto request = web.CreateRequest(method, url, std::move(body));
  if (!request) throw base::BadOperation("There is no address for the captcha.");
  return request->Send();
}

// The parameters are values because the coroutine outlives the call that starts it. The weak
// pointer keeps a waiting question from holding the prompts alive.
base::Task<> runCaptcha(std::weak_ptr<LoginPrompts> prompts, std::shared_ptr<sdk::WebClientBase> web,
                        std::string callbackId, std::string url) {
  using Error = sdk::CaptchaChallengeFlowError;
  try {
    for (bool wasWrong = false;;) {
      const auto loading = requestPage(*web, sdk::WebMethod::Get, url);
      const sdk::WebResult page = co_await loading;
      base::OptText question = questionIn(page);
      if (!question) {
        const auto asker = wasWrong && page.Response ? prompts.lock() : nullptr;  // no response: the connection is lost
        if (asker && asker->CaptchaFailed) asker->CaptchaFailed();
        co_return sendAnswer(callbackId, Error::Network);
      }
      if (wasWrong) question = T("Dialogs", "Captcha_Again", {{"question", base::Any(*question)}});
      base::Task<base::OptText> prompt;
      if (const auto asker = prompts.lock()) prompt = asker->AskCaptcha(*question);
      if (!prompt) co_return;  // the game has ended
      const base::OptText answer = co_await prompt;
      if (!answer) co_return sendAnswer(callbackId, Error::Cancel);
      const auto request = requestPage(*web, sdk::WebMethod::Post, url, "answer=" + std::string(base::trim(*answer)));
      const sdk::WebResult reply = co_await request;
      if (reply.IsSuccessful())
        co_return sendAnswer(callbackId, Error::Internal,
                             std::string(base::parseJson(reply.Response->Text.value_or(""))["token"].asText()));
      // After other failures the loop also goes on, but the question is then asked without the
      // words for a wrong answer.
      wasWrong = reply.Response && reply.Response->Status == 403;  // ask again, as long as the page exists
    }
  } catch (const base::Error&) {
    sendAnswer(callbackId, Error::Internal);
  }
}

}  // namespace

std::function<bool(const std::string& callbackId, const std::string& url)> CaptchaView(
    std::shared_ptr<LoginPrompts> prompts, std::function<std::shared_ptr<sdk::WebClientBase>()> web) {
  return [prompts, web](const std::string& callbackId, const std::string& url) {
    sdk::LogExceptions(runCaptcha(prompts, web(), callbackId, url));
    // Only says that the captcha has been taken on; the answer comes later through the callback.
    return true;
  };
}

}  // namespace game
