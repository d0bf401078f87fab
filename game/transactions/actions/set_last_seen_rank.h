// Stores the rank that the player last saw in a contest.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct SetLastSeenRank final : Action<Loss::Trivial> {
  int32_t ContestNum = 0;
  int32_t Place = 0;

  SetLastSeenRank() = default;
  SetLastSeenRank(int32_t contestNum, int32_t place) : ContestNum(contestNum), Place(place) {}

  std::string ToString() const override { return DescribeAction("SetLastSeenRank", ContestNum, Place); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(SetLastSeenRank, Transaction, 487);
