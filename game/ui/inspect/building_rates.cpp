/*
 * Works out what the building on one tile brings in, as totals and as rows per item. The totals
 * come from the simulation, summed over the building's tiles; the expected items come from its
 * loot tables. The totals must be ready first, as the rows multiply or divide by them.
 */
#include "game/ui/inspect/building_rates.h"

#include <cmath>

#include "game/city/board/gameboard_model.h"
#include "game/city/loot/loot_tables.h"
#include "game/data/save/player_blob.h"

namespace game {

// Rows appear in this order, and an item that is not listed gets no row even if it drops.
static constexpr const char* kOrder[] = {"Coin", "EPYellow", "EPGreen", "EPViolet", "EPPink", "EPWhite"};

BuildingRates::BuildingRates(const IProtoDatabase& db, const GameboardModel& board, const PlayerBlob& player,
                             const CitySimFast& sim, TileCoordinates tile) {
  const TilePtr held = board.Get(tile);
  if (!held) return;
  const ProtoBuilding& building = ProtoBuilding::Find(db, held->Id.value_or(""));
  const Footprint ground(building, held->Rotation);
  const auto sum = [&](const std::string& key) {
    float all = 0;
    for (int32_t i = 0; i < ground.size(); ++i) all += sim.GetTileAcc((tile + ground.tile(i)).index).valueOr(key, 0.0f);
    return all;
  };
  guests = sum("CarArrive");
  cars = sum("CarSent");
  wished = sum("IdealCarSent");

  const LootTables loot(db, player);
  using Found = base::OrderedMap<std::string, float>;
  const auto open = [&](Found& found, const std::vector<ProtoCityLootDrop>& drops) {
    for (const ProtoCityLootDrop& drop : drops) {
      // Several drops can give the same item, so amounts are added, not replaced.
      for (const auto& [item, amount] : loot.Expected(drop.ItemId, drop.Amount)) found.set(item, found.valueOr(item, 0.0f) + amount);
    }
  };
  Found fromGuest, fromTour;
  open(fromGuest, building.OutingData.LootDrops);
  if (const auto& tour = building.RoutingData) {
    for (const auto* drops : {&tour->LootDepart, &tour->LootArrive, &tour->LootArriveCar, &tour->LootReturn})
      open(fromTour, *drops);
  }
  for (const char* id : kOrder) {
    const ProtoCityItem* item = loot.Unlocked(id);
    if (!item) continue;
    if (const float each = fromGuest.valueOr(id, 0.0f); each > 0) fromGuests.push_back({item, each, each * guests});
    if (const float each = fromTour.valueOr(id, 0.0f); each > 0) {
      const float hour = sum(id);
      // The simulated total shared among the cars: 6 from 4 cars is 1.5 each. Without cars the
      // expected amount stands in, which avoids a division by zero.
      fromCars.push_back({item, cars > 0 ? hour / cars : each, hour});
    }
  }
}

// Rounds up, so 2.3 gives 3, but anything below 1 gives 0. Infinity and NaN also give 0, as they
// cannot be cast to an integer.
int32_t Hourly(float amount) {
  // A hair above a whole number is that number: it comes from adding up shares.
  return amount < 1 || !std::isfinite(amount) ? 0 : static_cast<int32_t>(std::ceil(amount - 0.001f));
}

}  // namespace game
