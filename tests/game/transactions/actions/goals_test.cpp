/*
 * Checks goals and what they pay: quests, daily tasks, milestones, projects, contests and
 * minigames. Ordinary transactions run first, and the test compares the progress that they leave
 * on the current quest or task; for daily tasks, dynamic quests and minigames a further
 * transaction then claims the reward. Several tests claim twice or fill Found beforehand, because
 * an action can come again or from a device whose state was different: a reward must be paid once,
 * and still be paid if the town has changed since. The times are fixed, so draws and contest
 * numbers repeat exactly.
 */
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/save/paid_tasks.h"
#include "game/data/save/reward_surplus.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/complete_dynamic_quest.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/emit_population.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/actions/start_dynamic_quest.h"
#include "game/transactions/actions/train_citizen.h"
#include "game/transactions/actions/upgrade_building.h"
#include "game/transactions/actions/view_project.h"
#include "game/transactions/actions/visit_city.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;

// Eight rounds of three quests at 10 points each make the 240 points expected at the end.
TEST(DynamicQuests, NeverRepeatTheLastOne) {
  ActionTown town([](ContentMaker& content) {
    for (const char* id : {"a", "b", "c"}) {
      auto& quest = content.add<ProtoDynamicQuest>(id);
      quest.goal1 = ProtoDynamicQuestGoal{"flour", 2};
      // Two flour complete the quest below, so the 99 of this second goal are not asked for.
      quest.goal2 = ProtoDynamicQuestGoal{"", 99};
      quest.reward = 10;
    }
  });
  std::string last;
  for (int round = 0; round < 8; ++round) {
    std::set<std::string> questIds;
    for (int i = 0; i < 3; ++i) {
      // The constructor picks the quest that is due from the save, so each turn needs a new
      // object. Running it later succeeds only while that quest is still the next one.
      StartDynamicQuest start(town.db, town.blob);
      EXPECT_NE(start.QuestId, last);
      town.blob.DynamicQuestInventory.Set("flour", 9);  // earned before it began: does not count
      EXPECT_EQ(town.run(start)->ResultType, Success);
      last = start.QuestId;
      questIds.insert(last);
      // Built after the start has run, because it takes the running quest from the save.
      CompleteDynamicQuest complete(town.blob, kNoon);
      EXPECT_EQ(town.run(complete)->ResultType, QuestNotComplete);
      town.blob.DynamicQuestInventory.Set("flour", 2);
      EXPECT_EQ(town.run(complete)->ResultType, Success);
      EXPECT_EQ(town.run(complete)->ResultType, InvalidQuestId);
      EXPECT_EQ(town.blob.DynamicQuestInventory.Count(), 0);
      EXPECT_EQ(town.run(start)->ResultType, InvalidQuestId) << "it is not the next one";
    }
    EXPECT_EQ(questIds.size(), 3u) << "each quest must come once per round";
  }
  // Eight rounds have seven changes from one round to the next.
  EXPECT_EQ(town.blob.DynamicQuestSeed, 7);
  EXPECT_EQ(town.blob.Rep[AcknowledgeContest::GetContestNum(kNoon)], 240);

  // Without quests in the content there is nothing to pick, and the constructor itself throws,
  // before any transaction could return a result.
  ActionTown empty;
  EXPECT_THROW(StartDynamicQuest(empty.db, empty.blob), base::BadArgument);
}

// Content for a draw of two easy tasks and a hard one. It includes goals that the draw has to
// treat with care: reversed bounds, two goals of one type, and a hard goal that the player cannot
// meet.
struct Tasks : ActionTown {
  Tasks()
      : ActionTown([](ContentMaker& content) {
          const auto goal = [&](const char* id, DailyTaskGoalType type, bool hard, int32_t min, int32_t max) {
            auto& record = content.add<ProtoDailyTaskGoal>(id);
            record.goalType = type;
            record.hard = hard;
            record.minAmount = min;
            record.maxAmount = max;
          };
          // The minimum is above the maximum, and the drawn requirement must still lie between 5
          // and 10.
          goal("merge", DailyTaskGoalType::MERGE, false, 10, 5);
          // Shares its type with the goal before, so the two must not be drawn together.
          goal("merge more", DailyTaskGoalType::MERGE, false, 50, 60);
          goal("play", DailyTaskGoalType::PLAY_MINIGAME, false, 1, 1);
          goal("grow", DailyTaskGoalType::GAIN_POPULATION, true, 7, 7);
          goal("paint", DailyTaskGoalType::PAINT, true, 7, 7);  // needs a buff that the player lacks
          // The only easy reward, so just one of the two easy tasks can carry its 50 coins. The
          // hard one, gold, grants nothing.
          content.add<ProtoDailyTaskReward>("coins").grant = {{"Coin", 50}};
          content.add<ProtoDailyTaskReward>("gold").hard = true;
        }) {}
  // Puts goal, requirement and reward of all tasks into one text, so that two draws can be
  // compared as a whole.
  std::string drawnTasks() const {
    std::string text;
    for (const auto& task : blob.DailyTasks) {
      text += *task->GoalId + " " + std::to_string(task->Requirement) + " " + task->RewardId.value_or("-") + ", ";
    }
    return text;
  }
};

TEST(DailyTasks, TheSameMomentDrawsTheSameTasks) {
  Tasks town;
  town.build(0, 0, "BuildingHomeBasic_0", 11);
  std::set<std::string> draws;
  for (int day = 0; day < 20; ++day) {
    const auto time = kNoon.plusSeconds(day * 86400);
    EXPECT_EQ(town.code(RefreshDailyTasks(time)), Success);
    ASSERT_EQ(town.blob.DailyTasks.size(), 3u);
    // The third place is for the hard task, and grow is the only hard goal that can be met.
    EXPECT_EQ(town.blob.DailyTasks[2]->GoalId, "grow");
    // The easy goals have only two types between them, so with two easy places play has to take
    // one.
    EXPECT_TRUE(town.blob.DailyTasks[0]->GoalId == "play" || town.blob.DailyTasks[1]->GoalId == "play")
        << "two tasks would ask for the same";
    // Growth is measured from the people who live there at the time of the draw, here 11.
    EXPECT_EQ(town.blob.DailyTasks[2]->StartAmount, 11);
    const std::string once = town.drawnTasks();
    int changes = 0;
    // The second refresh sets the same start time again, and the signal has to fire all the same.
    const auto subscription = town.blob.DailyTaskStartTime.Changed.on([&] { ++changes; });
    EXPECT_EQ(town.code(RefreshDailyTasks(time)), Success);
    EXPECT_EQ(town.drawnTasks(), once);
    EXPECT_EQ(changes, 1) << "the rows would still show the old tasks";
    draws.insert(once);
    for (const auto& task : town.blob.DailyTasks) {
      EXPECT_TRUE(task->GoalId != "merge" || (task->Requirement >= 5 && task->Requirement <= 10));
    }
  }
  // The draw must repeat for the same moment but not from day to day: 20 days have to bring at
  // least six different results.
  EXPECT_GT(draws.size(), 5u);
  Tasks other;
  // Half past eleven at night in UTC is 15:30 at -08:00, so the current day of tasks began there
  // at 02:00 on the same date.
  EXPECT_EQ(other.code(RefreshDailyTasks(base::OffsetDate::utc(base::Date::of(2024, 3, 5, 23, 30)))), Success);
  EXPECT_EQ(base::toText(other.blob.DailyTaskStartTime.Value(), "o"), "2024-03-05T02:00:00.0000000-08:00");
}

TEST(DailyTasks, LeftFromTheFirstEveningPayTheSameOnAllDevices) {
  ActionTown town([](ContentMaker& content) {
    for (const auto type :
         {DailyTaskGoalType::PLAY_MINIGAME, DailyTaskGoalType::MERGE, DailyTaskGoalType::GAIN_POPULATION}) {
      auto& goal = content.add<ProtoDailyTaskGoal>(base::nameOf(type));
      goal.goalType = type;
      goal.hard = type == DailyTaskGoalType::GAIN_POPULATION;
      goal.minAmount = goal.maxAmount = 5;
    }
    // Both gifts depend on one flag. Until it is set, only the evening rewards, which contain no
    // gift, can be drawn.
    for (const char* gift : {"MorningGift", "LargeGift"}) content.add<ProtoCityItem>(gift).UnlockFlag = "grown";
    for (const char* id : {"evening 1", "evening 2", "evening hard", "morning 1", "morning 2", "morning hard", "day 1",
                           "day 2", "day hard"}) {
      const std::string_view name = id;
      auto& reward = content.add<ProtoDailyTaskReward>(id);
      // The draw needs easy and hard rewards in each of the three groups, as the third task is a
      // hard one.
      reward.hard = name.ends_with("hard");
      reward.grant = {{"Coin", 1}};
      if (!name.starts_with("evening"))
        reward.grant.push_back({name.starts_with("day") ? "LargeGift" : "MorningGift", 0});
    }
  });
  town.code(RefreshDailyTasks(kNoon));
  // Copies the pointers, not the tasks. Reads through this list see later changes, and comparing
  // it with the save shows whether the same task objects are still in use.
  const auto tasks = town.blob.DailyTasks;
  ASSERT_EQ(tasks.size(), 3u);
  const auto from = [&](size_t task) { return tasks[task]->RewardId->substr(0, tasks[task]->RewardId->find(' ')); };
  for (size_t i = 0; i < 3; ++i) EXPECT_EQ(from(i), "evening");
  // Covers three states: finished and paid, finished but unpaid, and begun with 4 of 5.
  tasks[0]->Progress.SetValue(5);
  tasks[0]->Collected.SetValue(true);
  tasks[1]->Progress.SetValue(5);
  tasks[2]->Progress.SetValue(4);
  // The flag is still unset, so no better reward is open yet and the evening ones have to stay.
  EXPECT_FALSE(RefreshDailyTasks::HasOutgrownReward(town.db, town.blob));

  town.blob.Flags.Set("grown", 1);
  // The first pass gives the two unpaid tasks a morning reward, not a day reward, although the
  // large gift is unlocked as well. The second pass must find nothing left to replace, or the
  // rewards would keep changing with each refresh.
  for (int night = 0; night < 2; ++night) {
    EXPECT_EQ(RefreshDailyTasks::HasOutgrownReward(town.db, town.blob), night == 0);
    town.code(RefreshDailyTasks(kNoon));
    EXPECT_EQ(town.blob.DailyTasks, tasks) << "the player has begun them";
    EXPECT_EQ(from(0), "evening") << "it was already paid";
    EXPECT_EQ(from(1), "morning") << "finished, but not collected";
    EXPECT_EQ(from(2), "morning");
    EXPECT_EQ(tasks[2]->Progress.Value(), 4);
  }
}

TEST(DailyTasks, AskOnlyForWhatThePlayerAlreadyHas) {
  ActionTown town([](ContentMaker& content) {
    content.add<ProtoBuilding>(DailyTaskHelper::kStadium);
    content.add<ProtoCityItem>("EPWhite").Celebrate = true;
  });
  ProtoDailyTaskGoal play;
  play.goalType = DailyTaskGoalType::PLAY_MINIGAME;
  EXPECT_FALSE(RefreshDailyTasks::CheckRequirements(town.db, town.blob, play));
  // It is enough that the building is counted as placed in the city; having it in the content
  // alone was not.
  town.blob.Cities["0"]->Placed.Set(DailyTaskHelper::kStadium, 1);
  EXPECT_TRUE(RefreshDailyTasks::CheckRequirements(town.db, town.blob, play));
  play.item = "EPWhite";
  EXPECT_FALSE(RefreshDailyTasks::CheckRequirements(town.db, town.blob, play)) << "the player has not discovered it";
}

TEST(DailyTasks, CountWhatThePlayerDoes) {
  using enum DailyTaskGoalType;
  using Reason = CollectCityCurrency::CollectReason;
  const std::vector<CurrencyPair> coins{{"Coin", 5}};
  const auto home = std::make_shared<TileData>("BuildingHomeBasic_0", 1);
  const auto shop = std::make_shared<TileData>("BuildingShop", 1);
  const std::vector<VisitCityAction> likes{{0, 0, "like"}, {1, 0, "like"}};
  const std::vector<int32_t> homes{TileCoordinates::Index(0, 1), TileCoordinates::Index(1, 1)};
  // A type counts once here, however many cases it has. The size can therefore be compared with
  // the list of enum names, and a new type without a case fails the test.
  std::set<DailyTaskGoalType> counted;
  // Some goals count actions and others what an action brings: emitting 3 people is 1 for
  // EMIT_POPULATION but 3 for GAIN_POPULATION. A merge counts both tiles. Score goals count the
  // gain: five bakers with a score of 0 become one with 3, and the upgraded park brings 7.
  const std::tuple<DailyTaskGoalType, std::shared_ptr<Transaction>, int32_t> cases[] = {
      {COLLECT_FROM_CARS, std::make_shared<CollectCityCurrency>("0", Reason::CAR_TAP, coins, kNoon), 1},
      {COLLECT_FROM_BALLOONS, std::make_shared<CollectCityCurrency>("0", Reason::BALLOON_TAP, coins, kNoon), 1},
      {COLLECT_CRITTERS, std::make_shared<CollectCritter>("0", 0, 0, "fox", false), 1},
      {PAINT, std::make_shared<PaintBuilding>("0", 0, 0, "red"), 1},
      {FUND_PROJECT, std::make_shared<CompleteProject>("parks", "pond", kNoon), 1},
      {MERGE, std::make_shared<MergeTiles>("0", "BuildingHomeBasic_0", homes), 2},
      {UPGRADE_BUILDING, std::make_shared<UpgradeBuilding>("0", 2, 0), 1},
      {EMIT_POPULATION, std::make_shared<EmitPopulation>("0", 3), 1},
      {GAIN_POPULATION, std::make_shared<EmitPopulation>("0", 3, std::vector{TileCoordinates::Index(0, 0)}), 3},
      {GAIN_POPULATION, std::make_shared<ModifyCity>("0", std::vector{ModifyCityAction{1, 0, home}}), 2},
      {GAIN_CITY_SCORE, std::make_shared<ModifyCity>("0", std::vector{ModifyCityAction{1, 0, shop}}), 4},
      {GAIN_CITY_SCORE, std::make_shared<UpgradeBuilding>("0", 2, 0), 7},
      {GAIN_CITY_SCORE, std::make_shared<TrainCitizen>(std::vector{1, 2, 3, 4, 5}), 3},
      {VISIT, std::make_shared<VisitCity>(42, "0", kNoon), 1},
      {VISIT_LIKE, std::make_shared<VisitCity>(42, "0", 7, likes, 0, kNoon), 2},
      {PLAY_MINIGAME, std::make_shared<AcknowledgeMinigameResult>("0", "Pachinko", kNoon), 1},
      {PLAY_MINIGAME_VISIT, std::make_shared<AcknowledgeMinigameResult>("0", "PachinkoVisit", kNoon), 1}};
  for (const auto& [type, action, progress] : cases) {
    // Each case gets a town of its own, so the actions cannot add to each other's progress. The
    // content holds what all of the actions need, whichever one runs.
    ActionTown town([type = type](ContentMaker& content) {
      content.add<ProtoDailyTaskGoal>("goal").goalType = type;
      content.add<ProtoCritter>("fox");
      content.add<ProtoProject>("pond");
      content.add<ProtoProjectSchedule>("parks").ProjectChoices = {{0, "pond", "", ""}};
      ActionTown::building(content, "BuildingShop", ZoneType::SHOP, 10).CityScore = 4;
      auto& park = content.add<ProtoBuilding>("BuildingPark_0");
      park.ConstructionData.UpgradeTo = "BuildingPark_1", park.ConstructionData.UpgradeXp = 1;
      park.ConstructionData.UpgradeXpProgression = BuildingXPProgression::CRITTER;
      content.add<ProtoBuilding>("BuildingPark_1").CityScore = 7;
      content.add<ProtoCitizen>("baker").RarityId = "common";
      content.add<ProtoCitizenRarity>("common").CityScore = {0, 3};
    });
    // The tile at 1, 0 stays free for ModifyCity. The homes at 0, 1 and 1, 1 are the pair to
    // merge, and the park at 2, 0 gets the 1 Xp that its upgrade asks for.
    for (const TileCoordinates home : {TileCoordinates(0, 0), {0, 1}, {1, 1}})
      town.build(home.x, home.y, "BuildingHomeBasic_0");
    ChangeTile(*town.cityData, town.build(2, 0, "BuildingPark_0"), [](TileData& park) { park.Xp = 1; });
    for (int32_t number = 1; number <= 5; ++number) {
      const auto baker = std::make_shared<CitizenData>();
      baker->Id = "baker", baker->Number = number;
      town.blob.Citizens.Add(baker);
    }
    const auto task = std::make_shared<DailyTaskData>();
    // Lies well above the largest expected progress, 7, so that no case finishes the task and a
    // limit at the requirement cannot hide a wrong count.
    task->GoalId = "goal", task->Requirement = 20;
    town.blob.DailyTasks.push_back(task);
    ASSERT_EQ(town.code(*action), Success);
    EXPECT_EQ(task->Progress.Value(), progress) << base::nameOf(type) << " by " << action->ToString();
    counted.insert(type);
  }
  EXPECT_EQ(counted.size(), std::size(base::Names<DailyTaskGoalType>::list)) << "each kind needs a case";
}

TEST(Quests, EndWithTheActionThatTheyAskFor) {
  using enum QuestGoalType;
  using Reason = CollectCityCurrency::CollectReason;
  const std::vector<CurrencyPair> coins{{"Coin", 5}};
  const std::vector<int32_t> homes{TileCoordinates::Index(0, 0), TileCoordinates::Index(1, 0)};
  const auto betterHome = std::make_shared<TileData>("BuildingHomeBasic_1", 1);
  const auto road = std::make_shared<TileData>("BuildingRoad", 1);
  std::set<QuestGoalType> counted;
  // The amount is what a single run must add to the quest. Here a merge counts 1, unlike in the
  // daily task, which counts its tiles.
  const std::tuple<QuestGoalType, std::shared_ptr<Transaction>, int32_t> cases[] = {
      {BUILD, std::make_shared<ModifyCity>("0", std::vector{ModifyCityAction{2, 0, road}}), 1},
      {BUILD_ANY_EXCEPT, std::make_shared<ModifyCity>("0", std::vector{ModifyCityAction{2, 0, betterHome}}), 1},
      {COLLECT, std::make_shared<CollectCityCurrency>("0", Reason::NORMAL, coins, kNoon), 5},
      {COLLECT, std::make_shared<CollectTapToCollectCurrency>("0", TileCoordinates(0, 0), kNoon), 5},
      {COINS_PER_HOUR, std::make_shared<SetCityCurrencyPerHour>("0", coins, kNoon), 5},
      {MERGE_ZONE, std::make_shared<MergeTiles>("0", "BuildingHomeBasic_0", homes), 1},
      {CITY_SCORE, std::make_shared<MergeTiles>("0", "BuildingHomeBasic_0", homes), 4},
      {CITY_SCORE, std::make_shared<ModifyCity>("0", std::vector{ModifyCityAction{2, 0, betterHome}}), 4},
      {PROJECT_VIEW, std::make_shared<ViewProject>("parks"), 1},
      {PROJECT_COMPLETE, std::make_shared<CompleteProject>("parks", "pond", kNoon), 1},
      {MINIGAME, std::make_shared<AcknowledgeMinigameResult>("0", "Pachinko", kNoon), 1}};
  for (const auto& [type, action, amount] : cases) {
    // With none missing the action must just complete the quest, and with one missing it must fall
    // short. A count that is too low fails the first run, one that is too high the second.
    for (const int32_t missing : {0, 1}) {
      ActionTown town([&, type = type, amount = amount](ContentMaker& content) {
        auto& quest = content.add<ProtoQuest>("quest");
        quest.first = true, quest.goalType = type, quest.goalAmount = amount + missing;
        // Goals of different types look at different fields, so all are filled for every case. A
        // better home is no BuildingRoad and so meets BUILD_ANY_EXCEPT.
        quest.goalItemId = "Coin", quest.GoalZoneType = ZoneType::HOME, quest.goalTileId = "BuildingRoad";
        ActionTown::building(content, "BuildingHomeBasic_1", ZoneType::HOME, 100, "", "BuildingHomeBasic_0").CityScore =
            4;
        content.add<ProtoProject>("pond");
        // The second entry keeps the book from being full after one project. A project quest can
        // also end because no project is left, and that would hide the missing one.
        content.add<ProtoProjectSchedule>("parks").ProjectChoices = {{0, "pond", "", ""}, {0, "pond", "", ""}};
      });
      for (int32_t x = 0; x < 2; ++x) town.build(x, 0, "BuildingHomeBasic_0");
      // Coins for the case that taps the home; the other cases leave them waiting.
      const auto waiting = std::make_shared<TapToCollectData>();
      waiting->Payload.set("Coin", 5);
      town.cityData->TapToCollect.set(homes[0], waiting);
      town.coins(BuffHelper::GetMaxGold(town.db, town.blob) - 1);  // coins count even if they don't fit into the purse
      // The same action object runs in both towns, so the second run relies on the first having
      // left nothing in it that changes the outcome.
      ASSERT_EQ(town.code(*action), Success);
      EXPECT_EQ(town.blob.CompletedQuest.Value().has_value(), missing == 0)
          << base::nameOf(type) << " by " << action->ToString();
    }
    counted.insert(type);
  }
  EXPECT_EQ(counted.size(), std::size(base::Names<QuestGoalType>::list)) << "each kind needs a case";
}

TEST(DailyTasks, PayWhatTheDeviceHasShown) {
  Tasks town;
  town.code(RefreshDailyTasks(kNoon));
  CompleteDailyTask action(0, kNoon);
  // Found names the day and the reward that the device showed, and this decides the payment: 50
  // coins arrive although the tasks now carry gold, which grants nothing, and although no progress
  // was made.
  action.Found = std::to_string(PaidTasks::DayOf(town.blob)) + " coins";
  for (const auto& task : town.blob.DailyTasks) task->RewardId = "gold";  // on another device
  EXPECT_EQ(town.code(action), Success);
  EXPECT_EQ(town.coins(), 350);
  // The same day and reward come a second time and must not pay again, even though the action
  // still succeeds.
  EXPECT_EQ(town.code(action), Success);
  EXPECT_EQ(town.coins(), 350) << "it is paid once";
}

// An older game shows it, too: the prize waits until the game has the newer content.
TEST(DailyTasks, KeepAPrizeThatOnlyNewerContentHas) {
  Tasks town;
  town.code(RefreshDailyTasks(kNoon));
  const auto& task = town.blob.DailyTasks[0];
  // With the task finished, the unknown reward is the one thing that can stop the payment. The
  // task must stay uncollected, so that it can be claimed later.
  task->Progress.SetValue(task->Requirement);
  task->RewardId = "of tomorrow";
  EXPECT_EQ(town.code(CompleteDailyTask(0, kNoon)), UnknownCity);
  EXPECT_FALSE(task->Collected.Value());
}

TEST(DailyTasks, PayOnceAllAreCollected) {
  Tasks town;
  town.code(RefreshDailyTasks(kNoon));
  EXPECT_EQ(town.code(CompleteDailyTask(0, kNoon)), UnknownCity) << "the task is not done yet";
  // Index -1 stands for the bonus that follows the three tasks, and 3 is already past the last
  // task. Both are refused while no task has been collected.
  EXPECT_EQ(town.code(CompleteDailyTask(-1, kNoon)), UnknownCity);
  EXPECT_EQ(town.code(CompleteDailyTask(3, kNoon)), UnknownCity);
  for (int32_t i = 0; i < 3; ++i) {
    town.blob.DailyTasks[i]->Progress.SetValue(town.blob.DailyTasks[i]->Requirement);
    EXPECT_EQ(town.code(CompleteDailyTask(i, kNoon)), Success);
  }
  EXPECT_EQ(town.coins(), 350) << "there is only one reward for both tasks";
  CompleteDailyTask bonus(-1, kNoon);
  // The bonus adds 1000 coins to the 350. Asking again brings no event and no coins.
  EXPECT_EQ(town.run<CompleteDailyTaskResult>(bonus)->CurrencyChangeEvents.size(), 1u);
  EXPECT_EQ(town.run<CompleteDailyTaskResult>(bonus)->CurrencyChangeEvents.size(), 0u);
  EXPECT_EQ(town.coins(), 1350);

  const auto tomorrow = kNoon.plusSeconds(86400);
  town.code(RefreshDailyTasks(tomorrow));
  // Sets the flags directly, so that no task reward moves the balance before the bonus. Of its
  // 1000 coins, 100 then fit and 900 become surplus.
  for (const auto& task : town.blob.DailyTasks) task->Collected.SetValue(true);
  town.coins(BuffHelper::GetMaxGold(town.db, town.blob) - 100);
  CompleteDailyTask nextBonus(-1, tomorrow);
  EXPECT_EQ(town.run<CompleteDailyTaskResult>(nextBonus)->CurrencyChangeEvents.size(), 1u);
  EXPECT_EQ(RewardSurplus::Of(town.blob), 900) << "what the purse has no room for would be lost";

  // Lets the next refresh draw tasks for the earlier day again. The payment has to be remembered
  // by day and apart from the tasks, since these are replaced.
  PaidTasks::ForgetStart(town.blob);  // the clock was a day ahead
  town.code(RefreshDailyTasks(kNoon));
  EXPECT_EQ(town.run<CompleteDailyTaskResult>(bonus)->CurrencyChangeEvents.size(), 0u) << "that day was paid";
}

TEST(Milestones, WaitForThePeople) {
  ActionTown town([](ContentMaker& content) {
    // The first milestone is the starting point; the second asks for 10 people and pays 50 coins.
    content.add<ProtoPopulationMilestones>("city1_population").Milestones = {{}, {10, "", "", "", "", 50}};
  });
  town.build(0, 0, "BuildingHomeBasic_0", 9);
  // Nine people are one too few. The home built next brings the tenth.
  EXPECT_EQ(town.code(AdvancePopulation("0")), NotEnoughCurrency);
  const int32_t last = town.build(1, 0, "BuildingHomeBasic_0", 1);
  EXPECT_EQ(town.code(AdvancePopulation("0")), Success);
  EXPECT_EQ(town.coins(), 350);

  // Puts the city back to before the celebration and takes the tenth person away, so counting the
  // people again would refuse the milestone.
  town.blob.PopulationMilestoneIndex.SetValue(0);
  town.cityData->TileDict.Remove(last);
  AdvancePopulation celebrated("0");
  // Names the milestone that was celebrated, which takes the place of the count. Of its 50 coins,
  // 20 fit and 30 wait as surplus.
  celebrated.Found = "1";
  town.coins(BuffHelper::GetMaxGold(town.db, town.blob) - 20);
  EXPECT_EQ(town.code(celebrated), Success) << "the last home has been removed on another device since";
  EXPECT_EQ(RewardSurplus::Of(town.blob), 30) << "and the purse filled";
}

// So a new release can add titles between others, and no city loses its own.
TEST(Milestones, ComeInTheOrderOfTheirPeopleNotOfTheList) {
  ActionTown town([](ContentMaker& content) {
    // The saved index is a place in this list, but the next milestone is found by its people: from
    // 10 at index 1 to 20 at index 3, then to 30 at index 2. The 5 at index 4 lies below where the
    // city stands and is passed over, so nothing is left after that.
    content.add<ProtoPopulationMilestones>("city1_population").Milestones = {{}, {10}, {30}, {20}, {5}};
  });
  town.build(0, 0, "BuildingHomeBasic_0", 30);
  town.blob.PopulationMilestoneIndex.SetValue(1);
  for (const int32_t next : {3, 2}) {
    EXPECT_EQ(town.code(AdvancePopulation("0")), Success);
    EXPECT_EQ(town.blob.PopulationMilestoneIndex.Value(), next);
  }
  EXPECT_EQ(town.code(AdvancePopulation("0")), XPMaxLevel);
}

TEST(Projects, AdvanceTheirSchedule) {
  ActionTown town([](ContentMaker& content) {
    for (const char* id : {"a", "b", "c"}) {
      auto& project = content.add<ProtoProject>(id);
      project.GoldCost = 100;
      project.BuildingReward = ProtoBuildingReward{"BuildingStatue", 2};
    }
    auto& schedule = content.add<ProtoProjectSchedule>("parks");
    schedule.ItemId = "EPGreen";
    // The number in front is the price of a step in EPGreen. The first step offers a or b for 5
    // points, the second c for 8.
    schedule.ProjectChoices = {{5, "a", "b", ""}, {8, "c", "", ""}};
  });
  EXPECT_EQ(town.code(CompleteProject("parks", "a", kNoon)), NotEnoughCurrency);
  town.blob.Inventory.Set("EPGreen", 7);
  // The points would cover the first step, but c belongs to the second. A wrong project gets its
  // own result, different from a lack of points or coins.
  EXPECT_EQ(town.code(CompleteProject("parks", "c", kNoon)), InvalidEnhancementIndex);
  // One coin short of the GoldCost of 100.
  town.coins(99);
  EXPECT_EQ(town.code(CompleteProject("parks", "a", kNoon)), NotEnoughCurrency);
  town.coins(300);
  CompleteProject first("parks", "a", kNoon);
  const auto result = town.run<CompleteProjectResult>(first);
  ASSERT_TRUE(result);
  ASSERT_EQ(result->CurrencyChangeEvents.size(), 2u);
  // The second event is for the points and reports the 7 held before, not the price of 5.
  EXPECT_EQ(result->CurrencyChangeEvents[1].FreeBefore, 7);
  EXPECT_EQ(town.blob.Inventory["EPGreen"], 0) << "all points must be spent";
  EXPECT_EQ(town.coins(), 200);
  EXPECT_EQ(town.blob.Storage["BuildingStatue"], 2);
  // The project that was not taken comes next and stands in for c. It therefore costs the 8 points
  // of the second step, and once it is done both steps are used up and c can no longer be had.
  EXPECT_EQ(town.blob.ProjectChoiceNext["parks"], "b");
  EXPECT_TRUE(town.blob.NewProjects.contains("parks"));
  EXPECT_EQ(town.code(ViewProject("parks")), Success);
  EXPECT_FALSE(town.blob.NewProjects.contains("parks"));

  town.blob.Inventory.Set("EPGreen", 8);
  // The leftover entry has to be removed with this completion, as it has served its turn.
  EXPECT_EQ(town.code(CompleteProject("parks", "b", kNoon)), Success)
      << "the project that was not chosen before, at the current price";
  EXPECT_FALSE(town.blob.ProjectChoiceNext.ContainsKey("parks")) << "the book would offer it again";
  EXPECT_EQ(town.code(CompleteProject("parks", "c", kNoon)), InvalidEnhancementIndex) << "the schedule is complete";
  EXPECT_FALSE(town.blob.NewProjects.contains("parks")) << "it has nothing new to announce";
}

// A player who completes every book early is not asked for more projects than there are.
TEST(Projects, AreNoQuestOnceAllBooksAreFull) {
  ActionTown town([](ContentMaker& content) {
    content.add<ProtoProject>("a");
    for (const std::string point : {"EPGreen", "EPWhite"}) {
      // Two books with one project each. The one for EPWhite stays locked behind the flag clouds,
      // so only one project is within reach.
      auto& book = content.add<ProtoProjectSchedule>("book" + point);
      book.ItemId = point;
      book.ProjectChoices = {{0, "a", "", ""}};
      content.add<ProtoCityItem>(point).UnlockFlag = point == "EPWhite" ? "clouds" : "";
    }
    auto& quest = content.add<ProtoQuest>("Begin");
    // Asks for two projects, one more than the player can complete now.
    quest.first = true, quest.goalType = QuestGoalType::PROJECT_COMPLETE, quest.goalAmount = 2;
  });
  town.code(ViewProject("bookEPGreen"));
  EXPECT_EQ(town.blob.QuestProgress.Value(), 0) << "the book still has a project to start";
  ASSERT_EQ(town.code(CompleteProject("bookEPGreen", "a", kNoon)), Success);
  EXPECT_EQ(town.blob.QuestProgress.Value(), 1);
  // The only open book is full, so the quest must end with 1 of 2 rather than wait for the locked
  // one.
  town.code(ViewProject("bookEPGreen"));
  EXPECT_EQ(town.blob.CompletedQuest.Value(), "Begin") << "the other book only opens much later";
  ProtoDailyTaskGoal fund;
  fund.goalType = DailyTaskGoalType::FUND_PROJECT;
  EXPECT_FALSE(RefreshDailyTasks::CheckRequirements(town.db, town.blob, fund)) << "projects are not unlocked yet";
  // A daily task needs this flag and a book with a project left. Unlike the quest above, it still
  // counts the locked book, until that one stands at 1 of 1 as well.
  town.blob.Flags.Set("jobs", 1);
  EXPECT_TRUE(RefreshDailyTasks::CheckRequirements(town.db, town.blob, fund));
  town.blob.ProjectScheduleProgress.Set("bookEPWhite", 1);
  EXPECT_FALSE(RefreshDailyTasks::CheckRequirements(town.db, town.blob, fund)) << "no project is left for the task";
}

TEST(Contests, LastThreeDaysAndForgetOldPoints) {
  const auto timeAt = [](int day, int hour, int minute = 0, int second = 0) {
    return base::OffsetDate::utc(base::Date::of(2020, 1, day, hour, minute, second));
  };
  EXPECT_EQ(AcknowledgeContest::GetContestNum(timeAt(2, 16, 59, 59)), 39);
  EXPECT_EQ(AcknowledgeContest::GetContestNum(timeAt(2, 17)), 39);
  // From 17:00 on the 2nd to 17:00 on the 5th is 3 times 86400, or 259200 seconds, so the number
  // goes up by one. A second later 259199 seconds remain.
  EXPECT_EQ(AcknowledgeContest::GetContestNum(timeAt(5, 17)), 40);
  EXPECT_EQ(AcknowledgeContest::GetSecondsRemaining(timeAt(5, 17, 0, 1)), 259199);

  ActionTown town;
  const auto now = timeAt(2, 17).plusSeconds(11 * 259200);  // contest 50
  for (int32_t contest = 40; contest <= 50; ++contest) town.blob.Rep.Set(contest, 1);
  // Drops the points of contests 40 to 43 and keeps 44 to 50. This place brings no building, so
  // the storage stays empty.
  EXPECT_EQ(town.code(AcknowledgeContest(49, 2, now)), Success);
  EXPECT_EQ(town.blob.Rep.Keys().front(), 44);
  EXPECT_EQ(town.blob.Storage.Count(), 0);
  EXPECT_EQ(town.code(AcknowledgeContest(50, 1, now)), Success);
  // Reporting the same contest again succeeds but must not bring a second building.
  EXPECT_EQ(town.code(AcknowledgeContest(50, 1, now)), Success);
  EXPECT_EQ(town.blob.Storage["BuildingHighrise"], 1);
}

TEST(Minigames, KeepTheirWinningsUntilTheyAreCollected) {
  ActionTown town([](ContentMaker& content) {
    content.add<ProtoCityItem>("Coin");
    content.add<ProtoCityItem>("EPPink");
  });
  // The first argument is the host, 42. The content has no item called junk, so this part of the
  // winnings never reaches the inventory.
  EXPECT_EQ(town.code(SetMinigameResult(42, "0", "dropVisit", {{"Coin", 1}, {"EPPink", 2}, {"junk", 3}})), Success);
  EXPECT_EQ(town.cityData->MinigameHosts.at("dropVisit"), 42);
  // A new result replaces the old one and does not add to it: later 7 coins are paid, not 8, and
  // no EPPink. A host of 0 removes the stored host.
  EXPECT_EQ(town.code(SetMinigameResult(0, "0", "dropVisit", {{"Coin", 7}, {"junk", 3}})), Success);
  EXPECT_FALSE(town.cityData->MinigameHosts.contains("dropVisit"));

  // Set by hand, because the last result has just removed it. The source "friend" and the clearing
  // after collection both need a host to be there.
  town.cityData->MinigameHosts.set("dropVisit", 42);
  AcknowledgeMinigameResult collect("0", "dropVisit", kNoon);
  const auto result = town.run<AcknowledgeMinigameResultResult>(collect);
  ASSERT_EQ(result->CurrencyChangeEvents.size(), 1u);
  EXPECT_EQ(result->CurrencyChangeEvents[0].SourceType, "mini_game:dropVisit");
  EXPECT_EQ(result->CurrencyChangeEvents[0].SourceId, "friend");
  EXPECT_EQ(town.coins(), 307);
  EXPECT_EQ(town.blob.Inventory["EPPink"], 0);
  EXPECT_EQ(town.blob.Inventory["junk"], 0);
  EXPECT_FALSE(town.cityData->MinigameHosts.contains("dropVisit")) << "each start would lead back to that neighbour";
  EXPECT_EQ(town.run(collect)->ResultType, Success) << "a game without winnings still counts as played";
  EXPECT_EQ(town.coins(), 307);
  // The time of the last game only moves forward, so a report from an hour earlier is accepted but
  // leaves noon in place.
  EXPECT_EQ(town.code(AcknowledgeMinigameResult("0", "dropVisit", kNoon.plusSeconds(-3600))), Success);
  EXPECT_EQ(town.blob.LastMinigameTimes.valueOr("dropVisit", {}), kNoon) << "another device reports an earlier game";
}

}  // namespace
}  // namespace game
