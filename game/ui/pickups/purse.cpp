#include "game/ui/pickups/purse.h"

#include <limits>

#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"

namespace game {

int32_t RoomInPurse(const ModelRoot& root) {
  if (!root.GameboardModel || !root.LocalPlayerInfo) return std::numeric_limits<int32_t>::max();
  return BuffHelper::GetMaxGold(*root.ProtoDB, root.LocalPlayerInfo->Blob) -
         root.GameboardModel->GetInventoryObservable(PlayerBlob::Inventory_Gold_ID).Value();
}

std::string WordsForEarned(const ModelRoot& root, const std::string& item) {
  const bool full = item == PlayerBlob::Inventory_Gold_ID && RoomInPurse(root) <= 0;
  return full ? "PurseFull_Title" : "CarTapFlyoff_" + item;
}

}  // namespace game
