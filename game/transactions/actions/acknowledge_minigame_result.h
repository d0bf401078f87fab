// Collects the winnings of a minigame.
#pragma once

#include "game/transactions/actions/action.h"
#include "game/transactions/actions/currency_change_event.h"

namespace game {

// Adds no fields of its own; `Process` fills the inherited list of events.
struct AcknowledgeMinigameResultResult final : CurrencyEventsResult {
  using CurrencyEventsResult::CurrencyEventsResult;
  std::string ToString() const override { return DescribeResult("AcknowledgeMinigameResultResult", *this); }
};

// Names the game but no amounts, since `Process` takes the winnings from the save.
struct AcknowledgeMinigameResult final : TimedAction<Loss::Major> {
  std::string CityId;
  // An id that ends in "Visit" is treated as a visit: its events say "friend" and it counts for
  // the visit's daily task.
  std::string MinigameId;

  AcknowledgeMinigameResult() = default;
  // Throws BadArgument if the city id is empty. The default constructor checks nothing.
  AcknowledgeMinigameResult(std::string cityId, std::string minigameId, const base::OffsetDate& timestamp)
      : TimedAction(timestamp),
        CityId(Required(std::move(cityId), "City Id is invalid!")),
        MinigameId(std::move(minigameId)) {}

  std::string ToString() const override { return DescribeAction("AcknowledgeMinigameResult", CityId, MinigameId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(AcknowledgeMinigameResultResult, TransactionResult, 114);
CITY_FIELDS_DERIVED(AcknowledgeMinigameResult, TimeBasedTransaction, 436);
