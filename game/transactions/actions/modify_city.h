// Replaces tiles of a city and charges, or pays back, the difference in building worth. Everything that changes tiles
// except a merge goes this way: building, moving, erasing, the end of a construction, a citizen who comes home.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/data/save/city_data.h"
#include "game/transactions/actions/action.h"

namespace game {

// One tile and what shall stand there.
struct ModifyCityAction {
  int32_t X = 0;
  int32_t Z = 0;
  std::shared_ptr<TileData> Data;  // the whole new tile

  TileCoordinates Coord() const { return TileCoordinates(X, Z); }
};

struct ModifyCity final : Action<Loss::Major> {
  std::string CityId;
  std::vector<ModifyCityAction> Actions;  // in this order; the city takes over their tiles

  ModifyCity() = default;
  ModifyCity(std::string cityId, std::vector<ModifyCityAction> actions)
      : CityId(needed(std::move(cityId), "City Id is invalid!")),
        Actions(needed(std::move(actions), "City Actions are invalid!")) {}

  // What it costs in coins to turn one tile into the other; negative: a refund. Where one is absent, nothing.
  static int32_t GetCost(const IProtoDatabase& db, const PlayerBlob& blob, const TileData* oldTile,
                         const TileData* newTile);

  std::string ToString() const override { return shown("ModifyCity", CityId, Actions.size()); }
  Pushability GetPushability(const OperationContext& operation) const override;
  void ComeBackFromTheFuture() override;

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS(ModifyCityAction);
CITY_FIELDS_BELOW(ModifyCity, Transaction, 471);
