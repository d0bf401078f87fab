/*
 * Shows the state of the content coordinator in a dialog. The getters read the coordinator's
 * current model at each call, so the view model keeps no copy that could grow stale. News comes
 * through two events: Changed makes the bindings read everything again, and Closed closes the
 * screen. The buttons are passed on to the coordinator.
 */
#include "game/entry/content_screen.h"

#include "game/shell/content/content_dialog.h"
#include "game/ui/screens/screen.h"

namespace game {

class DLCDialogViewModel final : public ScreenModel {
 public:
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    // Must come first: the subscriptions below use the coordinator that it takes from the
    // arguments.
    if (!ValidateArguments(models, content_)) return;
    listen(content_->Changed, [this] { NotifyAllPropertiesChanged(); });
    listen(content_->Closed, [this] {
      // The screen is held weakly and may already be gone when the event comes.
      if (const auto screen = Controller.lock()) screen->Close();
    });
    ScreenModel::Initialize(parent, models);
  }

  std::string HeaderLocKey() const { return model().HeaderLocKey(); }
  DLCDialogState State() const { return model().DialogState; }
  bool RestartRequired() const { return model().RestartRequired; }
  std::string ContinueOrRestartButtonLocKey() const { return model().ContinueOrRestartButtonLocKey(); }
  float StorageAmountRequiredMB() const { return model().StorageRequiredMB; }
  float DownloadSizeMB() const { return model().DownloadSizeMB; }
  float DownloadProgressMB() const { return model().DownloadProgressMB; }
  float DownloadProgressPercent() const { return model().DownloadProgressPercent(); }
  int32_t PercentInt() const { return model().PercentInt(); }
  bool IsOnline() const { return model().IsOnline; }
  std::string EndOfContentLocKey() const { return model().EndOfContentLocKey(); }
  std::string OutOfContentLocKey() const { return DLCUIModel::OutOfContentLocKey; }
  std::string RestartRequiredLocKey() const { return DLCUIModel::RestartRequiredLocKey; }
  std::string ExceptionString() const { return model().ExceptionString; }

  // Leaves the screen open; it closes when the coordinator raises Closed.
  void CloseDialog() {
    if (content_) content_->CloseDialog();
  }
  void Restart() {
    if (content_) content_->RestartGame();
  }
  void LaunchHelpPage() {
    if (content_) content_->LaunchHelpPage();
  }

 private:
  // Without a coordinator the getters read a default model, so bindings evaluated before
  // Initialize still get values.
  const DLCUIModel& model() const {
    static const DLCUIModel nothing;
    return content_ ? content_->Model() : nothing;
  }
  DLCUICoordinator* content_ = nullptr;
};

}  // namespace game

BINDABLE(DLCDialogViewModel, ScreenModel, HeaderLocKey, State, RestartRequired, ContinueOrRestartButtonLocKey,
         StorageAmountRequiredMB, DownloadSizeMB, DownloadProgressMB, DownloadProgressPercent, PercentInt, IsOnline,
         EndOfContentLocKey, OutOfContentLocKey, RestartRequiredLocKey, ExceptionString, CloseDialog, Restart,
         LaunchHelpPage);

namespace game {

void ShowContentDialog(DLCUICoordinator& content) {
  ScreenOptions screen{.id = "DLCDialog", .priority = GameController::LOW, .waitsForLessons = true};
  ShowScreen<DLCDialogViewModel>(std::move(screen), [&content](DLCDialogViewModel& model) {
    // Passes the address, not a copy, so the dialog follows the live coordinator and doesn't own
    // it.
    const base::Any models[] = {base::Any(&content)};
    model.Initialize(nullptr, models);
  });
}

void RegisterContentScreen() { engine::registerComponent<DLCDialogViewModel>(); }

}  // namespace game
