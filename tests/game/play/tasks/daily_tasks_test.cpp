// The tasks of the day, the notes about them, and the deliveries in the same list.
#include <set>

#include <gmock/gmock-matchers.h>

#include "base/data/random.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/label.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/twins.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/daily_task.h"
#include "game/input/input_system.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/play/tasks/daily_tasks.h"
#include "game/play/tasks/delivery.h"
#include "game/play/tasks/quest_radial.h"
#include "game/play/tasks/task_day.h"
#include "game/play/tasks/task_screens.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/city_covered.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/free_room.h"
#include "game/ui/pickups/doober.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/scrim.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/quests/quests.h"
#include "tests/game/play/quests/shown_hint.h"
#include "tests/kit/scene/fingers.h"

namespace game {
namespace {

// Adds the day of tasks, and steps that several tests share, to the fixture of the quests. taskDay
// refers into the city of the base class, which exists before this member is set. The helpers
// change the save directly: finishTaskYesterday leaves acceptSave to its caller, while
// returnWithEarnings calls it itself.
struct DailyTasks : Quests {
  TaskDay& taskDay = *city.root->TaskDay;

  // Sets the reward of a task to 250 coins, whatever the content has.
  std::string smallGift() const {
    // Edits the entry in the content, not a copy, so every task with this reward id pays 250 coins
    // from then on. The sums in the tests rest on that: two such tasks bring 500, three bring 750.
    auto* reward = kit::editable<ProtoDailyTaskReward>(db, "reward_yellow");
    reward->grant = {{"Coin", 250}};
    return reward->id;
  }
  // One of two tasks is done but not collected, 250 coins, and the day is over.
  void finishTaskYesterday() {
    beginDay({"task_score", "task_merge"});
    blob.DailyTasks[0]->RewardId = smallGift();
    blob.DailyTasks[0]->Progress.SetValue(3);
    // A day lasts 24 hours, so a start 25 hours ago puts its end one hour into the past, and
    // SecondsLeft is about -3600.
    blob.DailyTaskStartTime.SetValue(base::offsetNow().plusSeconds(-25 * 3600));
  }
  // Comes back after five hours in which the city earned a little.
  void returnWithEarnings() {
    blob.Flags.Set("offlinecollect", 1);
    CityData& town = *city.root->GameboardModel->City();
    town.AverageCurrencyPerHour.Set("Rep", 10);
    town.LastBankTime.SetValue(base::offsetNow().plusSeconds(-5 * 3600));
    // The rate and the time of the last banking have to be in the accepted save before
    // BankGoldOffline looks for what was earned in the 5 * 3600 = 18000 seconds since then.
    acceptSave();
    city.root->GameboardModel->BankGoldOffline();
  }
  // Runs the game for a tenth of a second and skips lessons. Finishes requests and saving first: otherwise a busy
  // machine would play the day differently.
  void skipLesson() {
    base::waitUntilIdle();
    // A lesson can suspend the transactions, and an old day is not closed while they are
    // suspended. One that stayed open would therefore hold up what the tests wait for.
    city.root->FTUESystem->SkipActiveFTUE();
    city.stage.frame(0.1);
  }
};

TEST_F(DailyTasks, TasksArePaidOnceAndTheChestClosesTheDay) {
  for (int i = 0; i < 3; ++i) {
    const auto task = std::make_shared<DailyTaskData>();
    task->GoalId = "task_score", task->RewardId = smallGift();
    // The row adds StartAmount to both of its numbers: progress 2 is shown as 5 + 2 = 7 and the
    // target as 5 + 3 = 8.
    task->Requirement = 3, task->StartAmount = 5;
    task->Progress.SetValue(i == 0 ? 2 : 3);
    blob.DailyTasks.push_back(task);
  }
  // 18.5 hours are 66600 seconds, so 86400 - 66600 = 19800 are left of the day. The check below
  // allows 2 seconds for the time that the test itself takes.
  blob.DailyTaskStartTime.SetValue(base::offsetNow().plusSeconds(-18.5 * 3600));
  ShowDailyTasks();
  until([&] { return top() == "DynamicQuestDialog"; });
  city.stage.frames(5);
  auto& dialog = *city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  EXPECT_NEAR(dialog.GetDailyTaskSeconds(), 19800, 2);
  const auto* timeLeft = dialog.object().find("Time/Label")->get<engine::Label>();
  const std::string shownTime = timeLeft->text();
  // 70 frames of one second each are more than a minute, so the text has to change even if it
  // shows no seconds.
  city.stage.frames(70, 1);
  EXPECT_NE(timeLeft->text(), shownTime);
  const auto rows = dialog.object().all<DailyTaskCellViewModel>();
  ASSERT_EQ(rows.size(), 3u);
  EXPECT_EQ(rows[0]->GetCurrentProgress(), 7);
  EXPECT_EQ(rows[0]->GetTargetProgress(), 8);
  EXPECT_EQ(rows[0]->GetState(), DailyTaskCellViewModel::State::NORMAL);
  EXPECT_EQ(rows[0]->object().find("Pays")->get<engine::Label>()->text(), "<sprite name=\"coin\"> +250");
  // This task has 2 of the 3 points it requires, so collecting it must do nothing.
  rows[0]->Collect();
  EXPECT_FALSE(blob.DailyTasks[0]->Collected.Value());

  dialog.ShowTaskTooltip(*rows[0]);
  dialog.ShowRewardTooltip();  // the player taps the chest
  city.stage.frames(2);
  EXPECT_TRUE(dialog.object().find("Tip/Bubble/Prize")->active());
  dialog.TooltipConfirm();
  EXPECT_FALSE(dialog.ShouldShowTooltip()) << "the chest leads to no task";

  blob.DailyTasks[0]->Progress.SetValue(3);
  acceptSave();
  const int32_t before = blob.Inventory["Coin"];
  // Fills the purse to its limit, tries to collect, expects another screen in place of the payment
  // and goes back from it. The number of coins from before is put back at the end, which is right
  // only because nothing may have been paid in between. Used for a task as well as for the chest.
  const auto collectWithFullPurse = [&](const std::function<void()>& collect) {
    const int32_t now = blob.Inventory["Coin"];
    blob.Inventory.Set("Coin", BuffHelper::GetMaxGold(db, blob));
    acceptSave();
    collect();
    until([&] { return !top().empty() && top() != "DynamicQuestDialog"; });  // there is no room for it
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top() == "DynamicQuestDialog"; });
    blob.Inventory.Set("Coin", now);
    acceptSave();
  };
  collectWithFullPurse([&] { rows[0]->Collect(); });
  EXPECT_FALSE(blob.DailyTasks[0]->Collected.Value());
  for (auto* row : rows) {
    EXPECT_EQ(row->GetState(), DailyTaskCellViewModel::State::READY);
    row->Collect();
    // The second call comes before a frame has passed, as from a double tap. It must not pay
    // again: the three rows bring 3 * 250 = 750 together, not 1500.
    row->Collect();
    city.stage.frame();
    EXPECT_TRUE(Flyoff::IsShowing("DailyTaskFlyoff_Coin"));
  }
  until([&] { return dialog.GetDailyTaskState() == DynamicQuestDialogViewModel::DailyTaskState::READY; });
  EXPECT_EQ(blob.Inventory["Coin"], before + 750);
  collectWithFullPurse([&] { dialog.DailyTaskCollectCrate(); });
  EXPECT_FALSE(blob.DailyTasksRewardCollected.Value());
  dialog.ShowRewardTooltip();  // a tap on the chest opens it, too
  dialog.DailyTaskCollectCrate();
  EXPECT_FALSE(dialog.ShouldShowTooltip());
  EXPECT_TRUE(dialog.object().find("Content/All/Opened")->active());
  until([&] { return blob.DailyTasksRewardCollected.Value(); });
  EXPECT_GT(blob.Inventory["Coin"], before + 750);
  dialog.ShowRewardTooltip();
  EXPECT_EQ(dialog.GetChestTipKey(), "DailyTask_Tooltip_Empty");
  dialog.HideToolTip();
  until([&] { return top().empty(); });  // the dialog must close by itself
  // The start now lies two hours ahead, so simply adding a day to it would leave 24 + 2 = 26
  // hours. The result has to be limited to 24.
  blob.DailyTaskStartTime.SetValue(base::offsetNow().plusSeconds(7200));
  EXPECT_LE(taskDay.SecondsLeft(), 24 * 3600) << "the clock has been set back";
}

// The content may have no third task for this player. Opening the list must not reset their progress, but otherwise
// draws again, as the player may be able to do a third task by now.
TEST_F(DailyTasks, ADayOfTwoTasksGoesOnOnceItHasBegun) {
  const auto today = base::OffsetDate::of(base::Date::of(2024, 1, 1, 2).ticks, -8 * 60);
  blob.Cities["0"]->Placed.Set(DailyTaskHelper::kStadium, 1);  // so now they can play at the fair
  // With done 1 the second task gets progress 1 * 1 = 1: the day has begun, and its two tasks
  // stay. With done 0 both have none, and the list draws again and gets three.
  for (const int32_t done : {1, 0}) {
    blob.DailyTasks.clear();
    for (int i = 0; i < 2; ++i) {
      const auto task = std::make_shared<DailyTaskData>();
      task->GoalId = "task_score", task->Requirement = 3;
      task->Progress.SetValue(i * done);
      blob.DailyTasks.push_back(task);
    }
    blob.DailyTaskStartTime.SetValue(today);
    acceptSave();
    ShowDailyTasks();
    until([&] { return top() == "DynamicQuestDialog"; });
    // In the first round no third task may come, so the wait needs a deadline two seconds ahead to
    // end at all. The size is checked afterwards in both rounds.
    const double soon = engine::frameTime().now + 2;
    until([&] { return blob.DailyTasks.size() == 3 || engine::frameTime().now > soon; });
    EXPECT_EQ(blob.DailyTasks.size(), done ? 2u : 3u);
    const engine::SceneObject& third =
        *city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().find("Third");
    EXPECT_EQ(third.active(), !done);
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top().empty(); });
  }
}

TEST_F(DailyTasks, AGrownTownDrawsOnlyItsLatestGifts) {
  unlockBooks({"EPYellow"});
  for (const char* flag : {"dailytasks", "largegifts", "greatgifts"}) blob.Flags.Set(flag, 1);
  acceptSave();
  city.skipDialogs();
  bool areDrawn = false;
  taskDay.ReplaceTasks([&] { areDrawn = true; });
  until([&] { return areDrawn; });
  // An empty list would pass the loop below without a single check.
  ASSERT_FALSE(blob.DailyTasks.empty());
  for (const auto& task : blob.DailyTasks) EXPECT_THAT(task->RewardId.value_or(""), testing::HasSubstr("_great"));
}

TEST_F(DailyTasks, ATaskLeftFromTheFirstEveningIsWorthMoreTheNextMorning) {
  city.skipDialogs();
  unlockBooks({"EPYellow"});
  blob.Flags.Set("dreams", 1);
  beginDay({"task_score", "task_merge"});
  for (const auto& task : blob.DailyTasks) task->RewardId = "reward_coins_250";
  blob.DailyTasks[0]->Progress.SetValue(2);
  acceptSave();
  // Asks whether the reward has been exchanged at all; the sum that the new one pays is not
  // compared.
  const auto isPaidBetter = [&] { return blob.DailyTasks[0]->RewardId != "reward_coins_250"; };
  city.skipDialogs();
  city.stage.frames(600);
  EXPECT_FALSE(isPaidBetter()) << "the first evening is not over";
  returnWithEarnings();
  until(isPaidBetter);
  // Only the reward may be exchanged. The goal and the two points that the player already has must
  // survive, so the task cannot simply be drawn anew.
  EXPECT_EQ(blob.DailyTasks[0]->GoalId, "task_score");
  EXPECT_EQ(blob.DailyTasks[0]->Progress.Value(), 2);
}

TEST_F(DailyTasks, AreDrawnOnceNoQuestIsLeft) {
  blob.CompletedQuest.SetValue("Quest060");
  acceptSave();
  until([&] { return blob.DailyTasks.size() == 3; });
}

TEST_F(DailyTasks, AnOpenListChangesToTheNewDay) {
  beginDay({"task_score", "task_merge", "task_cars"});
  for (const auto& task : blob.DailyTasks) task->Progress.SetValue(2);
  acceptSave();
  ShowDailyTasks();
  until([&] { return top() == "DynamicQuestDialog"; });
  city.stage.frames(5);
  // The row is looked up once and read again after the day has changed. An open dialog therefore
  // has to fill its rows anew and must not replace them.
  const auto* row =
      city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>();
  EXPECT_EQ(row->GetDone(), 2);
  blob.DailyTaskStartTime.SetValue(base::offsetNow().plusSeconds(-25 * 3600));
  acceptSave();
  until([&] { return taskDay.SecondsLeft() > 0; });
  EXPECT_EQ(row->GetDone(), 0);
}

// A day has easy tasks and a hard one, and they are drawn separately.
TEST_F(DailyTasks, NoKindOfTaskIsBothEasyAndHard) {
  // The first goal of a type stores whether it is hard, and try_emplace returns that stored value
  // for later ones without changing it. If the first is hard and a later one is not, true is
  // compared with false, and the id of the later goal is reported.
  std::map<DailyTaskGoalType, bool> pools;
  for (const ProtoDailyTaskGoal& goal : db.GetDataByType<ProtoDailyTaskGoal>())
    EXPECT_EQ(pools.try_emplace(goal.goalType, goal.hard).first->second, goal.hard) << goal.id;
}

// "Show me a house": the road in front of it is first in the list of what was built. Players who can't merge yet, or
// have no matching pair, are led to the tools.
TEST_F(DailyTasks, ATaskLeadsToWhereItCanBeDone) {
  std::set<int32_t> toPaint;
  for (const auto& [goal, leadsTo] :
       {std::pair("task_paint", "BuildingInspect"), {"task_merge", "BuildAll"}, {"task_paint", "BuildingInspect"}}) {
    const auto task = std::make_shared<DailyTaskData>();
    task->GoalId = goal, task->Requirement = 3;
    // The same task stands in the list three times, so whichever row is found first leads to the
    // goal of this round.
    blob.DailyTasks = {task, task, task};
    blob.DailyTaskStartTime.SetValue(base::offsetNow());
    ShowDailyTasks();
    until([&] { return top() == "DynamicQuestDialog"; });
    city.stage.frames(5);
    city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
    until([&, leadsTo = leadsTo] { return top() == leadsTo; });
    // There are coordinates only if the task led to a certain building. The set outlives the
    // rounds, so the two rounds of painting have to choose two different homes, with a round of
    // merging in between.
    const auto tile = city.root->GameboardInputSystem->inspectCoords.Value();
    if (tile) {
      EXPECT_EQ(city.root->GameboardModel->Get(*tile)->ZoneType(db), ZoneType::HOME) << goal;
      EXPECT_TRUE(toPaint.insert(tile->index).second) << "the same home again";
    }
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top().empty(); });
  }
  auto& building = kit::editable<ProtoDailyTaskGoal>(db, "task_paint")->building;
  // Narrows the goal to a building that this city does not have. The reference points into the
  // content and not into a copy, so the field is cleared again at the end.
  building = "BuildingStadiumSoccer";
  blob.DailyTasks[0]->GoalId = "task_paint";
  ShowDailyTasks();
  until([&] { return top() == "DynamicQuestDialog"; });
  city.stage.frames(5);
  auto& dialog = *city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  dialog.object().below<DailyTaskCellViewModel>()->Go();
  city.stage.frames(60);
  EXPECT_EQ(top(), "DynamicQuestDialog") << "there is no house to go to";
  EXPECT_TRUE(dialog.ShouldShowTooltip());
  EXPECT_FALSE(dialog.CanShowTooltipCTA());
  building.clear();
}

// An advisor would hide the place again.
TEST_F(DailyTasks, ATaskLeadsToItsPlaceAfterTheSceneOfAQuest) {
  city.startAt("Quest026");
  beginDay({"task_merge"});
  int requests = 0;
  // Counts every request, with a pair or without one, as the pointer is not looked at.
  const auto subscription = city.root->ScreenRequests->TwinsRequested.on([&](const Twins*) { ++requests; });
  ShowDailyTasks();
  until([&] { return top() == "DynamicQuestDialog"; });
  city.stage.frames(5);
  // The goal is reached before Go is called, so the scene of the advisor is already due. The
  // request has to be put off, not dropped: none while the scene is on top, exactly one after it.
  reachGoal();
  city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
  until([&] { return top() == "AdvisorScene"; });
  EXPECT_EQ(requests, 0);
  city.skipDialogs();
  EXPECT_EQ(requests, 1);
}

// Leads to two buildings that the player can afford to merge; without coins, to what can still be built.
TEST_F(DailyTasks, ATaskForTheScoreLeadsToWhatRaisesItNow) {
  for (const int32_t x : {-7, -6}) city.place({x, 0}, "BuildingHomeBasic_0");
  city.startAt("Quest004");  // merging is unlocked
  // Without this hold the city would go on earning, and the purse that is set to 0 in the second
  // round might not stay empty.
  const base::Hold pause = city.root->GameboardModel->PauseGoldAccumulation();
  int requests = 0;
  const auto subscription =
      city.root->ScreenRequests->TwinsRequested.on([&](const Twins* pair) { requests += pair != nullptr; });
  beginDay({"task_score", "task_merge", "task_paint"});
  // With 1000 coins a pair is requested and no screen opens. With none, the list of buildings
  // opens and no pair is requested, so the count stays at the 1 from the first round.
  for (const int32_t purse : {1000, 0}) {
    blob.Inventory.Set("Coin", purse);
    acceptSave();
    ShowDailyTasks();
    until([&] { return top() == "DynamicQuestDialog"; });
    city.stage.frames(5);
    city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
    until([&] { return top() == (purse > 0 ? "" : "BuildAll"); });
    EXPECT_EQ(requests, 1);
  }
}

// In a full city, merging homes makes room for another one; merging shops brings nobody.
TEST_F(DailyTasks, ATaskForPeopleLeadsToHomes) {
  // These two are the only homes of equal kind. The two shops further down are a pair as well, but
  // must not be chosen for a task about people.
  for (const TileCoordinates tile : {TileCoordinates(-5, 2), {-3, 0}}) city.place(tile, "BuildingHomeBasic_1");
  city.place({-3, 2}, "BuildingHomeBasic_2");
  city.place({-7, 2}, "BuildingHomeBasic_3");
  for (const int32_t x : {-7, -6}) city.place({x, 0}, "BuildingShop_0");
  city.startAt("Quest004");  // merging is unlocked
  GameboardModel& board = *city.root->GameboardModel;
  // Removes every empty plot, which makes the city full, so that new homes can only come from
  // merging.
  for (const int32_t plot : board.empty.items()) board.empty.remove(plot);
  std::vector<TileCoordinates> twins;
  const auto subscription = city.root->ScreenRequests->TwinsRequested.on([&](const Twins* pair) {
    if (pair) twins = {pair->first, pair->second};
  });
  beginDay({"task_population", "task_merge", "task_paint"});
  ShowDailyTasks();
  until([&] { return top() == "DynamicQuestDialog"; });
  city.stage.frames(5);
  city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
  // If no pair was requested, the list is empty and the loop below would check nothing.
  ASSERT_EQ(twins.size(), 2u);
  for (const TileCoordinates home : twins) EXPECT_EQ(board.Get(home)->ZoneType(db), ZoneType::HOME);
}

// If there is no animal to tap, the player is told that one will come, and the camera goes to it then. If none can
// come, it is explained how they do.
TEST_F(DailyTasks, ATaskForAnimalsLeadsToOne) {
  ICritterView& animals = *city.root->Systems->CritterSystem->View();
  const TileCoordinates tile(city.root->GameboardModel->empty.items().back());
  const auto spawn = [&] {
    animals.SpawnWildernessCritter(*db.GetDataByTypeAndId<ProtoCritter>("critter_duck"), tile);
  };
  const auto looksAtIt = [&] {
    // Tile coordinates name a corner, and half a tile more is its middle: (3, 4) gives (3.5, 4.5).
    // The camera counts as having arrived when it is less than one tile away from there.
    const glm::vec2 duck = glm::vec2(tile.x, tile.y) + 0.5f;
    return glm::distance(city.root->GameboardCameraSystem->FocusTarget(), duck) < 1;
  };
  const auto go = [&] {
    ShowDailyTasks();
    until([&] { return top() == "DynamicQuestDialog"; });
    city.stage.frames(5);
    city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
    city.stage.frames(5);
  };
  beginDay({"task_animals", "task_merge", "task_paint"});
  // With an animal in place the camera goes there at once and the hand is shown. Without one the
  // message appears first and the camera stays elsewhere; only the spawn at the end of the round
  // brings it there. Clearing the animals first keeps the rounds apart.
  for (const bool isThere : {true, false}) {
    animals.ClearAllCritters();
    if (isThere) spawn();
    go();
    EXPECT_TRUE(top().empty());
    EXPECT_EQ(Flyoff::IsShowing("NextAnimalSoon"), !isThere);
    EXPECT_EQ(looksAtIt(), isThere);
    EXPECT_EQ(isHintShown(city, "hand"), isThere);
    if (!isThere) spawn();
    until(looksAtIt);
  }
  until([&] { return isHintShown(city, "hand"); });
  ShowBuildTools();
  city.stage.frames(5);
  EXPECT_FALSE(isHintShown(city, "hand")) << "it would be over the panel";
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top().empty(); });
  animals.ClearAllCritters();
  go();
  engine::PointerEvent touch;
  // A touch ends the waiting for an animal. The one that spawns afterwards must not pull the
  // camera away, and 120 frames give it the time to do so by mistake.
  city.root->InputSystem->AnyTouch.raise(touch);
  spawn();
  city.stage.frames(120);
  EXPECT_FALSE(looksAtIt()) << "the player has gone on with something else";
  animals.ClearAllCritters();
  // Without an empty plot there is no place where an animal could appear. Waiting would be
  // pointless, so the list stays open and shows its tip.
  for (const int32_t plot : city.root->GameboardModel->empty.items()) city.root->GameboardModel->empty.remove(plot);
  go();
  const auto* dialog = city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  EXPECT_TRUE(dialog && dialog->ShouldShowTooltip());
}

// Right after a start all cars are at home: the player is told so, and the camera follows the first one that leaves.
TEST_F(DailyTasks, ATaskForCarsWaitsForOne) {
  // If a car were already on its way, the task could lead to it at once, and the waiting would not
  // be tested.
  ASSERT_TRUE(std::ranges::none_of(city.root->CitySim->Agents(),
                                   [](const auto& agent) { return agent->Kind() == AgentKind::Car; }));
  constexpr glm::vec2 kAway(4, -10);
  blob.Flags.Set("camera", 1);
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  // Puts the camera at a known place away from the streets. The distance of more than 5 further
  // down then proves that the task has moved it.
  camera.LookAtMe(kAway, 0.1f);
  city.stage.frames(30);
  beginDay({"task_cars", "task_merge", "task_paint"});
  ShowDailyTasks();
  until([&] { return top() == "DynamicQuestDialog"; });
  city.stage.frames(5);
  city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
  city.stage.frames(5);
  EXPECT_TRUE(top().empty());
  EXPECT_TRUE(Flyoff::IsShowing("NextCarSoon"));
  EXPECT_GT(glm::distance(camera.FocusTarget(), kAway), 5) << "it must show the streets";
  // Sends people out, so that a car leaves home at last. The camera follows an object from then
  // on, which is seen by followTransform being set.
  city.root->GameboardModel->TriggerOutings();
  until([&] { return bool{camera.followTransform}; });
}

TEST_F(DailyTasks, ThePrizesOfATaskStandInALine) {
  beginDay({"task_animals", "task_merge", "task_paint"});
  ShowDailyTasks();
  until([&] { return top() == "DynamicQuestDialog"; });
  city.stage.frames(5);
  const auto& dialog = *city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  const engine::SceneObject& row = *dialog.object().below<DailyTaskCellViewModel>()->flyOffAnchor;
  for (const auto& [coins, points] : {std::pair{1, 2}, {345'000, 12'900}, {999'900'000, 12'900}}) {
    // The right one is made first, because the left one is given it as a neighbour and has to find
    // its place beside it, however wide the numbers are.
    const Flyoff* second = dialog.ShowFlyOff(row, "DailyTaskFlyoff_EPYellow", points);
    const Flyoff* first = dialog.ShowFlyOff(row, "DailyTaskFlyoff_Coin", coins, second);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(first->object().below<engine::Label>(engine::Search::All)->object().layer(), dialog.object().layer())
        << "the camera of the interface must draw them";
    city.stage.frames(20);
    const auto half = [](const Flyoff& words) {
      // Half of the width that the text would like to have, at its current scale: 120 wide at a
      // scale of 1.2 gives 72.
      return words.object().below<engine::Label>(engine::Search::All)->sizeWish(0).liked / 2 *
             words.transform().localScale().x;  // they swell as they appear
    };
    // The distance between the two middles, less half of each text, is the free space between
    // them. Middles 200 apart with halves of 100 and 60 leave 40.
    const float gap = second->transform().position().x - first->transform().position().x - half(*first) - half(*second);
    EXPECT_GT(gap, 15) << coins;
  }
}

// Players who return a day later may build and merge before they open the list: yesterday's rewards are paid, and new
// actions count for today. A full purse loses nothing.
TEST_F(DailyTasks, ANewDayBeginsByItselfAndPaysForTheOld) {
  // Coins that do not fit into the purse wait on the roofs as something to tap. Counting both
  // places shows that nothing is lost, even when the purse is full.
  const auto owned = [&] {
    int32_t total = blob.Inventory["Coin"];
    for (const auto& [tile, roof] : blob.Cities["0"]->TapToCollect) total += roof->Payload.valueOr("Coin", 0);
    return total;
  };
  const auto coins = [&] { return city.root->GameboardModel->GetInventoryObservable("Coin").Value(); };
  // Gives the game up to 400 * 0.1 = 40 seconds and skips lessons on the way. The condition is
  // asked once more at the end, so a success in the last frame counts as well.
  const auto soon = [&](const std::function<bool()>& isDone) {
    for (int frame = 0; frame < 400 && !isDone(); ++frame) skipLesson();
    return isDone();
  };
  blob.Flags.Set("dailytasks", 1);
  acceptSave();
  EXPECT_TRUE(soon([&] { return !blob.DailyTasks.empty(); }))
      << "the first tasks must also be ready before the player looks";
  // The first round has two finished tasks, 2 * 250 = 500, and the chest stays closed. In the
  // others all three are done, which brings 750 and 1000 from the chest. Room for 100 coins is too
  // little for either sum, room for 2000 is enough for both.
  for (const auto& [areAllDone, room] : {std::pair(false, 100), std::pair(true, 100), std::pair(true, 2000)}) {
    SCOPED_TRACE(std::to_string(areAllDone) + ", room for " + std::to_string(room));
    const int32_t prizes = areAllDone ? 750 + 1000 : 500;
    blob.DailyTasks.clear();
    for (int i = 0; i < 3; ++i) {
      const auto task = std::make_shared<DailyTaskData>();
      task->GoalId = "task_score", task->RewardId = smallGift(), task->Requirement = 3;
      task->Progress.SetValue(i == 2 && !areAllDone ? 2 : 3);
      blob.DailyTasks.push_back(task);
    }
    // Moves the start back by a day from its own value, because each round has begun a new day
    // with a new start.
    blob.DailyTaskStartTime.SetValue(blob.DailyTaskStartTime.Value().plusSeconds(-24 * 3600));
    blob.Inventory.Set("Coin", BuffHelper::GetMaxGold(db, blob) - room);
    acceptSave();
    const int32_t before = owned(), shown = coins();
    // Stands for a lesson that suspends the transactions. The 80 frames below are 8 seconds in
    // which the old day must not be closed; that may happen only after ResumeAsync.
    const auto lesson = city.root->TransactionProcessor->SuspendAsync();
    for (int frame = 0; frame < 80; ++frame) skipLesson();
    EXPECT_LE(taskDay.SecondsLeft(), 0) << "what happens during a lesson may be undone";
    const auto end = city.root->TransactionProcessor->ResumeAsync(ResumeType::SaveChanges);
    ASSERT_TRUE(soon([&] { return taskDay.SecondsLeft() > 0; }));
    EXPECT_EQ(coins(), shown) << "the counter must wait until the player sees the coins arrive";
    EXPECT_LE(taskDay.SecondsLeft(), 24 * 3600) << "the tasks must last one day";
    for (const auto& task : blob.DailyTasks) EXPECT_EQ(task->Progress.Value(), 0);
    EXPECT_FALSE(blob.DailyTasksRewardCollected.Value());
    EXPECT_TRUE(soon([] { return HUDTween::Showing("DynamicQuestToast"); })) << "the player must be notified";
    // The note has to be gone before the next round, which would otherwise take it for its own.
    ASSERT_TRUE(soon([] { return !HUDTween::Showing("DynamicQuestToast"); }));
    EXPECT_TRUE(soon([&] { return owned() >= before + prizes; })) << owned() - before;
    // The counter rises by what fits: in the first round min(500, 100) = 100, while the other 400
    // stay on the roofs. In the last round it is min(1750, 2000) = 1750.
    EXPECT_TRUE(soon([&, room = room] { return coins() == shown + std::min(prizes, room); }))
        << "only as many as fit, not " << coins() - shown;
  }
}

// The player has opened a screen, and sees the prizes arrive only afterwards: by then the purse includes them.
TEST_F(DailyTasks, YesterdaysPrizesAreCountedOnceHoweverLateTheyAreSeen) {
  // Runs the game for at most the given time and returns the highest number that the counter has
  // shown. Coins that were counted twice for a moment are found this way, even if the number is
  // right again at the end.
  const auto pass = [&](double seconds, const std::function<bool()>& isDone) {
    int32_t highest = 0;
    for (double time = 0; time < seconds && !isDone(); time += 0.1) {
      skipLesson();
      highest = std::max(highest, coins.Value());
    }
    return highest;
  };
  finishTaskYesterday();
  acceptSave();
  const int32_t before = coins.Value();
  base::Hold dialog = CityCoverHolds().take();
  pass(60, [&] { return taskDay.SecondsLeft() > 0; });
  // The city stays covered for another 20 seconds after the change of the day. The counter cannot
  // wait for the flying coins that long, so it has to include the 250 before they are seen.
  pass(20, [] { return false; });
  EXPECT_EQ(coins.Value(), before + 250);
  dialog.release();
  until([] { return engine::World::current().first<UIDoober>() != nullptr; });
  dialog = CityCoverHolds().take();  // the player opens another one at once
  pass(2, [] { return false; });
  dialog.release();
  // The coins have started to fly, but the purse already includes them. If their arrival added
  // them again, the highest number would be before + 500.
  EXPECT_EQ(pass(20, [] { return HUDTween::Showing("DynamicQuestToast"); }), before + 250);
  EXPECT_FALSE(HUDTween::Showing("DynamicQuestToast")) << "it would announce prizes that have come already";
  EXPECT_TRUE(taskDay.UnshownPrizes.empty());
}

TEST_F(DailyTasks, YesterdaysPrizesDoNotFlyForAnotherPlayer) {
  finishTaskYesterday();
  acceptSave();
  base::Hold dialog = CityCoverHolds().take();
  // The day has to change while the city is covered. The prizes are then paid but not yet shown,
  // and this is the state in which the owner changes.
  for (int frame = 0; frame < 600 && taskDay.SecondsLeft() < 0; ++frame) skipLesson();
  ASSERT_GT(taskDay.SecondsLeft(), 0);
  // Only raises the event, without another owner being set. That must be enough to forget the
  // prizes that are still waiting to be shown.
  city.root->TransactionProcessor->Owner.Changed.raise();
  dialog.release();
  for (int frame = 0; frame < 200; ++frame) {
    skipLesson();
    ASSERT_FALSE(engine::World::current().first<UIDoober>());
  }
}

// Otherwise the player would wait for the night's chest, and its coins would find the purse full.
TEST_F(DailyTasks, YesterdaysPrizesFollowTheChestOfOfflineEarnings) {
  GameboardModel& board = *city.root->GameboardModel;
  // A listener that does nothing with the chest it is told of. The earnings stay waiting until the
  // test collects them itself, and so the order can be checked.
  const base::Subscription subscription = board.OfflineEarningsFound.on([](const std::string&) {});
  finishTaskYesterday();
  blob.Flags.Set("offlinecollect", 1);
  board.City()->AverageCurrencyPerHour.Set("Rep", 10);
  board.City()->LastBankTime.SetValue(base::offsetNow().plusSeconds(-9 * 3600));
  acceptSave();
  board.BankGoldOffline();
  ASSERT_TRUE(board.AreOfflineEarningsWaiting());
  ShowDailyTasks();
  for (int frame = 0; frame < 200; ++frame) skipLesson();
  // Even with the list open, the old day stays as it is for 200 * 0.1 = 20 seconds while the chest
  // is waiting. Only the collecting below lets the day change.
  EXPECT_LT(taskDay.SecondsLeft(), 0);
  board.CollectBankAction(board.CityId.Value(), base::offsetNow()).value();
  for (int frame = 0; frame < 400 && taskDay.SecondsLeft() < 0; ++frame) skipLesson();
  EXPECT_GT(taskDay.SecondsLeft(), 0);
}

// A sync takes the server's save, which knows nothing of the last chest, and then repeats what the player has done
// since.
TEST_F(DailyTasks, ASyncBringsNoSecondChest) {
  GameboardModel& board = *city.root->GameboardModel;
  const auto bankedBefore = [&](int seconds) {
    board.City()->LastBankTime.SetValue(base::offsetNow().plusSeconds(-seconds));
  };
  // Sets the last banking to five seconds ago just before the chest opens, so there is again
  // something to bank while the player still has the first chest.
  const base::Subscription subscription = board.OfflineEarningsFound.on([&](const std::string& id) {
    bankedBefore(5);
    ShowOfflineEarnings(id);
  });
  blob.Flags.Set("offlinecollect", 1);
  // 36000 an hour are 10 a second, so even those five seconds are worth 50 and could bring a chest
  // of their own.
  board.City()->AverageCurrencyPerHour.Set("Rep", 36000);
  bankedBefore(9 * 3600);
  acceptSave();
  board.BankGoldOffline();
  until([&] { return !board.AreOfflineEarningsWaiting(); });
}

TEST_F(DailyTasks, EachFinishedTaskIsAnnouncedOnce) {
  beginDay({"task_score", "task_merge", "task_cars"});
  EXPECT_TRUE(showsTaskNoteWithin(1)) << "the new button brings its own message";
  EXPECT_TRUE(HUDTween::Showing("DynamicQuestContents"));
  EXPECT_FALSE(showsTaskNoteWithin(6));
  blob.DailyTasks[0]->Progress.SetValue(3);
  EXPECT_TRUE(showsTaskNoteWithin(1));
  EXPECT_FALSE(showsTaskNoteWithin(6));
  const engine::Ref<engine::SceneObject> button(city.find("HUD/Safe/Daily"));
  // The copy has to be made while the original still exists, and the original has to go
  // afterwards, so that a single button reacts to the tasks. The finished task must not be
  // announced again by the new one.
  engine::copy(*button, button->parent());  // like the one after a restart, it knows only what is stored
  engine::destroy(button);
  EXPECT_FALSE(showsTaskNoteWithin(4));
  blob.DailyTasks[1]->Progress.SetValue(3);  // the first was not collected yet, but the second is done
  EXPECT_TRUE(showsTaskNoteWithin(1));
  blob.DailyTasks[2]->Progress.SetValue(3);
  EXPECT_FALSE(showsTaskNoteWithin(6)) << "the player opens the list anyway";
  blob.Deserialize(blob.Serialize());
  EXPECT_FALSE(showsTaskNoteWithin(1)) << "the server has sent the same tasks again";
}

TEST_F(DailyTasks, ANoteWaitsUntilItCanBeRead) {
  beginDay({"task_score"});
  // Checked before a task is finished, so that a note seen later belongs to the progress set
  // below.
  EXPECT_FALSE(showsTaskNoteWithin(7));
  base::Hold dialog = CityCoverHolds().take();
  blob.DailyTasks[0]->Progress.SetValue(3);
  EXPECT_FALSE(showsTaskNoteWithin(7));
  dialog.release();
  EXPECT_TRUE(showsTaskNoteWithin(0.5));
  // The note has been visible for half a second at most, which is too short to read it. It
  // therefore has to come again when the city is uncovered.
  dialog = CityCoverHolds().take();
  EXPECT_FALSE(showsTaskNoteWithin(7)) << "another dialog opened before the player could read it";
  dialog.release();
  EXPECT_TRUE(showsTaskNoteWithin(3));
  // This time the note had up to three seconds. It counts as read, and covering the city again
  // must not bring it back.
  dialog = CityCoverHolds().take();
  EXPECT_FALSE(showsTaskNoteWithin(1));
  dialog.release();
  EXPECT_FALSE(showsTaskNoteWithin(2)) << "the player has already been told";
}

TEST_F(DailyTasks, AfterTheListWasOpenOnlyNewlyFinishedTasksAreAnnounced) {
  beginDay({"task_score", "task_merge", "task_cars"});
  EXPECT_FALSE(showsTaskNoteWithin(7));
  // The flag is also the index: the first round finishes task 0, the second task 1. Both are seen
  // in the open list and need no note. Only the second round finishes another task, number 2,
  // after the list was closed, and that one has to be announced.
  for (const bool isSecond : {false, true}) {
    // Keeps the city covered from before the task is finished until the list has been closed, so
    // that no note can slip in between.
    base::Hold cityCoverHold = CityCoverHolds().take();
    blob.DailyTasks[isSecond]->Progress.SetValue(3);
    city.stage.frames(10);
    engine::PointerEvent finger;
    city.find("HUD/Safe/Daily/Button/Contents/Tasks")->need<engine::DraggableButton>().OnPointerClicked(finger);
    until([&] { return top() == "DynamicQuestDialog"; });
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top().empty(); });
    if (isSecond) blob.DailyTasks[2]->Progress.SetValue(3);
    cityCoverHold.release();
    EXPECT_EQ(showsTaskNoteWithin(3), isSecond);
  }
}

TEST_F(DailyTasks, NoNoteBeginsWhileTheCityCloses) {
  beginDay({"task_score"});
  EXPECT_FALSE(showsTaskNoteWithin(7));
  engine::destroy(engine::Ref<engine::SceneObject>(city.find("HUD/Safe/Daily")));
  // The progress changes when the button is already gone. Whatever listened on its behalf has to
  // be gone, too, or it would run into an object that no longer exists.
  blob.DailyTasks[0]->Progress.SetValue(3);
  EXPECT_TRUE(city.faults.empty());
}

// Thanks, and the chest of the night, come first. A note that is shown can be read before anybody speaks.
TEST_F(DailyTasks, ANoteNeitherInterruptsNorIsInterrupted) {
  // Looks for the note at each check until the given screen is on top, and remembers whether it
  // was ever there. A look at the end alone would miss a note that has come and gone.
  const auto noneBefore = [&](const char* screen) {
    bool wasNoteShown = false;
    until([&] {
      wasNoteShown |= HUDTween::Showing("DynamicQuestToast");
      return top() == screen;
    });
    return !wasNoteShown;
  };
  beginDay({"task_score", "task_merge"});
  EXPECT_FALSE(showsTaskNoteWithin(7));
  acceptSave();
  reachGoal();
  blob.DailyTasks[0]->Progress.SetValue(3);
  EXPECT_TRUE(noneBefore("AdvisorScene"));
  city.skipDialogs();
  EXPECT_TRUE(showsTaskNoteWithin(1));
  // Now the order is reversed: the note is already shown when the goal is reached. It has to stay
  // with no screen on top of it, and the scene of the advisor follows afterwards.
  reachGoal();
  EXPECT_TRUE(showsTaskNoteWithin(2));
  EXPECT_EQ(top(), "");
  until([&] { return top() == "AdvisorScene"; });
  city.skipDialogs();

  returnWithEarnings();
  blob.DailyTasks[1]->Progress.SetValue(3);
  EXPECT_TRUE(noneBefore("CollectDialog"));
}

// The contest names how many quests are left until then.
TEST_F(DailyTasks, DeliveriesBeginAfterACertainQuest) {
  const auto questsLeft = [&] { return Deliveries::QuestsUntilUnlocked(*city.root->Systems); };
  const int32_t first = questsLeft();
  // More than one quest has to be left. Otherwise reaching a goal would already give 0, and the
  // effect of SocialEnabled below could not be told from it.
  EXPECT_GT(first, 1);
  reachGoal();
  EXPECT_EQ(questsLeft(), first - 1);
  city.root->GameboardModel->SocialEnabled = true;
  EXPECT_EQ(questsLeft(), 0);
}

TEST_F(DailyTasks, ADeliveryThatANewReleaseLacksMakesRoomForTheNext) {
  blob.Flags.Set("dailytasks", 1);
  city.root->GameboardModel->SocialEnabled = true;
  blob.DailyTaskStartTime.SetValue(base::offsetNow());
  blob.DynamicQuestId.SetValue("removed");
  blob.DynamicQuestInventory.Set("EPPink", 99);
  acceptSave();
  until([&] { return city.find("HUD/Safe/Daily")->find("Button/Contents/New")->activeSelf(); });
  ShowDailyTasks();
  until([&] { return db.GetDataByTypeAndId<ProtoDynamicQuest>(*blob.DynamicQuestId.Value()) != nullptr; });
  // The 99 collected for the delivery that no longer exists must not count for the new one.
  EXPECT_EQ(blob.DynamicQuestInventory["EPPink"], 0);
}

TEST_F(DailyTasks, ADeliveryIsCollectedDeliveredAndRewarded) {
  blob.Flags.Set("dailytasks", 1);
  city.root->GameboardModel->SocialEnabled = true;
  acceptSave();
  engine::SceneObject* const button = city.find("HUD/Safe/Daily")->find("Button/Contents/New");
  blob.DailyTaskStartTime.SetValue(base::offsetNow());
  until([&] { return button->activeSelf(); });  // the player has not opened the list yet
  acceptSave();
  ShowDailyTasks();
  until([&] { return blob.DynamicQuestId.Value().has_value(); });
  // A copy, because the delivery clears the id in the save, while the title and the wish are still
  // looked up by it.
  const std::string id = *blob.DynamicQuestId.Value();
  const auto& wish = *db.GetDataByTypeAndId<ProtoDynamicQuest>(id);
  city.stage.frames(5);
  EXPECT_FALSE(button->activeSelf());
  auto& dialog = *city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  EXPECT_TRUE(dialog.object().find("Delivery")->active());
  EXPECT_EQ(dialog.GetTitleKey(), id + "_title");
  const auto gauges = dialog.object().all<QuestRadialViewModel>();
  // A goal may be absent, and has_value adds 1 or 0 for each: a wish with only the first goal has
  // one gauge, a wish with both has two.
  ASSERT_EQ(gauges.size(), size_t{wish.goal1.has_value()} + wish.goal2.has_value())
      << "a gauge for each goal, including coins";
  const int32_t target = gauges[0]->GetTargetProgress();
  EXPECT_GT(target, 0);
  EXPECT_FALSE(gauges[0]->IsComplete());
  for (const bool isOffered : {false, true}) {
    city.root->ScreenRequests->CanPlayAtNeighbours.SetValue(isOffered);
    EXPECT_EQ(HUDTween::Showing("DynamicQuestDialogHint"), isOffered) << "a neighbour's game";
  }
  // Nothing has been collected yet, so completing the delivery must leave the dialog as it is.
  dialog.OnComplete();
  EXPECT_EQ(dialog.GetState(), DynamicQuestDialogViewModel::State::NORMAL);
  for (const auto* goal : {&wish.goal1, &wish.goal2}) {
    // One more than is asked for, so the gauge has to stop at its target, and something is left
    // over that must not count for the next wish.
    if (*goal) blob.DynamicQuestInventory.Set((*goal)->item, (*goal)->amount + 1);
  }
  EXPECT_TRUE(button->parent()->find("Done")->activeSelf());
  acceptSave();
  until([&] { return dialog.GetState() == DynamicQuestDialogViewModel::State::READY; });
  until([&] { return gauges[0]->GetCurrentProgress() == target; });  // the gauge must fill up
  const auto* count = gauges[0]->object().find("Count")->get<engine::Label>();
  const std::string full = count->text();
  // Something is earned between the filling of the gauge and the delivery. The count must keep its
  // text while the goods are collected and may neither rise nor drop.
  city.root->CitySim->Earnings.Grant(CityEarnings::CollectReason::NORMAL, "EPPink", 1);
  dialog.OnComplete();
  until([&] { return dialog.GetState() == DynamicQuestDialogViewModel::State::COLLECTING; });
  EXPECT_EQ(count->text(), full);
  // The city is bright again while the dialog is still on top. This order is intended: the dialog
  // goes only when the reward has arrived.
  until([&] { return DialogScrimSystem::Instance().ScrimRatio.Value() == 0; });
  EXPECT_EQ(top(), "DynamicQuestDialog") << "the reward must fly in front of the undimmed city";
  until([&] { return top().empty(); });  // the dialog must close when the reward has arrived
  EXPECT_FALSE(blob.DynamicQuestId.Value());
  city.stage.frames(200);
  EXPECT_EQ(blob.DynamicQuestInventory["EPPink"], 0) << "it was earned before the delivery";
  EXPECT_FALSE(button->activeSelf()) << "the next wish must not come immediately";
  ShowDailyTasks();
  until([&] { return top() == "DynamicQuestDialog"; });
  city.stage.frames(5);
  EXPECT_TRUE(HUDTween::Showing("DynamicQuestDialogHint")) << "the neighbour's game is still open";
  city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->OnGoToTeamPlay();
  until([&] { return top() != "DynamicQuestDialog"; });  // the neighbours' games are behind it
  // Puts the clock of the device back by a whole day and lets the game take over the new time. The
  // last delivery then lies in the future, and a wait that is counted from it would be a day too
  // long.
  city.stage.clock->changeDeviceClock(base::TimeSpan{-base::TimeSpan::kDay});
  base::syncUtc();
  EXPECT_TRUE(Deliveries::HasNewDelivery(*city.root->Systems))
      << "setting the clock back must not cause a day of waiting";
}

}  // namespace
}  // namespace game
