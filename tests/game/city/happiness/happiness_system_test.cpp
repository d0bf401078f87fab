/*
 * Follows happiness from parks along the roads to the homes, and the blight that factories send
 * out against it. The tests draw a small city as text, where the column is x and the row is y, and
 * then change tiles in it. A change is worked off over the following frames, so the tests run
 * frames before they read the result, and IsWorking tells whether work is left. Reloading the
 * board calculates the same values from scratch, with no frames in between.
 */
#include "game/city/happiness/happiness_system.h"

#include <gtest/gtest.h>

#include "game/data/records/building.h"
#include "game/transactions/actions/modify_city.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

TEST(Happiness, TravelsAlongTheRoadsIntoHomes) {
  District city({"P####", " HHHH"});
  // The strength drops by one with each road tile: 3, 2, 1 and then 0 at x = 4. The fourth home
  // touches only that last tile, so it stays unhappy.
  const auto strength = city.happiness.GetCoords({0, 0});
  EXPECT_EQ(strength.valueOr(District::at(1, 0), 0), 3);
  EXPECT_EQ(strength.valueOr(District::at(2, 0), 0), 2);
  EXPECT_EQ(strength.valueOr(District::at(3, 0), 0), 1);
  // A tile with no entry also reads as 0 here, so this accepts both.
  EXPECT_EQ(strength.valueOr(District::at(4, 0), 0), 0);
  for (const auto& [x, happy] : {std::pair{1, 1}, {2, 1}, {3, 1}, {4, 0}}) {  // the third sees it around the corner
    EXPECT_EQ(city.happiness.GetHappiness(District::at(x, 1)), happy) << x;
  }
  EXPECT_EQ(city.board.HappinessTotal.Value(), 3);
  EXPECT_EQ(city.happiness.GetParkEffectiveness({0, 0}), 3);
  EXPECT_EQ(city.happiness.GetParkEffectiveness({1, 0}), 0) << "this tile is a road";
  // The set lists the parks that reach a home. A home without any has a null pointer rather than
  // an empty set, so callers must check before they use it.
  ASSERT_TRUE(city.happiness.GetHappinessSet(District::at(1, 1)));
  EXPECT_EQ(city.happiness.GetHappinessSet(District::at(1, 1))->items(), std::vector{District::at(0, 0)});
  EXPECT_EQ(city.happiness.GetHappinessSet(District::at(4, 1)), nullptr);
  EXPECT_FALSE(city.happiness.IsWorking());
}

TEST(Happiness, EndsWhereAFactoryStands) {
  District city({"P##F", " HH ", "   ."});
  EXPECT_EQ(city.happiness.GetHappiness(District::at(1, 1)), 0);
  EXPECT_TRUE(city.happiness.IsBlighted(District::at(1, 1)));
  // Asks what the home would have if the factory were gone, without changing the city: 1, where it
  // has 0 now.
  EXPECT_EQ(city.happiness.GetHappinessWithout({District::at(3, 0)}, District::at(1, 1)), 1);
  city.build(3, 0, '.');
  city.stage.frames(200);
  EXPECT_FALSE(city.happiness.IsWorking());
  EXPECT_EQ(city.happiness.GetHappiness(District::at(1, 1)), 1);
  city.device.place({3, 0}, "BuildingFactory", 3600);
  city.stage.frames(200);
  EXPECT_FALSE(city.happiness.IsBlighted(District::at(1, 1))) << "the factory is not finished yet";
}

TEST(Happiness, EndsWhenTheParkIsRemoved) {
  District city({"P###", " HH."});
  city.device.place({3, 1}, "BuildingHome", 3600);
  city.stage.frames(200);
  EXPECT_EQ(city.board.HappinessTotal.Value(), 2) << "nobody lives on the building site yet";
  city.build(0, 0, '.');
  EXPECT_EQ(city.board.HappinessTotal.Value(), 2) << "the change takes some time";
  city.stage.frames(300);
  EXPECT_EQ(city.board.HappinessTotal.Value(), 0);
  EXPECT_FALSE(city.happiness.IsWorking());
  EXPECT_TRUE(city.happiness.GetAllCoords().empty());

  // The second park is placed on the first, and the total must stay 2 instead of doubling. The
  // home at (3, 1) is still a building site and isn't counted.
  for (const auto& [letter, happy] : {std::pair('P', 2), {'P', 2}, {'F', 0}}) {
    city.build(0, 0, letter);
    city.reloadBoard();  // as after a visit
    EXPECT_EQ(city.board.HappinessTotal.Value(), happy) << letter;
  }
}

TEST(Happiness, ALostParkIsNoGoodNewsForAHomeThatHasAnother) {
  District city({"P#P", " H "});
  std::vector<bool> hearts;
  const auto subscription = city.happiness.HeartBlip.on([&](int32_t, bool happier) { hearts.push_back(happier); });
  city.build(0, 0, '.');
  city.stage.frames(300);
  // The home goes from two parks to one, which is a single loss. A true in this list would mean
  // that the remaining park was taken for a new one.
  EXPECT_EQ(hearts, std::vector{false});
}

TEST(Happiness, ReachesHomesThatAreBuiltLater) {
  struct Row {
    const char* town;
    std::vector<std::pair<int, char>> built;  // one after another
  };
  // The drawing is the start, and the pairs are x and letter. Park, road and home arrive in
  // different orders, one home stands right beside the park without a road, and the last row cuts
  // the road and lays it again. All of them must end with one happy home.
  for (const Row& row : {Row{"  H", {{0, 'P'}, {1, '#'}}},
                         {"   ", {{0, 'P'}, {1, 'H'}}},
                         {"   ", {{0, 'P'}, {1, '#'}, {2, 'H'}}},
                         {"P#H", {{1, '.'}, {1, '#'}}}}) {
    District city({row.town, "   "});
    for (const auto& [x, letter] : row.built) {
      city.build(x, 0, letter);
      city.stage.frames(300);
    }
    EXPECT_EQ(city.board.HappinessTotal.Value(), 1) << row.town << row.built.size();
    EXPECT_FALSE(city.happiness.IsWorking());
  }
}

TEST(Happiness, SendsCarsOutInAYoungCityOnlyWhenItGrows) {
  // A chance of 1 leaves nothing to luck, so the outings can be counted exactly.
  District city({"P#H#."}, [](ContentMaker& content) {
    content.addSetting("happinessTrggersOutingCityScoreThreshold", "100");
    content.addSetting("happinessTriggerOutingChance", "1");
  });
  int outings = 0;
  const auto subscription = city.board.OutingWanted.on([&](TileCoordinates) { ++outings; });
  city.reloadBoard();
  EXPECT_EQ(outings, 0) << "all homes would send out a car at each start";
  // A second park reaches the home from the other side. Its happiness grows while the city runs,
  // unlike at the reload above, and this sends out one car.
  city.build(4, 0, 'P');
  city.stage.frames(300);
  EXPECT_EQ(outings, 1);
}

// Makes BuildingBlock a park of two by two tiles with a range of 3.
static void addLargePark(ContentMaker& content) {
  auto& park = content.add<ProtoBuilding>("BuildingBlock");
  park.HappinessRange = 3, park.ConstructionData.X = park.ConstructionData.Z = 2;
}

// Its tiles lose their happiness one by one.
TEST(Happiness, ALargeParkCountsOnceUntilItIsGone) {
  District city({"B H", "   "}, addLargePark);
  const int32_t home = District::at(2, 0);
  ASSERT_EQ(city.happiness.GetHappiness(home), 1);
  std::vector<int32_t> changes;
  const auto subscription = city.happiness.OnHappinessChanged.on([&](int32_t tile, int32_t happy) {
    if (tile == home) changes.push_back(happy);
  });
  std::vector<ModifyCityAction> cleared;
  // The block covers four tiles, so all four are cleared in one transaction.
  for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {0, 1}, {1, 1}})
    cleared.push_back({x, y, std::make_shared<TileData>("BuildingEmpty", 0)});
  city.device.run<ModifyCity>("0", cleared);
  city.stage.frames(300);
  // The home counted the block once, so it must go from 1 to 0 in one step, with no repeated or
  // intermediate values.
  EXPECT_EQ(changes, std::vector<int32_t>{0});
}

TEST(Happiness, ALargeParkCountsOnceInThePlaceOfSmallOnes) {
  District city({"####", "#PP#", "#PPH", "####"}, [](ContentMaker& content) {
    addLargePark(content);
    content.add<ProtoBuilding>("BuildingPark").HappinessRange = 9;  // all of them reach the home
  });
  const int32_t home = District::at(3, 2);
  ASSERT_EQ(city.happiness.GetHappiness(home), 4);
  std::vector<ModifyCityAction> block;
  // The lower bit of the part is the column and the upper one the row, so parts 0 to 3 land on (1,
  // 1), (2, 1), (1, 2) and (2, 2). These are the places of the four small parks, and the home
  // falls from 4 to 1.
  for (int32_t part = 0; part < 4; ++part)
    block.push_back({1 + (part & 1), 1 + (part >> 1),
                     std::make_shared<TileData>("BuildingBlock", static_cast<TileReference>(part))});
  city.device.run<ModifyCity>("0", block);
  city.stage.frames(300);
  EXPECT_EQ(city.happiness.GetHappiness(home), 1);
}

TEST(Happiness, ReturnsIfABetterFactoryHasASmallerRange) {
  District city({"F   "}, [](ContentMaker& content) {
    auto& better = content.add<ProtoBuilding>("BuildingFactoryBetter");
    // A negative range spreads blight, and its size is the reach: -1 still covers the tile at x =
    // 1 but no longer the one at x = 2. The old blight has to be withdrawn there, although a
    // factory still stands at x = 0.
    better.ZoneData.emplace().Type = ZoneType::FACTORY, better.HappinessRange = -1;
  });
  ASSERT_TRUE(city.happiness.IsBlighted(District::at(2, 0)));
  city.device.place({0, 0}, "BuildingFactoryBetter");
  city.stage.frames(300);
  EXPECT_TRUE(city.happiness.IsBlighted(District::at(1, 0)));
  EXPECT_FALSE(city.happiness.IsBlighted(District::at(2, 0)));
}

}  // namespace
}  // namespace game
