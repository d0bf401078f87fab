// Stores that a milestone of the statistics was reached, so that it is reported only once.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct AddMilestoneStatFlag final : Action<Loss::Major> {
  std::string FlagId;

  AddMilestoneStatFlag() = default;
  explicit AddMilestoneStatFlag(std::string flagId) : FlagId(Required(std::move(flagId), "FlagId is invalid!")) {}

  std::string ToString() const override { return DescribeAction("AddMilestoneStatFlag", FlagId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(AddMilestoneStatFlag, Transaction, 464);
