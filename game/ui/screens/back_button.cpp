#include "game/ui/screens/back_button.h"

#include "engine/device/window.h"

namespace game {

void BackButtonStack::OnBackButton() {
  Pressed.raise();
  for (IBackButtonHandler* handler :
       {InputDisablerHandler, OuterToDoListHandler, InnerToDoListHandler, DefaultHandler}) {
    if (handler && handler->OnBackButton()) return;
  }
}

void BackButtonStack::ExitGame() { engine::leaveGame(); }

}  // namespace game
