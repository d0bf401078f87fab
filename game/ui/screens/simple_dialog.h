// A title, a sentence and buttons: for everything that the game asks or tells in passing.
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
  std::function<void()> Callback = {};  // once the dialog has gone
};

struct SimpleDialog {
  std::string TextBundle, TitleKey, BodyKey;
  sdk::localization::NamedReplacements TitleTextReplacements = {}, BodyTextReplacements = {};  // "{name}" in them
  std::vector<ButtonParams> Buttons;                                                           // one or two
  int BackButton = -1;  // which of them the back key presses; -1: it only closes
  int32_t Priority = GameController::MAX;
  bool Stays = false;                                   // whatever the player does; buttons call at once
  bool AfterLessons = false;                            // news that a lesson must not brush away
  std::function<void()> Begins = {}, CannotBegin = {};  // one of them, when its turn has come
};
void ShowDialog(SimpleDialog dialog);

}  // namespace game

AUTHORED(ButtonParams, TextBundle, TextKey);
