// One city of a player: its tiles, earnings, items to collect, and visitors.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "game/data/observable/observable.h"
#include "game/data/observable/observable_dictionary.h"
#include "game/data/observable/observable_hash_set.h"
#include "game/data/save/stored_tiles.h"
#include "game/data/save/subtractive_random.h"
#include "game/data/save/tile_data.h"

namespace game {

struct ProtoCity;

// A visitor's gift on a tile.
struct TileVisit {
  int64_t Visitor = 0;
  base::OptText Data;

  TileVisit() = default;
  TileVisit(int64_t visitor, base::OptText data) : Visitor(visitor), Data(std::move(data)) {}
  explicit TileVisit(const base::Value& json);
  void Serialize(sdk::JsonObject& out) const;
};
using TileVisits = std::shared_ptr<std::vector<TileVisit>>;

// Currencies on a tile that can be collected by a tap.
struct TapToCollectData {
  base::OrderedMap<std::string, int32_t> Payload;

  TapToCollectData() = default;
  explicit TapToCollectData(const base::Value& json);
  void Serialize(sdk::JsonObject& out) const;
};

enum class TapToCollectModification : int32_t { REFRESH, REMOVED, SET };

class CityData {
 public:
  using TapToCollectModification = game::TapToCollectModification;
  using TapMap = base::OrderedMap<int32_t, std::shared_ptr<TapToCollectData>>;

  int32_t Salt = 0;  // seed of the city's looks; also identifies its visits
  Observable<base::OffsetDate> LastBankTime;
  SafeObservableDictionary<std::string, int32_t> AverageCurrencyPerHour;
  ObservableDictionary<int32_t, TilePtr> TileDict;    // by packed tile index
  ObservableDictionary<std::string, int32_t> Placed;  // number of each building in the city
  TapMap TapToCollect;
  // Arguments: the map, the kind of change, the tile, the currency and its amount there. Raised by the actions that
  // change the map.
  base::Event<const TapMap&, game::TapToCollectModification, int32_t, base::OptText, int32_t> TapToCollectModified;
  base::OrderedMap<std::string, int64_t> MinigameHosts;
  ObservableDictionary<int32_t, TileVisits> VisitData;
  int32_t VisitWeek = 0;
  int32_t VisitIndex = 0;  // number of that week's visits already processed
  ObservableHashSet<base::OptText> UnlockedSubdivisions;

  CityData() = default;
  // Every free tile within the city's bounds gets an empty plot; without a `cityRecord`, the city is 30 by 30.
  CityData(const base::Value& json, const ProtoCity* cityRecord);
  void Serialize(sdk::JsonObject& out) const;
  const game::StoredTiles& StoredTiles() const;

  SubtractiveRandom GetRNG() const { return SubtractiveRandom(Salt); }
  static std::string GetCityProtoDataIdFromCityId(std::string_view cityId) { return "city_" + std::string(cityId); }

 private:
  void populateTiles(const base::Value& json, const ProtoCity* cityRecord);

  mutable game::StoredTiles storedTiles_;
};

// The tile under a packed index, or null.
TilePtr TileDataAt(const CityData& cityData, int32_t tileIndex);

// Replaces the tile by a clone that `change` has changed. False if there is no such tile.
template <class Change>
bool ChangeTile(CityData& cityData, int32_t tileIndex, Change change) {
  const auto old = TileDataAt(cityData, tileIndex);
  if (!old) return false;
  const auto tileData = old->Clone();
  change(*tileData);
  cityData.TileDict.Set(tileIndex, tileData);
  return true;
}

}  // namespace game

template <>
struct base::Names<game::TapToCollectModification> {
  using enum game::TapToCollectModification;
  static constexpr EnumName list[] = {{"REFRESH", REFRESH}, {"REMOVED", REMOVED}, {"SET", SET}};
};
