// The page on which the social network asks who somebody is.
#include "engine/ui/widgets/text_field.h"
#include "game/social/accounts/question.h"
#include "game/social/accounts/show.h"

namespace game {

class NetworkLoginViewModel final : public QuestionModel<base::OptText> {
 public:
  engine::Ref<engine::TextField> User, Password;

  std::string BodyLocKey() const { return PostAtHome() ? "Network_Home" : "Network_Text"; }
  void OnConfirmPressed() {
    if (!User || !Password || base::trim(User->text()).empty() || Password->text().empty()) return;
    Answer(std::string(base::trim(User->text())) + "/" + Password->text());
  }
  void OnCloseClicked() { Answer(std::nullopt); }
};

base::Task<base::OptText> AskNetworkUser() {
  return Ask<NetworkLoginViewModel>("network_login", std::nullopt, {}, GameController::SUPERMAX);
}

}  // namespace game

BINDABLE(NetworkLoginViewModel, ScreenModel, User, Password, BodyLocKey, OnConfirmPressed, OnCloseClicked);

namespace game {

void registerNetworkLogin() { engine::registerComponent<NetworkLoginViewModel>(); }

}  // namespace game
