// Upgrades a building with enough experience to its next level. Costs nothing.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct UpgradeBuilding final : Action<Loss::Major> {
  std::string CityId;
  int32_t X = 0;
  int32_t Z = 0;

  UpgradeBuilding() = default;
  UpgradeBuilding(std::string cityId, int32_t x, int32_t z)
      : CityId(Required(std::move(cityId), "City Id is invalid!")), X(x), Z(z) {}

  std::string ToString() const override { return DescribeAction("UpgradeBuilding", CityId, X, Z); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(UpgradeBuilding, Transaction, 495);
