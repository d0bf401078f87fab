// Shows captchas on machines without a native view: reads the question from the page, asks the player, and answers like
// a phone's plugin.
#pragma once

#include <functional>
#include <memory>
#include <string>

namespace sdk {
class WebClientBase;
}

namespace game {

class LoginPrompts;

// For `ZarediVireveSettings::CaptchaView`. `web` is called at the first question, as the client comes with the SDK.
std::function<bool(const std::string& callbackId, const std::string& url)> CaptchaView(
    std::shared_ptr<LoginPrompts> prompts, std::function<std::shared_ptr<sdk::WebClientBase>()> web);

}  // namespace game
