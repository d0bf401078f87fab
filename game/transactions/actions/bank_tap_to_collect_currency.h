// Puts what tiles have earned where the player can tap it. Tiles that hold nothing pass it on to the inventory.
#pragma once

#include "game/data/progress/currency_pair.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/action.h"

namespace game {

// What a tile has earned.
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

  BankTapToCollectCurrency() = default;
  // Throws BadArgument without a city or payloads.
  BankTapToCollectCurrency(std::string cityId, std::vector<ModifyTapToCollectBankAction> payloads, CollectReason reason,
                           const base::OffsetDate& timestamp);

  std::string ToString() const override {
    return shown("BankTapToCollectCurrency", CityId, Payloads.size(), Timestamp);
  }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS(ModifyTapToCollectBankAction);
CITY_FIELDS_BELOW(BankTapToCollectCurrency, TimeBasedTransaction, 447);
