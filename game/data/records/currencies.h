// What a city earns: coins, and the points of the five books. The order is that in which players see them; the games
// played at neighbours draw by it, too.
#pragma once

#include <string_view>

#include "game/data/records/buff.h"

namespace game {

struct Currency {
  const char* id;
  BuffType collectsItself;  // with this gift nobody needs to tap for it
};

inline constexpr Currency kCurrencies[] = {
    {"Coin", BuffType::AUTO_COLLECT_COINS},       {"EPYellow", BuffType::AUTO_COLLECT_EP_YELLOW},
    {"EPGreen", BuffType::AUTO_COLLECT_EP_GREEN}, {"EPViolet", BuffType::AUTO_COLLECT_EP_VIOLET},
    {"EPPink", BuffType::AUTO_COLLECT_EP_PINK},   {"EPWhite", BuffType::AUTO_COLLECT_EP_WHITE}};

// None: an item that the city does not earn.
constexpr const Currency* findCurrency(std::string_view id) {
  for (const Currency& one : kCurrencies) {
    if (one.id == id) return &one;
  }
  return nullptr;
}

}  // namespace game
