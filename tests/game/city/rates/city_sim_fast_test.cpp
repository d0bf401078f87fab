/*
 * Checks the forecast of how many cars homes send and what shops earn in an hour. The first two
 * tests call the formulas directly; the others lay out a small city from rows of letters, with H,
 * S, P and # for home, shop, park and road. A calculation begins with Recalculate and advances
 * through Update, frame by frame, until Simulating turns false; results for homes, shops and the
 * city are read only after that.
 */
#include "game/city/rates/city_sim_fast.h"

#include <gtest/gtest.h>

#include "game/city/complaints/complaint_system.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/setting.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

// With acceleration 2 and top speed 4 a car needs 2 seconds and a distance of 4 to reach full
// speed, and as much to brake. A distance of 8 is thus just enough to touch top speed, in 4
// seconds; 16 adds 8 more at speed 4, which takes 2 seconds. At a distance of 2 the car brakes
// halfway, after one second.
TEST(Rates, CarsSpeedUpAndBrake) {
  EXPECT_FLOAT_EQ(CitySimFast::CalculateCommuteSeconds(2, 4, 2), 2);
  EXPECT_FLOAT_EQ(CitySimFast::CalculateCommuteSeconds(2, 4, 8), 4);
  EXPECT_FLOAT_EQ(CitySimFast::CalculateCommuteSeconds(2, 4, 16), 6);
}

// A trip of 360 seconds is a tenth of an hour, so a car that is offered 10 trips makes 10 / (1 +
// 10 * 0.1) = 5. The second car is offered the other 5 and makes 5 / 1.5 = 3.333, together 8.333.
TEST(Rates, EachCarServesWhatTheOthersLeave) {
  EXPECT_FLOAT_EQ(CitySimFast::CalculateCarsSentPerHour(0, 10, 360), 0);
  EXPECT_FLOAT_EQ(CitySimFast::CalculateCarsSentPerHour(1, 10, 360), 5);
  EXPECT_NEAR(CitySimFast::CalculateCarsSentPerHour(2, 10, 360), 8.333, 0.001);
}

// Homes send ten cars an hour; each guest of the shop leaves two coins, and now and then something else.
struct QuietTown : District {
  explicit QuietTown(const Map& map)
      : District(map, [](ContentMaker& content) {
          auto& home = content.add<ProtoBuilding>("BuildingHome");
          home.ZoneData.emplace().Type = ZoneType::HOME;
          home.NumCars = 1, home.CarsPerHour = 10, home.HappinessBoost = 50,
          home.ConstructionData.X = home.ConstructionData.Z = 1;
          auto& shop = content.add<ProtoBuilding>("BuildingShop");
          shop.ZoneData.emplace().Type = ZoneType::SHOP;
          shop.OutingData.OutingTarget = true, shop.OutingData.MaxCrowd = 5;
          shop.OutingData.LootDrops.push_back({{}, "Coin", 2});
          shop.OutingData.LootDrops.push_back({{}, "Surprise", 1});
          shop.OutingData.LootDrops.push_back({{}, "EPWhite", 1});
          content.add<ProtoCityItem>("EPWhite").UnlockFlag = "clouds";
          auto& car = content.add<ProtoCar>("CarSedan");
          car.Acceleration = 2, car.MaxSpeed = 4;
          for (const char* id : {"Coin", "EPGreen", "Surprise"}) content.add<ProtoCityItem>(id);
          content.add<ProtoCityItem>("Surprise").LootTable = "bag";
          auto& bag = content.add<ProtoCityLootTable>("bag");
          bag.WeightedDrops.push_back({ProtoCityLootDropWeighted{1, ""}, "Coin", 4});
          bag.WeightedDrops.push_back({ProtoCityLootDropWeighted{3, ""}, "EPGreen", 4});
          content.addSetting("maxOutingDistance", "20");
        }) {
    device.blob().Flags.Set("recalculating", 1);
    kit::acceptSave(device.processor());
    reloadBoard();
    rates.Recalculate();
  }
  void runToEnd() {
    // Four hundred frames of 0.05 seconds give the calculation 20 seconds; one that never ends
    // fails the check below instead of hanging.
    for (int i = 0; i < 400 && rates.Simulating(); ++i) {
      rates.Update();
      stage.frame(0.05);
      EXPECT_LE(rates.Progress.Value(), 1);
    }
    EXPECT_FALSE(rates.Simulating());
    EXPECT_EQ(rates.Progress.Value(), 0) << "the bar must disappear";
  }
};

TEST(Rates, StoreWhatTheCityEarnsPerHour) {
  QuietTown town({"H###S"});
  town.runToEnd();
  town.rates.Recalculate();  // replaces the earlier result
  town.runToEnd();
  const CitySimFast::JobData* home = town.rates.GetJobData(District::at(0, 0));
  ASSERT_TRUE(home);
  EXPECT_FLOAT_EQ(home->averageCommuteSeconds, 4) << "two seconds there, two seconds back";
  // The only car is away for 4 seconds a trip and misses few of the 10: 10 / (1 + 10 * 4 / 3600)
  // is about 9.89.
  EXPECT_GT(home->carsSent, 9);
  EXPECT_LT(home->carsSent, 10);
  EXPECT_EQ(home->baseCarsSent, home->carsSent) << "no park is near";
  const auto& shop = town.rates.GetTileAcc(District::at(4, 0));
  EXPECT_FLOAT_EQ(shop.valueOr("CarArrive", 0.0f), home->carsSent);
  EXPECT_FLOAT_EQ(shop.valueOr("CoinPerCar", 0.0f), 2);
  // Two coins from each guest, and four more from a quarter of them, rounded up.
  const auto& rates = town.board.City()->AverageCurrencyPerHour;
  // The bag's weights are 1 and 3, so a car brings 2 + 4 / 4 = 3 coins and 4 * 3 / 4 = 3 EPGreen
  // on average. With 9.89 cars that is 29.67, stored as 30.
  EXPECT_EQ(rates.Items().valueOr("Coin", 0), static_cast<int32_t>(std::ceil(home->carsSent * 3)));
  EXPECT_EQ(rates.Items().valueOr("EPGreen", 0), static_cast<int32_t>(std::ceil(home->carsSent * 3)));
  EXPECT_EQ(rates.Items().valueOr("EPWhite", 0), 0) << "the player does not know these points yet";
}

TEST(Rates, AreKnownAsEarlyOnASlowDevice) {
  QuietTown town({std::string(40, 'H'), std::string(40, '#') + "S"});
  double seconds = 0;
  // Forty homes with five steps each make 200 steps, and the 5 seconds that remain after the first
  // have only 60 frames, so more than three steps must fit in a frame.
  for (; town.rates.Simulating() && seconds < 60; seconds += 1.0 / 12) {
    town.rates.Update();
    town.stage.frame(1.0 / 12);
  }
  EXPECT_LT(seconds, 6) << "five steps for each home, and a second before them";
}

TEST(Rates, AForecastWithoutTheParkExpectsFewerCars) {
  QuietTown town({"P##S", " H"});
  EXPECT_LT(town.rates.CoinsPerHourGained({{District::at(0, 0), ""}}), 0);
}

TEST(Rates, CarsDriveAsFarAsTheSettingAllows) {
  // The first road tile is at distance 1, so the last one is at 20 or 21; the setting of 20 is
  // inclusive.
  for (const size_t roads : {20, 21}) {
    QuietTown town({"H" + std::string(roads, '#') + "S"});
    town.runToEnd();
    EXPECT_EQ(town.rates.GetJobData(District::at(0, 0))->carsSent > 0, roads == 20);
  }
}

TEST(Rates, AHomeWithoutARouteSendsNoCars) {
  QuietTown town({"H#.#S"});
  town.runToEnd();
  EXPECT_EQ(town.rates.GetJobData(District::at(0, 0))->carsSent, 0);
  EXPECT_EQ(town.board.City()->AverageCurrencyPerHour.Items().valueOr("Coin", 0), 0);
}

TEST(Rates, EndComplaintsOnlyIfTheTripsHaveChanged) {
  const int32_t home = District::at(0, 0);
  QuietTown town({"H#.#S"});
  town.runToEnd();
  town.sim.OnIsolated.raise(home);
  // No trip has changed since the complaint began, so this report has to leave it alone.
  town.rates.OnReport.raise();
  EXPECT_TRUE(town.systems.ComplaintSystemIsolated->IsComplaining(home));
  town.build(2, 0, '#');
  town.rates.Recalculate();
  town.runToEnd();
  EXPECT_FALSE(town.systems.ComplaintSystemIsolated->IsComplaining(home));
  town.sim.OnCrowded.raise(home);
  town.rates.OnReport.raise();
  EXPECT_TRUE(town.systems.ComplaintSystemCrowded->IsComplaining(home));
}

}  // namespace
}  // namespace game
