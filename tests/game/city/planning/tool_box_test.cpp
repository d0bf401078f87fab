/*
 * Checks what the tool box offers: the status of a zone's tool and the number of buildings in
 * storage. Both depend on the save, the city, the plan and the hand, so the tests change one of
 * these at a time and read again. ZonesChanged tells listeners when to do the same.
 */
#include "game/city/planning/tool_box.h"

#include <gtest/gtest.h>

#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;
using enum ToolBox::Status;

TEST(ToolBox, AQuestHasTheLastWordUntilTheToolIsChosen) {
  District city({"H#."});
  ToolBox& tools = *city.systems.ToolBox;
  const auto homes = [&] { return tools.GetZoneStatus(ZoneType::HOME); };
  EXPECT_EQ(homes(), Locked) << "no homes can be built in this city yet";
  city.device.blob().Flags.Set("MaxCaps", 1);  // now it takes two
  kit::acceptSave(city.device.processor());
  EXPECT_EQ(homes(), Active);
  int changes = 0;
  const auto subscription = tools.ZonesChanged.on([&] { ++changes; });
  city.build(2, 0, 'H');
  EXPECT_EQ(homes(), Max);
  // Sets the counter back to 0, so the 3 at the end stands for the two calls of ForceLockZone and
  // the choice.
  EXPECT_GT(std::exchange(changes, 0), 0);
  tools.ForceLockZone(ZoneType::HOME, false);
  EXPECT_EQ(homes(), New);
  tools.ForceLockZone(ZoneType::HOME, true);
  EXPECT_EQ(homes(), Locked);
  // Choosing the tool ends the quest's hold on it, and the status follows from the number of homes
  // again.
  tools.Choose(ZoneType::HOME);
  EXPECT_EQ(homes(), Max);
  EXPECT_EQ(changes, 3);
}

TEST(ToolBox, TheStorageHoldsWhatIsNeitherInACityNorPlannedNorInTheHand) {
  District city({"H#.."});
  ToolBox& tools = *city.systems.ToolBox;
  // Storage counts what the player owns, including what is in use. Of 3 parks, one planned and one
  // in the hand leave 1.
  city.device.blob().Storage.Set("BuildingPark", 3);
  EXPECT_EQ(tools.NumBuildingsStored(), 3);
  city.board.City()->Placed.Set("BuildingPark", 1);
  EXPECT_EQ(tools.NumBuildingsStored(), 2);
  city.board.City()->Placed.Set("BuildingPark", 0);
  city.plan.Set({2, 0}, std::make_shared<TileData>("BuildingPark", 1));
  EXPECT_EQ(tools.NumBuildingsStored(), 2);
  tools.HeldNewBuildingId = [] { return "BuildingPark"; };
  EXPECT_EQ(tools.NumBuildingsStored(), 1);
  EXPECT_TRUE(tools.HasStorageBuilding());
  bool isButtonShown = true;
  // The flag starts as true and changes only in this listener, so a false below proves that the
  // event was sent.
  const auto button = tools.ZonesChanged.on([&] { isButtonShown = tools.HasStorageBuilding(); });
  tools.SetBlockStorage(true);
  EXPECT_FALSE(isButtonShown);
  tools.SetBlockStorage(false);
  city.device.blob().Storage.Set("BuildingPark", 2);
  EXPECT_FALSE(tools.HasStorageBuilding());
}

}  // namespace
}  // namespace game
