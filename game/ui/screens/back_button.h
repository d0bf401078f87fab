// The back key of the device. It asks one after the other, until somebody has an answer: the screen on top closes, and
// in the open city the game asks whether to leave.
#pragma once

#include "base/data/event.h"

namespace game {

class IBackButtonHandler {
 public:
  virtual ~IBackButtonHandler() = default;
  virtual bool OnBackButton() = 0;  // true: this was its answer
};

class BackButtonStack {
 public:
  IBackButtonHandler* InputDisablerHandler = nullptr;
  IBackButtonHandler* OuterToDoListHandler = nullptr;
  IBackButtonHandler* InnerToDoListHandler = nullptr;
  IBackButtonHandler* DefaultHandler = nullptr;
  base::Event<> Pressed;      // each time
  base::Event<bool&> InCity;  // no screen is up: whoever has opened something in the city closes it, and says true

  void OnBackButton();
  static void ExitGame();  // on a phone to its home screen, where the game goes on sleeping
};

}  // namespace game
