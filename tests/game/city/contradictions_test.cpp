/*
 * Checks that FindContradictions describes records that make no sense together, and that a city
 * holding such records still runs. One test builds four faulty buildings and plays on with them;
 * the other expects no findings in the shipped definitions.
 */
#include "game/city/contradictions.h"

#include <gtest/gtest.h>

#include "game/data/records/building.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"
#include "tests/kit/game_server/link.h"

namespace game {
namespace {

TEST(ContradictoryRecords, AreReportedAndDoNotStopTheGame) {
  kit::District city({"HSPF", "####"}, [](ContentMaker& content) {
    // The explicit return type keeps this a reference; without it, the lambda would return a copy
    // and the faults set below would never reach the content.
    const auto add = [&](const char* id) -> ProtoBuilding& {
      auto& building = content.add<ProtoBuilding>(id);
      building.ZoneData.emplace().Type = ZoneType::HOME;
      building.NumCars = 1, building.CarsPerHour = 100;
      return building;
    };
    add("BuildingHome").CarType = "CarOfDreams";
    add("BuildingShop").OutingData.OutingTarget = true;
    add("BuildingPark").Park = true;
    auto& routing = add("BuildingFactory").RoutingData.emplace();
    routing.TargetTag = static_cast<int32_t>(RoutingTag::EMERGENCY), routing.MinTargets = 1;
  });
  // Vectors are compared in order, so the findings must come in the order in which the buildings
  // were added.
  const std::vector<std::string> expected = {
      "BuildingHome sends the car \"CarOfDreams\", which is unknown or cannot move.",
      "BuildingShop invites guests but lets none in.", "BuildingPark is a park but makes no residents happy.",
      "BuildingFactory delivers to buildings that do not exist."};
  EXPECT_EQ(FindContradictions(city.db), expected);
  city.device.blob().Flags.Set("cars", 1);
  kit::acceptSave(city.device.processor());
  city.reloadBoard();
  // 600 frames of 0.1 seconds make one minute.
  for (int i = 0; i < 600; ++i) {
    city.stage.frame(0.1);
    city.systems.Update(0.1f);
  }
  EXPECT_TRUE(city.sim.Agents().empty());
  EXPECT_FALSE(city.rates.Simulating());
}

TEST(ContradictoryRecords, AreNotInTheShippedContent) {
  ProtoDatabase db;
  // Stops the test if loading fails, since an empty result would then prove nothing about the
  // shipped records.
  ASSERT_TRUE(db.LoadFile(kit::shippedDefinitions()));
  EXPECT_EQ(FindContradictions(db), std::vector<std::string>());
}

}  // namespace
}  // namespace game
