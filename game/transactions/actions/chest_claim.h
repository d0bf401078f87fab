// Opens a chest that the player was granted.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

// Adds only the chest's id to a timed action; the timestamp also matters to the roll, whose
// expressions are evaluated with it.
struct ChestClaim final : TimedAction<Loss::Major, true> {
  std::string ChestId;

  ChestClaim() = default;
  // The id is checked only here; the default constructor leaves it empty.
  ChestClaim(std::string chestId, const base::OffsetDate& timestamp)
      : TimedAction(timestamp), ChestId(Required(std::move(chestId), "chestId must not be null or empty.")) {}

  std::string ToString() const override { return DescribeAction("ChestClaim", ChestId, Timestamp); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(ChestClaim, TimeBasedTransaction, 408);
