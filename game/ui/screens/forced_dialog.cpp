// News with one button. The callback runs when the player leaves it, by the button or the back key.
#include "game/ui/screens/forced_dialog.h"

#include "game/ui/screens/screen.h"

namespace game {

class GenericForcedDialogViewModel final : public ScreenModel {
 public:
  std::string TitleKey, TextKey, ButtonKey, Icon;
  bool ShowIcon() const { return !Icon.empty(); }
  void Confirm() { Close(); }
};

namespace {
class ForcedDialog final : public Screen<GenericForcedDialogViewModel> {
 public:
  ForcedDialog(std::function<void()> callback, Fill fill)
      : Screen({"GenericForcedDialog", MID}, std::move(fill)), callback_(std::move(callback)) {}
  bool OnBackButton() override {  // calls back at once, while it is still closing
    const bool wasHandled = Screen::OnBackButton();
    if (const auto callback = std::exchange(callback_, nullptr)) callback();
    return wasHandled;
  }

 private:
  std::function<void()> callback_;
};
}  // namespace

}  // namespace game

BINDABLE(GenericForcedDialogViewModel, ScreenModel, TitleKey, TextKey, ButtonKey, Icon, ShowIcon, Confirm);

namespace game {

void ShowForcedDialog(std::function<void()> callback, std::string title, std::string text, std::string button,
                      std::string icon) {
  ToDoList::Instance().Add(std::make_shared<ForcedDialog>(std::move(callback), [=](auto& model) {
    model.TitleKey = title;
    model.TextKey = text;
    model.ButtonKey = button;
    model.Icon = icon;
  }));
}

void RegisterForcedDialog() { engine::registerComponent<GenericForcedDialogViewModel>(); }

}  // namespace game
