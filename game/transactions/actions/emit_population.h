// A home has sent people out; counts for the daily tasks.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct EmitPopulation final : Action<Loss::Trivial> {
  std::string CityId;
  int32_t Amount = 0;  // told, but not counted

  EmitPopulation() = default;
  // Throws BadArgument without a city or for less than one.
  EmitPopulation(std::string cityId, int32_t amount);

  std::string ToString() const override { return shown("EmitPopulation", CityId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_BELOW(EmitPopulation, Transaction, 502);
