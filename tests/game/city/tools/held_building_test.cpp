/*
 * Checks what happens when a building is carried over the city and put down, and how strokes and
 * taps of the build tool turn into a plan. HeldBuilding is made from a tile of the board or from
 * new tile data; MoveTo picks the place, and queries such as FindRefusal and PutDownOutcome answer
 * for that place before PutDown changes the city. BuildTool needs SelectTool first, collects its
 * changes in the plan, where Undo can take them back, and writes them to the board with Apply.
 */
#include "game/city/tools/held_building.h"

#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "game/city/planning/twins.h"
#include "game/city/tools/build_tool.h"
#include "game/data/records/buff.h"
#include "game/data/records/city.h"
#include "game/data/records/quest.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;
using Outcome = HeldBuilding::Outcome;

// Cottages that merge. A finished quest lets up to `cap` of them merge at once.
struct Town : District {
  Town(const Map& map, int32_t coins, int32_t cap = 10)
      : District(map, [cap](ContentMaker& content) {
          auto& cottage = content.add<ProtoBuilding>("BuildingHome");
          cottage.ZoneData.emplace().Type = ZoneType::HOME;
          cottage.ConstructionData.X = cottage.ConstructionData.Z = 1;
          cottage.ConstructionData.Cost = 50, cottage.ConstructionData.UpgradeTo = "BuildingVilla";
          auto& villa = content.add<ProtoBuilding>("BuildingVilla");
          villa.ZoneData.emplace().Type = ZoneType::HOME;
          villa.ConstructionData.Cost = 100, villa.ConstructionData.UpgradeFrom = "BuildingHome";
          auto& shop = content.add<ProtoBuilding>("BuildingShop");
          shop.ZoneData.emplace().Type = ZoneType::SHOP;
          shop.ConstructionData.X = shop.ConstructionData.Z = 1, shop.ConstructionData.UpgradeTo = "BuildingMall";
          auto& mall = content.add<ProtoBuilding>("BuildingMall");
          mall.ZoneData.emplace().Type = ZoneType::SHOP;
          mall.ConstructionData.Cost = 300, mall.ConstructionData.UpgradeFrom = "BuildingShop";
          ProtoSubdivision hill{"hill", 999, SubdivisionType::LockedCityScore};
          hill.Tiles = {{9, 0}};
          content.add<ProtoCity>("city_0").Subdivisions.push_back(hill);
          // The cap reaches the player in three steps: the buff carries the amount, the quest
          // rewards the buff, and the save names the quest as completed.
          auto& effect = content.add<ProtoBuff>("merge").GeneralData.emplace_back();
          effect.Type = BuffType::MERGE_CAP, effect.Amount = cap;
          auto& quest = content.add<ProtoQuest>("begun");
          quest.first = true;
          quest.Rewards.emplace_back().buffId = "merge";
        }) {
    // District has already loaded the content and a board by now, so the changed save must be
    // accepted and the board read again before a test uses them.
    device.blob().CompletedQuest.SetValue("begun");
    device.blob().Inventory.Set("Coin", coins);
    kit::acceptSave(device.processor());
    reloadBoard();
  }
};

TEST(HeldBuilding, MergesFivesThenPairs) {
  // The index is the number of houses at hand, the value how many of them merge. Eight give 5 + 2
  // and leave one over, nine give 5 + 2 + 2; six stay at five, since one house alone can't merge.
  const int32_t sizes[] = {0, 0, 2, 2, 4, 5, 5, 7, 7, 9, 10, 10, 12};
  for (int32_t count = 0; count < 13; ++count) EXPECT_EQ(MergeYield::Of(count).merged, sizes[count]);
}

TEST(HeldBuilding, GathersItsKindAsFarAsCoinsAndSkillReach) {
  struct Case {
    const char* row;
    int32_t coins, cap, from;
    size_t merging, tooDear;
  };
  // A merge costs 50 for each house, so a pair costs as much as one villa. With 140 coins one pair
  // for 100 is possible, while four for 200 or five for 250 are not, and three houses count as too
  // dear. A cap of 4 rules out a five, so seven houses give two pairs.
  const Case cases[] = {{"HHH", 10'000, 10, 0, 2, 0},     // the third one has no partner
                        {"HHHHHH", 10'000, 10, 0, 5, 0},  // five are worth more than three pairs
                        {"HHHHHHH", 10'000, 4, 0, 4, 0},
                        {"HHHHHH", 140, 10, 0, 2, 3},
                        {"HHHHH", 10, 10, 0, 0, 3}};
  for (const Case& test : cases) {
    Town town({test.row}, test.coins, test.cap);
    HeldBuilding held(town.db, town.board, town.plan, town.land, {test.from, 0});
    held.MoveTo({1, 0});
    EXPECT_EQ(held.MergeTargets().size(), test.merging) << test.row;
    EXPECT_EQ(held.UnaffordableMatches().size(), test.tooDear) << test.row;
    if (held.MergeTargets().empty()) continue;
    // The list is ordered: the tile under the held house comes first, and the tile it was taken
    // from comes last.
    EXPECT_EQ(held.MergeTargets().front(), District::at(1, 0));
    EXPECT_EQ(held.MergeTargets().back(), District::at(test.from, 0));
  }
}

// Five cost as much as two and a half pairs, and give one house more than pairs would.
TEST(HeldBuilding, MergesFiveToThree) {
  {
    // One coin short of 250, the merge falls back to two pairs for 200 instead of being refused.
    Town poorer({"HHHHH"}, 249);
    HeldBuilding held(poorer.db, poorer.board, poorer.plan, poorer.land, {4, 0});
    held.MoveTo({3, 0});
    EXPECT_EQ(held.MergeTargets().size(), 4u);
    EXPECT_EQ(held.MergeCost(), 200);
  }
  Town town({"HHHHH"}, 250);  // exactly the price
  HeldBuilding held(town.db, town.board, town.plan, town.land, {4, 0});
  held.MoveTo({3, 0});
  EXPECT_EQ(held.MergeTargets().size(), 5u);
  EXPECT_EQ(held.MergeCost(), 250);
  // The gathered set is out of date once the coins no longer cover its 250, or once they would pay
  // for a further pair, 250 + 100 = 350. The answer is the same although this row has no sixth
  // house.
  for (const auto& [coins, other] : std::map<int32_t, bool>{{249, true}, {250, false}, {349, false}, {350, true}})
    EXPECT_EQ(held.NeedsRefresh(coins), other) << coins;
  ASSERT_TRUE(held.PutDown(nullptr));
  std::string row;
  int32_t gifts = 0;
  for (int32_t x = 0; x < 5; ++x) {
    const TilePtr tile = town.board.Get(District::at(x, 0));
    // The ids here start with the eight letters of "Building", so the character at index 8 tells
    // the kinds apart: E for an empty plot, V for a villa.
    row += tile->Id->substr(8, 1);
    gifts += tile->Bonus;
  }
  EXPECT_EQ(row, "EVVVE");
  EXPECT_EQ(gifts, 1);
  EXPECT_EQ(town.device.blob().Inventory.Items().valueOr("Coin", 0), 0);
}

TEST(HeldBuilding, FindsWhyItCannotBePutDown) {
  Town town({"HH#.HHH"}, 10);
  const auto site = town.board.Get(District::at(5, 0))->Clone();
  // Both houses get a construction time a minute ahead and so become sites; the second clone keeps
  // the two tiles from sharing one object.
  site->ConstructionTime = base::offsetNow().plus(base::TimeSpan::exactSeconds(60));
  town.device.processor()
      .CommitAsync(std::make_shared<ModifyCity>(town.board.CityId.Value(),
                                                std::vector<ModifyCityAction>{{5, 0, site}, {6, 0, site->Clone()}}))
      .value();
  HeldBuilding held(town.db, town.board, town.plan, town.land, {0, 0});
  const auto refusalAt = [&](int32_t x) {
    held.MoveTo({x, 0});
    return held.FindRefusal();
  };
  // A pair would cost 100, so 10 coins fail on both finished houses. Tile 5 is refused as
  // unfinished although the coins are short, too, and tile 7 lies past the end of the row.
  for (const auto& [x, reason] : std::map<int32_t, Refusal>{{1, Refusal::CannotAfford},
                                                            {2, Refusal::Taken},
                                                            {3, Refusal::None},
                                                            {4, Refusal::CannotAfford},
                                                            {5, Refusal::Unfinished},
                                                            {7, Refusal::Locked}})
    EXPECT_EQ(refusalAt(x), reason) << x;
  // Goes back to tile 4: the houses beside it in the row are sites, and the finished one at tile 1
  // is not connected to it.
  refusalAt(4);
  EXPECT_TRUE(held.UnaffordableMatches().empty()) << "houses merge only once they are finished";
  // An empty set is not the same as no set: it enables no tile, so even the open plot that was
  // fine above is refused.
  town.plan.EnabledTiles.emplace();  // during a lesson
  EXPECT_EQ(refusalAt(3), Refusal::Lesson);
}

TEST(HeldBuilding, ANewOneListsTheBuildingsThatItReplaces) {
  Town town({"H.#"}, 1000);
  HeldBuilding held(town.db, town.board, town.plan, town.land, std::make_shared<TileData>("BuildingShop", 7), {1, 0});
  for (const auto& [x, replaces] : std::map<int32_t, bool>{{0, true}, {1, false}, {2, true}}) {
    held.MoveTo({x, 0});
    EXPECT_EQ(!held.Replaced().empty(), replaces) << x;
  }
}

TEST(HeldBuilding, ANewOneStaysInTheHandUntilItCanBePaid) {
  // The cottage costs 50, so 49 coins leave it in the hand and nothing is paid, while 50 are spent
  // to the last coin.
  for (const auto& [coins, outcome] : std::map<int32_t, Outcome>{{49, Outcome::Nothing}, {50, Outcome::Move}}) {
    Town town({"H.#"}, coins);
    HeldBuilding held(town.db, town.board, town.plan, town.land, std::make_shared<TileData>("BuildingHome", 7), {1, 0});
    EXPECT_EQ(held.PutDownOutcome(), outcome) << coins;
    EXPECT_EQ(held.PutDown(nullptr), outcome == Outcome::Move);
    EXPECT_EQ(town.device.blob().GetInventoryAmount("Coin"), outcome == Outcome::Move ? 0 : coins);
  }
}

TEST(HeldBuilding, MovesMergesAndChangesPlaces) {
  Town town({"HH#.S"}, 1000);
  const auto move = [&](int32_t from, int32_t to) {
    HeldBuilding held(town.db, town.board, town.plan, town.land, {from, 0});
    held.MoveTo({to, 0});
    return held.PutDown(nullptr);
  };
  const auto row = [&] {
    std::string text;
    for (int32_t x = 0; x < 5; ++x) text += town.board.Get(District::at(x, 0))->Id->substr(8, 1);
    return text;
  };
  EXPECT_FALSE(move(0, 2));  // on a road
  EXPECT_EQ(row(), "HHRES");
  EXPECT_TRUE(move(0, 3));
  EXPECT_EQ(row(), "EHRHS");
  // A house and a shop can't merge, so they change places. In the next move the houses at 4 and 3
  // are of one kind and become a villa at the target.
  EXPECT_TRUE(move(1, 4));
  EXPECT_EQ(row(), "ESRHH");
  EXPECT_TRUE(move(4, 3));
  EXPECT_EQ(row(), "ESRVE");
  // HeldBuilding shares the plan with the build tool, so nothing may stay pending there after it
  // is put down.
  EXPECT_FALSE(town.plan.AnyPlanning.Value());
  EXPECT_EQ(town.plan.BuildMode.Value(), BuildModeType::NONE);
}

TEST(HeldBuilding, StaysInTheHandWhereItWouldCoverOthersOrForeignLand) {
  for (const bool isNew : {false, true}) {
    Town town({"H#.B ..P..", "   .  ...."}, 1000);
    std::optional<HeldBuilding> held;
    if (isNew)
      held.emplace(town.db, town.board, town.plan, town.land, std::make_shared<TileData>("BuildingHome", 7),
                   TileCoordinates(2, 0));
    else
      held.emplace(town.db, town.board, town.plan, town.land, TileCoordinates(0, 0));
    // Open land at 6 takes either building, and the locked tile 9 takes neither. Only a new house
    // may be put at 3; the moved one can't change places there.
    for (const auto& [x, outcome] : std::map<int32_t, Outcome>{{3, isNew ? Outcome::Move : Outcome::Nothing},
                                                               {6, Outcome::Move},
                                                               {7, Outcome::Nothing},
                                                               {9, Outcome::Nothing}}) {
      if (x == 7 && !isNew) continue;  // it changes places with the park
      held->MoveTo({x, 0});
      EXPECT_EQ(held->PutDownOutcome(), outcome) << x << isNew;
    }
  }
}

TEST(Twins, AreFinishedAndWithinThePlayersMeans) {
  Town town({"HHSS"}, 1000);
  // The price is the cost of the merged building: 100 for the villa, 300 for the mall. The limit
  // further down is inclusive, so exactly 300 coins already reach the mall.
  EXPECT_EQ(CheapestTwins(town.db, town.board)->price, 100);
  EXPECT_EQ(CheapestTwins(town.db, town.board, ZoneType::SHOP)->price, 300);
  for (const auto& [coins, price] : std::map<int32_t, int32_t>{{299, 100}, {300, 300}})
    EXPECT_EQ(MostExpensiveTwins(town.db, town.board, coins)->price, price);
  // One house is now under construction, which leaves a single finished one, so the shops become
  // the cheapest pair.
  town.device.place({0, 0}, "BuildingHome", 60);
  EXPECT_EQ(CheapestTwins(town.db, town.board)->price, 300);
}

TEST(HeldBuilding, AParkKeepsTheAnimalThatArrivesMeanwhile) {
  District city({"P#."});
  HeldBuilding held(city.db, city.board, city.plan, city.land, {0, 0});
  // The animal arrives after the park was picked up, so a copy of the tile made at that moment and
  // written back by PutDown would lose it.
  city.plan.ChangeBuildingCritter({0, 0}, "duck");
  held.MoveTo({2, 0});
  EXPECT_TRUE(held.PutDown(nullptr));
  EXPECT_EQ(city.board.Get(District::at(2, 0))->CritterId, "duck");
}

TEST(HeldBuilding, IsNotBuiltAgainAtItsNewPlace) {
  District city({"H#."});
  HeldBuilding held(city.db, city.board, city.plan, city.land, {0, 0});
  held.MoveTo({2, 0});
  EXPECT_TRUE(held.PutDown(nullptr));
  EXPECT_TRUE(IsBuilt(*city.board.Get({2, 0})));
}

TEST(HeldBuilding, TheOtherBuildingIsShownAsItWillBe) {
  Town town({"H..S"}, 1000);
  const base::OffsetDate ready = base::offsetNow().plusSeconds(60);
  for (const auto& [x, rotation] : std::map<int32_t, int32_t>{{0, 1}, {3, 3}}) {
    const auto turned = town.board.Get(District::at(x, 0))->Clone();
    turned->Rotation = rotation;
    if (x == 3) turned->ConstructionTime = ready;
    town.device.run<ModifyCity>(town.board.CityId.Value(), std::vector{ModifyCityAction{x, 0, turned}});
  }
  HeldBuilding held(town.db, town.board, town.plan, town.land, {0, 0});
  EXPECT_FALSE(held.SwappedBuilding()) << "the building is over its own place";
  held.MoveTo({3, 0});
  ASSERT_TRUE(held.SwappedBuilding());
  // Rotation belongs to the place and not to the building: the shop takes the 1 of tile 0, and the
  // house takes the 3 that the shop had. The construction time, in contrast, travels with the
  // shop.
  EXPECT_EQ(held.SwappedBuilding()->Rotation, 1) << "the other building faces the way the held one did";
  EXPECT_TRUE(held.PutDown(nullptr));
  EXPECT_EQ(town.board.Get(District::at(0, 0))->Rotation, 1);
  EXPECT_EQ(town.board.Get(District::at(0, 0))->ConstructionTime, ready) << "this must not finish a site";
  EXPECT_EQ(town.board.Get(District::at(3, 0))->Rotation, 3);
}

// One is two tiles wide, the other two tiles deep.
TEST(HeldBuilding, LongBuildingsThatChangePlacesCoverTheSameTiles) {
  District city({"#..", "#.."}, [](ContentMaker& content) {
    for (const char* id : {"BuildingRow", "BuildingBar"}) {
      auto& building = content.add<ProtoBuilding>(id);
      const bool isRow = id == std::string("BuildingRow");
      building.ZoneData.emplace().Type = ZoneType::SHOP;
      building.ConstructionData.X = isRow ? 1 : 2, building.ConstructionData.Z = isRow ? 2 : 1;
    }
  });
  // The rotation also serves as the row: BuildingRow lies unturned in row 0 and BuildingBar turned
  // once in row 1, so both cover x 1 and 2.
  for (const auto& [id, rotation] : std::map<std::string, int32_t>{{"BuildingRow", 0}, {"BuildingBar", 1}}) {
    const auto tile = std::make_shared<TileData>(id, 7);
    tile->Rotation = rotation;
    city.plan.Set({1, rotation}, tile);
  }
  city.plan.ApplyPlanning({}, {.preBuilt = true});
  HeldBuilding held(city.db, city.board, city.plan, city.land, {1, 0});
  held.MoveTo({1, 1});
  ASSERT_EQ(held.PutDownOutcome(), Outcome::Swap);
  EXPECT_TRUE(held.PutDown(nullptr));
  // Simply exchanging the rotations, as in the test above, would stand both buildings across the
  // two rows; each needs a rotation that fills the other's tiles.
  for (const int32_t x : {1, 2}) {
    EXPECT_EQ(city.board.Get({x, 0})->Id, "BuildingBar") << x;
    EXPECT_EQ(city.board.Get({x, 1})->Id, "BuildingRow") << x;
  }
}

TEST(BuildTool, BuildsOnEveryTileThatTheFingerPassed) {
  District city({"#....", ".....", "....H"});
  BuildTool tool(city.db, city.board, city.plan, city.land);
  tool.SelectTool(BuildModeType::ROAD);
  EXPECT_FALSE(tool.BeginStroke({3, 2}));  // moves the camera instead
  for (int attempt = 0; attempt < 2; ++attempt) {
    tool.Undo();
    EXPECT_EQ(city.plan.GetZoneCount(ZoneType::ROAD), 1) << "the whole stroke is one step";
    EXPECT_TRUE(tool.BeginStroke({0, 0}));
    // The finger jumps from (0, 0) to (3, 2) in one event. The tiles between are filled in without
    // diagonal steps: 3 + 2 = 5 new roads and the old one make 6.
    tool.Stroke({3, 2});
    tool.EndStroke();
    EXPECT_EQ(city.plan.GetZoneCount(ZoneType::ROAD), 6);
  }
  ASSERT_TRUE(tool.BeginStroke({3, 2}));
  tool.Stroke({3, 1});
  tool.EndStroke();
  // This tap must not add an empty step, or the Undo after it would take that back and leave the
  // stroke.
  tool.Tap({4, 2});  // a house: this changes nothing
  tool.Undo();
  EXPECT_EQ(city.plan.GetZoneCount(ZoneType::ROAD), 6) << "only the second stroke is undone";
  ASSERT_TRUE(tool.BeginStroke({3, 2}));  // so begins each touch on a road
  tool.Tap({3, 2});
  tool.EndStroke();
  tool.Undo();
  EXPECT_EQ(city.plan.GetZoneCount(ZoneType::ROAD), 6) << "a tap is one step";
  tool.Tap({3, 2});  // removes it again
  EXPECT_EQ(city.plan.GetZoneCount(ZoneType::ROAD), 5);
  int32_t refreshed = 0;
  // Counts only the calls with away at 0: one when the tap builds the road and one when Undo
  // removes it.
  const auto refresh = city.plan.OnChanged.on([&](TileCoordinates, int32_t away) { refreshed += away == 0; });
  tool.Tap({3, 2});
  tool.Undo();
  EXPECT_EQ(city.plan.GetZoneCount(ZoneType::ROAD), 5);
  EXPECT_EQ(refreshed, 2) << "the road must also disappear from the picture";
  bool isDone = false;
  EXPECT_TRUE(tool.Apply([&] { isDone = true; }));
  EXPECT_TRUE(isDone);
  EXPECT_EQ(city.board.roads.size(), 5u);
  tool.SelectTool(BuildModeType::ROAD);
  tool.Undo();
  EXPECT_FALSE(city.plan.AnyPlanningChanges()) << "what is built can't be undone";

  tool.Tap({1, 0});
  ASSERT_TRUE(tool.BeginStroke({0, 0}));
  // Undo comes in the middle of the stroke. It takes back the tap and ends the stroke, so the
  // Stroke call that follows draws nothing.
  tool.Undo();  // with another finger
  tool.Stroke({2, 0});
  EXPECT_FALSE(city.plan.AnyPlanningChanges()) << "the stroke must end, too";
  EXPECT_FALSE(city.plan.AnyPlanning.Value()) << "the buttons would offer to build it";
}

TEST(BuildTool, BuildsOnlyOnThePlayersLandAndForTheirCoins) {
  Town town({"#........."}, 19);
  BuildTool tool(town.db, town.board, town.plan, town.land);
  std::vector<Refusal> refusals;
  const base::Subscription subscription =
      tool.Refused.on([&](Refusal refusal, TileCoordinates) { refusals.push_back(refusal); });
  tool.SelectTool(BuildModeType::ROAD);
  tool.Tap({9, 0});
  EXPECT_FALSE(town.plan.AnyPlanningChanges()) << "this land is locked";
  ASSERT_TRUE(tool.BeginStroke({0, 0}));
  tool.Stroke({9, 0});
  tool.EndStroke();
  EXPECT_EQ(town.plan.GetZoneCount(ZoneType::ROAD), 9);
  EXPECT_FALSE(tool.Apply({}));
  // Locked comes from the tap alone. The stroke also ran onto tile 9, but it had built something
  // and adds no report. CannotAfford comes from Apply, as the eight new roads cost more than 19
  // coins.
  EXPECT_EQ(refusals, (std::vector{Refusal::Locked, Refusal::CannotAfford}));
  EXPECT_EQ(town.board.roads.size(), 1u);
  tool.SelectTool(BuildModeType::ROAD);                  // begins a new plan
  town.plan.EnabledTiles = TileSet{District::at(2, 0)};  // during a lesson
  tool.Tap({1, 0});
  EXPECT_FALSE(town.plan.AnyPlanningChanges());
}

TEST(BuildTool, AStrokeReportsOnceWhyItBuildsNothing) {
  District city({"#....", ".....", ".....", "....."}, [](ContentMaker& content) {
    auto& home = content.add<ProtoBuilding>("BuildingHut");
    home.ZoneData.emplace().Type = ZoneType::HOME;
    home.ZoneData->Rule = AdjacencyRule::ROAD, home.ZoneData->Weight = 1000;
    home.ConstructionData.X = home.ConstructionData.Z = 1;
  });
  city.device.blob().Flags.Set("MaxCaps", 9);  // room for many
  kit::acceptSave(city.device.processor());
  city.reloadBoard();
  BuildTool tool(city.db, city.board, city.plan, city.land);
  std::vector<Refusal> refusals;
  const base::Subscription subscription =
      tool.Refused.on([&](Refusal refusal, TileCoordinates) { refusals.push_back(refusal); });
  tool.SelectTool(BuildModeType::ZONE, ZoneType::HOME);
  tool.Tap({1, 0});
  tool.Tap({0, 1});
  EXPECT_EQ(city.plan.Get({0, 1})->Rotation, 3) << "its door must face the road";
  city.device.blob().Flags.Set("MaxCaps", 1);  // room for two
  // This tile has no road beside it either, yet the full zone is what gets reported. The changed
  // flag counts at once, without the save being accepted again.
  tool.Tap({1, 1});
  EXPECT_EQ(std::exchange(refusals, {}), std::vector{Refusal::AtZoneLimit});
  city.device.blob().Flags.Set("MaxCaps", 9);
  for (int stroke = 1; stroke < 3; ++stroke) {
    ASSERT_TRUE(tool.BeginStroke({1, 0}));
    // The stroke passes several tiles that have no road beside them but adds a single report, so
    // after two strokes the list holds two entries.
    tool.Stroke({4, 3});
    tool.EndStroke();
    EXPECT_EQ(refusals, std::vector<Refusal>(static_cast<size_t>(stroke), Refusal::NoRoad));
  }
}

TEST(BuildTool, UndoKeepsABuildingThatWasToBeClearedButASecondTapDoesNot) {
  District city({"B.H", "..#"});
  BuildTool tool(city.db, city.board, city.plan, city.land);
  tool.SelectTool(BuildModeType::ERASE);
  // B covers four tiles, so (0, 0) and (1, 1) hit the same building. The second tap must neither
  // restore it nor add a step: the one Undo after it brings back the whole building and leaves the
  // change to the house at (2, 0).
  for (const TileCoordinates tile : {TileCoordinates(2, 0), {0, 0}, {1, 1}}) tool.Tap(tile);
  for (const bool isCleared : {true, false}) {
    for (const TileCoordinates tile : {TileCoordinates(0, 0), {0, 1}, {1, 0}, {1, 1}})
      EXPECT_EQ(city.plan.AnyChanges(tile), isCleared) << tile.x << " " << tile.y;
    EXPECT_TRUE(city.plan.AnyChanges(TileCoordinates(2, 0)));
    if (isCleared) tool.Undo();
  }
}

// An older game opens a city with a building that only newer content has.
TEST(BuildTool, ReplacesNoUnknownBuilding) {
  Town town({"H#."}, 1000);
  const auto put = [&](const char* id) {
    return town.device.run<ModifyCity>(town.board.CityId.Value(),
                                       std::vector{ModifyCityAction{2, 0, std::make_shared<TileData>(id, 7)}});
  };
  ASSERT_TRUE(put("BuildingOfTomorrow")->IsSuccess());
  {
    BuildTool tool(town.db, town.board, town.plan, town.land);
    std::vector<Refusal> refusals;
    const base::Subscription subscription =
        tool.Refused.on([&](Refusal refusal, TileCoordinates) { refusals.push_back(refusal); });
    for (const BuildModeType mode : {BuildModeType::ZONE, BuildModeType::ROAD, BuildModeType::ERASE}) {
      tool.SelectTool(mode, mode == BuildModeType::ZONE ? ZoneType::HOME : ZoneType::EMPTY);
      tool.Tap({2, 0});
    }
    EXPECT_EQ(refusals, std::vector<Refusal>(3, Refusal::Taken));
    EXPECT_FALSE(town.plan.AnyPlanningChanges());
    tool.SelectTool(BuildModeType::NONE);
  }
  HeldBuilding held(town.db, town.board, town.plan, town.land, {0, 0});
  held.MoveTo({2, 0});
  EXPECT_EQ(held.PutDownOutcome(), Outcome::Nothing);
  // The transaction refuses as well, so even without a tool neither a known building nor an empty
  // plot takes the place of the unknown one.
  for (const char* id : {"BuildingHome", TileData::kEmptyPlotId})
    EXPECT_EQ(put(id)->ResultType, TransactionResultType::InvalidCityModification);
  EXPECT_EQ(town.board.Get({2, 0})->Id, "BuildingOfTomorrow");
}

}  // namespace
}  // namespace game
