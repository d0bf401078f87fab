// Sends a citizen on an errand, which takes some time.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct ExecuteCitizenAction final : TimedAction<Loss::Major> {
  std::string ActionId;  // of the errand's record
  int32_t Number = 0;    // of the citizen
  int32_t Tile = 0;      // packed index of the target

  ExecuteCitizenAction() = default;
  ExecuteCitizenAction(std::string actionId, int32_t number, int32_t tileIndex, const base::OffsetDate& timestamp)
      : TimedAction(timestamp),
        ActionId(Required(std::move(actionId), "Action Id is invalid!")),
        Number(number),
        Tile(tileIndex) {}

  std::string ToString() const override { return base::format("ExecuteCitizenAction({0},{1})", Number, ActionId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(ExecuteCitizenAction, TimeBasedTransaction, 445);
