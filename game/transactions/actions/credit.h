// How items come into the inventory. The reasons differ in three points, and the server knows them all:
//
//                                   capped  not below 0  counted by the running quest
//   earned, tapped                  yes     no           what the balance rose by
//   banked, brought by citizens     yes     no           the whole amount
//   milestones, all daily tasks     yes     no           nothing
//   tasks, minigames, merges        yes     yes          what the balance rose by
//   projects                        no      no           the whole amount
#pragma once

#include <cstdint>
#include <string>

#include "game/transactions/actions/turn.h"

namespace game {

enum class Counted : uint8_t { Nothing, Rise, Amount };

struct CreditRule {
  bool capped;  // coins only
  bool floored;
  Counted counted;
};

inline constexpr CreditRule kEarned{true, false, Counted::Rise};
inline constexpr CreditRule kBanked{true, false, Counted::Amount};
inline constexpr CreditRule kMilestone{true, false, Counted::Nothing};
inline constexpr CreditRule kReward{true, true, Counted::Rise};
inline constexpr CreditRule kProject{false, false, Counted::Amount};

struct Credit {
  int32_t before = 0, after = 0;  // the balance
  int32_t counted = 0;            // what the running quest was told
  int32_t rise() const { return after - before; }
};

// Writes the balance whatever the amount: coins above the cap fall to it.
Credit credit(Turn& turn, const std::string& item, int32_t amount, const CreditRule& rule);

inline constexpr const char* kCoin = "Coin";

}  // namespace game
