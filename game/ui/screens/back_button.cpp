#include "game/ui/screens/back_button.h"

#include "engine/device/window.h"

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

}  // namespace game
