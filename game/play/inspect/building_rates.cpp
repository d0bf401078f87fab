/*
 * Adds up the hourly flow that the city simulation holds for the tiles of a building, and splits
 * the earnings between arriving guests and leaving cars. The constructor does the work in order:
 * car counts first, then average loot per guest and per trip, then one entry for each unlocked
 * currency that earns something. If the board has no tile there, the counts stay zero and both
 * lists empty.
 */
#include "game/play/inspect/building_rates.h"

#include <cmath>

#include "game/city/board/gameboard_model.h"
#include "game/city/loot/loot_tables.h"
#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"

namespace game {

BuildingRates::BuildingRates(const IProtoDatabase& db, const GameboardModel& board, const PlayerBlob& player,
                             const CitySimFast& sim, TileCoordinates tile) {
  const TilePtr tileData = board.Get(tile);
  if (!tileData) return;
  const ProtoBuilding& building = tileData->Building(db);
  const Footprint ground(building, tileData->Rotation);
  const auto sum = [&](const std::string& key) {
    float total = 0;
    for (int32_t i = 0; i < ground.size(); ++i)
      total += sim.GetTileAcc((tile + ground.OffsetAt(i)).index).valueOr(key, 0.0f);
    return total;
  };
  guests = sum("CarArrive");
  cars = sum("CarSent");
  neutralCars = sum("IdealCarSent");

  const LootTables loot(db, player, board.WithheldItem);
  using Found = base::OrderedMap<std::string, float>;
  const auto addLoot = [&](Found& found, const std::string& drop, float amount) {
    for (const auto& [item, average] : loot.AverageYield(drop, amount))
      found.set(item, found.valueOr(item, 0.0f) + average);
  };
  const auto addAllLoot = [&](Found& found, const std::vector<ProtoCityLootDrop>& drops) {
    for (const ProtoCityLootDrop& drop : drops) addLoot(found, drop.ItemId, drop.Amount);
  };
  // The counters themselves may have drops: a coin for each car that leaves.
  Found fromGuest, atTheDoor, fromTrip;
  addAllLoot(fromGuest, building.OutingData.LootDrops);
  addLoot(atTheDoor, "CarArrive", 1);
  if (building.NumCars > 0) addLoot(fromTrip, "CarSent", 1);
  if (const auto& tour = building.RoutingData) {
    for (const auto* drops : {&tour->LootDepart, &tour->LootArrive, &tour->LootArriveCar, &tour->LootReturn})
      addAllLoot(fromTrip, *drops);
  }
  for (const auto& [id, buff] : kCurrencies) {
    const ProtoCityItem* item = loot.FindUnlocked(id);
    if (!item) continue;
    // Door loot counts only while guests arrive. Without them, an item from the building's own
    // guest drops is still listed, with 0 per hour.
    const float door = atTheDoor.valueOr(id, 0.0f), each = fromGuest.valueOr(id, 0.0f) + (guests > 0 ? door : 0);
    if (each > 0) fromGuests.push_back({item, each, each * guests});
    if (const float trip = fromTrip.valueOr(id, 0.0f); trip > 0) {
      // Takes off the door's part, which fromGuests already counts. A total of 50 with 2 at the
      // door and 10 guests leaves 30 an hour, so 6 cars bring 5 each. With no cars, the average
      // from the loot tables is shown.
      const float hour = sum(id) - door * guests;
      fromCars.push_back({item, cars > 0 ? hour / cars : trip, hour});
    }
  }
}

// Rounds before subtracting, so the result matches the two numbers on display: 5.2 and 4.9 cars
// show as 6 and 5, which gives 1.
int32_t BuildingRates::ExtraCars() const { return RoundRateForDisplay(cars) - RoundRateForDisplay(neutralCars); }

// 3.0005 gives 3 and 3.2 gives 4. Infinite amounts and NaN give 0, as they can't be cast to an
// integer.
int32_t RoundRateForDisplay(float amount) {
  // Ignore rounding errors just above a whole number, from adding up shares.
  return amount < 1 || !std::isfinite(amount) ? 0 : static_cast<int32_t>(std::ceil(amount - 0.001f));
}

}  // namespace game
