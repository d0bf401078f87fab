// Asks the question of a captcha page in a dialog of the game.
#include "engine/ui/widgets/text_field.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/question.h"

namespace game {

class CaptchaViewModel final : public QuestionModel<base::OptText> {
 public:
  engine::Ref<engine::TextField> Input;
  std::string question;

  std::string Question() const { return question; }
  void OnConfirmPressed() {
    if (Input && !base::trim(Input->text()).empty()) Answer(std::string(base::trim(Input->text())));
  }
  void OnCloseClicked() { Answer(std::nullopt); }
};

base::Task<base::OptText> AskCaptcha(std::string question) {
  return Ask<CaptchaViewModel>(
      "captcha", std::nullopt,
      [question = std::move(question)](CaptchaViewModel& model) {
        model.question = question;
        model.NotifyAllPropertiesChanged();
      },
      GameController::SUPERMAX + 2);  // the login may be in the way of whatever is open, also for a suspended player
}

}  // namespace game

BINDABLE(CaptchaViewModel, ScreenModel, Input, Question, OnConfirmPressed, OnCloseClicked);

namespace game {

void RegisterCaptcha() { engine::registerComponent<CaptchaViewModel>(); }

}  // namespace game
