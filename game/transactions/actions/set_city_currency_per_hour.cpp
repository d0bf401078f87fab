/*
 * Stores what a city earns per hour, currency by currency, and passes the coin rate on to the
 * quest. On a late run the rates in the save stay, but the quest is still told.
 */
#include "game/transactions/actions/set_city_currency_per_hour.h"

#include "game/data/progress/quest_helper.h"
#include "game/transactions/actions/credit.h"

namespace game {

// Cities earn coins and the five colours, nothing else.
bool SetCityCurrencyPerHour::ClaimsUnearned(std::string_view) const {
  return std::ranges::any_of(Payload, [](const CurrencyPair& rate) {
    const std::string id = rate.Id.value_or("");
    // An empty id claims nothing, because `Process` skips it.
    return !id.empty() && !FindCurrency(id);
  });
}

Outcome SetCityCurrencyPerHour::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  uint32_t hash = 0;
  // Only the amounts count, in stored order: 10 and 5 give 10 * 31 + 5 = 315. Being unsigned, the
  // hash may wrap around.
  for (const auto& [id, amount] : cityData->AverageCurrencyPerHour) hash = hash * 31 + static_cast<uint32_t>(amount);
  const bool isLate = turn.RecordOrCheckLate(std::to_string(hash));  // another device knows what the city earns by now
  turn.Checkpoint();
  for (const CurrencyPair& rate : Payload) {
    if (!rate.Id || rate.Id->empty()) continue;
    if (!isLate) cityData->AverageCurrencyPerHour.Set(*rate.Id, rate.Amount);
    if (*rate.Id == kCoin) QuestHelper::CoinsPerHour(turn.Blob, turn.ProtoDB, rate.Amount, turn.Quest);
  }
  return turn.Done();
}

}  // namespace game

CITY_TABLE(SetCityCurrencyPerHour, field<&T::CityId>("CityId").wire(1), field<&T::Payload>("Payload").wire(2));
