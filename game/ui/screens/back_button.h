// The back key of the device. Handlers are asked in turn until one handles it: the screen on top closes; in the open
// city the game asks whether to leave.
#pragma once

#include "base/data/event.h"

namespace game {

class IBackButtonHandler {
 public:
  virtual ~IBackButtonHandler() = default;
  virtual bool OnBackButton() = 0;  // true: handled
};

class BackButtonStack {
 public:
  IBackButtonHandler* InputDisablerHandler = nullptr;
  IBackButtonHandler* OuterToDoListHandler = nullptr;
  IBackButtonHandler* InnerToDoListHandler = nullptr;
  IBackButtonHandler* DefaultHandler = nullptr;
  base::Event<> Pressed;  // every time
  // No screen is open: if something in the city is, its owner closes it and sets true.
  base::Event<bool&> PressedInCity;

  void OnBackButton();
  static void ExitGame();  // on a phone: to the home screen; the game keeps sleeping in the background
};

void ShowExitGame();  // asks whether to leave; for the back key in the open city

}  // namespace game
