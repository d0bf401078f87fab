// Sets one named flag of the player.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

// Carries a flag name, which the main constructor passes through `Required`, and the value that
// `Process` stores under it. The run reads only the save, so `needsDefinitions` answers false.
struct SetBlobFlag final : Action<Loss::Major> {
  std::string Name;
  int32_t Value = 0;

  SetBlobFlag() = default;
  SetBlobFlag(std::string name, int32_t value) : Name(Required(std::move(name), "Name is invalid!")), Value(value) {}

  std::string ToString() const override { return DescribeAction("SetBlobFlag", Name, Value); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(SetBlobFlag, Transaction, 459);
