/*
 * Estimates how many more coins an hour the city earns after a merge. Buildings whose cars make
 * delivery tours are calculated from their own records. For others the city's measured income,
 * less the deliveries, is shared among the cars of the whole city, and the merge is credited with
 * the cars it adds.
 */
#include "game/city/planning/merge_gain.h"

#include <algorithm>
#include <cmath>

#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {

float coinsOf(const std::vector<ProtoCityLootDrop>& drops) {
  float coins = 0;
  for (const ProtoCityLootDrop& drop : drops) coins += drop.ItemId == PlayerBlob::Inventory_Gold_ID ? drop.Amount : 0;
  return coins;
}

// A car that delivers visits several shops.
float deliveriesOf(const ProtoBuilding& kind) {
  // The caller must have checked `RoutingData`, as it is dereferenced here.
  const ProtoBuildingRouting& tour = *kind.RoutingData;
  // The average tour: 2 to 5 targets count as 3.5 stops.
  const float stops = static_cast<float>(tour.MinTargets + tour.MaxTargets) / 2;
  return kind.CarsPerHour * stops * (coinsOf(tour.LootArrive) + coinsOf(tour.LootReturn));
}

}  // namespace

int32_t MergeGain(const IProtoDatabase& db, const GameboardModel& board, const ProtoBuilding& kind, int32_t count,
                  int32_t results) {
  const ProtoBuilding* next = kind.GetUpgradeTo(db);
  const auto& city = board.City();
  const auto earned =
      city ? static_cast<float>(city->AverageCurrencyPerHour.Items().valueOr(PlayerBlob::Inventory_Gold_ID, 0)) : 0;
  if (!next || earned <= 0) return 0;
  const auto before = static_cast<float>(count), after = static_cast<float>(results);
  float gain = 0;
  if (kind.RoutingData && next->RoutingData) {
    gain = after * deliveriesOf(*next) - before * deliveriesOf(kind);
  } else {
    float outings = 0, deliveries = 0, places = 0;  // totals of the whole city, according to the records
    for (const auto& [index, tile] : *board.data()) {
      // A building may cover several tiles; only the one with offset `O` counts, so that each
      // building is added once.
      if (tile->Offset != TileReference::O) continue;
      const ProtoBuilding& one = ProtoBuilding::Find(db, tile->Id.value_or(""));
      if (one.RoutingData) {
        deliveries += deliveriesOf(one);
      } else {
        outings += one.CarsPerHour;
      }
      places += one.OutingData.OutingTarget ? 1 : 0;
    }
    if (kind.OutingData.OutingTarget && places > 0)  // guests of a building that disappears visit others
      gain = after * outings / places * (coinsOf(next->OutingData.LootDrops) - coinsOf(kind.OutingData.LootDrops));
    if (outings > 0) {
      // With 1000 coins earned, 200 of them from deliveries, and 40 outings, each car brings 20.
      // Merging two buildings of 3 cars into one of 8 then gains 20 * (8 - 6) = 40.
      const float each = std::max(0.0f, earned - deliveries) / outings;  // what one car brings home
      gain += each * (after * next->CarsPerHour - before * kind.CarsPerHour);
    }
  }
  // A loss is reported as 0, and the upper bound keeps the conversion to `int32_t` in range.
  return std::isfinite(gain) ? static_cast<int32_t>(std::clamp(gain, 0.0f, 1e9f)) : 0;
}

}  // namespace game
