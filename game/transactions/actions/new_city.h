// Creates a city: empty plots, its starting buildings and, for the first city, some coins.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct NewCity final : TimedAction<Loss::Major> {
  std::string CityId;

  NewCity() = default;
  NewCity(std::string cityId, const base::OffsetDate& timestamp)
      : TimedAction(timestamp), CityId(Required(std::move(cityId), "City Id is invalid!")) {}

  // Returns the new city without adding it to the player's cities.
  std::shared_ptr<CityData> CreateNewCity(const IProtoDatabase& db, PlayerBlob& blob) const;

  std::string ToString() const override { return DescribeAction("NewCity", CityId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(NewCity, TimeBasedTransaction, 430);
