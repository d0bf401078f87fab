// Which city is on the board, and whose: the player's own, or a neighbour's during a visit. All other parts of the
// board describe this city.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "game/data/observable/observable.h"
#include "game/data/records/city.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/city_data.h"
#include "sdk/net/player_ids.h"

namespace game {

class PlayerBlob;

class CurrentCity {
 public:
  explicit CurrentCity(const IProtoDatabase& db) : db_(db) {}

  const std::shared_ptr<const PlayerBlob>& Blob() const { return blob_; }  // the owner's save
  const std::shared_ptr<CityData>& City() const { return city_; }          // null until the first city is shown
  bool IsVisiting() const { return visitHost_.has_value(); }
  sdk::Pid VisitHost() const { return visitHost_.value_or(sdk::Pid()); }

  Observable<std::string> CityId;
  std::string CityProtoDataId;  // of its `ProtoCity`
  game::CityDimensions CityDimensions{0, 0};
  void ConstrainTapCoord(float& x, float& z) const;  // moves a position into the city

 protected:
  // Without a city, as it is still being founded, the last one remains.
  void switchTo(std::shared_ptr<const PlayerBlob> blob, const std::string& cityId, std::shared_ptr<CityData> cityData,
                std::optional<sdk::Pid> visitHost);

 private:
  const IProtoDatabase& db_;
  std::shared_ptr<const PlayerBlob> blob_;
  std::shared_ptr<CityData> city_;
  std::optional<sdk::Pid> visitHost_;
};

}  // namespace game
