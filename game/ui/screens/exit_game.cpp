#include "game/ui/screens/exit_game.h"

#include "game/ui/screens/back_button.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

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
