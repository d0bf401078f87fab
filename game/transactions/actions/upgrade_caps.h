// Raises the allowed number of buildings of each zone by one step.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct UpgradeCaps final : Action<Loss::Major> {
  std::string CityId;

  UpgradeCaps() = default;
  explicit UpgradeCaps(std::string cityId) : CityId(Required(std::move(cityId), "City Id is invalid!")) {}

  std::string ToString() const override { return DescribeAction("UpgradeCaps", CityId); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(UpgradeCaps, Transaction, 473);
