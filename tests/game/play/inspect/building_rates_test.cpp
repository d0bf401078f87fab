#include "game/play/inspect/building_rates.h"

#include <gtest/gtest.h>

#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/play/inspect/rotation.h"
#include "tests/kit/district/district.h"
#include "tests/kit/town/living_town.h"

namespace game {
namespace {

// What the bubbles of all buildings promise together for an hour.
std::map<std::string, float> promisedBy(kit::LivingTown& town) {
  std::map<std::string, float> promised;
  for (const auto& [index, tile] : *town.board.AllTiles()) {
    if (tile->Offset != TileReference::O) continue;
    const BuildingRates rates(town.db, town.board, town.device.blob(), town.rates, TileCoordinates(index));
    for (const auto* earnings : {&rates.fromGuests, &rates.fromCars}) {
      for (const auto& rate : *earnings) promised[rate.item->id] += rate.perHour;
    }
  }
  return promised;
}

// The bank pays as much while the player is away; while they play, the streets bring the same, apart from chance.
TEST(Inspect, ShowsWhatAnHourReallyBrings) {
  kit::LivingTown town(40, 2);  // without heroes, whose finds would be added
  town.rates.Recalculate();
  town.runUntilRatesAreKnown();
  const std::map<std::string, float> promised = promisedBy(town);
  ASSERT_GT(promised.at("Coin"), 100);
  const auto& paid = town.board.City()->AverageCurrencyPerHour;
  std::map<std::string, int64_t> before;
  for (const auto& [item, amount] : promised) {
    EXPECT_NEAR(paid.Items().valueOr(item, 0), amount, 1 + amount * 1e-4) << item;
    before[item] = town.collected(item);
  }
  town.live(3600);
  for (const auto& [item, amount] : promised)
    EXPECT_NEAR(static_cast<float>(town.collected(item) - before[item]), amount, 10 + amount * 0.08f) << item;
}

// Two shops whose cars visit each other. A car brings one coin when it leaves, and three when it arrives.
TEST(Inspect, CountsWhatGuestsPayAtTheDoorOnlyOnce) {
  kit::District city({"S##S"}, [](ContentMaker& content) {
    auto& shop = content.add<ProtoBuilding>("BuildingShop");
    shop.ZoneData.emplace().Type = ZoneType::SHOP;
    shop.NumCars = 1, shop.CarsPerHour = 10;
    shop.OutingData.OutingTarget = true, shop.OutingData.MaxCrowd = 5;
    auto& car = content.add<ProtoCar>("CarSedan");
    car.Acceleration = 2, car.MaxSpeed = 4;
    content.add<ProtoCityItem>("Coin");
    for (const auto& [counter, coins] : {std::pair("CarSent", 1.0f), std::pair("CarArrive", 3.0f)}) {
      content.add<ProtoCityItem>(counter).LootTable = counter + std::string("Loot");
      content.add<ProtoCityLootTable>(counter + std::string("Loot")).FixedDrops.push_back({{}, "Coin", coins});
    }
    content.addSetting("maxOutingDistance", "20");
  });
  city.rates.Recalculate();
  for (int i = 0; i < 400 && city.rates.Simulating(); ++i) {
    city.rates.Update();
    city.stage.frame(0.05);
  }
  const BuildingRates rates(city.db, city.board, city.device.blob(), city.rates, {0, 0});
  ASSERT_GT(rates.guests, 0);
  ASSERT_EQ(rates.fromGuests.size(), 1u);
  ASSERT_EQ(rates.fromCars.size(), 1u);
  EXPECT_FLOAT_EQ(rates.fromGuests[0].perCar, 3);
  EXPECT_NEAR(rates.fromCars[0].perCar, 1, 1e-4);
}

TEST(Inspect, ShowsNoShareOfACoin) {
  for (const auto& [amount, expected] : std::map<float, int32_t>{{0, 0}, {0.9f, 0}, {1, 1}, {2.1f, 3}, {36.0001f, 36}})
    EXPECT_EQ(RoundRateForDisplay(amount), expected) << amount;
}

}  // namespace
}  // namespace game
