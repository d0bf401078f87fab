// Credits the earnings of the running city, or of a tapped car or balloon.
#pragma once

#include <algorithm>

#include "game/data/progress/currency_pair.h"
#include "game/transactions/actions/action.h"
#include "game/transactions/actions/currency_change_event.h"

namespace game {

// Pairs without an id and credits that didn't count leave no event here.
struct CollectCityCurrencyResult final : CurrencyEventsResult {
  using CurrencyEventsResult::CurrencyEventsResult;
  std::string ToString() const override { return DescribeResult("CollectCityCurrencyResult", *this); }
};

struct CollectCityCurrency final : TimedAction<Loss::Major, true> {
  // Reason is a field of the wire table, so keep the order of these values: a new one in the
  // middle would shift the numbers after it.
  enum class CollectReason : int32_t { NORMAL, CAR_TAP, BALLOON_TAP };

  std::string CityId;
  std::vector<CurrencyPair> Payload;
  CollectReason Reason = CollectReason::NORMAL;
  // The constructor doesn't set this; whoever creates the action must do so afterwards. Process
  // only hands it to CountAbsenceFrom.
  base::OffsetDate PaidUntil;  // see `BankTapToCollectCurrency`

  CollectCityCurrency() = default;
  CollectCityCurrency(std::string cityId, CollectReason reason, std::vector<CurrencyPair> payload,
                      const base::OffsetDate& timestamp);

  // Taps on cars and balloons are not routine.
  bool IsRoutine() const override { return Reason == CollectReason::NORMAL; }
  // One pair that pays the sold currency is enough; an empty payload claims nothing.
  bool ClaimsUnearned(std::string_view sold) const override {
    return std::ranges::any_of(Payload, [&](const CurrencyPair& earned) { return earned.Pays(sold); });
  }
  std::string ToString() const override {
    return DescribeAction("CollectCityCurrency", CityId, Payload.size(), Timestamp);
  }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CollectCityCurrencyResult, TransactionResult, 116);
CITY_FIELDS_DERIVED(CollectCityCurrency, TimeBasedTransaction, 435);
