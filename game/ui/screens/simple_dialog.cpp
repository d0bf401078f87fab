/*
 * Turns a plain `SimpleDialog` description into a screen. `ShowDialog` passes on the options and a
 * setup function that copies the description into the view model, from which the getters then
 * read. Button clicks end in `press`, which hands the callback to `Close`, or calls it at once if
 * the dialog stays open.
 */
#include "game/ui/screens/simple_dialog.h"

#include "game/shell/translate.h"
#include "game/ui/screens/screen.h"

namespace game {

class GenericDialogViewModel final : public ScreenModel, public IBackButtonHandler {
 public:
  SimpleDialog dialog;

  std::string GetTitleText() const { return text(dialog.TextBundle, dialog.TitleKey, dialog.TitleTextReplacements); }
  std::string GetBodyText() const { return text(dialog.TextBundle, dialog.BodyKey, dialog.BodyTextReplacements); }
  int32_t GetNumButtons() const { return static_cast<int32_t>(dialog.Buttons.size()); }
  std::vector<ButtonParams> GetButtonData() const { return dialog.Buttons; }
  std::vector<std::string> GetButtonText() const {
    std::vector<std::string> texts;
    for (const ButtonParams& button : dialog.Buttons) texts.push_back(text(button.TextBundle, button.TextKey));
    return texts;
  }
  void OnButton1Clicked() { press(0); }
  void OnButton2Clicked() { press(1); }
  void OnCloseButton() { OnBackButton(); }
  // A dialog that stays open swallows the back key without pressing anything. With `BackButton` at
  // -1, `press` finds no such button and answers false.
  bool OnBackButton() override { return dialog.StaysOpen || press(dialog.BackButton); }

 private:
  static std::string text(const std::string& bundle, const std::string& key,
                          const sdk::localization::NamedReplacements& words = {}) {
    // Leaving out a key gives an empty text instead of a lookup, so a dialog can do without a
    // title.
    return bundle.empty() || key.empty() ? std::string() : T(bundle, key, words);
  }
  bool press(int button) {
    const auto screen = Controller.lock();
    // Stops clicks that come after the controller is gone, and buttons that don't exist: with one
    // button, index 1 fails as 1 >= 1.
    if (!screen || button < 0 || button >= GetNumButtons()) return false;
    const auto& callback = dialog.Buttons[static_cast<size_t>(button)].Callback;
    if (dialog.StaysOpen) {
      if (callback) callback();
      return true;
    }
    screen->Close(callback);
    return true;
  }
};

}  // namespace game

BINDABLE(GenericDialogViewModel, ScreenModel, GetTitleText, GetBodyText, GetNumButtons, GetButtonData, GetButtonText,
         OnButton1Clicked, OnButton2Clicked, OnCloseButton);

namespace game {

void ShowDialog(SimpleDialog dialog) {
  ScreenOptions screen{.id = "GenericDialog", .priority = dialog.Priority, .waitsForLessons = dialog.WaitsForLessons};
  // Both functions share this flag, so `onClosed` can tell a dialog that was shown from one that
  // was dropped.
  const auto wasShown = std::make_shared<bool>(false);
  if (dialog.OnDropped) {
    // `OnDropped` is copied here, before `dialog` is moved into the setup function below.
    screen.onClosed = [wasShown, onDropped = dialog.OnDropped] {
      if (!*wasShown) onDropped();
    };
  }
  ShowScreen<GenericDialogViewModel>(std::move(screen), [wasShown, dialog = std::move(dialog)](auto& model) {
    *wasShown = true;
    model.dialog = dialog;
    if (dialog.OnShown) dialog.OnShown();
  });
}

void RegisterSimpleDialog() { engine::registerComponent<GenericDialogViewModel>(); }

}  // namespace game
