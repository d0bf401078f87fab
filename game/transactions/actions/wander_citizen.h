// Sends a citizen to the end of the list, so that others get their turn.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct WanderCitizen final : Action<Loss::Trivial> {
  int32_t Number = 0;
  int32_t Index = 0;  // the citizen's index when this was sent

  WanderCitizen() = default;
  WanderCitizen(int32_t number, int32_t index) : Number(number), Index(index) {}

  bool IsRoutine() const override { return true; }
  std::string ToString() const override { return DescribeAction("WanderCitizen", Number, Index); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(WanderCitizen, Transaction, 498);
