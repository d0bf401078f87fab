// Adds items to the inventory. The rules depend on the reason, and the server has the same:
//
//                                   capped  not below 0  rest waits  counted for the current delivery
//   earned                          yes     no           no          the increase of the balance
//   tapped                          yes     no           yes         the increase of the balance
//   banked                          yes     no           no          the whole amount
//   brought by citizens             yes     no           yes         the whole amount
//   milestones, all daily tasks     yes     no           yes         nothing
//   tasks, minigames, prices        yes     yes          yes         the increase of the balance
//   projects                        no      no           no          the whole amount
#pragma once

#include <cstdint>
#include <string>

#include "game/transactions/actions/turn.h"

namespace game {

enum class Counted : uint8_t { Nothing, Increase, Amount };

struct CreditRule {
  bool isCapped = false;  // coins only
  bool isFloored = false;
  bool keepsSurplus = false;  // coins that don't fit into the purse are left at a building later
  Counted counted = Counted::Nothing;
};

inline constexpr CreditRule kCreditEarned{.isCapped = true, .counted = Counted::Increase};
inline constexpr CreditRule kCreditTapped{.isCapped = true, .keepsSurplus = true, .counted = Counted::Increase};
inline constexpr CreditRule kCreditBanked{.isCapped = true, .counted = Counted::Amount};
inline constexpr CreditRule kCreditErrand{.isCapped = true, .keepsSurplus = true, .counted = Counted::Amount};
inline constexpr CreditRule kCreditMilestone{.isCapped = true, .keepsSurplus = true};
inline constexpr CreditRule kCreditReward{
    .isCapped = true, .isFloored = true, .keepsSurplus = true, .counted = Counted::Increase};
inline constexpr CreditRule kCreditPrice = kCreditReward;  // with a negative amount; a positive one is a refund
inline constexpr CreditRule kCreditProject{.counted = Counted::Amount};

struct Credit {
  int32_t before = 0, after = 0;  // the balance
  int32_t counted = 0;            // for the current delivery
  int32_t Increase() const { return after - before; }
};

// Always writes the balance, even for an amount of 0: coins above the limit are cut to it.
Credit CreditItem(Turn& turn, const std::string& item, int32_t amount, const CreditRule& rule);

// Call after the running city has earned something: the next absence is counted from `paidUntil`, or from now if that
// is none. It never moves back, or a late action of another device would pay hours again.
void CountAbsenceFrom(PlayerBlob& blob, CityData& cityData, const base::OffsetDate& now,
                      const base::OffsetDate& paidUntil);

// Whether the earnings at this time were paid as an absence since the device accepted the action. Call it before the
// checkpoint.
bool WasPaidAsAbsence(Turn& turn, const base::OffsetDate& time);
// Whether such a payment includes this currency.
bool EarnsWhileAway(const CityData& cityData, const std::string& currency);

}  // namespace game
