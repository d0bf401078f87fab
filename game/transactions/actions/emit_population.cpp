#include "game/transactions/actions/emit_population.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/transactions/actions/turn.h"

namespace game {

EmitPopulation::EmitPopulation(std::string cityId, int32_t amount)
    : CityId(needed(std::move(cityId), "City Id is invalid!")), Amount(amount) {
  if (amount <= 0) throw base::BadArgument("Amount is invalid!");
}

Outcome EmitPopulation::Process(Turn& turn) {
  if (!turn.city(CityId)) return TransactionResultType::UnknownCity;
  turn.checkpoint();
  DailyTaskHelper::EmitPopulation(turn.db, turn.blob, 1);
  return turn.done();
}

}  // namespace game

CITY_TABLE(EmitPopulation, field<&T::CityId>("CityId").wire(1), field<&T::Amount>("Amount").wire(2));
