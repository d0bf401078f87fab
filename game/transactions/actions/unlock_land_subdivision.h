// Opens a piece of land of a city. The caller checks whether the player may do so.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct UnlockLandSubdivision final : Action<Loss::Major> {
  std::string CityId;
  std::string SubdivisionId;

  UnlockLandSubdivision() = default;
  UnlockLandSubdivision(std::string cityId, std::string subdivisionId)
      : CityId(Required(std::move(cityId), "City Id is invalid!")),
        SubdivisionId(Required(std::move(subdivisionId), "Land Area Id is invalid!")) {}

  std::string ToString() const override { return "UnlockLandSubdivison(" + CityId + "," + SubdivisionId + ")"; }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(UnlockLandSubdivision, Transaction, 490);
