// Collects an animal: its park gains experience, and the animal counts as discovered.
#pragma once

#include "base/text/format.h"
#include "game/transactions/actions/action.h"

namespace game {

struct CollectCritter final : Action<Loss::Major> {
  std::string CityId;
  int32_t X = 0;
  int32_t Z = 0;
  std::string CritterId;
  bool UpdateVisuals = false;  // it also moves into the park

  CollectCritter() = default;
  CollectCritter(std::string cityId, int32_t x, int32_t z, std::string critterId, bool updateVisuals)
      : CityId(Required(std::move(cityId), "City Id is invalid!")),
        X(x),
        Z(z),
        CritterId(std::move(critterId)),
        UpdateVisuals(updateVisuals) {}

  std::string ToString() const override {
    return base::format("CollectCritter({0}, {1}, {2}, {3} {4})", CityId, X, Z, CritterId, UpdateVisuals);
  }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CollectCritter, Transaction, 494);
