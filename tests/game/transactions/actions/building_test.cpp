/*
 * Runs actions that change a city against an ActionTown and checks the tiles, coins and counters
 * they leave behind. The tests place tiles directly or let an action lay them out, run actions
 * through run() or code(), and read the outcome from the town. Several run a sequence of actions
 * on one town, so their expected numbers depend on the order of the steps.
 */
#include "game/data/records/daily_task.h"
#include "game/data/records/quest.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/transactions/actions/upgrade_building.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;
constexpr const char* kHome = "BuildingHomeBasic_0";
constexpr const char* kNextHome = "BuildingHomeBasic_1";

// "1:3 1:3 1:5* - -": levels with population, a star for the bonus, a dash for an empty plot.
std::string shownTiles(const ActionTown& town, const std::vector<int32_t>& indices) {
  std::string text;
  for (const int32_t index : indices) {
    const TileData& tile = town.tile(index);
    text += text.empty() ? "" : " ";
    // "BuildingHomeBasic_" has 18 characters, so what follows is the level: BuildingHomeBasic_1
    // with 5 people shows as 1:5. Other ids than homes and empty plots don't fit this format.
    text += tile.Id == "BuildingEmpty" ? "-" : tile.Id->substr(18) + ":" + std::to_string(tile.Population);
    if (tile.Bonus) text += "*";
  }
  return text;
}

// Lays the homes side by side from x = 0 in the order given, so the shown tiles line up with the
// populations.
std::string mergeHomes(std::vector<int32_t> populations, ActionTown& town) {
  std::vector<int32_t> targets;
  for (size_t i = 0; i < populations.size(); ++i) {
    targets.push_back(town.build(static_cast<int32_t>(i), 0, kHome, populations[i]));
  }
  MergeTiles merge("0", kHome, targets);
  EXPECT_EQ(town.run(merge)->ResultType, Success);
  return shownTiles(town, targets);
}

// Only homes that take part are paid for, at 50 each: of three, two merge for 100 and the third
// stays as it was. Seven make a five and a pair, so 3 + 1 = 4 new homes for 350. People are shared
// evenly and the last new home takes the remainder: 11 people in three homes become 3, 3 and 5.
TEST(MergeTiles, FiveBecomeThreeAndEveryTwoOfTheRestOne) {
  const struct {
    std::vector<int32_t> populations;
    const char* expected;
    int32_t cost;
  } cases[] = {
      {{2, 3}, "1:5 -", 100},
      {{2, 3, 4}, "1:5 - 0:4", 100},
      {{1, 1, 1, 1}, "1:2 1:2 - -", 200},
      {{1, 2, 3, 3, 2}, "1:3 1:3 1:5* - -", 250},
      {{1, 1, 1, 1, 1, 1, 1}, "1:1 1:1 1:1 1:4* - - -", 350},
      {std::vector<int32_t>(10, 1), "1:1 1:1 1:1 1:1 1:1* 1:5 - - - -", 500},
  };
  for (const auto& c : cases) {
    ActionTown town;
    town.coins(1000);
    EXPECT_EQ(mergeHomes(c.populations, town), c.expected);
    EXPECT_EQ(town.coins(), 1000 - c.cost);
  }
}

TEST(MergeTiles, ReportsItsCost) {
  ActionTown town;
  std::vector<int32_t> targets;
  for (int32_t x = 0; x < 5; ++x) targets.push_back(town.build(x, 0, kHome));
  MergeTiles merge("0", kHome, targets);
  const auto result = town.run<MergeTilesResult>(merge);
  ASSERT_TRUE(result && result->CurrencyChangeEvent);
  const CurrencyChangeEvent& event = *result->CurrencyChangeEvent;
  EXPECT_EQ(event.SourceId, "merge_5");
  EXPECT_EQ(event.SourceType, kHome);
  EXPECT_EQ(event.FreeBefore, 300);
  EXPECT_EQ(event.FreeAfter, 50);
  EXPECT_EQ(event.Flow(), "free");
  EXPECT_EQ(town.tile(targets[4]).Seed, targets[4]);
  // kHome has no entry because build() never counted the five homes. Only the merge's own changes
  // appear: three new homes and two plots left empty.
  EXPECT_EQ(town.cityData->Placed.Items(),
            (base::OrderedMap<std::string, int32_t>{{kNextHome, 3}, {"BuildingEmpty", 2}}));
  EXPECT_EQ(town.blob.MaxPlaced[kNextHome], 3);
  EXPECT_TRUE(town.blob.DiscoveredIds.Contains(kNextHome));
}

TEST(MergeTiles, CountsForDailyTasks) {
  ActionTown town([](ContentMaker& content) {
    // Defines the higher home again with a score. The link back to kHome is repeated because
    // building() writes it anew.
    ActionTown::building(content, kNextHome, ZoneType::HOME, 100, "", kHome).CityScore = 4;
    content.add<ProtoDailyTaskGoal>("score").goalType = DailyTaskGoalType::GAIN_CITY_SCORE;
    content.add<ProtoDailyTaskGoal>("merge").goalType = DailyTaskGoalType::MERGE;
  });
  for (const char* goal : {"score", "merge"}) {
    const auto task = std::make_shared<DailyTaskData>();
    task->GoalId = goal, task->Requirement = 20;
    town.blob.DailyTasks.push_back(task);
  }
  mergeHomes({2, 3}, town);
  EXPECT_EQ(town.blob.DailyTasks[0]->Progress.Value(), 4);
  EXPECT_EQ(town.blob.DailyTasks[1]->Progress.Value(), 2) << "both homes count";
}

TEST(MergeTiles, RefusesWhatWouldLoseBuildings) {
  ActionTown town;
  const int32_t a = town.build(0, 0, kHome), b = town.build(1, 0, kHome), top = town.build(2, 0, kNextHome),
                other = town.build(3, 0, kNextHome);
  // In turn: a single tile, the same tile twice, and tiles of different levels.
  EXPECT_EQ(town.code(MergeTiles("0", kHome, {a})), InvalidCityModification);
  EXPECT_EQ(town.code(MergeTiles("0", kHome, {a, a})), InvalidCityModification);
  EXPECT_EQ(town.code(MergeTiles("0", kHome, {a, top})), InvalidCityModification);
  EXPECT_EQ(town.code(MergeTiles("0", kNextHome, {top, other})), InvalidCityModification)
      << "this is already the highest level";
  EXPECT_EQ(town.code(MergeTiles("1", kHome, {a, b})), UnknownCity);
  EXPECT_EQ(town.coins(), 300);
  EXPECT_EQ(shownTiles(town, {a, b, top, other}), "0:0 0:0 1:0 1:0");
  EXPECT_FALSE(town.blob.IsDirty);
}

// Splits the index back into coordinates, because the action carries the position separately from
// the tile.
ModifyCity placing(int32_t index, const char* id) {
  const TileCoordinates tile(index);
  return ModifyCity("0", {{tile.x, tile.y, std::make_shared<TileData>(id, index)}});
}

TEST(ModifyCity, ChargesTheDifferenceInWorth) {
  ActionTown town;
  const int32_t index = town.build(0, 0, "BuildingEmpty");
  const auto action = std::make_shared<CitizenActionData>();
  action->Tile = index;
  town.blob.CitizenActions.Add(action);
  EXPECT_EQ(town.code(placing(index, kHome)), Success);
  EXPECT_EQ(town.coins(), 250);
  EXPECT_EQ(town.tile(index).Population, 2);
  EXPECT_EQ(town.blob.CitizenActions.Count(), 0);

  EXPECT_EQ(town.code(placing(index, "BuildingEmpty")), Success);
  EXPECT_EQ(town.coins(), 300);
  EXPECT_EQ(town.blob.DynamicQuestInventory["Coin"], 50) << "a refund counts as earned coins";

  // With 20 coins, a home for 50 leaves 0 and not -30.
  town.coins(20);
  EXPECT_EQ(town.code(placing(index, kHome)), Success);
  EXPECT_EQ(town.coins(), 0) << "it must not fail for lack of coins";
  // The home replaces an equal one, so the price is 0 and the drop from 3000 to 2500 comes from
  // the limit alone.
  town.coins(3000);
  EXPECT_EQ(town.code(placing(index, kHome)), Success);
  EXPECT_EQ(town.coins(), 2500) << "coins above the limit are lost";

  EXPECT_EQ(town.code(placing(TileCoordinates::Index(5, 5), kHome)), Success);
  EXPECT_EQ(town.coins(), 2500) << "building is free on a tile that did not exist before";
  EXPECT_EQ(town.code(ModifyCity("0", {{0, 0, nullptr}})), InvalidCityModification);
}

TEST(ModifyCity, OnlyWhatIsBuiltCountsForAQuestAndEndsErrands) {
  ActionTown town([](ContentMaker& content) {
    auto& quest = content.add<ProtoQuest>("homes");
    quest.first = true;
    quest.goalType = QuestGoalType::BUILD;
    quest.goalTileId = kHome;
    // More than the 3 homes counted by the end, so the goal is not reached during the steps.
    quest.goalAmount = 9;
  });
  const int32_t index = town.build(0, 0, kHome), free = town.build(1, 0, "BuildingEmpty");
  for (int hero = 0; hero < 2; ++hero) {
    const auto errand = std::make_shared<CitizenActionData>();
    errand->Tile = index;
    town.blob.CitizenActions.Add(errand);
  }
  // The tile is always created with 0; the action's x decides where it goes. A construction time
  // marks a home that is still being built.
  const auto home = [](int32_t x, int32_t rotation, bool built = true) {
    const auto tile = std::make_shared<TileData>(kHome, 0);
    tile->Rotation = rotation;
    if (!built) tile->ConstructionTime = base::OffsetDate::utc(base::TimeSpan::kSecond);
    return ModifyCityAction{x, 0, tile};
  };
  const ModifyCityAction lawn{0, 0, std::make_shared<TileData>("BuildingEmpty", 0)};
  const ModifyCityAction wing{0, 1, std::make_shared<TileData>(kHome, TileReference::Z)};
  // The steps share one town and the numbers are running totals. Turning keeps both errands, as
  // the same home stays on their tile. Moving takes one home away and adds one, so nothing counts,
  // but the errands end. A begun home counts only once it arrives finished, which gives 1, and two
  // more make 3.
  const struct {
    const char* what;
    std::vector<ModifyCityAction> actions;
    int32_t progress, errands;
  } steps[] = {
      {"turned", {home(0, 1)}, 0, 2},
      {"moved", {lawn, home(1, 1)}, 0, 0},
      {"begun", {home(0, 0, false)}, 0, 0},
      {"finished", {home(0, 0)}, 1, 0},
      {"two at once", {home(2, 0), home(3, 0)}, 3, 0},
      {"the second tile of a large one", {wing}, 3, 0},
  };
  for (const auto& step : steps) {
    EXPECT_EQ(town.code(ModifyCity("0", step.actions)), Success);
    EXPECT_EQ(town.blob.QuestProgress.Value(), step.progress) << step.what;
    EXPECT_EQ(town.blob.CitizenActions.Count(), step.errands) << step.what;
  }
  EXPECT_EQ(town.tile(free).Id, kHome);
}

TEST(PaintBuilding, ChangesOnlyTheColoursOfABuildingInThisCity) {
  ActionTown town;
  const int32_t home = town.build(2, 1, kHome, 5);
  EXPECT_EQ(town.run(PaintBuilding("0", 2, 1, "red"))->ResultType, Success);
  EXPECT_EQ(town.tile(home).PaletteId, "red");
  EXPECT_EQ(shownTiles(town, {home}), "0:5");
  // City "0" has a building at this position, and it must keep its red.
  EXPECT_EQ(town.run(PaintBuilding("1", 2, 1, "blue"))->ResultType, UnknownCity);
  EXPECT_EQ(town.tile(home).PaletteId, "red");
  EXPECT_EQ(town.run(PaintBuilding("0", 2, 1, std::nullopt))->ResultType, Success);
  EXPECT_EQ(town.tile(home).PaletteId, std::nullopt) << "its first colours";
}

TEST(UpgradeBuilding, SpendsTheExperience) {
  ActionTown town([](ContentMaker& content) {
    auto& park = content.add<ProtoBuilding>("BuildingPark_0");
    park.ConstructionData.UpgradeTo = "BuildingPark_1";
    park.ConstructionData.UpgradeXp = 10;
    park.ConstructionData.UpgradeXpProgression = BuildingXPProgression::CRITTER;
    content.add<ProtoBuilding>("BuildingPark_1");
  });
  const int32_t index = town.build(0, 0, "BuildingPark_0");
  // build() fills only TileDict, so both counts are set by hand for the upgrade to move them to
  // the new id.
  town.cityData->Placed.Set("BuildingPark_0", 1);
  town.blob.Storage.Set("BuildingPark_0", 1);
  EXPECT_EQ(town.code(UpgradeBuilding("0", 0, 0)), XPInvalidLevel);
  ChangeTile(*town.cityData, index, [](TileData& park) { park.Xp = 13; });
  EXPECT_EQ(town.code(UpgradeBuilding("0", 0, 0)), Success);
  EXPECT_EQ(town.tile(index).Id, "BuildingPark_1");
  // The upgrade takes 10 of the 13 and the rest is kept.
  EXPECT_EQ(town.tile(index).Xp, 3);
  for (const auto& [id, count] : {std::pair("BuildingPark_0", 0), {"BuildingPark_1", 1}}) {
    EXPECT_EQ(town.blob.Storage[id], count) << id;
    EXPECT_EQ(town.cityData->Placed[id], count) << id;
  }
  EXPECT_EQ(town.blob.MaxPlaced["BuildingPark_1"], 1);
  EXPECT_TRUE(town.blob.DiscoveredIds.Contains("BuildingPark_1")) << "it would be celebrated as new every time";
  // BuildingPark_1 is defined without a further upgrade.
  EXPECT_EQ(town.code(UpgradeBuilding("0", 0, 0)), InvalidTileId);
}

TEST(NewCity, LaysOutPlotsAndStartingBuildings) {
  ActionTown town([](ContentMaker& content) {
    auto& cityRecord = content.add<ProtoCity>("city_1");
    cityRecord.Width = 4;
    cityRecord.Height = 3;
    cityRecord.StartingBuildings = {{"BuildingRoad", ProtoTileCoordinate{0, 1}}, {kHome, ProtoTileCoordinate{0, 0}}};
    cityRecord.Subdivisions.resize(1);
    cityRecord.Subdivisions[0].SubdivisionId = "hill";
  });
  const auto time = base::OffsetDate::utc(base::Date::of(2024, 1, 2, 3, 4, 5, 600));
  // Removes the city that the constructor added, so that "0" is free and the next one is the
  // player's first.
  town.blob.Cities.Clear();
  EXPECT_EQ(town.code(NewCity("0", time)), Success);
  // tile() reads through cityData, which would otherwise still be the removed city.
  town.cityData = town.blob.Cities["0"];
  EXPECT_EQ(town.cityData->TileDict.Count(), 12);
  EXPECT_EQ(town.coins(), 300);
  EXPECT_EQ(town.cityData->Salt, 1838456);
  EXPECT_EQ(town.cityData->LastBankTime.Value(), time);
  // Rows reach into negative z, and the seed of a plot is its own index.
  EXPECT_EQ(town.tile(TileCoordinates::Index(1, -2)).Seed, TileCoordinates::Index(1, -2));

  // Differs from the 300 checked above, so a balance changed by the second city would show.
  town.coins(120);
  EXPECT_EQ(town.code(NewCity("1", time)), Success);
  EXPECT_EQ(town.coins(), 120) << "only the first city brings coins";
  town.cityData = town.blob.Cities["1"];
  EXPECT_EQ(town.tile(TileCoordinates::Index(0, 0)).Rotation, 1) << "the home faces the road";
  EXPECT_EQ(town.tile(TileCoordinates::Index(0, 0)).Population, 2);
  // The first call unlocks the hill and the second is refused because that is already done. "sea"
  // is not a subdivision of city_1 at all, which gives a different code.
  EXPECT_EQ(town.code(UnlockLandSubdivision("1", "hill")), Success);
  EXPECT_EQ(town.code(UnlockLandSubdivision("1", "hill")), InvalidProtoData);
  EXPECT_EQ(town.code(UnlockLandSubdivision("1", "sea")), UnknownProtoDataID);
}

}  // namespace
}  // namespace game
