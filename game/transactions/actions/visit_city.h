// A visit to another player's city. Reactions left there are added to this week's text for the owner: see visit_text.h.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/action.h"
#include "game/transactions/processor/operation_context.h"

namespace game {

// One reaction on one tile.
struct VisitCityAction {
  int32_t X = 0;
  int32_t Z = 0;
  base::OptText Data;  // "like"

  TileCoordinates Coord() const { return TileCoordinates(X, Z); }
};

struct VisitCity final : TimedAction<Loss::Major> {
  int32_t VisitNum = 0;  // number of earlier visits with reactions this week
  int64_t HostPlayerId = 0;
  std::string CityId;
  std::vector<VisitCityAction> Actions;  // empty: a plain visit
  int32_t Salt = 0;                      // of the visited city

  VisitCity() = default;
  // A plain visit.
  VisitCity(int64_t hostPlayerId, std::string cityId, const base::OffsetDate& timestamp);
  // A visit with reactions. Throws BadArgument when there are none or one cannot be written.
  VisitCity(int64_t hostPlayerId, std::string cityId, int32_t salt, std::vector<VisitCityAction> actions,
            int32_t visitNum, const base::OffsetDate& timestamp);

  base::Task<> RequestData(OperationContext& operation) override;

  std::string ToString() const override {
    return Actions.empty() ? DescribeAction("VisitCity", HostPlayerId, CityId)
                           : DescribeAction("VisitCity", HostPlayerId, CityId, Salt, Actions.size());
  }

 protected:
  Outcome Process(Turn& turn) override;

 private:
  sdk::BlobId blobId() const;  // of the host's text for this week
  void logActions(Turn& turn);
};

}  // namespace game

CITY_FIELDS(VisitCityAction);
CITY_FIELDS_DERIVED(VisitCity, TimeBasedTransaction, 437);
