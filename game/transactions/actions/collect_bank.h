// Credits the earnings of a city since the last time.
#pragma once

#include "game/data/progress/buff_helper.h"
#include "game/transactions/actions/action.h"
#include "game/transactions/actions/currency_change_event.h"

namespace game {

// Holds one event for each currency whose credit counted, so it can be empty even though the
// collection succeeded.
struct CollectBankResult final : CurrencyEventsResult {
  using CurrencyEventsResult::CurrencyEventsResult;
  std::string ToString() const override { return DescribeResult("CollectBankResult", *this); }
};

// Pays for the time from the city's LastBankTime to this action's timestamp, then moves
// LastBankTime there, so that the next collection starts where this one ended.
struct CollectBank final : TimedAction<Loss::Major> {
  // Process answers UnknownCity if the save has no city for this id.
  std::string CityId;

  CollectBank() = default;
  CollectBank(std::string cityId, const base::OffsetDate& timestamp)
      : TimedAction(timestamp), CityId(Required(std::move(cityId), "City Id is invalid!")) {}

  static constexpr int32_t kMaxGold = BuffHelper::kMaxGold;  // of coins

  // All currencies earned until `now`, ignoring the limit on coins.
  static base::OrderedMap<std::string, int32_t> GetEarned(const PlayerBlob& blob, const CityData& cityData,
                                                          const base::OffsetDate& now);
  // Those of them that are collected without a tap.
  static base::OrderedMap<std::string, int32_t> GetBank(const IProtoDatabase& db, const PlayerBlob& blob,
                                                        const CityData& cityData, const base::OffsetDate& now);
  // Looks only at what is collected without a tap: a city whose earnings all lack their buff gives
  // false, although Process would credit them.
  static bool AnythingToCollect(const IProtoDatabase& db, const PlayerBlob& blob, const CityData& cityData,
                                const base::OffsetDate& now);
  static bool IsAutoCollectEnabled(const IProtoDatabase& db, const PlayerBlob& blob, std::string_view currencyId);

  std::string ToString() const override { return DescribeAction("CollectBank", CityId); }

 protected:
  // Credits more than GetBank lists, as it doesn't ask IsAutoCollectEnabled.
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CollectBankResult, TransactionResult, 115);
CITY_FIELDS_DERIVED(CollectBank, TimeBasedTransaction, 444);
