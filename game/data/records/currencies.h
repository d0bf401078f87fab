// The currencies a city earns: coins, and the points of the five books. This is the order in which players see them,
// and the minigames at neighbours draw by it, so it must not change.
#pragma once

#include <string_view>

#include "game/data/records/buff.h"

namespace game {

inline constexpr const char* kCoin = "Coin";

struct Currency {
  const char* id;
  BuffType autoCollectBuff;  // the buff that collects it without a tap
};

inline constexpr Currency kCurrencies[] = {
    {kCoin, BuffType::AUTO_COLLECT_COINS},        {"EPYellow", BuffType::AUTO_COLLECT_EP_YELLOW},
    {"EPGreen", BuffType::AUTO_COLLECT_EP_GREEN}, {"EPViolet", BuffType::AUTO_COLLECT_EP_VIOLET},
    {"EPPink", BuffType::AUTO_COLLECT_EP_PINK},   {"EPWhite", BuffType::AUTO_COLLECT_EP_WHITE}};

// Null for items that a city does not earn.
constexpr const Currency* FindCurrency(std::string_view id) {
  for (const Currency& currency : kCurrencies) {
    if (currency.id == id) return &currency;
  }
  return nullptr;
}

}  // namespace game
