// Counts the sessions of a day.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct IncrementSessionCount final : TimedAction<Loss::Major> {
  IncrementSessionCount() = default;
  explicit IncrementSessionCount(const base::OffsetDate& timestamp) : TimedAction(timestamp) {}

  // Only a refused time loses anything: the session is not counted.
  ProgressLossInfo GetProgressLossInfo(const TransactionResult& result) const override;

  std::string ToString() const override { return DescribeAction("IncrementSessionCount", Timestamp); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(IncrementSessionCount, TimeBasedTransaction, 425);
