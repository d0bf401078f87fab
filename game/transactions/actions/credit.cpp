/*
 * Changes balances by the rule of their reason, and keeps the times from which absences are paid.
 * CreditItem returns the balance before and after along with the counted amount, from which
 * callers build their events.
 */
#include "game/transactions/actions/credit.h"

#include <algorithm>

#include "base/data/saturating_add.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/currencies.h"
#include "game/data/save/paid_hours.h"
#include "game/data/save/reward_surplus.h"
#include "game/data/save/unpaid_hours.h"
#include "game/transactions/processor/future_times.h"

namespace game {

Credit CreditItem(Turn& turn, const std::string& item, int32_t amount, const CreditRule& rule) {
  PlayerBlob& blob = turn.Blob;
  Credit result;
  result.before = blob.Inventory[item];
  result.after = base::saturatingAdd(result.before, amount);
  // With 950 coins, a limit of 1000 and an amount of 100, the balance becomes 1000 and the
  // increase 50. RewardSurplus then gets both 100 and 50, and a rule that counts the amount still
  // counts 100.
  if (rule.isCapped && item == kCoin) result.after = std::min(result.after, BuffHelper::GetMaxGold(turn.ProtoDB, blob));
  if (rule.isFloored) result.after = std::max(result.after, 0);
  blob.Inventory.Set(item, result.after);
  if (rule.keepsSurplus && item == kCoin) RewardSurplus::Add(blob, amount, result.Increase());

  if (rule.counted == Counted::Increase) result.counted = std::max(result.Increase(), 0);
  if (rule.counted == Counted::Amount) result.counted = std::max(amount, 0);
  if (result.counted > 0) {
    blob.DynamicQuestInventory.Set(item, base::saturatingAdd(blob.DynamicQuestInventory[item], result.counted));
  }
  return result;
}

void CountAbsenceFrom(PlayerBlob& blob, CityData& cityData, const base::OffsetDate& now,
                      const base::OffsetDate& paidUntil) {
  const base::OffsetDate lastBankTime = cityData.LastBankTime.Value(),
                         time = paidUntil.isNone() ? now : std::min(paidUntil, now);
  // Also covers a `paidUntil` before the last bank time, so the time only moves forward.
  if (time <= lastBankTime) return;
  // A longer gap during play means that the clock was corrected: the city has earned nothing in that time.
  constexpr base::TimeSpan kClockJump{base::TimeSpan::kHour};
  // A city that was never banked has no gap to measure and just gets its first time.
  if (!lastBankTime.isNone()) {
    UnpaidHours::Begin(blob, lastBankTime);
    if (time - lastBankTime > kClockJump) UnpaidHours::OnTimePassed(blob, lastBankTime, time);
  }
  cityData.LastBankTime.SetValue(time);
}

bool WasPaidAsAbsence(Turn& turn, const base::OffsetDate& time) {
  const auto end = PaidHours::EndOf(turn.Blob, time);
  // RecordOrCheckLate stands first, so that it runs even if no paid hours were found. An end later
  // than the latest possible time is not accepted.
  return turn.RecordOrCheckLate(end ? "paid" : "") && end && *end <= LatestPossible().unixSeconds();
}

bool EarnsWhileAway(const CityData& cityData, const std::string& currency) {
  return cityData.AverageCurrencyPerHour.Items().valueOr(currency, 0) > 0;
}

}  // namespace game
