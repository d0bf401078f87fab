// A title, a sentence and buttons, for simple questions and news.
//
//   ShowDialog({.TextBundle = "MainScreen", .TitleKey = "ExitGameConfirmationTitle", .BodyKey = "...",
//               .Buttons = {{"MainScreen", "ExitGameConfirmButton", leave}, {"MainScreen", "ExitGameCancelButton"}},
//               .BackButton = 1});
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "game/shell/bindable.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/localization/translator.h"

namespace game {

struct ButtonParams {
  std::string TextBundle, TextKey;
  std::function<void()> Callback = {};  // once the dialog is gone
};

struct SimpleDialog {
  std::string TextBundle, TitleKey, BodyKey;
  sdk::localization::NamedReplacements TitleTextReplacements = {}, BodyTextReplacements = {};  // for "{name}"
  std::vector<ButtonParams> Buttons;                                                           // one or two
  int BackButton = -1;  // the button that the back key presses; -1: it only closes
  int32_t Priority = GameController::MAX;
  bool StaysOpen = false;                              // the player can't close it; buttons call back at once
  bool WaitsForLessons = false;                        // a running lesson would otherwise drop it
  std::function<void()> OnShown = {}, OnDropped = {};  // one of them is called when its turn comes
};
void ShowDialog(SimpleDialog dialog);

}  // namespace game

AUTHORED(ButtonParams, TextBundle, TextKey);
