// Stores a city's earnings per hour, from which the offline earnings are calculated.
#pragma once

#include "game/data/progress/currency_pair.h"
#include "game/transactions/actions/action.h"

namespace game {

struct SetCityCurrencyPerHour final : TimedAction<Loss::Major, true> {
  std::string CityId;
  std::vector<CurrencyPair> Payload;  // currencies that are missing keep their rate

  SetCityCurrencyPerHour() = default;
  SetCityCurrencyPerHour(std::string cityId, std::vector<CurrencyPair> payload, const base::OffsetDate& timestamp)
      : TimedAction(timestamp),
        CityId(Required(std::move(cityId), "City Id is invalid!")),
        Payload(std::move(payload)) {}

  bool ClaimsUnearned(std::string_view sold) const override;
  std::string ToString() const override {
    return DescribeAction("SetCityCurrencyPerHour", CityId, Payload.size(), Timestamp);
  }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(SetCityCurrencyPerHour, TimeBasedTransaction, 434);
