// The people from a moving truck move into homes of the city.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct EmitPopulation final : Action<Loss::Trivial> {
  std::string CityId;
  int32_t Amount = 0;
  // A tile for each family; they share the amount. A family that finds no home there takes another one. Empty in
  // actions of older builds, in which each family moved in with an action of its own.
  std::vector<int32_t> Homes;

  EmitPopulation() = default;
  // Throws BadArgument if the city is empty or the amount is below 1.
  EmitPopulation(std::string cityId, int32_t amount, std::vector<int32_t> homes = {});
  int32_t People(size_t family) const;

  std::string ToString() const override { return DescribeAction("EmitPopulation", CityId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(EmitPopulation, Transaction, 502);
