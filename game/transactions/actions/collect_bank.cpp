/*
 * Works out what a city has earned since its LastBankTime and credits it. GetEarned computes the
 * amounts, and GetBank narrows them to the currencies collected without a tap; both only read the
 * save. Process repeats the calculation for all currencies, because it also needs the hours behind
 * each amount to note which of them have now been paid.
 */
#include "game/transactions/actions/collect_bank.h"

#include <algorithm>

#include "game/data/progress/buff_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/currencies.h"
#include "game/data/records/loot.h"
#include "game/data/save/paid_hours.h"
#include "game/data/save/unpaid_hours.h"
#include "game/transactions/actions/credit.h"

namespace game {

bool CollectBank::IsAutoCollectEnabled(const IProtoDatabase& db, const PlayerBlob& blob, std::string_view currencyId) {
  const Currency* currency = FindCurrency(currencyId);
  // The buff is applied to a base of 0, so a known currency needs a buff that lifts it above 0. An
  // unknown currency counts as enabled.
  return !currency || BuffHelper::Apply(db, blob, currency->autoCollectBuff, 0) > 0;
}

base::OrderedMap<std::string, int32_t> CollectBank::GetEarned(const PlayerBlob& blob, const CityData& cityData,
                                                              const base::OffsetDate& now) {
  base::OrderedMap<std::string, int32_t> earned;
  const base::OffsetDate lastBankTime = cityData.LastBankTime.Value();
  // Without an earlier bank time there is no period to pay for.
  if (lastBankTime.isNone()) return earned;
  for (const auto& [currency, perHour] : cityData.AverageCurrencyPerHour) {
    // 2.5 unpaid hours at 100 per hour give 250; a product too large for the type is held at its
    // limit.
    const auto amount = base::saturated<int32_t>(UnpaidHours::Between(blob, currency, lastBankTime, now) * perHour);
    if (amount > 0) earned.set(currency, amount);
  }
  return earned;
}

base::OrderedMap<std::string, int32_t> CollectBank::GetBank(const IProtoDatabase& db, const PlayerBlob& blob,
                                                            const CityData& cityData, const base::OffsetDate& now) {
  base::OrderedMap<std::string, int32_t> bank;
  for (const auto& [currency, amount] : GetEarned(blob, cityData, now)) {
    if (IsAutoCollectEnabled(db, blob, currency)) bank.set(currency, amount);
  }
  return bank;
}

bool CollectBank::AnythingToCollect(const IProtoDatabase& db, const PlayerBlob& blob, const CityData& cityData,
                                    const base::OffsetDate& now) {
  return !GetBank(db, blob, cityData, now).empty();
}

// Credits every currency: the buffs only decide what the player is offered.
Outcome CollectBank::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  turn.Checkpoint();
  auto result = std::make_shared<CollectBankResult>();
  const base::OffsetDate lastBankTime = cityData->LastBankTime.Value();
  if (!lastBankTime.isNone()) {
    base::OrderedMap<std::string, double> paid;  // hours
    for (const auto& [currency, perHour] : cityData->AverageCurrencyPerHour) {
      // Uses the action's own timestamp as the end of the period, not the current time.
      const double hours = UnpaidHours::Between(turn.Blob, currency, lastBankTime, Timestamp);
      const auto amount = base::saturated<int32_t>(hours * perHour);
      const Credit credited = CreditItem(turn, currency, amount, kCreditBanked);
      // If only 50 of 250 coins fit at 100 per hour, 0.5 hours count as paid instead of 2.5. A
      // full credit stores the exact hours, since dividing the rounded amount would leave a
      // fraction unpaid. A negative increase counts as 0.
      if (perHour > 0)
        paid.set(currency, credited.Increase() >= amount ? hours : std::max<double>(credited.Increase(), 0) / perHour);
      // Skips the event and the quest, but the paid hours are already noted above.
      if (credited.counted == 0) continue;
      result->CurrencyChangeEvents.emplace_back(currency, credited, "game_grant", "session_start", std::nullopt);
      // Until players have discovered a kind of points, they don't see these arrive. A quest that asks for the first
      // one must wait, as its book only opens with that discovery.
      const auto* item = turn.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(currency);
      if (!item || !item->Celebrate || turn.Blob.DiscoveredIds.Contains(currency))
        QuestHelper::Collect(turn.Blob, turn.ProtoDB, currency, perHour, turn.Quest);  // any absence counts as one hour
    }
    // Runs after the loop because it needs the paid hours of all currencies together.
    UnpaidHours::OnTimePassed(turn.Blob, lastBankTime, Timestamp, paid);
  }
  PaidHours::Record(turn.Blob, lastBankTime, Timestamp);
  // The bank time only moves forward, so an action with an older timestamp can't reopen a period
  // that was already settled.
  if (lastBankTime < Timestamp) cityData->LastBankTime.SetValue(Timestamp);
  return turn.Done(std::move(result));
}

}  // namespace game

CITY_TABLE(CollectBankResult, field<&T::CurrencyChangeEvents>("CurrencyChangeEvents").wire(5));

CITY_TABLE(CollectBank, field<&T::CityId>("CityId").wire(1));
