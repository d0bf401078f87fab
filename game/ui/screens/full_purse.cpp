// A purse that is full takes nothing. Whoever gives something asks here first: then it waits, and the player learns
// why.
#include "base/text/format.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/words.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/show.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

bool ShowPurseFullFor(int32_t coins) {
  const ModelRoot& root = ModelRoot::Instance();
  const int32_t most = BuffHelper::GetMaxGold(*root.ProtoDB, root.LocalPlayerInfo->Blob);
  // The counter may stand still, while an earlier gift flies to it.
  const int32_t room =
      std::min(RoomInPurse(root), most - root.LocalPlayerInfo->Blob.GetInventoryAmount(PlayerBlob::Inventory_Gold_ID));
  // What is larger than the whole purse must not wait for ever.
  if (room >= (coins > most ? most / 2 : coins)) return false;
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "PurseFull_Title",
              .BodyKey = "PurseFull_Body",
              .BodyTextReplacements = {{"num", base::Any(base::format(playersCulture(), "{0:N0}", coins))}},
              .Buttons = {{"Dialogs", "Okay"}},
              .BackButton = 0});
  return true;
}

}  // namespace game
