// Puts a tile's earnings where the player can collect them by a tap. Tiles that cannot hold any pass them to the
// inventory.
#pragma once

#include <algorithm>

#include "game/data/progress/currency_pair.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/action.h"

namespace game {

class TileData;

// The earnings of one tile.
struct ModifyTapToCollectBankAction {
  int32_t X = 0;
  int32_t Z = 0;
  std::vector<CurrencyPair> Payload;

  TileCoordinates Coord() const { return TileCoordinates(X, Z); }
};

struct BankTapToCollectCurrency final : TimedAction<Loss::Major, true> {
  enum class CollectReason : int32_t { NORMAL };

  std::string CityId;
  std::vector<ModifyTapToCollectBankAction> Payloads;
  CollectReason Reason = CollectReason::NORMAL;
  // Coins of rewards that did not fit into the purse, not the city's earnings. If the payload is empty, all that the
  // save has left over; older versions named an amount.
  bool IsReward = false;
  // The running city has paid for the time until then; later hours are an absence. None in older versions, which
  // counted the whole time until `Timestamp`.
  base::OffsetDate PaidUntil;

  BankTapToCollectCurrency() = default;
  // Throws BadArgument if the city or the payloads are empty.
  BankTapToCollectCurrency(std::string cityId, std::vector<ModifyTapToCollectBankAction> payloads, CollectReason reason,
                           const base::OffsetDate& timestamp);

  // False for plots, roads and holes, and for buildings that only newer content knows.
  static bool CanHoldCurrency(const IProtoDatabase& db, const TileData* tileData);

  bool IsRoutine() const override { return !IsReward; }
  bool ClaimsUnearned(std::string_view sold) const override {
    return std::ranges::any_of(Payloads, [&](const ModifyTapToCollectBankAction& tile) {
      return std::ranges::any_of(tile.Payload, [&](const CurrencyPair& earned) { return earned.Pays(sold); });
    });
  }
  std::string ToString() const override {
    return DescribeAction("BankTapToCollectCurrency", CityId, Payloads.size(), Timestamp);
  }

 protected:
  Outcome Process(Turn& turn) override;

 private:
  Outcome leaveSurplus(Turn& turn, CityData& cityData) const;
};

}  // namespace game

CITY_FIELDS(ModifyTapToCollectBankAction);
CITY_FIELDS_DERIVED(BankTapToCollectCurrency, TimeBasedTransaction, 447);
