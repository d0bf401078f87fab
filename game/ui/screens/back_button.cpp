#include "game/ui/screens/back_button.h"

#include "engine/device/window.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

void BackButtonStack::OnBackButton() {
  Pressed.raise();
  using Stack = BackButtonStack;
  for (const auto slot : {&Stack::InputDisablerHandler, &Stack::OuterToDoListHandler, &Stack::InnerToDoListHandler,
                          &Stack::DefaultHandler}) {
    IBackButtonHandler* const handler = this->*slot;  // only now, as the one before it may have ended it
    if (handler && handler->OnBackButton()) return;
  }
}

void BackButtonStack::ExitGame() { engine::leaveGame(); }

void ShowExitGame() {
  ShowDialog({.TextBundle = "MainScreen",
              .TitleKey = "ExitGameConfirmationTitle",
              .BodyKey = "ExitGameConfirmationBody",
              .Buttons = {{"MainScreen", "ExitGameConfirmButton", BackButtonStack::ExitGame},
                          {"MainScreen", "ExitGameCancelButton"}},
              .BackButton = 1,
              .Priority = GameController::EXITGAME,
              .OnDropped = [] {
                // An open lesson drops the question. Without one, it could not be shown, and the player must still get
                // out.
                if (!ToDoList::OuterInstance().Controller()) BackButtonStack::ExitGame();
              }});
}

}  // namespace game
