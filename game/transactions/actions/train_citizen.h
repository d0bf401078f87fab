// Trains a citizen with the help of four others of the same kind and level, who leave the city.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct TrainCitizen final : Action<Loss::Major> {
  std::vector<int32_t> Numbers;  // the trained citizen first, then the others

  TrainCitizen() = default;
  explicit TrainCitizen(std::vector<int32_t> numbers) : Numbers(std::move(numbers)) {}

  std::string ToString() const override {
    return Numbers.empty() ? "TrainCitizen(?)" : DescribeAction("TrainCitizen", Numbers[0]);
  }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(TrainCitizen, Transaction, 499);
