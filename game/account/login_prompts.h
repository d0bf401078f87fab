// What a login asks the player. The screen for each question sets its callback; without one the answer is no, and the
// player continues as before.
#pragma once

#include "base/tasks/life.h"
#include "sdk/services/authentication/flow_settings.h"
#include "sdk/tasks/task.h"

namespace game {

struct LoginScreens {
  std::function<void(sdk::LoginFlowPtr)> AskEmail, AskNewEmail;  // the latter to replace the player's address
  std::function<void(sdk::AuthCodeFlowPtr)> AskCode;
  std::function<base::Task<base::OptText>()> AskNetworkUser;  // "name/password" at the social network
  std::function<base::Task<bool>(std::string address)> ConfirmCreate;
  // Identity not proven. True: try again; false: start over, which only makes sense if the services know the city.
  std::function<base::Task<bool>(bool isKnown)> TryAgain;
  // This device still knows a login: true to bring its city back, false for a new player.
  std::function<base::Task<bool>()> ConfirmRecovery;
  std::function<base::Task<bool>()> LogIn;  // see ClientPackages::EnsureLoggedIn
  std::function<void()> CaptchaFailed;      // the services have given up after several wrong answers
};

class LoginPrompts final : public LoginScreens, public sdk::AuthenticationFlowCallbacksBase {
 public:
  void ForgetScreens() {
    static_cast<LoginScreens&>(*this) = {};
    askCaptcha_ = nullptr;
  }

  // Cancelled at the end of the game: a later answer would log in with services and settings that no longer exist.
  base::Task<base::OptText> NetworkUser() {
    if (!AskNetworkUser) co_return std::nullopt;
    const auto prompt = AskNetworkUser();
    const base::OptText user = co_await base::within(life_, prompt);
    co_return user;
  }
  void End() { life_.end(); }
  base::Event<> AnswerNeeded;  // a start that waits for the login then continues behind the screen

  // The very first login may need a captcha. It waits for the screen, since without an answer there is no account.
  using CaptchaScreen = std::function<base::Task<base::OptText>(std::string question)>;
  void SetAskCaptcha(CaptchaScreen ask) {
    askCaptcha_ = std::move(ask);
    if (!askCaptcha_ || !pendingCaptcha_) return;
    const auto waiting = std::exchange(pendingCaptcha_, std::nullopt);
    const auto prompt = askCaptcha_(waiting->first);
    prompt.onEnd([answer = waiting->second, prompt] { answer.follow(prompt); });
  }
  base::Task<base::OptText> AskCaptcha(std::string question) {
    if (askCaptcha_) return askCaptcha_(std::move(question));
    pendingCaptcha_.emplace(std::move(question), base::TaskSource<base::OptText>());
    AnswerNeeded.raise();
    return pendingCaptcha_->second.task();
  }

  base::Task<sdk::FrictionlessRecoveryChoice> Recover() {
    using enum sdk::FrictionlessRecoveryChoice;
    if (!ConfirmRecovery) co_return Cancel;
    const auto prompt = ConfirmRecovery();
    co_return co_await prompt.inlined() ? RecoverOrCreateAttached : Cancel;
  }
  void OnPromptUserAccountLogin(sdk::LoginFlowPtr flow) override {
    if (!AskEmail) return flow->Cancel();
    AskEmail(std::move(flow));
  }
  base::Task<sdk::SecurityMethodChoice> OnHandleSecurityChallenge(base::OptText, sdk::SecurityChallengeInfo) override {
    return base::finished(sdk::SecurityMethodChoice::EmailAuth);
  }
  void OnPromptAuthCode(sdk::AuthCodeFlowPtr flow) override {
    AnswerNeeded.raise();
    if (!AskCode) return flow->Cancel();
    AskCode(std::move(flow));
  }
  void OnPromptEmailChange(sdk::LoginFlowPtr flow) override {
    if (!AskNewEmail) return flow->Cancel();
    AskNewEmail(std::move(flow));
  }
  void OnPromptCaptcha(sdk::CaptchaChallengeFlowPtr flow) override {
    flow->Fail(sdk::CaptchaChallengeFlowError::NotSupported);
  }
  base::Task<sdk::ConfirmCreateResult> OnConfirmCreateAccount(std::string address, bool) override {
    if (!ConfirmCreate) co_return sdk::ConfirmCreateResult{};
    const auto prompt = ConfirmCreate(std::move(address));
    const bool isConfirmed = co_await prompt.inlined();
    co_return sdk::ConfirmCreateResult{isConfirmed, std::nullopt};
  }

 private:
  CaptchaScreen askCaptcha_;
  std::optional<std::pair<std::string, base::TaskSource<base::OptText>>> pendingCaptcha_;
  base::Life life_;
};

}  // namespace game
