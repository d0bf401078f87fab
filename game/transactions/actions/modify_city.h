// Replaces tiles of a city and charges or refunds the difference in value: for building, moving, turning and erasing,
// and for the end of a construction. late_building.h explains what happens if another device has built meanwhile.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/data/save/city_data.h"
#include "game/transactions/actions/action.h"

namespace game {

// One tile and its new content.
struct ModifyCityAction {
  int32_t X = 0;
  int32_t Z = 0;
  std::shared_ptr<TileData> Data;  // the whole new tile
  TilePtr Over;                    // what the device found there; null before it ran, and from older builds

  TileCoordinates Coord() const { return TileCoordinates(X, Z); }
};

struct ModifyCity final : Action<Loss::Major> {
  std::string CityId;
  std::vector<ModifyCityAction> Actions;  // applied in this order; the city keeps their Data objects

  ModifyCity() = default;
  ModifyCity(std::string cityId, std::vector<ModifyCityAction> actions)
      : CityId(Required(std::move(cityId), "City Id is invalid!")),
        Actions(Required(std::move(actions), "City Actions are invalid!")) {}

  // The price in coins for changing one tile into the other; negative for a refund, 0 if either is null.
  static int32_t GetCost(const IProtoDatabase& db, const PlayerBlob& blob, const TileData* oldTile,
                         const TileData* newTile);

  std::string ToString() const override { return DescribeAction("ModifyCity", CityId, Actions.size()); }
  Pushability GetPushability(const OperationContext& operation) const override;
  void CorrectFutureTime() override;

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS(ModifyCityAction);
CITY_FIELDS_DERIVED(ModifyCity, Transaction, 471);
