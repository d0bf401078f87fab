// Screens that open by themselves, under the names of promised controllers.
#pragma once

#include "game/data/definitions/proto_database.h"
#include "game/entry/loading_screen_controller.h"
#include "game/forms/interface_forms.h"
#include "game/shell/content/dlc_system_coordinator.h"
#include "game/shell/model_root.h"
#include "game/social/social_screens.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/loading_transitions.h"
#include "game/ui/screens/save_dialogs.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

struct ExitGameController {
  static void Show() { ShowExitGame(); }
};
struct LocalSaveFailure {
  static void Show() { ShowLocalSaveFailure(); }
};
struct ServerRollback {
  // The call needs its `game::` prefix: without it the name would find this member again and
  // recurse without end.
  static bool IsServerRollbackMessageEnabled(const IProtoDatabase& db) {
    return game::IsServerRollbackMessageEnabled(db);
  }
  // Reads the database through the model root, so the root must exist and its `ProtoDB` must be
  // set.
  static void Show() { ShowServerRollback(*ModelRoot::Instance().ProtoDB); }
};

namespace forms {

using GenericDialogController = SimpleDialog;
// Adds no fields, so passing it on as the base type loses nothing. `KeepMusic` returns the object
// itself, so that it can be chained while the arguments are built.
struct TransitionArgs : game::TransitionArgs {
  TransitionArgs& KeepMusic() { return keepMusic = true, *this; }
};
struct NameSetDialogController {
  static void Show() { RequirePlayerName(); }
};

// The loading screen with a function for each button and each kind of error.
struct LoadingScreenController {
  using Type = game::LoadingScreenController::ButtonType;
  static base::Subscription TryLoadingAnywayClicked(game::LoadingScreenController& s, std::function<void()> handler) {
    return clicked(s, Type::TryLoadingAnyway, std::move(handler));
  }
  static base::Subscription TryDownloadingAFixClicked(game::LoadingScreenController& s, std::function<void()> handler) {
    return clicked(s, Type::TryDownloadingAFix, std::move(handler));
  }
  static base::Subscription TryAgainClicked(game::LoadingScreenController& s, std::function<void()> handler) {
    return clicked(s, Type::TryAgain, std::move(handler));
  }
  // The screen is handed an exception rather than a message, so these cases take the same path as
  // real failures.
  static void ShowOffline(game::LoadingScreenController& screen) { show(screen, OfflineException("")); }
  static void ShowOutOfStorage(game::LoadingScreenController& screen) { show(screen, OutOfStorageException(0)); }
  static void ShowUnauthorizedAccess(game::LoadingScreenController& screen) {
    show(screen, base::IoError(base::IoKind::Denied, ""));
  }
  // Shown as a normal progress message.
  static void ShowTechnicalDifficultiesMessage(game::LoadingScreenController& screen, bool show,
                                               const base::OptText& messageKey = {}) {
    // The key counts only while `show` is true: false with a key still gives "LoadingContent". The
    // bar's present amount is passed back so that the text changes without moving the progress;
    // without a bar it is 0.
    screen.UpdateProgress(show && messageKey ? *messageKey : "LoadingContent",
                          screen.ProgressBar ? screen.ProgressBar->amount() : 0);
  }
  static void ShowTechnicalDifficultiesElements(game::LoadingScreenController& screen, bool show,
                                                bool useFailedAgainMessage, const std::exception_ptr& exception) {
    // Here `show` is the parameter, which hides the private function of that name. When it is
    // false, the exception and the message choice are ignored.
    show ? screen.HandleException(exception, useFailedAgainMessage) : screen.DismissError();
  }

 private:
  // A template, so that the exception pointer holds a copy of the concrete type. Through a base
  // class reference the copy would lose the type that tells one kind of trouble from another.
  template <class E>
  static void show(game::LoadingScreenController& screen, const E& trouble) {
    screen.HandleException(std::make_exception_ptr(trouble));
  }
  static base::Subscription clicked(game::LoadingScreenController& screen, Type type, std::function<void()> handler) {
    // One event reports all buttons, so each handler is wrapped in a filter: a click on `TryAgain`
    // also reaches the wrapper for `TryDownloadingAFix`, which ignores it. The handler must not be
    // empty, since calling an empty `std::function` throws.
    return screen.ButtonClicked.on([type, handler = std::move(handler)](Type button) {
      if (button == type) handler();
    });
  }
};

// Does nothing: the developers' menu is an ordinary screen.
struct DebugMenu {
  static void Open(GameController&) {}
  static void Close() {}
  static void HandleOnGUI() {}
};

}  // namespace forms
}  // namespace game
