// The page on which the social network asks for user and password.
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/text_entry.h"
#include "sdk/services/authentication/network_stand_in.h"

namespace game {

class NetworkLoginViewModel final : public EntryViewModel {
 public:
  engine::Ref<engine::TextField> User;  // the inherited field takes the password

  std::string BodyLocKey() const { return LocalEmailCode() ? "Network_Home" : "Network_Text"; }
  void OnConfirmPressed() {
    // A missing field, or a user made up only of spaces, is ignored without a hint.
    if (!User || !InputField || base::trim(User->text()).empty()) return;
    // The raw text is measured in bytes, spaces included. A password that is too short leaves the
    // dialog open with the hint.
    if (InputField->text().size() < sdk::FacebookWrapperStandIn::ShortestPassword) return showError("ShortPassword");
    // Only the user is trimmed: " Ann " with "secret12" gives "Ann/secret12".
    // Accounts::askNetworkUser takes the name for its question from the text before the first
    // slash.
    Answer(std::string(base::trim(User->text())) + "/" + InputField->text());
  }
  void OnCloseClicked() { Answer(std::nullopt); }

 private:
  std::string TextPrefix() const override { return "Network"; }
  std::span<const std::string_view> ErrorNames() const override {
    // GetErrorState counts from 1 in this list, so this hint is state 1 and 0 still means none.
    static constexpr std::string_view names[] = {"ShortPassword"};
    return names;
  }
};

base::Task<base::OptText> AskNetworkUser() {
  return Ask<NetworkLoginViewModel>("network_login", std::nullopt, {}, GameController::SUPERMAX);
}

}  // namespace game

BINDABLE(NetworkLoginViewModel, EntryViewModel, User, BodyLocKey, OnConfirmPressed, OnCloseClicked);

namespace game {

void RegisterNetworkLogin() { engine::registerComponent<NetworkLoginViewModel>(); }

}  // namespace game
