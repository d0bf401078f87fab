/*
 * Exercises the plan that lies over a city until it is applied. Edits show up when tiles are read
 * from the plan, while the board keeps its old ones, and applying or merging then changes the
 * board through the save. The tests cover the tiles a building occupies, its rotation, the times
 * at which sites finish, and the payment.
 */
#include "game/city/planning/build_mode_model.h"

#include <gtest/gtest.h>

#include "game/data/records/building.h"
#include "game/transactions/actions/merge_tiles.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

// Makes a new object for each call. The plan may write into the tile it is given, as it does with
// the rotation below, so one object shouldn't serve for two places.
std::shared_ptr<TileData> building(const char* id, int32_t rotation = 0) {
  const auto tile = std::make_shared<TileData>(id, 1);
  tile->Rotation = rotation;
  return tile;
}

TEST(Planning, ShowsTheCityAsItWouldBe) {
  District city({"H#...", ".#..."});
  // The block is two by two tiles with its corner at (2, 0), so (3, 1) belongs to it as well.
  city.plan.Set({2, 0}, building("BuildingBlock"));
  EXPECT_EQ(city.plan.ITileGetter::Get(TileCoordinates(3, 1))->Id, "BuildingBlock");
  EXPECT_EQ(city.board.Get(District::at(3, 1))->Id, "BuildingEmpty");
  EXPECT_TRUE(city.plan.AnyPlanning.Value());
  EXPECT_EQ(city.plan.GetZoneCount(ZoneType::OFFICE), 1);
  city.plan.Erase({0, 0});
  EXPECT_EQ(city.plan.GetExactZoneCount("BuildingHome"), 0);
  // A cost below zero is a gain: tearing down the home brings in more than the plan costs.
  EXPECT_LT(city.plan.GetPlanningCost(), 0);
  // Naming one tile of a planned building removes the whole of it, so its corner at (2, 0) has no
  // change left either.
  city.plan.Erase({3, 1});  // only planned: the empty land is back
  EXPECT_FALSE(city.plan.AnyChanges({2, 0}));
  city.plan.Revert({0, 0});
  EXPECT_FALSE(city.plan.AnyPlanningChanges());
}

TEST(Planning, KnowsWhatItWouldTearDown) {
  District city({"H#...", ".#..."});
  city.plan.Set({2, 0}, building("BuildingHome"));
  EXPECT_FALSE(city.plan.WouldStompTiles());
  city.plan.Set({0, 0}, building("BuildingShop"));
  EXPECT_TRUE(city.plan.WouldStompTiles());
  int changes = 0;
  const auto rules = city.plan.OnSnapRulesChanged.on([&] { ++changes; });
  city.plan.SetDragSnappingRules({});
  EXPECT_EQ(changes, 1);
}

TEST(Planning, GivesAParkAnotherAnimal) {
  District city({"P#"});
  // The cases run on the same park, one after the other. The empty request comes after the duck,
  // to show that it keeps the animal that is there.
  for (const auto& [requested, lives] : {std::pair{"duck", "duck"}, {"", "duck"}, {"hen", "hen"}}) {
    city.plan.ChangeBuildingCritter({0, 0}, requested);
    EXPECT_EQ(city.board.Get(District::at(0, 0))->CritterId, lives) << requested;
  }
}

TEST(Planning, LongBuildingsCoverTheirTilesInEachTurn) {
  // The building is 1 by 2 tiles and stands at (1, 1). Turns 0 and 2 add the neighbour in x, turns
  // 1 and 3 the one in y.
  const std::pair<int32_t, TileCoordinates> turns[] = {{0, {2, 1}}, {1, {1, 2}}, {2, {2, 1}}, {3, {1, 2}}};
  for (const auto& [rotation, second] : turns) {
    District city({"#...", "....", "...."}, [](ContentMaker& content) {
      auto& row = content.add<ProtoBuilding>("BuildingRow");
      row.ConstructionData.X = 1, row.ConstructionData.Z = 2;
    });
    city.plan.Set({1, 1}, building("BuildingRow", rotation));
    std::string covered;
    for (int32_t y = 0; y < 3; ++y)
      for (int32_t x = 0; x < 4; ++x)
        if (city.plan.ITileGetter::Get(TileCoordinates(x, y))->Id == "BuildingRow")
          covered += TileCoordinates(x, y).ToString() + " ";
    EXPECT_EQ(covered, TileCoordinates(1, 1).ToString() + " " + second.ToString() + " ") << rotation;
  }
}

TEST(Planning, TurnsBuildingsTowardsTheRoad) {
  District city({"...", ".#.", "..."});
  // The road is in the middle at (1, 1). A home to its right gets rotation 0, above it 1, to its
  // left 2 and below it 3.
  const std::pair<TileCoordinates, int32_t> cases[] = {{{2, 1}, 0}, {{1, 0}, 1}, {{0, 1}, 2}, {{1, 2}, 3}};
  for (const auto& [tile, rotation] : cases) {
    // A rotation of -1 leaves the choice to the plan, which writes the result into this same
    // object.
    const auto home = building("BuildingHome", -1);
    city.plan.Set(tile, home);
    EXPECT_EQ(home->Rotation, rotation);
  }
}

TEST(Planning, FinishesOneBuildingAfterTheOther) {
  District city({"#......"});
  city.plan.Set({1, 0}, building("BuildingHome"));
  city.plan.Set({2, 0}, building("BuildingShop"));
  const auto moved = building("BuildingHome");
  // A building that was moved is finished at once and doesn't wait its turn among the sites. It is
  // also why a home is celebrated below, although the new one at x = 1 has yet to be built.
  moved->Moved = true;
  city.plan.Set({4, 0}, moved);
  city.plan.Set({6, 0}, building("BuildingEmpty"));  // changes nothing
  // The seconds below are compared exactly, which needs a clock that stands still while the plan
  // is applied.
  const base::OffsetDate now = base::offsetNow();
  bool isDone = false;
  std::string celebrated;
  const auto subscription =
      city.plan.Discovered.on([&](TileCoordinates, const ProtoBuilding& building) { celebrated += building.id; });
  city.plan.ApplyPlanning([&] { isDone = true; });
  EXPECT_EQ(celebrated, "BuildingHome") << "the shop is only a site";
  EXPECT_TRUE(isDone);
  EXPECT_FALSE(city.plan.AnyPlanning.Value());
  const auto seconds = [&](int32_t x) {
    return (city.board.Get(District::at(x, 0))->ConstructionTime - now).totalSeconds();
  };
  EXPECT_DOUBLE_EQ(seconds(1), 10);
  // The times run on from one another: the home is done after 10 seconds, the shop 10.5 seconds
  // later.
  EXPECT_DOUBLE_EQ(seconds(2), 20.5);
  EXPECT_TRUE(IsBuilt(*city.board.Get(District::at(4, 0))));
  EXPECT_EQ(city.board.GetExactZoneCount("BuildingHome"), 2);
  const auto second = building("BuildingHome");
  second->Moved = true;
  city.plan.Set({5, 0}, second);
  city.plan.ApplyPlanning({});
  EXPECT_EQ(celebrated, "BuildingHome") << "the player knows it by now";
}

// Those that stood before come back at once.
TEST(Planning, BuildsOnlyTheDecorationsThatAreNew) {
  District city({"#..."}, [](ContentMaker& content) {
    auto& statue = content.add<ProtoBuilding>("BuildingStatue");
    statue.ZoneData.emplace().Type = ZoneType::FROSTING;
    statue.ConstructionData.X = statue.ConstructionData.Z = 1, statue.ConstructionData.ConstructionSeconds = 30;
  });
  // Two statues have stood before, so of the three planned ones only one is new and becomes a
  // site.
  city.device.blob().MaxPlaced.Set("BuildingStatue", 2);
  // The line above edits the save directly instead of through a transaction, so it is accepted
  // here before the plan is applied.
  kit::acceptSave(city.device.processor());
  for (int32_t x = 1; x <= 3; ++x) city.plan.Set({x, 0}, building("BuildingStatue"));
  city.plan.ApplyPlanning({});
  int32_t sites = 0;
  for (int32_t x = 1; x <= 3; ++x) sites += !IsBuilt(*city.board.Get(District::at(x, 0)));
  EXPECT_EQ(sites, 1);
}

TEST(Planning, AppliesThePlanInEachMode) {
  using How = BuildModeModel::HowToApply;
  for (const How how : {How{.preBuilt = true}, How{.constructionComplete = true}}) {
    District city({"#..."});
    // A building placed as preBuilt carries the default date, and one with constructionComplete
    // the present time.
    const base::OffsetDate finished = how.preBuilt ? base::OffsetDate() : base::offsetNow();
    city.plan.Set({1, 0}, building("BuildingHome"));
    city.plan.ApplyPlanning({}, how);
    EXPECT_EQ(city.board.Get(District::at(1, 0))->ConstructionTime, finished) << how.preBuilt;
  }
  District city({"#..."});
  const auto site = building("BuildingHome");
  // The site brings a finishing time of its own, 500 seconds ahead, which must survive instead of
  // being calculated anew.
  const base::OffsetDate finished = site->ConstructionTime = base::offsetNow().plusSeconds(500);
  city.plan.Set({1, 0}, site);
  city.plan.ApplyPlanning({}, {.preserveConstruction = true});
  EXPECT_EQ(city.board.Get(District::at(1, 0))->ConstructionTime, finished);
}

void addVillas(ContentMaker& content) {  // two homes become a villa
  content.add<ProtoCityItem>("Coin");
  for (const char* id : {"BuildingVilla", "BuildingHome"}) {
    auto& home = content.add<ProtoBuilding>(id);
    home.ZoneData.emplace().Type = ZoneType::HOME, home.ConstructionData.Cost = 50;
    // Compares text. Two char pointers would be compared by address.
    if (id == std::string("BuildingHome")) home.ConstructionData.UpgradeTo = "BuildingVilla";
  }
}

// The purse shows them, but the save lacks the latest ones.
TEST(Planning, PaysWithTheCoinsThatTheCityHasJustEarned) {
  // Two ways to spend 50 coins: building a home and merging two of them.
  const std::function<void(BuildModeModel&)> purchases[] = {[](BuildModeModel& plan) {
                                                              plan.Set({2, 0}, building("BuildingHome"));
                                                              plan.ApplyPlanning({});
                                                            },
                                                            [](BuildModeModel& plan) {
                                                              plan.Merge({District::at(0, 0), District::at(1, 0)}, {});
                                                            }};
  for (const auto& buy : purchases) {
    District city({"HH.#"}, addVillas);
    city.device.blob().Inventory.Set("Coin", 0);
    kit::acceptSave(city.device.processor());
    // The save holds no coins, so the 60 earned here have to reach it before the purchase is paid.
    // 60 - 50 leaves 10.
    city.sim.Earnings.Grant(CityEarnings::CollectReason::CAR_TAP, "Coin", 60);
    buy(city.plan);
    EXPECT_EQ(city.device.blob().GetInventoryAmount("Coin"), 10);
  }
}

TEST(Planning, ARefusedMergeCanBeRepeatedOnceNothingIsInItsWay) {
  District city({"HS#"}, addVillas);
  // The same transaction object is committed twice. The shop at x = 1 makes the first attempt
  // fail, and this must leave nothing in the object that would spoil the second.
  const auto merge =
      std::make_shared<MergeTiles>("0", "BuildingHome", std::vector{District::at(0, 0), District::at(1, 0)});
  EXPECT_FALSE(city.device.processor().CommitAsync(merge).value()->IsSuccess());
  city.build(1, 0, 'H');
  EXPECT_TRUE(city.device.processor().CommitAsync(merge).value()->IsSuccess());
  EXPECT_EQ(city.board.Get(District::at(0, 0))->Id, "BuildingVilla");
}

}  // namespace
}  // namespace game
