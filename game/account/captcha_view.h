// The view for captchas that this machine lacks: it reads the question out of the page, has the player asked, and
// answers as the plugin of a phone would.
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
