// Cheats that change the citizens.
#pragma once

#include "game/transactions/actions/cheat.h"

namespace game {

// Adds a citizen of the given kind.
struct CheatAddCitizen final : Cheat<Loss::Major> {
  std::string Id;

  CheatAddCitizen() = default;
  explicit CheatAddCitizen(std::string id) : Id(Required(std::move(id), "Id is invalid!")) {}
  std::string ToString() const override { return DescribeAction("CheatAddCitizen", Id); }

 protected:
  Outcome Process(Turn& turn) override;
};

// Raises every citizen by one level and cancels their errands.
struct CheatLevelUpCitizens final : Cheat<Loss::Major> {
  std::string ToString() const override { return "CheatLevelUpCitizens"; }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

// Removes all citizens.
struct CheatWipeCitizens final : Cheat<Loss::Major> {
  std::string ToString() const override { return DescribeAction("CheatWipeCitizens"); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

// Adds people to one home of the city.
struct CheatAddPopulation final : Cheat<Loss::DevCheat> {
  std::string CityId;
  int32_t Amount = 0;

  CheatAddPopulation() = default;
  // Throws BadArgument if the city is empty or the amount is below 1.
  CheatAddPopulation(std::string cityId, int32_t amount);
  std::string ToString() const override { return DescribeAction("CheatAddPopulation", CityId, Amount); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CheatAddCitizen, Transaction, 496);
CITY_FIELDS_DERIVED(CheatLevelUpCitizens, Transaction, 500);
CITY_FIELDS_DERIVED(CheatWipeCitizens, Transaction, 497);
CITY_FIELDS_DERIVED(CheatAddPopulation, Transaction, 503);
