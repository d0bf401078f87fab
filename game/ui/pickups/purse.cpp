/*
 * Works out how many coins still fit and picks the text to show over an object. The text for
 * earnings or a gift is chosen first, and ShowEarnings then displays it.
 */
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

// The fuller balance decides: with a limit of 100, 80 on the board and 90 saved, 10 fit.
int32_t Purse::RoomForGift() const { return std::min(Room(), Limit() - blob_.GetInventoryAmount(kCoin)); }

bool Purse::Fits(int32_t gift) const {
  // With a limit of 100, a gift of 250 fits once there is room for 50.
  return RoomForGift() >= (gift > Limit() ? Limit() / 2 : gift);  // a gift larger than the purse must not wait for ever
}

EarningsText Purse::TextForEarnings(const std::string& item, int32_t amount) const {
  const bool isFull = item == kCoin && Room() <= 0;
  return {isFull ? "PurseFull_Title" : "CarTapFlyoff_" + item, amount, isFull};
}

// Stricter than for earnings: a gift is refused even if part of it would fit.
EarningsText Purse::TextForGift(int32_t coins) const {
  const bool isTooMuch = coins > Room();
  return {isTooMuch ? "PurseFull_OnARoof" : "CarTapFlyoff_Coin", coins, isTooMuch};
}

void ShowEarnings(engine::SceneObject& target, const EarningsText& text) {
  if (text.isRefusal && Flyoff::IsShowing(text.textKey)) return;
  SpawnFlyoff<FlyoffTextSimple>(text.isRefusal ? "ui/refusal" : "ui/flyoff", target)
      .Initialize(text.textKey, text.amount);
}

}  // namespace game
