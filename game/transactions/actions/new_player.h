// Turns the save into that of a new player, with the first chests and grants but without a city.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct NewPlayer final : Action<Loss::Major> {
  bool FreshBlobsOnly = false;  // refuses a save that is in use

  NewPlayer() = default;
  explicit NewPlayer(bool freshBlobsOnly) : FreshBlobsOnly(freshBlobsOnly) {}

  std::string ToString() const override { return shown("NewPlayer", FreshBlobsOnly); }
  bool BeginsNewSave() const override { return true; }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_BELOW(NewPlayer, Transaction, 403);
