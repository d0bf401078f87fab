#include "game/ui/pickups/purse.h"

#include <algorithm>
#include <limits>

#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/flyoff.h"

namespace game {

int32_t RoomInPurse(const ModelRoot& root) {
  if (!root.GameboardModel || !root.LocalPlayerInfo) return std::numeric_limits<int32_t>::max();
  return BuffHelper::GetMaxGold(*root.ProtoDB, root.LocalPlayerInfo->Blob) -
         root.GameboardModel->GetInventoryObservable(kCoin).Value();
}

int32_t RoomForGift(const ModelRoot& root) {
  if (!root.GameboardModel || !root.LocalPlayerInfo) return RoomInPurse(root);
  const PlayerBlob& save = root.LocalPlayerInfo->Blob;
  return std::min(RoomInPurse(root), BuffHelper::GetMaxGold(*root.ProtoDB, save) - save.GetInventoryAmount(kCoin));
}

bool FitsIntoPurse(const ModelRoot& root, int32_t gift) {
  const int32_t limit = BuffHelper::GetMaxGold(*root.ProtoDB, root.LocalPlayerInfo->Blob);
  return RoomForGift(root) >= (gift > limit ? limit / 2 : gift);  // a gift larger than the purse must not wait for ever
}

const std::string kEarnedPrefix = "CarTapFlyoff_";

std::string EarnedTextKey(const ModelRoot& root, const std::string& item) {
  const bool full = item == kCoin && RoomInPurse(root) <= 0;
  return full ? "PurseFull_Title" : kEarnedPrefix + item;
}

std::string GiftTextKey(const ModelRoot& root, int32_t coins) {
  return coins > RoomInPurse(root) ? "PurseFull_OnARoof" : kEarnedPrefix + kCoin;
}

void ShowEarned(engine::SceneObject& target, const std::string& words, int32_t amount) {
  const bool isEarned = words.starts_with(kEarnedPrefix);
  if (isEarned || !Flyoff::IsShowing(words))
    SpawnFlyoff<FlyoffTextSimple>(isEarned ? "ui/flyoff" : "ui/refusal", target).Initialize(words, amount);
}

}  // namespace game
