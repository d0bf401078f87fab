// Turns new entries of visitors into gifts on the tiles of the player's city.
#pragma once

#include "game/transactions/actions/action.h"
#include "game/transactions/processor/operation_context.h"

namespace game {

struct ConsumeCityVisits final : TimedAction<Loss::Major> {
  std::string CityId;
  int32_t Index = 0;  // end of what the caller has read of this week's text
  int32_t Salt = 0;   // visits with another salt belong to an older city

  ConsumeCityVisits() = default;
  ConsumeCityVisits(std::string cityId, int32_t salt, int32_t index, const base::OffsetDate& timestamp);

  base::Task<> RequestData(OperationContext& operation) override;

  std::string ToString() const override { return DescribeAction("ConsumeCityVisits", CityId, Index); }

 protected:
  Outcome Process(Turn& turn) override;

 private:
  sdk::BlobId blobId(const OperationContext& operation, int32_t week) const;
};

}  // namespace game

CITY_FIELDS_DERIVED(ConsumeCityVisits, TimeBasedTransaction, 438);
