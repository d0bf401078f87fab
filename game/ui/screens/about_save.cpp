// What has become of the player's city, where he should know it before he plays on.
#include "game/ui/screens/show.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

// The single button carries no action, so this dialog only informs; nothing here touches the save.
void ShowSaveMended() {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "SaveMended_Title",
              .BodyKey = "SaveMended_Text",
              .Buttons = {{"Dialogs", "Okay"}},
              .AfterLessons = true});
}

void ShowSaveLost() {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "SaveLost_Title",
              .BodyKey = "SaveLost_Text",
              .Buttons = {{"Dialogs", "Okay"}},
              .AfterLessons = true});
}

// Only the second button receives `logInAnew`, so the callback runs for that answer alone.
// `BackButton` names button 0, `AccountLost_Later`, so the back key puts the decision off.
void ShowAccountLost(std::function<void()> logInAnew) {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "AccountLost_Title",
              .BodyKey = "AccountLost_Text",
              .Buttons = {{"Dialogs", "AccountLost_Later"}, {"Dialogs", "AccountLost_Anew", std::move(logInAnew)}},
              .BackButton = 0,
              .AfterLessons = true});
}

}  // namespace game
