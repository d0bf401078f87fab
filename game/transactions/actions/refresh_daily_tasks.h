// Draws the three tasks of a new day. The same moment always draws the same tasks.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct RefreshDailyTasks final : TimedAction<Loss::Major> {
  RefreshDailyTasks() = default;
  explicit RefreshDailyTasks(const base::OffsetDate& timestamp) : TimedAction(timestamp) {}

  std::string ToString() const override { return "RefreshDailyTasks"; }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_BELOW(RefreshDailyTasks, TimeBasedTransaction, 442);
