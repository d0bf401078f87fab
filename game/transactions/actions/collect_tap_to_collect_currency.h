// Collects the currencies on a tapped tile.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/action.h"
#include "game/transactions/actions/currency_change_event.h"

namespace game {

// Holds one event for each credit that raised a balance, so the list may be empty.
struct CollectTapToCollectCurrencyResult final : CurrencyEventsResult {
  using CurrencyEventsResult::CurrencyEventsResult;
  std::string ToString() const override { return DescribeResult("CollectTapToCollectCurrencyResult", *this); }
};

struct CollectTapToCollectCurrency final : TimedAction<Loss::Major, true> {
  std::string CityId;
  // X and Z are the x and y of the constructor's TileCoordinates. Process joins them into the
  // index that keys TapToCollect.
  int32_t X = 0;
  int32_t Z = 0;

  // Skips the city id check of the other constructor, so Process relies on turn.City to refuse an
  // unknown id.
  CollectTapToCollectCurrency() = default;
  CollectTapToCollectCurrency(std::string cityId, const TileCoordinates& tile, const base::OffsetDate& timestamp);

  std::string ToString() const override {
    return DescribeAction("CollectTapToCollectCurrency", CityId, X, Z, Timestamp);
  }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CollectTapToCollectCurrencyResult, TransactionResult, 111);
CITY_FIELDS_DERIVED(CollectTapToCollectCurrency, TimeBasedTransaction, 448);
