// Quests, buffs, costs and daily tasks over one small content.
#include <gtest/gtest.h>

#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/save/player_blob.h"
#include "game/data/save/reward_surplus.h"
#include "tests/kit/content_maker.h"

namespace {

using namespace game;
using Ids = std::vector<std::string>;

// A fixture with a small content and a save that fits it. The content has three levels of one
// home, a chain of three quests from a to c with a buff each, and a project schedule. The numbers
// in the tests follow from these records, so a changed cost, amount or tile here shifts expected
// values in several tests.
class GoalsTest : public testing::Test {
 protected:
  static ProtoBuffEffectGeneral makeEffect(BuffType type, int32_t amount, BuffOperation op = BuffOperation::ADD,
                                           std::optional<ZoneType> zone = {}) {
    ProtoBuffEffectGeneral result;
    result.Type = type;
    result.Op = op;
    result.Amount = amount;
    if (zone) result.Tile = ProtoBuffEffectTile{*zone};
    return result;
  }
  // Writes to Rewards[0] without a resize and so relies on a new ProtoQuest having one reward. An
  // empty next ends the chain.
  static ProtoQuest& quest(ContentMaker& content, const char* id, QuestGoalType type, int32_t amount, const char* buff,
                           const char* next) {
    auto& record = content.add<ProtoQuest>(id);
    record.goalType = type;
    record.goalAmount = amount;
    record.nextQuestId = next;
    record.Rewards[0].buffId = buff;
    return record;
  }
  static void addHome(ContentMaker& content, const char* id, int32_t cost, const char* from, const char* to) {
    auto& record = content.add<ProtoBuilding>(id);
    record.ZoneData = ProtoBuildingZone{ZoneType::HOME};
    record.CityScore = 2;
    record.ConstructionData.Cost = cost;
    record.ConstructionData.UpgradeFrom = from;
    record.ConstructionData.UpgradeTo = to;
  }
  GoalsTest() {
    loadMade(db, [](ContentMaker& content) {
      content.add<ProtoBuilding>("BuildingEmpty").ZoneData = ProtoBuildingZone{ZoneType::EMPTY};
      content.add<ProtoBuilding>("fountain");
      addHome(content, "home_0", 100, "", "home_1");
      addHome(content, "home_1", 300, "home_0", "home_2");
      addHome(content, "home_2", 900, "home_1", "");
      auto& first = quest(content, "a", QuestGoalType::COLLECT, 5, "add", "b");
      first.first = true;
      first.goalItemId = "Coin";
      // The quest counts nothing until the flag named in this step is set.
      first.Intro.resize(1);
      first.Intro[0].type = ProtoQuestSequenceType::QUEST_ONSCREEN;
      first.Intro[0].param = "card";
      first.Rewards[0].coinAmount = 500;
      first.Rewards[0].flag = "cars";
      first.Rewards.resize(3);
      first.Rewards[1].subdivisionCity = first.Rewards[2].subdivisionCity = "0";
      first.Rewards[1].subdivisionId = "east";
      first.Rewards[2].buildingId = "park";
      // Takes away more than the storage holds, so that the count has to stop at 0.
      first.Rewards[2].buildingAmount = -2;
      quest(content, "b", QuestGoalType::CITY_SCORE, 4, "twice", "c");
      quest(content, "c", QuestGoalType::MERGE_ZONE, 2, "homes", "").GoalZoneType = ZoneType::HOME;
      content.add<ProtoBuff>("add").GeneralData = {makeEffect(BuffType::GOLD_CAP, 500)};
      content.add<ProtoBuff>("twice").GeneralData = {makeEffect(BuffType::GOLD_CAP, 2, BuffOperation::MUL)};
      content.add<ProtoBuff>("buff_p3").GeneralData = {makeEffect(BuffType::GOLD_CAP, 1000)};
      content.add<ProtoBuff>("homes").TileData = {
          makeEffect(BuffType::ZONE_COST, -50, BuffOperation::ADD, ZoneType::HOME)};
      auto& schedule = content.add<ProtoProjectSchedule>("yellow");
      // The first choice offers p1 and p2, the second only p3. There is no ProtoBuff record for
      // buff_p1 and buff_p2, so they appear among the ids but change no number.
      schedule.ProjectChoices.resize(2);
      schedule.ProjectChoices[0].Project1 = "p1";
      schedule.ProjectChoices[0].Project2 = "p2";
      schedule.ProjectChoices[1].Project1 = "p3";
      for (const char* id : {"p1", "p2", "p3"}) content.add<ProtoProject>(id).BuffReward = std::string("buff_") + id;
    });
    auto cityData = std::make_shared<CityData>();
    cityData->TileDict.Set(1, std::make_shared<TileData>("home_0", 0));
    // The second tile of a home adds no city score, but its population is counted.
    cityData->TileDict.Set(2, std::make_shared<TileData>("home_0", TileReference::X));
    cityData->TileDict.Set(3, std::make_shared<TileData>("home_1", 0));
    // A building site: neither its score nor its 9 people may turn up in a total.
    auto site = std::make_shared<TileData>("home_2", 0);
    site->ConstructionTime = base::OffsetDate::utc(5);
    site->Population = 9;
    cityData->TileDict.Set(4, site);
    // Tiles 1 to 3 get 1, 2 and 3 people, 6 in all, and the site is left out.
    for (int32_t index = 1; index < 4; ++index)
      ChangeTile(*cityData, index, [&](TileData& home) { home.Population = index; });
    blob.Cities.Set("0", cityData);
  }
  const ProtoBuilding& building(const char* id) { return *db.GetDataByTypeAndId<ProtoBuilding>(id); }

  ProtoDatabase db;
  PlayerBlob blob;
  // The helpers take this by reference and move it on. It is null both before the first quest is
  // looked up and after the last one is done; CompletedQuest tells the two apart.
  const ProtoQuest* currentQuest = nullptr;
};

TEST_F(GoalsTest, AQuestGrantsItsRewardsAndGivesWayToTheNext) {
  blob.Inventory.Set("Coin", 2300);
  QuestHelper::Collect(blob, db, "Coin", 4, currentQuest);
  EXPECT_EQ(blob.QuestProgress.Value(), 0) << "its card has not appeared yet";
  blob.Flags.Set("card", 1);
  QuestHelper::Collect(blob, db, "EPYellow", 9, currentQuest);
  QuestHelper::Collect(blob, db, "Coin", 3, currentQuest);
  EXPECT_EQ(blob.QuestProgress.Value(), 3);
  // 3 + 4 passes the goal of 5, and the 2 left over are not carried into the progress of the next
  // quest.
  QuestHelper::Collect(blob, db, "Coin", 4, currentQuest);
  EXPECT_EQ(blob.QuestProgress.Value(), 0);
  EXPECT_EQ(currentQuest->id, "b");
  // The limit is still 2500 here, so of the 500 coins 200 fit on top of the 2300 and 300 become
  // surplus.
  EXPECT_EQ(blob.Inventory["Coin"], 2500);  // the purse is full; its buff counts from the next reward on
  EXPECT_EQ(blob.DynamicQuestInventory["Coin"], 200);
  EXPECT_EQ(RewardSurplus::Of(blob), 300) << "the rest is left at a building";
  EXPECT_EQ(blob.Flags["cars"], 1);
  EXPECT_TRUE(blob.Cities["0"]->UnlockedSubdivisions.Contains("east"));
  EXPECT_EQ(blob.Storage["park"], 0);

  // Quest b wants 4 points, which the homes on tiles 1 and 3 give with 2 each.
  QuestHelper::CityScore(blob, db, currentQuest);  // one event may also count for the next quest
  EXPECT_EQ(currentQuest->id, "c");
  // Quest c counts homes. The first id belongs to another zone and the second has no record, so
  // the two merges of home_1 have to fill the goal of 2.
  QuestHelper::MergeZone(blob, db, 1, "BuildingEmpty", currentQuest);
  QuestHelper::MergeZone(blob, db, 1, "nothing", currentQuest);
  QuestHelper::MergeZone(blob, db, 2, "home_1", currentQuest);
  EXPECT_EQ(currentQuest, nullptr);
  // With the chain at its end and currentQuest null, an event must not start again at the first
  // quest.
  QuestHelper::Collect(blob, db, "Coin", 4, currentQuest);
  EXPECT_EQ(blob.CompletedQuest.Value(), "c");
}

// IsReached looks at the city and not at the progress. Only the home_1 on tile 3 qualifies: it is
// finished and has a level below it, while home_0 has none and the home_2 on tile 4 is still a
// site. An empty goalTileId matches nothing.
TEST_F(GoalsTest, OnlyMergedBuildingsCountFromBeforeTheQuest) {
  const struct {
    const char* wanted;
    int32_t amount;
    bool reached;
  } cases[] = {{"home_1", 1, true},
               {"home_1", 2, false},
               {"home_0", 1, false /* the tools build it */},
               {"home_2", 1, false /* a site */},
               {"", 1, false}};
  ProtoQuest quest;
  quest.goalType = QuestGoalType::BUILD;
  for (const auto& test : cases) {
    quest.goalTileId = test.wanted;
    quest.goalAmount = test.amount;
    EXPECT_EQ(QuestHelper::IsReached(blob, db, quest), test.reached) << test.wanted << test.amount;
  }
}

TEST_F(GoalsTest, AnIncomeIsReachedAsSoonAsTheQuestShowsIt) {
  ProtoQuest quest;
  quest.goalType = QuestGoalType::COINS_PER_HOUR;
  quest.goalAmount = 30;
  currentQuest = &quest;
  // Incomes are compared one by one and not summed: 29 leaves the progress at 0, and 30 alone
  // reaches the goal.
  QuestHelper::CoinsPerHour(blob, db, 29, currentQuest);
  EXPECT_EQ(blob.QuestProgress.Value(), 0) << "not enough is no progress";
  EXPECT_EQ(currentQuest, &quest);
  QuestHelper::CoinsPerHour(blob, db, 30, currentQuest);
  EXPECT_NE(currentQuest, &quest);
}

TEST_F(GoalsTest, ASaveContinuesWhenANewReleaseChangesItsQuest) {
  ProtoQuest quest;
  quest.goalType = QuestGoalType::MERGE_ZONE;
  quest.goalAmount = 3;
  // 700 is far above the new goal of 3 but was not earned for it, so it has to go back to 0.
  blob.QuestProgress.SetValue(700);  // the quest asked for points before
  currentQuest = &quest;
  QuestHelper::CityScore(blob, db, currentQuest);
  EXPECT_EQ(blob.QuestProgress.Value(), 0);

  quest.goalType = QuestGoalType::BUILD;
  quest.goalTileId = "fountain";
  // The first round finds no fountain and puts one into storage. Before the second round one
  // stands on tile 9, and the storage must not receive another. currentQuest is set back each time
  // because the quest gives way in both rounds.
  for (int release = 0; release < 2; ++release) {  // the previous quest did not bring the fountain
    currentQuest = &quest;
    QuestHelper::CityScore(blob, db, currentQuest);
    EXPECT_EQ(blob.Storage["fountain"], 1);
    EXPECT_NE(currentQuest, &quest);
    blob.Cities["0"]->TileDict.Set(9, std::make_shared<TileData>("fountain", 0));
  }
}

TEST_F(GoalsTest, BuffsComeFromWhatIsDone) {
  EXPECT_EQ(BuffHelper::GetBuffIds(db, blob), Ids{});
  EXPECT_EQ(BuffHelper::GetMaxGold(db, blob), 2500);
  blob.CompletedQuest.SetValue("a");
  EXPECT_EQ(BuffHelper::GetMaxGold(db, blob), 3000);
  blob.CompletedQuest.SetValue("b");
  // The ids are gathered along the chain up to the completed quest, so b brings the buff of a as
  // well.
  EXPECT_EQ(BuffHelper::GetBuffIds(db, blob), (Ids{"add", "twice"}));
  // The addition comes before the doubling: (2500 + 500) * 2 is 6000, while doubling first would
  // give 5500.
  EXPECT_EQ(BuffHelper::GetMaxGold(db, blob), 6000);

  // Takes the quest buffs away, so that only the schedule contributes below.
  blob.CompletedQuest.SetValue({});
  // Progress counts the choices reached so far, and next names a project of the latest one that is
  // still to be done. At 1 with p2 next only p1 gives its buff, and at 1 with nothing next both
  // do. A progress of 9 runs past the two choices and yields all three buffs.
  const struct {
    int32_t progress;
    const char* next;
    Ids buffs;
  } cases[] = {{0, "", {}},
               {1, "p2", {"buff_p1"}},
               {1, "", {"buff_p1", "buff_p2"}},
               {2, "p3", {"buff_p1", "buff_p2"}},
               {9, "", {"buff_p1", "buff_p2", "buff_p3"}}};
  for (const auto& [progress, next, buffs] : cases) {
    blob.ProjectScheduleProgress.Set("yellow", progress);
    blob.ProjectChoiceNext.Set("yellow", next);
    EXPECT_EQ(BuffHelper::GetBuffIds(db, blob), buffs) << progress << next;
  }
  // Progress 1 brings only the two buffs without a record, so the limit stays at 2500. Progress 2
  // brings in p3 and its 1000.
  for (const auto& [progress, purse] : {std::pair(1, 2500), {2, 3500}}) {
    blob.ProjectScheduleProgress.Set("yellow", progress);
    EXPECT_EQ(BuffHelper::GetMaxGold(db, blob), purse) << "a project counts at once";
  }
  blob.ProjectScheduleProgress.Set("gone", 1);
  EXPECT_EQ(BuffHelper::GetBuffIds(db, blob), (Ids{"buff_p1", "buff_p2", "buff_p3"}))
      << "a release may have removed the schedule";
  // The progress is still 2, so naming p3 as the next project takes its 1000 away again.
  for (const auto& [next, purse] : {std::pair("", 3500), {"p3", 2500}}) {
    blob.ProjectChoiceNext.Set("yellow", next);
    EXPECT_EQ(BuffHelper::GetMaxGold(db, blob), purse) << "without the project that comes next: " << next;
  }
}

TEST_F(GoalsTest, ALevelCostsWhatItIsMadeOf) {
  const auto costs = [&] {
    std::vector<int32_t> prices;
    for (const char* id : {"home_0", "home_1", "home_2"}) prices.push_back(building(id).GetCost(db, blob));
    return prices;
  };
  // home_1 is 100 + 300. The total of home_2 is 100 + 2 * 300 + 900, in which the price of the
  // middle level counts twice.
  EXPECT_EQ(costs(), (std::vector<int32_t>{100, 400, 1600}));
  // An upgrade costs the price of the next level alone, 300 for home_1, and the top level has none
  // to pay for.
  EXPECT_EQ(building("home_0").GetUpgradeCost(db, blob), 300);
  EXPECT_EQ(building("home_2").GetUpgradeCost(db, blob), 0);
  blob.CompletedQuest.SetValue("c");  // homes are 50 cheaper
  // The 50 come off every price in the sum and not once off the total: 50 + 250, then 50 + 2 * 250
  // + 850.
  EXPECT_EQ(costs(), (std::vector<int32_t>{50, 300, 1400}));
  // The effect is bound to HOME, so it touches neither another zone nor a call that names no zone.
  EXPECT_EQ(BuffHelper::Apply(db, blob, BuffType::ZONE_COST, 80, ZoneType::SHOP), 80);
  EXPECT_EQ(BuffHelper::Apply(db, blob, BuffType::ZONE_COST, 80), 80);
}

TEST_F(GoalsTest, ItemsOpenWithFlagsAndBuffs) {
  ProtoCityItem item;
  EXPECT_TRUE(item.IsUnlocked(db, blob));
  item.UnlockFlag = "cars";
  item.UnlockBuff = "twice";
  // This brings the buff, but both conditions must hold and the flag is still missing.
  blob.CompletedQuest.SetValue("b");
  EXPECT_FALSE(item.IsUnlocked(db, blob));
  blob.Flags.Set("cars", 1);
  EXPECT_TRUE(item.IsUnlocked(db, blob));
  // With only a completed the buff is gone, so the item closes again although its flag stays set.
  blob.CompletedQuest.SetValue("a");
  EXPECT_FALSE(item.IsUnlocked(db, blob));
}

class DailyTaskTest : public GoalsTest {
 protected:
  // Loads a goal record beside the earlier content and adds a task for it. The id is made from the
  // number of tasks before the push, so the ids are goal0, goal1 and so on. The reference stays
  // valid while the list grows, because each task lives behind a shared_ptr.
  DailyTaskData& addTask(DailyTaskGoalType type, int32_t requirement, const char* item = "",
                         const char* building = "") {
    const std::string id = "goal" + std::to_string(blob.DailyTasks.size());
    loadMade(db, [&](ContentMaker& content) {
      auto& goal = content.add<ProtoDailyTaskGoal>(id);
      goal.goalType = type;
      goal.item = item;
      goal.building = building;
    });
    blob.DailyTasks.push_back(std::make_shared<DailyTaskData>());
    blob.DailyTasks.back()->GoalId = id;
    blob.DailyTasks.back()->Requirement = requirement;
    return *blob.DailyTasks.back();
  }
};

TEST_F(DailyTaskTest, CountOnlyEventsThatMatchThem) {
  using enum DailyTaskGoalType;
  const auto& coins = addTask(COLLECT_FROM_CARS, 60, "Coin");
  const auto& anyCars = addTask(COLLECT_FROM_CARS, 9);
  const auto& odd = addTask(COLLECT_FROM_CARS, 9, "", "home_0");
  const auto& merges = addTask(MERGE, 5, "", "home_0");
  const auto& anyMerges = addTask(MERGE, 9);
  const auto& animals = addTask(COLLECT_CRITTERS, 9);
  // The task that names an item counts its amount, 50, while anyCars counts the whole call once,
  // however many items it brings.
  DailyTaskHelper::CollectFromCars(db, blob, {{"Coin", 50}, {"EPYellow", 3}, {"", 7}});
  EXPECT_EQ(coins.Progress.Value(), 50);
  EXPECT_EQ(anyCars.Progress.Value(), 1);
  // 50 + 50 stops at the requirement of 60.
  DailyTaskHelper::CollectFromCars(db, blob, {{"Coin", 50}});
  EXPECT_EQ(coins.Progress.Value(), 60);
  EXPECT_EQ(odd.Progress.Value(), 0);
  // Only anyMerges rises here, to 3, and the next merge brings it to 6.
  DailyTaskHelper::Merge(db, blob, 3, "home_1");
  EXPECT_EQ(merges.Progress.Value(), 0);
  DailyTaskHelper::Merge(db, blob, 3, "home_0");
  EXPECT_EQ(merges.Progress.Value(), 3);
  EXPECT_EQ(anyMerges.Progress.Value(), 6) << "a task that names no building counts them all";
  DailyTaskHelper::CollectCritters(db, blob, 2, "duck");
  EXPECT_EQ(animals.Progress.Value(), 2) << "a task that names no animal counts them all";
}

TEST_F(DailyTaskTest, EachKindOfEventCountsForItsOwnTask) {
  using enum DailyTaskGoalType;
  using Help = DailyTaskHelper;
  const std::pair<DailyTaskGoalType, std::function<void()>> events[] = {
      {COLLECT_FROM_CARS, [&] { Help::CollectFromCars(db, blob, {}); }},
      {COLLECT_FROM_BALLOONS, [&] { Help::CollectFromBallons(db, blob, {}); }},
      {COLLECT_CRITTERS, [&] { Help::CollectCritters(db, blob, 1, "duck"); }},
      {PAINT, [&] { Help::Paint(db, blob, 1); }},
      {VISIT_LIKE, [&] { Help::Like(db, blob, 1); }},
      {VISIT, [&] { Help::Visit(db, blob, 1); }},
      {FUND_PROJECT, [&] { Help::FundProject(db, blob, 1, "EPGreen"); }},
      {MERGE, [&] { Help::Merge(db, blob, 1, "home_0"); }},
      {UPGRADE_BUILDING, [&] { Help::UpgradeBuilding(db, blob, 1, "home_0"); }},
      {PLAY_MINIGAME, [&] { Help::PlayMinigame(db, blob, nullptr); }},
      {PLAY_MINIGAME_VISIT, [&] { Help::PlayMinigameVisit(db, blob, nullptr); }},
      {EMIT_POPULATION, [&] { Help::EmitPopulation(db, blob, 1); }}};
  // Task k is made for event k, on which the comparison below relies.
  for (const auto& [type, happen] : events) addTask(type, 9);
  for (size_t i = 0; i < std::size(events); ++i) {
    events[i].second();
    // The comparison is worth 1 or 0: after event i the tasks 0 to i have one step each and the
    // later ones none. An event that counted twice or for another kind of task would show here.
    for (size_t k = 0; k < std::size(events); ++k) EXPECT_EQ(blob.DailyTasks[k]->Progress.Value(), k <= i) << i;
  }
}

TEST_F(DailyTaskTest, TotalsOnlyRise) {
  EXPECT_EQ(DailyTaskHelper::CalculateCityScore(db, blob), 4);  // neither a home's second tile nor a building site
  EXPECT_EQ(DailyTaskHelper::CalculatePopulation(blob), 6);
  auto& gain = addTask(DailyTaskGoalType::GAIN_POPULATION, 10);
  // The total of 6 less these 2 is a gain of 4.
  gain.StartAmount = 2;
  DailyTaskHelper::GainPopulation(db, blob);
  EXPECT_EQ(gain.Progress.Value(), 4);
  // The total falls to 3, which is a gain of 1, but the progress keeps its 4.
  ChangeTile(*blob.Cities["0"], 3, [](TileData& home) { home.Population = 0; });
  DailyTaskHelper::GainPopulation(db, blob);
  EXPECT_EQ(gain.Progress.Value(), 4);
  // 1 + 2 + 50 is 53, a gain of 51, which is held to the requirement of 10.
  ChangeTile(*blob.Cities["0"], 3, [](TileData& home) { home.Population = 50; });
  DailyTaskHelper::GainPopulation(db, blob);
  EXPECT_EQ(gain.Progress.Value(), 10);
}

TEST_F(DailyTaskTest, CitizensAddTheScoreOfTheirLevel) {
  // This load keeps the homes, whose 4 points are part of each sum below.
  loadMade(db, [](ContentMaker& content) {
    content.add<ProtoCitizen>("baker").RarityId = "rare";
    content.add<ProtoCitizenRarity>("rare").CityScore = {1, 2, 40};
  });
  auto baker = std::make_shared<CitizenData>();
  baker->Id = "baker";
  // Levels index CityScore from 0, so level 2 gives 40 and 40 + 4 is 44. Level 3 lies past the end
  // of the list and adds nothing.
  baker->Level = 2;
  blob.Citizens.Add(baker);
  EXPECT_EQ(DailyTaskHelper::CalculateCityScore(db, blob), 44);
  baker->Level = 3;
  EXPECT_EQ(DailyTaskHelper::CalculateCityScore(db, blob), 4);
  baker->Id = "smith";
  EXPECT_EQ(DailyTaskHelper::CalculateCityScore(db, blob), 4) << "a release may have removed the citizen";
}

}  // namespace
