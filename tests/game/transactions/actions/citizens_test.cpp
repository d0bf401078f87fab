/*
 * Runs transactions on citizens, population and critters in a small made-up town and checks the
 * result code first, then the save. Several tests chain actions on one town, so a later
 * expectation includes the effect of earlier ones. Citizens are addressed by their number, which
 * stays with them while their place in the list changes.
 */
#include "game/transactions/actions/cheat_citizens.h"
#include "game/transactions/actions/collect_citizen_action.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/emit_population.h"
#include "game/transactions/actions/execute_citizen_action.h"
#include "game/transactions/actions/train_citizen.h"
#include "game/transactions/actions/wander_citizen.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;

// The levels in the content count from 1, a citizen's Level from 0: "1,3" admits Level 0 and Level
// 2. The loot amounts go by the same position in their list, so walking earns 2 at Level 0 and 9
// at Level 2.
struct Citizens : ActionTown {
  Citizens()
      : ActionTown([](ContentMaker& content) {
          auto& walk = content.add<ProtoCitizenAction>("walk");
          walk.CitizenId = "baker";
          walk.Levels = "1,3";
          walk.Duration = 1.5;
          walk.LootItem = "EPYellow";
          walk.LootAmounts = "2,9";
          auto& rest = content.add<ProtoCitizenAction>("rest");
          rest.CitizenId = "baker";
          rest.Levels = "1,3";
          rest.LootAmounts = "2";  // forgotten for level 3
          content.add<ProtoCritter>("fox").Xp = 4;
          content.add<ProtoCitizen>("baker").RarityId = "common";
          // Seven scores, one for each Level from 0 to 6.
          content.add<ProtoCitizenRarity>("common").CityScore.resize(7);
        }) {}

  // Appends without any check, so a test can choose numbers and levels freely; a number given
  // twice goes unnoticed here.
  void addCitizen(int32_t number, int32_t level = 0, const char* id = "baker") {
    const auto citizen = std::make_shared<CitizenData>();
    citizen->Number = number;
    citizen->Id = id;
    citizen->Level = level;
    blob.Citizens.Add(citizen);
  }
  std::string citizenNumbers() const {
    std::string text;
    for (const auto& citizen : blob.Citizens) text += std::to_string(citizen->Number) + " ";
    return text;
  }
};

TEST(CitizenActions, EndWhenTheirTimeIsOver) {
  Citizens town;
  town.addCitizen(1);
  town.addCitizen(2, 1);
  town.addCitizen(3, 2);
  EXPECT_EQ(town.code(ExecuteCitizenAction("walk", 9, 0, kNoon)), MissingCitizen);
  // Level 1 is level 2 in the content. Its neighbours 1 and 3 are listed and it is not, so the
  // list names exact levels and is no range.
  EXPECT_EQ(town.code(ExecuteCitizenAction("walk", 2, 0, kNoon)), InvalidCitizen) << "this citizen's level is too low";
  EXPECT_EQ(town.code(ExecuteCitizenAction("swim", 1, 0, kNoon)), UnknownProtoDataID);
  EXPECT_EQ(town.code(ExecuteCitizenAction("walk", 1, 0, kNoon)), Success);
  EXPECT_EQ(town.code(ExecuteCitizenAction("walk", 1, 0, kNoon)), CitizenBusy);
  EXPECT_EQ(town.code(ExecuteCitizenAction("walk", 3, 0, kNoon)), Success);
  // The first walk got number 0 and this one 1. The collect calls below use these numbers.
  EXPECT_EQ(town.blob.CitizenActions[1]->ActionNumber, 1);

  const auto end = kNoon.plusSeconds(1.5);
  // One tick before the end is too early; the end itself is enough.
  EXPECT_EQ(town.code(CollectCitizenAction(0, base::OffsetDate::utc(end.ticks - 1))), InvalidCitizenAction);
  EXPECT_EQ(town.code(CollectCitizenAction(0, end)), Success);
  EXPECT_EQ(town.blob.Inventory["EPYellow"], 2);
  EXPECT_EQ(town.code(CollectCitizenAction(1, end)), Success);
  // The 2 from the first citizen plus 9 for the third level.
  EXPECT_EQ(town.blob.Inventory["EPYellow"], 11);
  EXPECT_EQ(town.code(CollectCitizenAction(1, end)), MissingCitizenAction);
  // Has to stop the test on failure, since the next call reads entry 0. Both walks left the list
  // when they were collected, so this action is its first entry.
  ASSERT_EQ(town.code(ExecuteCitizenAction("rest", 3, 0, kNoon)), Success);
  EXPECT_EQ(town.code(CollectCitizenAction(town.blob.CitizenActions[0]->ActionNumber, end)), InvalidCitizenAction);
}

// People sent to a tile that cannot take them go to the first finished home, or to the first home
// of all if none is finished. Whenever tiles are listed, the total must grow by exactly the number
// sent.
TEST(EmitPopulation, PeopleAreNeverLostAndOnlyMoveIntoHomes) {
  ActionTown town;
  const int32_t first = town.build(0, 0, "BuildingHomeBasic_0", 2), plot = town.build(1, 0, "BuildingEmpty"),
                second = town.build(2, 0, "BuildingHomeBasic_1", 3), site = town.build(3, 0, "BuildingHomeBasic_0");
  // A set time marks the tile as still being built, an empty one as finished.
  const auto setFinishTime = [&](int32_t home, const base::OffsetDate& time) {
    ChangeTile(*town.cityData, home, [&](TileData& tileData) { tileData.ConstructionTime = time; });
  };
  setFinishTime(site, kNoon);
  const auto people = [&] {
    std::string text;
    for (const int32_t tile : {first, plot, second, site}) text += std::to_string(town.tile(tile).Population) + " ";
    return text;
  };
  EXPECT_EQ(town.code(EmitPopulation("0", 11)), Success);
  EXPECT_EQ(people(), "2 0 3 0 ") << "in older builds, each family moves in with an action of its own";
  // Eleven over four entries makes three shares of 3 and one of 2. The second home is listed twice
  // and gains 5, from 3 to 8; the shares of the plot and the site, 3 each, take the first from 2
  // to 8.
  EXPECT_EQ(town.code(EmitPopulation("0", 11, {second, plot, site, second})), Success);
  EXPECT_EQ(people(), "8 0 8 0 ") << "the families of the plot and the site take the first home";
  for (const int32_t home : {first, second}) setFinishTime(home, kNoon);
  EXPECT_EQ(town.code(EmitPopulation("0", 5, {plot, site})), Success);
  EXPECT_EQ(people(), "13 0 8 0 ") << "no home is finished, so they wait for the first one";
  setFinishTime(second, {});
  // Only the second home is finished now, so it takes the 4 and reaches 12, although the first
  // home comes earlier.
  EXPECT_EQ(town.code(EmitPopulation("0", 4, {plot})), Success);
  EXPECT_EQ(people(), "13 0 12 0 ") << "a site must not keep them from counting";
}

TEST(TrainCitizen, FiveBecomeOneOfTheNextLevel) {
  Citizens town;
  for (int32_t number = 1; number <= 7; ++number) town.addCitizen(number, 5);
  town.addCitizen(8, 4);
  // The action belongs to citizen 6, who is used up below. It has to go as well, or it would refer
  // to a citizen that no longer exists.
  const auto action = std::make_shared<CitizenActionData>();
  action->Number = 6;
  town.blob.CitizenActions.Add(action);

  // The five refusals differ in their reason, but none may change the list: the checks have to
  // come before the first removal.
  EXPECT_EQ(town.code(TrainCitizen({3, 6, 1, 7})), MissingCitizens);
  EXPECT_EQ(town.code(TrainCitizen({3, 6, 1, 7, 99})), MissingCitizens);
  EXPECT_EQ(town.code(TrainCitizen({3, 6, 1, 7, 6})), MissingCitizens) << "a citizen is listed twice";
  EXPECT_EQ(town.code(TrainCitizen({3, 6, 1, 7, 2, 4})), MissingCitizens) << "there is one citizen too many";
  EXPECT_EQ(town.code(TrainCitizen({3, 6, 1, 7, 8})), IncompatibleCitizen);
  EXPECT_EQ(town.citizenNumbers(), "1 2 3 4 5 6 7 8 ");

  // The first number listed survives and rises to level 6. The other four leave, and their numbers
  // are kept as holes in the order given, not sorted.
  EXPECT_EQ(town.code(TrainCitizen({3, 6, 1, 7, 2})), Success);
  EXPECT_EQ(town.citizenNumbers(), "3 4 5 8 ");
  EXPECT_EQ(town.blob.Citizens[0]->Level, 6);
  EXPECT_EQ(town.blob.CitizenNumberHoles, (std::vector<int32_t>{6, 1, 7, 2}));
  EXPECT_EQ(town.blob.CitizenActions.Count(), 0);
  // Level 6 is the last one, so five of these cannot be combined.
  for (int32_t number = 11; number <= 15; ++number) town.addCitizen(number, 6);
  EXPECT_EQ(town.code(TrainCitizen({11, 12, 13, 14, 15})), InvalidCitizen);
}

// The second argument only hints at the position: 7 lies past the end, and citizen 3 is still
// found by number. A citizen that is found moves to the end of the list. An unknown number ends in
// Success and must not move whoever stands at the hinted place.
TEST(WanderCitizen, FindsTheCitizenEvenWhenTheListHasMoved) {
  Citizens town;
  for (int32_t number = 1; number <= 3; ++number) town.addCitizen(number);
  EXPECT_EQ(town.code(WanderCitizen(1, 0)), Success);
  EXPECT_EQ(town.citizenNumbers(), "2 3 1 ");
  EXPECT_EQ(town.code(WanderCitizen(3, 7)), Success);
  EXPECT_EQ(town.citizenNumbers(), "2 1 3 ");
  EXPECT_EQ(town.code(WanderCitizen(9, 0)), Success);
  EXPECT_EQ(town.citizenNumbers(), "2 1 3 ");
}

TEST(CollectCritter, TheParkGainsExperience) {
  Citizens town;
  const int32_t park = town.build(0, 0, "BuildingEmpty");
  EXPECT_EQ(town.code(CollectCritter("0", 0, 0, "cat", true)), UnknownCritter);
  // Nothing stands at 9, 9 and Found is not set, so the action succeeds without making the fox
  // known.
  EXPECT_EQ(town.code(CollectCritter("0", 9, 9, "fox", true)), Success);
  EXPECT_FALSE(town.blob.DiscoveredIds.Contains("fox"));
  EXPECT_EQ(town.code(CollectCritter("0", 0, 0, "fox", false)), Success);
  EXPECT_EQ(town.tile(park).Xp, 4);
  EXPECT_EQ(town.code(CollectCritter("0", 0, 0, "fox", false)), Success);
  EXPECT_EQ(town.tile(park).Xp, 8);
  EXPECT_EQ(town.tile(park).CritterId, std::nullopt);
  EXPECT_TRUE(town.blob.DiscoveredIds.Contains("fox"));
}

TEST(CollectCritter, AnAnimalIsKnownEvenIfItsParkIsGoneMeanwhile) {
  Citizens town;
  // Nothing is built in this town either, so Found alone makes the difference to the fox at 9, 9.
  CollectCritter action("0", 0, 0, "fox", false);
  action.Found = "7";  // the seed of the park
  EXPECT_EQ(town.code(action), Success);
  EXPECT_TRUE(town.blob.DiscoveredIds.Contains("fox"));
}

// Made with an older version, and sent after the update.
TEST(CollectCritter, CountsWhenTheActionKnowsTheParkByItsId) {
  Citizens town;
  const int32_t park = town.build(0, 0, "BuildingPark_0");
  CollectCritter action("0", 0, 0, "fox", false);
  // Found holds a building id here and not a seed. It still matches the park, which gains the 4 Xp
  // of the fox.
  action.Found = "BuildingPark_0";
  EXPECT_EQ(town.code(action), Success);
  EXPECT_EQ(town.tile(park).Xp, 4);
}

}  // namespace
}  // namespace game
