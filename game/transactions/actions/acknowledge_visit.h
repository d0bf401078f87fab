// Removes a visitor's gift from a tile once the player has seen it.
#pragma once

#include "base/text/format.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/action.h"

namespace game {

struct AcknowledgeVisit final : Action<Loss::Major> {
  std::string CityId;
  int32_t X = 0;
  int32_t Z = 0;
  int64_t Visitor = 0;

  AcknowledgeVisit() = default;
  AcknowledgeVisit(std::string cityId, const TileCoordinates& tile, int64_t visitor);

  std::string ToString() const override {
    return base::format("AcknowledgeVisit({0}, {1},{2}, {3})", CityId, X, Z, Visitor);
  }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(AcknowledgeVisit, Transaction, 483);
