// Accepts the next population milestone and its coins.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

// Carries neither milestone nor reward; `Process` finds both through the save's index and the
// definitions.
struct AdvancePopulation final : Action<Loss::Trivial> {
  std::string CityId;

  AdvancePopulation() = default;
  // Throws BadArgument on an empty id, which the default constructor would leave in place.
  explicit AdvancePopulation(std::string cityId) : CityId(Required(std::move(cityId), "City Id is invalid!")) {}

  std::string ToString() const override { return DescribeAction("AdvancePopulation", CityId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(AdvancePopulation, Transaction, 501);
