#include "game/ui/pickups/purse.h"

#include <algorithm>

#include "game/city/board/board_wallet.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"
#include "game/ui/pickups/flyoff.h"

namespace game {

int32_t Purse::Limit() const { return BuffHelper::GetMaxGold(*blob_.ProtoDB(), blob_); }

int32_t Purse::Room() const { return Limit() - board_.GetInventoryObservable(kCoin).Value(); }

int32_t Purse::RoomForGift() const { return std::min(Room(), Limit() - blob_.GetInventoryAmount(kCoin)); }

bool Purse::Fits(int32_t gift) const {
  return RoomForGift() >= (gift > Limit() ? Limit() / 2 : gift);  // a gift larger than the purse must not wait for ever
}

const std::string kEarnedPrefix = "CarTapFlyoff_";

std::string Purse::EarnedTextKey(const std::string& item) const {
  const bool isFull = item == kCoin && Room() <= 0;
  return isFull ? "PurseFull_Title" : kEarnedPrefix + item;
}

std::string Purse::GiftTextKey(int32_t coins) const {
  return coins > Room() ? "PurseFull_OnARoof" : kEarnedPrefix + kCoin;
}

void ShowEarned(engine::SceneObject& target, const std::string& words, int32_t amount) {
  const bool isEarned = words.starts_with(kEarnedPrefix);
  if (isEarned || !Flyoff::IsShowing(words))
    SpawnFlyoff<FlyoffTextSimple>(isEarned ? "ui/flyoff" : "ui/refusal", target).Initialize(words, amount);
}

}  // namespace game
