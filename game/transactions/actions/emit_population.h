// Counts people sent out by a home, for the daily tasks.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct EmitPopulation final : Action<Loss::Trivial> {
  std::string CityId;
  int32_t Amount = 0;  // sent, but not counted

  EmitPopulation() = default;
  // Throws BadArgument if the city is empty or the amount is below 1.
  EmitPopulation(std::string cityId, int32_t amount);

  std::string ToString() const override { return shown("EmitPopulation", CityId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_BELOW(EmitPopulation, Transaction, 502);
