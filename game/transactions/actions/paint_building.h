// Gives a building another colour palette. Costs nothing.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

// Carries only the position and the palette, not the whole tile as ModifyCity does, so painting
// cannot bring back an older building.
struct PaintBuilding final : Action<Loss::Major> {
  std::string CityId;
  int32_t X = 0;
  int32_t Z = 0;
  // Assigned to the tile as it is, so no value here leaves the tile without a palette.
  base::OptText PaletteId;

  PaintBuilding() = default;
  PaintBuilding(std::string cityId, int32_t x, int32_t z, base::OptText paletteId)
      : CityId(Required(std::move(cityId), "City Id is invalid!")), X(x), Z(z), PaletteId(std::move(paletteId)) {}

  std::string ToString() const override { return DescribeAction("PaintBuilding", CityId, X, Z, PaletteId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(PaintBuilding, Transaction, 493);
