// Collects what a citizen has brought back from an errand.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct CollectCitizenAction final : TimedAction<Loss::Major> {
  int32_t ActionNumber = 0;

  CollectCitizenAction() = default;
  CollectCitizenAction(int32_t actionNumber, const base::OffsetDate& timestamp)
      : TimedAction(timestamp), ActionNumber(actionNumber) {}

  std::string ToString() const override { return DescribeAction("CollectCitizenAction", ActionNumber); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CollectCitizenAction, TimeBasedTransaction, 446);
