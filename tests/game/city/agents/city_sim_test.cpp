#include "game/city/agents/city_sim.h"

#include <gtest/gtest.h>

#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/setting.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

struct Town : District {
  explicit Town(const Map& map)
      : District(map, [](ContentMaker& content) {
          auto& home = content.add<ProtoBuilding>("BuildingHome");
          home.ZoneData.emplace().Type = ZoneType::HOME;
          home.NumCars = 2, home.CarsPerHour = 600, home.ConstructionData.X = home.ConstructionData.Z = 1;
          auto& shop = content.add<ProtoBuilding>("BuildingShop");
          shop.ZoneData.emplace().Type = ZoneType::SHOP;
          shop.OutingData.OutingTarget = true, shop.OutingData.MaxCrowd = 5;
          shop.OutingData.LootDrops.push_back({{}, "Coin", 3});
          shop.OutingData.LootDrops.push_back({{}, "Cone", 1});  // nobody needs to collect these
          auto& car = content.add<ProtoCar>("CarSedan");
          car.Acceleration = 2, car.MaxSpeed = 2;
          for (const char* id : {"Coin", "Cone"}) content.add<ProtoCityItem>(id);
          content.add<ProtoSetting>("maxOutingDistance").stringValue = "20";
        }) {
    device.Blob().Flags.Set("cars", 1);
    device.Processor().InitializeLastProcessedChecksum();
    Show();
    rates.Recalculate();
  }
  void live(int seconds) {
    for (int i = 0; i < seconds * 10; ++i) {
      rates.Update();
      sim.Update(0.1f);
      stage.frame(0.1);
      most = std::max(most, sim.Agents().size());
    }
  }
  size_t most = 0;
};

TEST(CitySim, CarsBringMoneyToTheShopAndComeHome) {
  Town town({"H###S"});
  town.live(240);
  EXPECT_GT(town.most, 0u);
  EXPECT_LE(town.most, 2u);  // it has no more
  const auto* waiting = town.board.TapToCollectData.TryGetValue(District::at(4, 0));
  ASSERT_TRUE(waiting);
  const int32_t coins = (*waiting)->Items().valueOr("Coin", 0);
  EXPECT_GT(coins, 0);
  EXPECT_EQ(coins % 3, 0);
  EXPECT_EQ(town.device.Blob().GetInventoryAmount("Coin"), 1000);  // the player has not tapped yet
  EXPECT_GT(town.device.Blob().GetInventoryAmount("Cone"), 0);
}

TEST(CitySim, NobodyDrivesBeforeThePlayerMayHaveCars) {
  Town town({"H###S"});
  town.device.Blob().Flags.Set("cars", 0);
  town.live(120);
  EXPECT_EQ(town.most, 0u);
}

}  // namespace
}  // namespace game
