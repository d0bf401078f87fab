// Pays the reward of a daily task, or the bonus for collecting them all; each once, even if the day is over by now.
#pragma once

#include "game/transactions/actions/action.h"
#include "game/transactions/actions/currency_change_event.h"

namespace game {

struct CompleteDailyTaskResult final : CurrencyEventsResult {
  using CurrencyEventsResult::CurrencyEventsResult;
  std::string ToString() const override { return DescribeResult("CompleteDailyTaskResult", *this); }
};

struct CompleteDailyTask final : TimedAction<Loss::Major> {
  static constexpr int32_t kBonusCoins = 1000;  // coins for collecting all tasks
  int32_t TaskIndex = 0;                        // negative: the bonus

  CompleteDailyTask() = default;
  CompleteDailyTask(int32_t taskIndex, const base::OffsetDate& timestamp)
      : TimedAction(timestamp), TaskIndex(taskIndex) {}

  std::string ToString() const override { return "CompleteDailyTask"; }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CompleteDailyTaskResult, TransactionResult, 117);
CITY_FIELDS_DERIVED(CompleteDailyTask, TimeBasedTransaction, 443);
