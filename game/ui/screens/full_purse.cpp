/*
 * Checks a gift of coins against the purse and explains a refusal in a dialog.
 */
#include "game/ui/screens/full_purse.h"

#include "base/text/format.h"
#include "game/shell/translate.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

bool TellIfPurseFull(const Purse& purse, int32_t coins) {
  if (purse.Fits(coins)) return false;
  // A refused gift of 50 gets `PurseSmall_Title` while there is room for 30, and `PurseFull_Title`
  // when the room is 0.
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = purse.Room() > 0 ? "PurseSmall_Title" : "PurseFull_Title",
              .BodyKey = "PurseFull_Body",
              .BodyTextReplacements = {{"num", base::Any(base::format(PlayersCulture(), "{0:N0}", coins))}},
              .Buttons = {{"Dialogs", "Okay"}},
              .BackButton = 0});
  return true;
}

}  // namespace game
