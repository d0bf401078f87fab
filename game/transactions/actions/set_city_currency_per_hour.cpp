#include "game/transactions/actions/set_city_currency_per_hour.h"

#include "game/data/progress/quest_helper.h"
#include "game/transactions/actions/credit.h"

namespace game {

Outcome SetCityCurrencyPerHour::Process(Turn& turn) {
  const auto city = turn.city(CityId);
  if (!city) return TransactionResultType::UnknownCity;
  uint32_t rates = 0;
  for (const auto& [id, amount] : city->AverageCurrencyPerHour) rates = rates * 31 + static_cast<uint32_t>(amount);
  const bool late = turn.isLate(std::to_string(rates));  // another device knows what the city earns by now
  turn.checkpoint();
  for (const CurrencyPair& rate : Payload) {
    if (!rate.Id || rate.Id->empty()) continue;
    if (!late) city->AverageCurrencyPerHour.Set(*rate.Id, rate.Amount);
    if (*rate.Id == kCoin) QuestHelper::CoinsPerHour(turn.blob, turn.db, rate.Amount, turn.quest);
  }
  return turn.done();
}

}  // namespace game

CITY_TABLE(SetCityCurrencyPerHour, field<&T::CityId>("CityId").wire(1), field<&T::Payload>("Payload").wire(2));
