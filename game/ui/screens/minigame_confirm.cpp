/*
 * Fills the dialog in which the player agrees to a minigame or backs out. `ShowMinigameConfirm`
 * hands a fill function to `ShowScreen`, and the screen runs it on the view model before the bound
 * properties are refreshed. `Confirm` runs `play` first and closes the screen second.
 */
#include "game/ui/screens/minigame_confirm.h"

#include "game/data/definitions/proto_database.h"
#include "game/data/records/presentation.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/screen.h"

namespace game {

class GenericConfirmDialogViewModel final : public ScreenModel {
 public:
  std::string TitleKey, TextKey, ButtonKey, Icon;
  std::function<void()> play;
  bool ShowIcon() const { return !Icon.empty(); }
  void Confirm() {
    if (play) play();
    Close();
  }
};

}  // namespace game

BINDABLE(GenericConfirmDialogViewModel, ScreenModel, TitleKey, TextKey, ButtonKey, Icon, ShowIcon, Confirm);

namespace game {

void ShowMinigameConfirm(const std::string& minigame, std::function<void()> play) {
  ShowScreen<GenericConfirmDialogViewModel>({"GenericConfirmDialog"}, [=](auto& model) {
    const ModelRoot& root = ModelRoot::Instance();
    const auto* data = root.ProtoDB->GetDataByTypeAndId<ProtoMinigame>(minigame);
    if (!data) return;
    model.TitleKey = minigame + "_ConfirmDialog_Title";
    // The text for a full purse is shared by the minigames. With room above 0, "Fishing" would
    // give "Fishing_ConfirmDialog_Text".
    model.TextKey = root.Purse->Room() > 0 ? minigame + "_ConfirmDialog_Text" : "ConfirmDialog_PurseFull";
    model.ButtonKey = "Play";
    model.Icon = data->Icon;
    model.play = play;
  });
}

void RegisterMinigameConfirm() { engine::registerComponent<GenericConfirmDialogViewModel>(); }

}  // namespace game
