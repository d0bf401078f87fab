/*
 * Asks for a name on a screen that closes once the name is accepted. `AskForName` queues a
 * `NameDialog`, which copies the question into the view model. `OnSubmit` has the text judged in
 * the background, and `acceptOrRefuse` then either marks it as refused or passes it on.
 */
#include "game/play/hud/name_dialog.h"

#include "engine/ui/widgets/text_field.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/ui/screens/screen.h"

namespace game {

class NameChangeViewModel final : public ScreenModel {
 public:
  NameQuestion question;
  engine::Ref<engine::TextField> Input;

  bool IsInputValid() const { return Input && !Input->text().empty(); }
  bool IsRefused() const { return isRefused_; }  // the name is not allowed

  void onStarted() override {
    if (!Input) return;
    if (Input->text().empty()) Input->setText(question.currentName);
    listen(Input->edited, [this] { OnInputChanged(); });
    OnInputChanged();
  }
  void OnInputChanged() {
    // Any edit withdraws the last refusal.
    SetProperty(isRefused_, false, "IsRefused");
    NotifyPropertyChanged("IsInputValid");
  }
  void OnSubmit() {
    // A second tap during a check must not start another one.
    if (!Input || isChecking_) return;
    const std::string name = Input->text();
    // `IsInputValid` counts spaces as text, so a name of spaces alone gets this far and is cleared
    // here.
    if (base::trim(name).empty()) {
      Input->setText("");
      return OnInputChanged();
    }
    isChecking_ = true;
    const auto judging = ChangeNameHelper::ValidateName(ModelRoot::Instance().TransactionContext, question.category,
                                                        name, PlayersCulture().language(), life_);
    judging.onEnd([self = engine::Ref<NameChangeViewModel>(this), judging, name] {
      // Only a completed check that says no refuses the name; if the check itself fails, the name
      // is accepted.
      if (self) self->acceptOrRefuse(name, judging.succeeded() && !judging.value()->IsSuccess());
    });
  }
  void CloseDialog() { Close(); }

 private:
  void acceptOrRefuse(const std::string& name, bool isRefused) {
    isChecking_ = false;
    // The screen stays open for another try.
    if (isRefused) return SetProperty(isRefused_, true, "IsRefused");
    // Must be set, as calling an empty `std::function` throws. It runs before the screen closes.
    question.accepted(name);
    if (const auto screen = Controller.lock()) screen->Close();
  }
  bool isChecking_ = false, isRefused_ = false;
  base::Life life_;
};

namespace {

class NameDialog final : public Screen<NameChangeViewModel> {
 public:
  explicit NameDialog(const NameQuestion& question)
      : Screen({question.screen, HIGH, question.closed},
               [question](NameChangeViewModel& model) { model.question = question; }),
        isRequired_(question.isRequired) {}
  bool OnBackButton() override { return !isRequired_ && Screen::OnBackButton(); }

 private:
  const bool isRequired_;
};

}  // namespace

void AskForName(const NameQuestion& question) { ToDoList::Instance().Add(std::make_shared<NameDialog>(question)); }

}  // namespace game

BINDABLE(NameChangeViewModel, ScreenModel, Input, IsInputValid, IsRefused, OnInputChanged, OnSubmit, CloseDialog);

namespace game {

void RegisterNameDialog() { engine::registerComponent<NameChangeViewModel>(); }

}  // namespace game
