/*
 * Switches the record of which city is shown and whose it is, and limits positions to that city's
 * area.
 */
#include "game/city/board/current_city.h"

#include <algorithm>

#include "game/data/save/player_blob.h"

namespace game {

void CurrentCity::switchTo(std::shared_ptr<const PlayerBlob> blob, const std::string& cityId,
                           std::shared_ptr<CityData> cityData, std::optional<sdk::Pid> visitHost) {
  blob_ = std::move(blob);
  if (cityData) city_ = std::move(cityData);
  visitHost_ = visitHost;
  CityProtoDataId = CityData::GetCityProtoDataIdFromCityId(cityId);
  if (const auto* record = db_.GetDataByTypeAndId<ProtoCity>(CityProtoDataId)) CityDimensions = record->GetDimensions();
  // Set last, so that handlers of this change already see the new save, host and dimensions.
  CityId.SetValue(cityId);
}

// The limits lie half a tile beyond the outermost coordinates: with MaxX 10, an x of 12.3 becomes
// 10.5.
void CurrentCity::ConstrainTapCoord(float& x, float& z) const {
  const auto within = [](float value, int32_t from, int32_t to) {
    return std::clamp(value, static_cast<float>(from) - 0.5f, static_cast<float>(to) + 0.5f);
  };
  x = within(x, CityDimensions.MinX, CityDimensions.MaxX);
  z = within(z, CityDimensions.MinZ, CityDimensions.MaxZ);
}

}  // namespace game
