/*
 * Plays a whole city through its quests, daily tasks, hints and project books, and checks what the
 * player sees against what the save holds. The fixture builds the city and keeps references to its
 * save, content, quest card and story. A test typically edits the save, has the edit accepted,
 * runs frames until a screen or state appears, and closes screens with the back button. The save
 * changes at once, while the card, the coin counter and the advisors follow frame by frame, so
 * many checks compare the two. Where a test rewrites a content record for its own purpose, it
 * usually keeps the old value and puts it back at the end.
 */
#include <set>

#include "base/data/random.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/faults.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/layers.h"
#include "engine/ui/label.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/twins.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/daily_task.h"
#include "game/input/input_system.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/critters/balloon.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/hud/show.h"
#include "game/play/hud/wishes.h"
#include "game/play/inspect/show.h"
#include "game/play/merge/show.h"
#include "game/play/quests/admired.h"
#include "game/play/quests/advisor.h"
#include "game/play/quests/daily_tasks.h"
#include "game/play/quests/delivery.h"
#include "game/play/quests/project_books.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_radial.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/show.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/shell/words.h"
#include "game/social/show.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/city_covered.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/pickups/reward_run.h"
#include "game/ui/screens/about_save.h"
#include "game/ui/screens/modal_controller.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/screens/settings.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/audio/sound_system.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/shown_board.h"
#include "tests/game/play/quests/shown_hint.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/empty_screen.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

using State = QuestViewModel::State;

// The city has to stay the first member. Members are built in the order of their declaration, and
// the references below are taken from the finished city or from instances that are dereferenced at
// once, so moving one of them above it would read something that does not exist yet.
struct Quests : testing::Test {
  // TEST_F builds the fixture without arguments, so the tests here play a city made with false. A
  // derived fixture could pass true.
  explicit Quests(bool story = false) : city(story) {}
  kit::PlayedCity city;
  PlayerBlob& save = city.root->LocalPlayerInfo->Blob;
  const IProtoDatabase& db = *city.root->ProtoDB;
  QuestViewModel& card = *QuestViewModel::Instance();
  QuestStory& story = *QuestStory::Instance();
  // This is the number on the counter, not the one in the save. After a reward,
  // save.Inventory["Coin"] rises at once and the counter catches up when the coins land, so a test
  // that needs the purse itself must read the save.
  const Observable<int32_t>& coins = city.root->GameboardModel->GetInventoryObservable("Coin");

  // As an action does it.
  void reachGoal() {
    // The call needs a variable for its third argument, and its value is not used afterwards. The
    // save has moved on to the next quest when this returns. The celebration, the coins on the
    // counter and the next introduction need frames to run.
    const ProtoQuest* quest = nullptr;
    QuestHelper::ForceComplete(save, db, quest);
  }
  engine::RoutineRef sendBalloon() {
    // The flag is set and everything pending is heard out first, so that the balloon is the one
    // thing the story presents. The returned routine lets a test ask whether the presentation is
    // still running.
    save.Flags.Set("camera", 1);
    city.HearOut();
    ProtoQuestReward gift;
    gift.sideEffect = ProtoQuestRewardEffect::TRIGGER_BALLOON;
    return story.Present(gift);
  }
  // Sets the reward of a task to 250 coins, whatever the content has.
  std::string smallGift() const {
    // The cast writes into the content itself, so each task with this reward pays the same sum
    // from now on. Three finished tasks then pay exactly 3 x 250 = 750, which the tests below
    // count on.
    auto* reward = const_cast<ProtoDailyTaskReward*>(db.GetDataByTypeAndId<ProtoDailyTaskReward>("reward_yellow"));
    reward->grant = {{"Coin", 250}};
    return reward->id;
  }
  // The save was changed by hand: the next action starts from it.
  void changed() { kit::acceptSave(*city.root->TransactionProcessor); }
  void beginDay(std::initializer_list<const char*> goals) {
    // Tasks are appended, so those already in the save stay in front. Each needs 3 steps: a test
    // finishes one with Progress.SetValue(3), and a progress of 2 leaves it open. No reward is set
    // here, so tests that check the pay set RewardId themselves.
    for (const char* goal : goals) {
      save.DailyTasks.push_back(std::make_shared<DailyTaskData>());
      save.DailyTasks.back()->GoalId = goal, save.DailyTasks.back()->Requirement = 3;
    }
    save.CompletedFTUEs.Add("ftue_daily_tip");  // skips their explanation
    save.Flags.Set("dailytasks", 1);
    save.DailyTaskStartTime.SetValue(base::offsetNow());
  }
  // Comes back after five hours in which the city earned a little.
  void comeBack() {
    save.Flags.Set("offlinecollect", 1);
    // The edited rate and time are accepted before the banking starts, because it has to work on
    // them: five hours at a rate of 10 an hour.
    CityData& town = *city.root->GameboardModel->City();
    town.AverageCurrencyPerHour.Set("Rep", 10);
    town.LastBankTime.SetValue(base::offsetNow().plusSeconds(-5 * 3600));
    changed();
    city.root->GameboardModel->BankGoldOffline();
  }
  void unlockBooks(std::initializer_list<const char*> points) {
    // One discovery at a time: its dialog has to appear and be closed before the next id is added,
    // or the loop would press back on the wrong screen. The half second afterwards lets the dialog
    // leave, so the caller starts with the city in view.
    for (const char* found : points) {
      save.DiscoveredIds.Add(found);
      until([&] { return top() == "ProjectCompleteDialog"; });
      ToDoList::Instance().Controller()->OnBackButton();
      city.stage.frames(30);
    }
  }
  // Whether a note about a task is shown after that time.
  bool tells(double seconds) {
    // One second is 60 frames, so 0.5 runs 30 of them. The note is looked for only at the end of
    // that time, which is why tests ask in pairs: tells(1) and then !tells(6) means that it came
    // within a second and was gone six seconds later.
    city.stage.frames(static_cast<int>(seconds * 60));
    return HUDTween::Showing("DynamicQuestToast");
  }
  // Runs the game for a tenth of a second and skips lessons. Finishes requests and saving first: otherwise a busy
  // machine would play the day differently.
  void hurry() {
    // The order matters: requests are settled before the lesson is skipped and the clock moves, so
    // that the step of 0.1 s sees the same state on a slow machine as on a fast one.
    base::awaitQuiet();
    city.root->FTUESystem->SkipActiveFTUE();
    city.stage.frame(0.1);
  }
  std::string top() const {
    // Without a screen there is no controller, and the name is empty. Tests use top().empty() to
    // say that nothing covers the city, and have to know that a screen is up before they
    // dereference the controller themselves.
    const GameController* screen = ToDoList::Instance().Controller();
    return screen ? screen->Name() : "";
  }
  // The result tells whether the condition came true, so a test that goes on to press a button or
  // read an object wraps this in ASSERT_TRUE. The condition is asked repeatedly while the game
  // runs, so it may also collect what it sees on the way.
  bool until(const std::function<bool()>& there) { return city.until(there); }
};

// Follows one reward through its stages. The save has the 140 coins immediately and the counter
// keeps its old value; the advisor speaks and is dismissed, the card turns to COMPLETE, the
// counter reaches the new sum, and then the card shows the third quest.
TEST_F(Quests, GiftsAreSeenWhenTheyLandAndTheNextQuestFollows) {
  reachGoal();
  city.HearOut();  // the second quest gives 140 coins and room
  ASSERT_EQ(QuestHelper::GetQuest(save, db)->id, "Quest002");
  EXPECT_EQ(card.GetState(), State::OPEN);
  city.stage.frames(60);  // until it is there
  // Read from the counter once the last gift has settled. Counter and save agree at this moment,
  // which allows the same number to be compared with both below.
  const int32_t before = coins.Value();
  reachGoal();
  EXPECT_EQ(save.Inventory["Coin"], before + 140);
  EXPECT_EQ(coins.Value(), before) << "the reward has not arrived yet";
  EXPECT_EQ(card.GetProgress(), card.GetGoal());
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return card.GetState() == State::COMPLETE; }));
  EXPECT_TRUE(until([&] { return coins.Value() == before + 140; }));
  city.HearOut();
  EXPECT_EQ(card.GetDirectiveKey(), "Quest003_directive");
}

// Measures the pause between the last coin on the counter and the next advisor. Early in the game
// it is at most 2 s, later 3 to 5 s. A player who keeps touching the screen stretches it to 8 s or
// more, but 10 s is the limit, so being busy cannot hold the story back for good.
TEST_F(Quests, TheNextWishWaitsOnlyWhileThePlayerIsBusy) {
  const struct {
    const char* done;
    bool plays;
    double least, most;  // seconds
  } rows[] = {{"Quest002", false, 0, 2}, {"Quest010", false, 3, 5}, {"Quest010", true, 8, 10}};
  for (const auto& row : rows) {
    SCOPED_TRACE(std::string(row.done) + (row.plays ? " busy" : ""));
    // Setting the completed quest makes the one after it the current quest. The change is accepted
    // and its introduction heard out, so that the measurement starts from a quiet city in each
    // row.
    save.CompletedQuest.SetValue(base::OptText(row.done));
    changed();
    city.HearOut();
    reachGoal();
    ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
    ToDoList::Instance().Controller()->OnBackButton();
    const int32_t before = coins.Value();
    // Being equal to the save shows that the payment is over, and being greater than before shows
    // that there was one. Time is taken from here, not from the closing of the dialog, because the
    // flight of the coins is not part of the pause.
    ASSERT_TRUE(until([&] { return coins.Value() == save.Inventory["Coin"] && coins.Value() > before; }));
    const double paid = engine::frameTime().now;
    engine::PointerEvent touch;
    // The loop gives up at the upper limit of the row, so an advisor who is late fails the check
    // of top() below instead of merely taking longer.
    while (top() != "AdvisorScene" && engine::frameTime().now < paid + row.most) {
      // A touch before each frame stands for a player who does not pause. A single touch would
      // only test a short delay.
      if (row.plays) InputSystem::Instance().AnyTouch.raise(touch);
      city.stage.frame();
    }
    EXPECT_GE(engine::frameTime().now - paid, row.least);
    EXPECT_EQ(top(), "AdvisorScene");
  }
}

// An advisor may have just asked the player to tap a house.
TEST_F(Quests, BuildingsTakeTapsUntilTheNextQuestSpeaks) {
  save.CompletedQuest.SetValue(base::OptText("Quest008"));
  changed();
  city.HearOut();
  const int32_t before = coins.Value();
  reachGoal();
  EXPECT_FALSE(card.TakesBuildingTaps());
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return coins.Value() > before; }));
  // Half a tile is added to reach the middle of the home, and 0.2 lifts the point from the ground
  // onto its wall. The camera is moved there first, so that worldToScreen gives a place on the
  // screen that a finger can reach.
  const TileCoordinates home(*city.root->GameboardModel->GetTilesByType(ZoneType::HOME).begin());
  const glm::vec3 wall(home.x + 0.5f, 0.2f, home.y + 0.5f);
  city.root->GameboardCameraSystem->LookAtMe({wall.x, wall.z}, 0.1f);
  city.stage.frames(60);
  // Taps up to three times and stops as soon as a screen opens, since another tap could act on
  // that screen. Each tap is followed by half a second for the city to respond.
  for (int taps = 0; taps < 3 && top().empty(); ++taps, city.stage.frames(30))  // the first may collect coins
    kit::Fingers(city.stage).tap(UIContext::Instance().CityCamera->worldToScreen(wall));
  ASSERT_EQ(top(), "BuildingInspect");
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  EXPECT_FALSE(card.TakesBuildingTaps());
}

// The outro goes on after its dialog has closed, and its last step zooms out. A player who has
// opened a building by then is looking at it closely, so that step must leave the zoom alone.
TEST_F(Quests, TheEndOfAnOutroLeavesAnOpenBuildingInClose) {
  save.CompletedQuest.SetValue(base::OptText("Quest005"));  // the next outro ends by zooming out
  changed();
  city.HearOut();
  reachGoal();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return card.GetState() == State::COMPLETE; }));
  ASSERT_TRUE(card.TakesBuildingTaps());
  ShowBuildingInspect(TileCoordinates(*city.root->GameboardModel->GetTilesByType(ZoneType::HOME).begin()));
  city.stage.frames(30);
  ASSERT_EQ(top(), "BuildingInspect");
  // The inspector's own zoom is the reference. It has to be above zero, or the comparison after
  // four seconds would also hold if nothing had zoomed in at all.
  const float close = city.root->GameboardCameraSystem->extraZoomTarget();
  ASSERT_GT(close, 0);
  // 240 frames are four seconds, in which the outro reaches its last step.
  city.stage.frames(240);
  EXPECT_EQ(city.root->GameboardCameraSystem->extraZoomTarget(), close);
}

// The land begins to turn when the goal is reached and is held there for as long as the advisor is
// on the screen, here ten seconds. Closing the dialog releases it, and the camera gets a time
// until which it presents the place.
TEST_F(Quests, LandOpensAfterAnAdvisorHasAnnouncedIt) {
  save.CompletedQuest.SetValue(base::OptText("Quest009"));
  changed();
  city.HearOut();
  const GameboardViewEmpty& land = city.root->ShownBoard->land;
  ASSERT_FALSE(land.IsTurning());
  reachGoal();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  city.stage.frames(600);
  EXPECT_TRUE(land.IsTurning()) << "the land must wait until the player goes to see it";
  ToDoList::Instance().Controller()->OnBackButton();
  EXPECT_TRUE(until([&] { return !land.IsTurning(); }));
  EXPECT_GT(city.root->GameboardCameraSystem->PresentsUntil, 0) << "the camera must go there";
}

// The player opened the build tools as soon as the last dialog was over.
TEST_F(Quests, TheCameraStaysWithAPlayerWhoBuildsWhenNewLandOpens) {
  save.CompletedQuest.SetValue(base::OptText("Quest009"));
  changed();
  city.HearOut();
  const GameboardCameraSystem& eye = *city.root->GameboardCameraSystem;
  reachGoal();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top().empty(); }));
  // The tools are opened in the gap between the end of the dialog and the opening of the land.
  // From here on the camera belongs to the player.
  ShowBuildTools();
  city.stage.frames(60);
  ASSERT_FALSE(top().empty());
  // Taken after the tools have been open for a second, so a movement that they cause themselves is
  // not mistaken for the story's.
  const glm::vec2 looksAt = eye.focusTarget();
  // Ten seconds are enough for the land to open without the camera. Opening and showing are
  // separate: the first must not wait for the player, while the second is made up for when the
  // tools close.
  city.stage.frames(600);
  EXPECT_EQ(eye.focusTarget(), looksAt);
  EXPECT_FALSE(city.root->ShownBoard->land.IsTurning()) << "the player can already build there";
  ToDoList::Instance().Controller()->OnBackButton();
  EXPECT_TRUE(until([&] { return eye.focusTarget() != looksAt; })) << "the camera must now show the place";
}

// The balloon borrows the camera and would bring it back afterwards. A drag in between makes the
// view the player's own, so the return has to be dropped.
TEST_F(Quests, ABalloonDoesNotMoveTheCityBackUnderThePlayersFinger) {
  save.Flags.Set("camera", 1);
  city.HearOut();
  GameboardCameraSystem& eye = *city.root->GameboardCameraSystem;
  ProtoQuestReward gift;
  gift.sideEffect = ProtoQuestRewardEffect::TRIGGER_BALLOON;
  const engine::RoutineRef shows = story.Present(gift);
  const glm::vec2 before = eye.FocusPoint.Value();
  city.stage.frames(30);
  // Both checks are needed before the drag: the presentation must still be running, and it must
  // have moved the camera, or there would be no return to suppress.
  ASSERT_TRUE(shows.running());
  ASSERT_NE(eye.FocusPoint.Value(), before);
  const glm::vec2 middle = glm::vec2(engine::screenSize()) * 0.5f;
  kit::Fingers(city.stage).drag(middle, middle + glm::vec2(120, 90), 20);
  city.stage.frames(60);
  const glm::vec2 his = eye.FocusPoint.Value();
  // Waits almost seven seconds, long enough for a return flight to show. The tolerance is half a
  // tile instead of zero, so a small remaining movement is accepted.
  city.stage.frames(400);
  EXPECT_LT(glm::distance(eye.FocusPoint.Value(), his), 0.5f);
}

// While the balloon is presented the camera is not free. A screen that opens meanwhile must end
// the presentation and release the camera, or the player would come back to a city that cannot be
// moved.
TEST_F(Quests, AScreenEndsTheCamerasFlightBesideABalloon) {
  save.Flags.Set("camera", 1);
  city.HearOut();
  const GameboardCameraSystem& eye = *city.root->GameboardCameraSystem;
  ProtoQuestReward gift;
  gift.sideEffect = ProtoQuestRewardEffect::TRIGGER_BALLOON;
  const engine::RoutineRef shows = story.Present(gift);
  city.stage.frames(30);
  ASSERT_TRUE(shows.running());
  EXPECT_FALSE(eye.IsFree());
  // Any dialog would do here; this one can be opened without preparing the save.
  ShowOutOfCurrency(1);
  city.stage.frames(30);
  EXPECT_FALSE(shows.running());
  EXPECT_TRUE(eye.IsFree());
}

// A home that is ready in ten seconds is committed as a real action, and the wait derived from it
// is between 5 and 10 s, as a little time may have passed meanwhile.
TEST_F(Quests, TheStoryWaitsOnlyForShortConstructions) {
  const auto home = std::make_shared<TileData>("BuildingHomeBasic_0", 7);
  home->ConstructionTime = base::offsetNow().plusSeconds(10);
  const std::vector<ModifyCityAction> begun{{-7, 0, home}};
  city.root->TransactionProcessor->CommitAsync(std::make_shared<ModifyCity>("0", begun)).value();
  const double seconds = SecondsUntilBuilt(*city.root, INFINITY);
  EXPECT_GT(seconds, 5);
  EXPECT_LE(seconds, 10);
  // After the clock goes back a day, the same home would be ready in about 86,400 + 10 seconds.
  // Such a remainder has to count as no wait at all, or the story would stand still for a day.
  city.stage.clock->turn(base::TimeSpan{-base::TimeSpan::kDay});
  base::syncUtc();
  EXPECT_EQ(SecondsUntilBuilt(*city.root, INFINITY), 0) << "setting the clock back must not cause a day of waiting";
}

// The home needs 20 s, and the goal is reached right after it was begun. The advisor may come
// later than the moment it is finished, but not before.
TEST_F(Quests, ABuildingJustBegunIsFinishedBeforeAnAdvisorSpeaks) {
  save.CompletedQuest.SetValue(base::OptText("Quest007"));
  changed();
  city.HearOut();
  const auto home = std::make_shared<TileData>("BuildingHomeBasic_0", 7);
  home->ConstructionTime = base::offsetNow().plusSeconds(20);
  const std::vector<ModifyCityAction> begun{{-7, 0, home}};
  city.root->TransactionProcessor->CommitAsync(std::make_shared<ModifyCity>("0", begun)).value();
  // The moment is fixed before the goal is reached and converted to frame time, because the check
  // below compares it with the frame clock and not with the time of day.
  const double stands = engine::frameTime().now + SecondsUntilBuilt(*city.root, INFINITY);
  reachGoal();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  EXPECT_GE(engine::frameTime().now, stands);
}

// An item that the quest asks for is left on a roof 12 tiles from where the camera looks. The
// camera has to move just far enough for the bubble above the roof to be in view and clear of the
// interface, and it does so a single time.
TEST_F(Quests, TheCameraShowsTheItemThatAQuestAsksFor) {
  save.CompletedQuest.SetValue(base::OptText("Quest006"));
  save.Flags.Set("camera", 1);
  changed();
  city.HearOut();
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  const TileCoordinates roof(*city.root->GameboardModel->GetTilesByType(ZoneType::HOME).begin());
  const glm::vec2 place(roof.x + 0.5f, roof.y + 0.5f), away = place + glm::vec2(-12, 0);
  // Without its limits the camera accepts a place outside the town. Otherwise it could be pulled
  // back towards the home, and the distance of 12 tiles would not be certain.
  camera.ClampFocusPoint = nullptr;
  camera.LookAtMe(away, 0.1f);
  city.stage.frames(20);
  // The item is left on the roof only after the camera has looked away, so that the movement which
  // follows is an answer to the item.
  city.root->CitySim->Earnings.Leave(roof, "EPYellow", 1);
  city.root->CitySim->Earnings.CollectAccumulatedGold();
  city.stage.frames(600);
  const UIContext& context = UIContext::Instance();
  // The bubble stands above the roof in the city's space, but free room is measured in the
  // interface's space. The point goes from the city through the screen into the interface, and a
  // square of 80 units around it is tested. A share of 1 means that no part of it is covered.
  const glm::vec2 bubble(context.UICamera->screenToWorld(context.CityCamera->worldToScreen({place.x, 1, place.y})));
  EXPECT_EQ(FreeRoom::ShareFor({bubble - 40.0f, bubble + 40.0f}), 1);
  // The camera comes from the left, so stopping more than half a tile short of the middle shows
  // that it did not centre the home.
  EXPECT_LT(camera.focusTarget().x, place.x - 0.5f) << "the camera must go no further than needed";
  // Puts the camera back to the same far place with the item still on the roof. It must still aim
  // at exactly that point ten seconds later.
  camera.LookAtMe(away, 0.1f);
  city.stage.frames(20);
  city.stage.frames(600);
  EXPECT_EQ(camera.focusTarget(), away) << "the camera must show it only once";
}

// Both flags for better gifts are set, and a fresh set of tasks is drawn. Only the greatest kind
// may come up: one ordinary or merely large reward among the tasks fails the test, as does a task
// without a reward.
TEST_F(Quests, AGrownTownDrawsOnlyItsLatestGifts) {
  unlockBooks({"EPYellow"});
  for (const char* flag : {"dailytasks", "largegifts", "greatgifts"}) save.Flags.Set(flag, 1);
  changed();
  city.HearOut();
  bool drawn = false;
  // The draw reports back through its callback, so the tasks may be read only once that has been
  // called.
  story.Day.Draw([&] { drawn = true; });
  ASSERT_TRUE(until([&] { return drawn; }));
  ASSERT_FALSE(save.DailyTasks.empty());
  for (const auto& task : save.DailyTasks)
    EXPECT_NE(task->RewardId.value_or("").find("_great"), std::string::npos) << task->RewardId.value_or("");
}

// The reward of an unfinished task is raised when the player comes back after hours away, not
// while the first evening lasts. Goal and progress must survive the change, so a player with 2 of
// 3 steps done keeps them.
TEST_F(Quests, ATaskLeftFromTheFirstEveningIsWorthMoreTheNextMorning) {
  city.HearOut();
  unlockBooks({"EPYellow"});
  save.Flags.Set("largegifts", 1);
  beginDay({"task_score", "task_merge"});
  for (const auto& task : save.DailyTasks) task->RewardId = "reward_coins_250";
  save.DailyTasks[0]->Progress.SetValue(2);
  changed();
  // Any reward other than the one set above counts as better. The test does not depend on which
  // one the content offers instead.
  const auto isPaidBetter = [&] { return save.DailyTasks[0]->RewardId != "reward_coins_250"; };
  city.HearOut();
  city.stage.frames(600);
  EXPECT_FALSE(isPaidBetter()) << "the first evening is not over";
  comeBack();
  EXPECT_TRUE(until(isPaidBetter));
  EXPECT_EQ(save.DailyTasks[0]->GoalId, "task_score");
  EXPECT_EQ(save.DailyTasks[0]->Progress.Value(), 2);
}

TEST_F(Quests, AdvisorsWaitWhileCoinsFlyToThePurse) {
  city.HearOut();
  // Sends 200 coins flying from outside the story, so there is something in the air that no quest
  // has caused. The function names the card as the object that belongs to the flight.
  std::make_shared<DooberWorker>(*city.root, DooberWorker::Winnings{{"Coin", 200}})->OnlyFly([&](const std::string&) {
    return &card.object();
  });
  reachGoal();
  // Checked directly after the goal, while the coins are still under way. Without this the second
  // check could pass because nothing ever flew.
  ASSERT_TRUE(Flyoff::HasToBeRead());
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  EXPECT_FALSE(Flyoff::HasToBeRead());
}

// The sound belongs to the stamp in the advisor's scene. The card turns to COMPLETE only after
// that scene has closed, and this second sign of success has to stay silent.
TEST_F(Quests, TheFanfareComesWithTheStampAndOnlyOnce) {
  const auto fanfare = [&] { return city.root->SoundSystem->IsSoundEventPlaying("QuestComplete"); };
  reachGoal();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  ASSERT_TRUE(until(fanfare));
  // The first fanfare must have died away before the dialog closes, or its rest could be taken for
  // a second one.
  ASSERT_TRUE(until([&] { return !fanfare(); }));
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return card.GetState() == State::COMPLETE; }));
  city.stage.frames(2);
  EXPECT_FALSE(fanfare());
}

// The outro is cut down to a single step, and that step is made to throw. The fault must be
// reported with the name of the quest, and the story must still bring up the second quest.
TEST_F(Quests, AStepThatFailsDoesNotEndTheStory) {
  auto& end = const_cast<ProtoQuest*>(db.GetDataByTypeAndId<ProtoQuest>("Quest001"))->Outro;
  const auto before = std::exchange(end, {{ProtoQuestSequenceType::QUEST_COMPLETE, "", 0, {}}});
  // The step is broken through the sound it plays: whoever hears this request throws. The
  // subscription is held in a variable because it has to last until the story has passed the step.
  const base::Subscription broken = AudioRaised().on([](const AudioRequest& sound) {
    if (sound.id == "QuestComplete") throw base::NoObject("the step that ends the quest");
  });
  std::string told;
  engine::sendFaultsTo({[&](const std::string& text, std::exception_ptr) { told += text; }});
  reachGoal();
  city.HearOut();
  // The reporting and the outro are restored before the checks, so neither outlives the part of
  // the test that needs it, whatever the checks find.
  engine::sendFaultsTo({});
  end = before;
  EXPECT_NE(told.find("Quest001"), std::string::npos) << told;
  EXPECT_EQ(card.GetState(), State::OPEN);
  EXPECT_EQ(card.GetDirectiveKey(), "Quest002_directive");
}

// Here a scene is the last step after the quest has been completed, so no later step of the outro
// leads on. The story itself has to go on to the next quest.
TEST_F(Quests, AStoryThatEndsWithASceneGoesOn) {
  auto& end = const_cast<ProtoQuest*>(db.GetDataByTypeAndId<ProtoQuest>("Quest001"))->Outro;
  const auto before = std::exchange(
      end, {{ProtoQuestSequenceType::QUEST_COMPLETE, "", 0, {}}, {ProtoQuestSequenceType::ADVISOR_SCENE, "", 0, {}}});
  reachGoal();
  city.HearOut();
  EXPECT_EQ(card.GetDirectiveKey(), "Quest002_directive");
  EXPECT_EQ(card.GetState(), State::OPEN);
  end = before;
}

// Briefly above the city, and gone before the quest card comes.
TEST_F(Quests, AnAdvisorCanSpeakWithoutInterrupting) {
  // The introduction is replaced by a short speech that lasts 2 s, its end, and the arrival of the
  // card. The first scene that follows is still the outro of the first quest and has to be closed
  // before this introduction begins.
  auto& beginning = const_cast<ProtoQuest*>(db.GetDataByTypeAndId<ProtoQuest>("Quest002"))->Intro;
  const auto before = std::exchange(beginning, {{ProtoQuestSequenceType::ADVISOR_POP_OPEN, "", 2, {}},
                                                {ProtoQuestSequenceType::ADVISOR_POP_CLOSE, "", 0, {}},
                                                {ProtoQuestSequenceType::QUEST_ONSCREEN, "", 0, {}}});
  reachGoal();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  ToDoList::Instance().Controller()->OnBackButton();
  // The speech is a panel of the HUD and not a screen, so top() does not know it. That is what
  // lets the player go on, and why the panel stack is asked here.
  ASSERT_TRUE(until([&] { return HUDPanels::Instance()->GetTopId() == "AdvisorPopPanel"; }));
  const auto* speech = HUDPanels::Instance()->Find("AdvisorPopPanel")->object().below<AdvisorPopViewModel>();
  ASSERT_TRUE(speech);
  EXPECT_EQ(speech->Text(), "Quest002_intro");
  EXPECT_EQ(speech->AdvisorName(), "AdvisorFern_name");
  ASSERT_TRUE(until([&] { return card.GetState() == State::OPEN; }));
  // When the speech has gone, the city's own panel must be on top again and not an empty place.
  EXPECT_TRUE(until([&] { return HUDPanels::Instance()->GetTopId() == "CityPanel"; }));
  beginning = before;
}

// An intro may take its time, but continues at once when the player has reached the goal.
TEST_F(Quests, ABeginningHurriesOnceItsGoalIsReached) {
  // Gives access to the steps of an introduction, so that they can be replaced and later restored
  // through the same call.
  const auto beginning = [&](const char* id) -> std::vector<ProtoQuestSequence>& {
    return const_cast<ProtoQuest*>(db.GetDataByTypeAndId<ProtoQuest>(id))->Intro;
  };
  const std::vector<ProtoQuestSequence> slow = {{ProtoQuestSequenceType::WAIT, "", 3.5f, {}},
                                                {ProtoQuestSequenceType::QUEST_ONSCREEN, "", 0, {}}};
  const auto second = std::exchange(beginning("Quest002"), slow), third = std::exchange(beginning("Quest003"), slow);
  // Ends the current quest, waits until the card carries the next one, and measures from there
  // until it is open. If it is still closed after the given number of seconds, the goal is reached
  // early, and the rest of the introduction should be skipped.
  const auto secondsUntilOpen = [&](const char* quest, double reachedAfter) {
    reachGoal();
    until([&] { return top() == "AdvisorScene"; });
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return card.GetDirectiveKey() == quest + std::string("_directive"); });
    const double from = engine::frameTime().now;
    until([&] { return card.GetState() == State::OPEN || engine::frameTime().now > from + reachedAfter; });
    if (card.GetState() != State::OPEN) reachGoal();
    until([&] { return card.GetState() == State::OPEN; });
    return engine::frameTime().now - from;
  };
  // The introduction waits 3.5 s. The goal would be reached after 10 s, which is later, so the
  // full 3.5 s are measured.
  EXPECT_NEAR(secondsUntilOpen("Quest002", 10), 3.5, 0.1);
  city.stage.frames(1);
  // The state is OPEN before the movement is over. One frame later, more than half of the card's
  // way in must still lie ahead, which shows that it slides and does not jump.
  EXPECT_LT(card.GetRootPosition().x, -card.contentOpenX / 2) << "the card is still sliding in";
  city.stage.frames(40);
  const float x = card.GetRootPosition().x;
  city.stage.frames(10);
  EXPECT_EQ(card.GetRootPosition().x, x) << "the card must arrive within half a second";
  // Now the goal is reached after 1.5 s. The remaining 2 s of the wait are dropped, so the card
  // opens after about 1.5 s instead of 3.5 s.
  EXPECT_NEAR(secondsUntilOpen("Quest003", 1.5), 1.5, 0.1);
  beginning("Quest002") = second, beginning("Quest003") = third;
}

// One action may end a quest while the previous one is still being celebrated.
TEST_F(Quests, TwoQuestsThatEndAtOnceAreBothTold) {
  std::vector<std::string> told;
  reachGoal();
  reachGoal();
  // Runs until no screen is up and the story has nothing left to tell. The limit of 3000 frames,
  // or 50 s, ends the loop if the story gets stuck, and the list below then shows how far it came.
  for (int frame = 0; frame < 3000 && (ToDoList::Busy() || story.IsTelling()); ++frame) {
    if (top() == "AdvisorScene") {
      const std::string shown = card.GetDirectiveKey();
      // A quest can be seen in several scenes in a row, at its end or its beginning, so repeats
      // that follow each other count once. A quest that came up again after another one would
      // still appear twice in the list.
      if (told.empty() || told.back() != shown) told.push_back(shown);
      ToDoList::Instance().Controller()->OnBackButton();
    }
    city.stage.frame();
  }
  EXPECT_EQ(told, (std::vector<std::string>{"Quest001_directive", "Quest002_directive", "Quest003_directive"}));
  EXPECT_FALSE(story.IsCompletePending());
  EXPECT_TRUE(until([&] { return coins.Value() == save.Inventory["Coin"]; })) << "the counter must not stay frozen";
}

// They pay more than the card of the first one has promised.
TEST_F(Quests, QuestsThatEndTogetherArePraisedTogether) {
  save.CompletedQuest.SetValue(base::OptText("Quest010"));
  changed();
  city.HearOut();
  // The settings keep the story from starting on the first quest. Both goals are therefore reached
  // before anybody speaks, which is what makes them one celebration.
  ShowSettings();
  reachGoal();
  reachGoal();
  city.stage.frames(60);
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  const engine::SceneObject* header = nullptr;
  // The header is looked for until it exists, because the name of the scene can be on top before
  // its sheet has been built.
  ASSERT_TRUE(until([&] { return (header = engine::World::current().find("Done/Header")) != nullptr; }));
  EXPECT_EQ(header->get<engine::Label>()->text(), "Several quests done!");
  // The label is searched for at each call, since a later scene brings another one. It is
  // dereferenced without a check, so the callers first make sure that the sheet is there.
  const auto words = [] { return engine::World::current().find("Done/Sheet/Words")->get<engine::Label>()->text(); };
  EXPECT_TRUE(words().ends_with("\nAlso done: Build 3 homes.")) << words();

  // The next one ends before anybody has spoken of it.
  ToDoList::Instance().Controller()->OnBackButton();
  // The old scene has to be gone before the goal is reached. Otherwise the next wait for an
  // AdvisorScene could be met by the one that is just closing.
  until([&] { return top() != "AdvisorScene"; });
  reachGoal();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  ASSERT_TRUE(until([&] { return engine::World::current().find("Done/Sheet/Words") != nullptr; }));
  EXPECT_TRUE(words().ends_with("\nYou beat me to it: Build an office.")) << words();

  // What the next one asks for has stood there for a while, so its introduction is left out.
  const auto shop = std::make_shared<TileData>("BuildingShop_1", 7);
  // The goals reached above changed the save by hand, so they are accepted before a real action is
  // committed. The shop is then built on top of them.
  changed();
  city.root->TransactionProcessor
      ->CommitAsync(std::make_shared<ModifyCity>(city.root->GameboardModel->CityId.Value(),
                                                 std::vector<ModifyCityAction>{{-5, 2, shop}}))
      .value();
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() != "AdvisorScene"; });
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  ASSERT_TRUE(until([&] { return engine::World::current().find("Done/Sheet/Words") != nullptr; }));
  EXPECT_TRUE(words().ends_with("\nYou beat me to it: Merge two shops.")) << words();
}

// They were asked for it before the game was closed.
TEST_F(Quests, AQuestFromTheLastVisitIsNotCalledEarly) {
  // The next quest asks for an office, and one is built before the story has had a chance to
  // speak. The praise must be exactly the ordinary text of the quest, without the added line that
  // the player was faster than the advisor.
  save.CompletedQuest.SetValue(base::OptText("Quest012"));
  changed();
  BuildModeModel& plan = *city.root->BuildModeModel;
  plan.Set({-4, 2}, std::make_shared<TileData>("BuildingOffice_0", 0));
  plan.ApplyPlanning({});
  city.HearOut();
  reachGoal();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  const engine::SceneObject* words = nullptr;
  ASSERT_TRUE(until([&] { return (words = engine::World::current().find("Done/Sheet/Words")) != nullptr; }));
  EXPECT_EQ(words->get<engine::Label>()->text(), T("Dialogs", "Quest013_outro"));
}

// Otherwise the player would not know what a fold is.
struct NewLand : Quests {
  // Expects three scenes: the end of the current quest, the introduction of the fold and its
  // opening. With `together` the quest of the fold is completed in the same moment as the one
  // before it; without, its goal is so low that the town has already met it. The introduction must
  // be told either way.
  void tellsItsStory(bool together) {
    auto& fold = const_cast<ProtoQuest&>(*db.GetDataByTypeAndId<ProtoQuest>("Quest010"));
    // A goal of 1 is met by the town as it is, so the quest ends without any help. The old amount
    // is put back before the first ASSERT, which would leave the function if it failed.
    const int32_t goal = std::exchange(fold.goalAmount, 1);
    save.CompletedQuest.SetValue(base::OptText("Quest008"));
    changed();
    city.HearOut();
    reachGoal();
    if (together) reachGoal();
    changed();
    std::vector<std::string> heard;
    // Stops at the third scene or after 4000 frames. Frames without an advisor are skipped, and
    // each scene is closed and waited out before the search goes on, so none is heard twice.
    for (int frame = 0; frame < 4000 && heard.size() < 3; ++frame) {
      city.stage.frame();
      if (top() != "AdvisorScene") continue;
      // Half a second for the scene to build its sheet, because the words are read straight
      // afterwards.
      city.stage.frames(30);
      // An introduction has its words under Ask and praise has them under Done. Trying one and
      // then the other lets the same loop read both kinds.
      const engine::SceneObject* words = engine::World::current().find("Ask/Sheet/Words");
      if (!words) words = engine::World::current().find("Done/Sheet/Words");
      heard.push_back(words->get<engine::Label>()->text());
      ToDoList::Instance().Controller()->OnBackButton();
      until([&] { return top() != "AdvisorScene"; });
    }
    fold.goalAmount = goal;
    ASSERT_EQ(heard.size(), 3u);
    EXPECT_TRUE(heard[1].starts_with("The map is folded here")) << heard[1];
    EXPECT_EQ(heard[2], "The first fold opens. Look, a meadow!");
  }
};
TEST_F(NewLand, TellsItsStoryIfTheTownHasEarnedItBefore) { tellsItsStory(false); }
TEST_F(NewLand, TellsItsStoryIfTheQuestBeforeItEndsAtTheSameTime) { tellsItsStory(true); }

// The server's save replaces the player's: first all fields are empty, then they return one by one.
TEST_F(Quests, ASaveFromTheServerTellsNothingTwiceAndWhatItLacksOnceMore) {
  // The discovery is told before the save is copied. Loading the copy later would otherwise be
  // allowed to show this dialog, and the test could not tell a repetition from news.
  save.DiscoveredIds.Add("EPYellow");
  until([&] { return top() == "ProjectCompleteDialog"; });
  ToDoList::Instance().Controller()->OnBackButton();
  reachGoal();
  city.HearOut();
  ASSERT_EQ(card.GetDirectiveKey(), "Quest002_directive");
  const std::string second = save.Serialize();
  // Loads what the save already contains. Fields are empty for a moment and then return, which
  // must not look like new discoveries or a new quest, so no screen may open within a second.
  save.Deserialize(second, true);
  for (int frame = 0; frame < 60; ++frame) {
    city.stage.frame();
    ASSERT_EQ(top(), "");
  }
  reachGoal();
  city.HearOut();
  ASSERT_EQ(card.GetDirectiveKey(), "Quest003_directive");
  // This time the copy is older than the city: it knows the second quest as current, although the
  // third has begun. The story has to go back and introduce the second one again.
  save.Deserialize(second, true);  // the last quest was lost
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  city.HearOut();
  EXPECT_EQ(card.GetDirectiveKey(), "Quest002_directive");
  EXPECT_EQ(card.GetState(), State::OPEN);
  reachGoal();
  // The end of this quest was celebrated before the save was lost. Remembering it by its name
  // alone would swallow the second celebration.
  EXPECT_TRUE(story.IsCompletePending()) << "it must be celebrated again";
}

// Another player has logged in, or an older city has come back: what was told in the last one counts no more.
TEST_F(Quests, AnotherCityHasItsOwnNews) {
  // Raises the signal that a change of player sends, without logging anybody in. The tests change
  // the save themselves before they call it.
  const auto another = [&] { city.root->TransactionProcessor->PlayerChanged.raise(); };
  // Waits for a screen, closes it if it came, and reports whether it did. The extra second lets it
  // disappear, so the next search does not find the same one.
  const auto told = [&](const char* screen) {
    const bool comes = until([&] { return top() == screen; });
    if (comes) ToDoList::Instance().Controller()->OnBackButton();
    city.stage.frames(60);
    return comes;
  };
  Observable<int32_t>& score = city.root->GameboardModel->CityScore;
  // The score at which the first piece of land with a sign opens. Reaching exactly this value must
  // be enough for the announcement.
  const int32_t open = city.root->LandSubdivisionSystem->GetActiveSignSubdivisions()[0]->UnlockAmount;
  for (const int city : {1, 2}) {
    save.DiscoveredIds.Add("EPYellow");
    EXPECT_TRUE(told("ProjectCompleteDialog")) << city;
    score.SetValue(open);
    EXPECT_TRUE(told("GenericForcedDialog")) << city;
    // Discovery and score are taken back before the change of player is signalled. The next city
    // then starts without either, and both count as news when they return in the second round.
    save.DiscoveredIds.Clear();
    score.SetValue(0);
    another();
  }
  beginDay({"task_score"});
  EXPECT_TRUE(tells(1));
  EXPECT_FALSE(tells(6));
  // The finished task is announced once, and then stays silent. In the second round nothing about
  // the task itself changes: the note comes back only because another player is there who has not
  // seen it.
  save.DailyTasks[0]->Progress.SetValue(3);
  for (const int city : {1, 2}) {
    EXPECT_TRUE(tells(1)) << city;
    EXPECT_FALSE(tells(6));
    EXPECT_NE(PrefKey<std::string>("toldTasks").Value(), "");
    another();
    EXPECT_EQ(PrefKey<std::string>("toldTasks").Value(), "") << "the new player may have the same tasks";
  }
  int endings = 0;
  // The comparison adds 1 for each outro that is counted and 0 for other events, so the total
  // stays at 0 if the celebration is dropped.
  const base::Subscription counted =
      CountTracked().on([&](const CountStat& stat) { endings += stat.phylum == "outro"; });
  // The camera is declared busy for three more seconds, which holds the celebration back. The
  // change of player thus falls between reaching the goal and telling of it.
  city.root->GameboardCameraSystem->PresentsUntil = engine::frameTime().now + 3;  // it ends after that
  reachGoal();
  EXPECT_TRUE(story.IsCompletePending());
  another();
  city.HearOut();
  EXPECT_EQ(endings, 0) << "somebody else has reached that goal";
  EXPECT_TRUE(until([&] { return coins.Value() == save.Inventory["Coin"]; })) << "the counter must not stay frozen";
}

// Quests don't wait for each other: goals are reached while others are celebrated, while screens are open, and while
// the server's save replaces the player's.
TEST_F(Quests, EachQuestIsToldOnceInRandomSessions) {
  save.DiscoveredIds.Add("EPYellow");
  std::map<std::string, int> told;
  // Each told ending sends such an event with the name of its quest. Counting these instead of
  // scenes also works when a scene is closed in the middle.
  const base::Subscription counted = CountTracked().on([&](const CountStat& stat) {
    if (stat.counter == "ftue_automated" && stat.phylum == "outro" && stat.class_ == "0")
      ++told[stat.kingdom.value_or("")];
  });
  TileCoordinates home;
  // Remembers where a basic home stands, so that the inspector has a building to open at any point
  // of the session.
  for (const auto& [index, tile] : city.root->GameboardModel->City()->TileDict) {
    if (tile->Id == "BuildingHomeBasic_0") home = TileCoordinates(index);
  }
  std::string synced = save.Serialize();
  const std::function<void()> deeds[] = {
      [&] { reachGoal(), changed(); },
      [&] { synced = save.Serialize(); },
      [&] {  // unsent actions run again on the server's save
        // Notes the current quest, loads the older copy, and reaches goals until the same quest is
        // current again. This ends because the copy was taken from this save, which moves forward
        // only, so it cannot be ahead of the quest that is looked for.
        const ProtoQuest* now = QuestHelper::GetQuest(save, db);
        save.Deserialize(synced, true);
        while (QuestHelper::GetQuest(save, db) != now) reachGoal();
        changed();
      },
      [] { ShowSettings(); },
      [] { ShowDailyTasks(); },
      [] { ShowBuildTools(); },
      [] { ShowVisit(1, "0", ""); },
      [&] { ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow")); },
      [&] { ShowBuildingInspect(home); },
      [&] { card.Explain(); }};
  const auto goBack = [] {
    // There may be no screen at this moment, and going back then does nothing.
    if (GameController* screen = ToDoList::Instance().Controller()) screen->OnBackButton();
  };
  // The fixed seed 7 makes each run the same. Setting CITY_SEED to another decimal number plays a
  // different session, and a failure can be repeated with the number that caused it.
  const char* seed = std::getenv("CITY_SEED");
  base::Random random(seed ? std::strtoull(seed, nullptr, 10) : 7);
  for (int i = 0; i < 300; ++i) {
    // With ten deeds the numbers go up to 20. Those below 10 choose a deed and the others go back,
    // so about half of the steps close something and the screens do not just pile up.
    const int32_t deed = random.between(0, 2 * static_cast<int32_t>(std::size(deeds)));
    deed < static_cast<int32_t>(std::size(deeds)) ? deeds[deed]() : goBack();
    city.stage.frames(random.between(0, 90));
  }
  // Closes what is left and gives the story half a second each time. The limit of 200 rounds ends
  // the loop even if something keeps opening.
  for (int i = 0; i < 200 && (ToDoList::Busy() || story.IsTelling()); ++i) goBack(), city.stage.frames(30);
  city.HearOut();
  const ProtoQuest* now = QuestHelper::GetQuest(save, db);
  ASSERT_TRUE(now);
  EXPECT_EQ(card.GetDirectiveKey(), now->id + "_directive");
  EXPECT_EQ(card.GetState(), State::OPEN);
  EXPECT_TRUE(card.TakesBuildingTaps());
  // Walks the chain from the first quest up to the current one, which is not over yet. A quest
  // outside this chain gets a 0 when it is looked up, so an ending that was told without having
  // happened fails as well.
  std::map<std::string, int> once;
  for (const auto* quest = db.GetDataByTypeAndId<ProtoQuest>("Quest001"); quest != now;
       quest = db.GetDataByTypeAndId<ProtoQuest>(quest->nextQuestId))
    once[quest->id] = 1;
  // Guards against a session in which hardly anything was completed, where the other checks would
  // hold without meaning much.
  EXPECT_GT(once.size(), 5u);
  // Quests whose goals were reached early are told together with the previous one.
  for (const auto& [quest, times] : told) EXPECT_EQ(times, once[quest]) << quest;
  EXPECT_TRUE(told.contains("Quest001"));
  EXPECT_TRUE(until([&] { return coins.Value() == save.Inventory["Coin"]; })) << "the counter must not stay frozen";
}

// Those who merge for the third week know how, but not that homes of every level count.
TEST_F(Quests, TheCardTeachesABasicOnce) {
  city.HearOut();
  const auto explain = [&](const char* quest) {
    // Puts a quest from the content on the card directly. The save keeps its own quest, so two
    // quests that are far apart can be compared without playing up to them.
    card.Show(*db.GetDataByTypeAndId<ProtoQuest>(quest));
    card.Explain();
    city.stage.frames(30);
  };
  explain("Quest003");
  EXPECT_EQ(top(), "DiagramDialog");
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top().empty(); }));
  explain("Quest056");
  EXPECT_EQ(top(), "");
  ASSERT_TRUE(Tooltip::Shown());
  EXPECT_EQ(Tooltip::Shown()->need<TooltipViewModel>().GetBodyLocKey(), "Quest056_explanation");
  Tooltip::Hide();
}

// The tap comes in the moment after the goal was reached, when the card still shows the finished
// quest. The first screen to open has to be the advisor with the reward, and not a lesson about
// something already done.
TEST_F(Quests, TheCardOfAFinishedQuestTeachesNothing) {
  ASSERT_EQ(card.GetDirectiveKey(), "Quest001_directive");
  reachGoal();
  card.Explain();
  ASSERT_TRUE(until([&] { return !top().empty(); }));
  EXPECT_EQ(top(), "AdvisorScene") << "the reward comes at once";
}

TEST_F(Quests, ScreensPushTheCardAsideAndBringItBack) {
  ASSERT_EQ(card.GetState(), State::OPEN);
  city.stage.frames(60);
  const float x = card.GetRootPosition().x;
  card.ForceOffscreen();
  // Pushing the card aside twice and bringing it back once is enough: this pair of calls sets a
  // place and does not count. The card must have moved by exactly contentOpenX, not by twice as
  // much.
  card.ForceOffscreen();
  city.stage.frames(60);
  EXPECT_EQ(card.GetRootPosition().x, x - card.contentOpenX);
  card.ForceOnscreen();
  city.stage.frames(60);
  EXPECT_EQ(card.GetRootPosition().x, x);
  EXPECT_EQ(card.GetState(), State::OPEN);

  UIRootViewModel& hud = *UIRootViewModel::Instance();
  const auto& seen = *city.find("HUD/Safe/QuestCard")->get<engine::OpacityGroup>();
  // Hiding and showing through the HUD is counted, unlike the calls above. The values describe two
  // steps that hide and one that shows twice: the card stays invisible after the first two and
  // returns after both have been taken back.
  for (const float alpha : {0, 0, 1}) {  // two screens cover it, and both have to go
    alpha == 0 ? hud.HideTaskAssistant() : (hud.ShowTaskAssistant(), hud.ShowTaskAssistant());
    city.stage.frames(20);
    EXPECT_EQ(seen.alpha, alpha);
  }
}

// A merged house may be under the card's place, so the card is hidden for the merge.
TEST_F(Quests, TheCardComesBackOnceWhatWasBuiltHasBeenSeen) {
  city.stage.frames(60);
  const float x = card.GetRootPosition().x;
  GameboardModel& board = *city.root->GameboardModel;
  // Takes the card away as a merge does, then builds a road on the first empty plot so that there
  // is something new to look at.
  HUDTween::Hide("QuestCard");
  city.root->BuildModeModel->Set(TileCoordinates(board.empty.items().front()),
                                 std::make_shared<TileData>("BuildingRoad_0", 1));
  city.root->BuildModeModel->ApplyPlanning({});
  // The new road has had its moment, and another 40 frames pass. Showing the card now must not
  // start that moment again.
  ASSERT_TRUE(until([&] { return !IsNewestAdmired(*city.root); }));
  city.stage.frames(40);
  HUDTween::Show("QuestCard");
  city.stage.frames(5);
  EXPECT_FALSE(IsNewestAdmired(*city.root));
  // Five frames after the call the card has to be on its way, still left of its place. Two seconds
  // later it must stand exactly where it stood before.
  EXPECT_LT(card.GetRootPosition().x, x);
  city.stage.frames(120);
  EXPECT_EQ(card.GetRootPosition().x, x);
}

// The goal is reached while the card is hidden, so its bar has to wait at 0. It may move only when
// the card is back in its place, and the bar must be full before the advisor covers the city.
TEST_F(Quests, TheCardIsBackBeforeItsBarFills) {
  city.stage.frames(60);
  const float x = card.GetRootPosition().x;
  HUDTween::Hide("QuestCard");  // as tools do
  city.stage.frames(40);
  reachGoal();
  EXPECT_EQ(card.GetProgress(), 0);
  HUDTween::Show("QuestCard");
  ASSERT_TRUE(until([&] { return card.GetProgress() > 0; }));
  EXPECT_EQ(card.GetRootPosition().x, x);
  ASSERT_TRUE(until([&] { return card.IsDone(); }));
  EXPECT_EQ(top(), "") << "the player must see it before somebody speaks";
}

// The announcement is requested while the advisor is still speaking and has to queue behind him.
// The buttons of the HUD must not flash up between the two, and they return once both screens are
// closed.
TEST_F(Quests, AGreatMomentRightAfterAnAdvisorHasTheScreenToItself) {
  ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest002"), "intro");
  ShowAnnouncement(AnnouncementType::CityScore);
  ASSERT_EQ(top(), "AdvisorScene");
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top() == "ProjectCompleteDialog"; }));
  EXPECT_FALSE(HUDTween::Showing("BuildButton"));
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top().empty(); }));
  EXPECT_TRUE(HUDTween::Showing("BuildButton"));
}

TEST_F(Quests, PraiseAppearsOverABrightCityWithoutBubbles) {
  // True while the scrim is in the state for dialogs, which darkens the city.
  const auto dark = [] {
    return DialogScrimSystem::Instance().ScrimState.Value() == DialogScrimSystem::State::Dialogs;
  };
  const auto signs = [] {
    // The group that fades the bubbles may not exist as long as nothing has faded them. They are
    // fully visible then, which counts as 1.
    const auto* group = UIContext::Instance().GuitarPickRoot->get<engine::OpacityGroup>();
    return group ? group->alpha : 1.0f;
  };
  const ProtoQuest& quest = *db.GetDataByTypeAndId<ProtoQuest>("Quest002");
  // An introduction darkens the city and leaves the bubbles alone. Praise does the opposite: the
  // city stays bright and the bubbles fade out. After closing, both must return to the same state.
  for (const bool done : {false, true}) {
    ShowAdvisorScene(quest, done ? "outro" : "intro");
    ASSERT_EQ(top(), "AdvisorScene");
    EXPECT_EQ(dark(), !done);
    ASSERT_TRUE(until([&] { return signs() == (done ? 0 : 1); }));
    ToDoList::Instance().Controller()->OnBackButton();
    ASSERT_TRUE(until([&] { return top().empty() && !dark(); }));
    EXPECT_TRUE(until([&] { return signs() == 1; }));
  }
}

// As after a new release, when other records hold the same quests.
TEST_F(Quests, ASingleQuestIsNotPraisedAsSeveral) {
  // A copy has the same id as the record in the database but another address. The scene must
  // recognise the quest by its id, because a comparison of addresses would take the two for
  // different quests and praise several.
  const ProtoQuest old = *db.GetDataByTypeAndId<ProtoQuest>("Quest002");
  ShowAdvisorScene(old, "outro");
  const engine::SceneObject* header = nullptr;
  ASSERT_TRUE(until([&] { return (header = engine::World::current().find("Done/Header")) != nullptr; }));
  EXPECT_EQ(header->get<engine::Label>()->text(), "Quest done!");
  ToDoList::Instance().Controller()->OnBackButton();
  EXPECT_TRUE(until([&] { return top().empty(); }));
}

// Otherwise its button would invite taps beside the other one's.
TEST_F(Quests, AnInterruptedAdvisorHidesUntilTheOtherDialogCloses) {
  ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest002"), "intro");
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  city.stage.frames(60);
  // The reference is taken while the advisor is the last child of the dialogs. After the second
  // dialog has opened, the last child would be that one.
  const engine::SceneObject& scene = *city.find("Dialogs")->children().back();
  ShowLocalSaveFailure();
  ASSERT_TRUE(until([&] { return top() == "GenericDialog"; }));
  city.stage.frames(30);
  ASSERT_TRUE(scene.get<engine::OpacityGroup>());
  // The scene still exists below the other dialog and is only made invisible. It must become fully
  // visible again when it returns to the top.
  EXPECT_EQ(scene.get<engine::OpacityGroup>()->alpha, 0);
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  city.stage.frames(30);
  EXPECT_EQ(scene.get<engine::OpacityGroup>()->alpha, 1);
}

TEST_F(Quests, RewardsFlyFromTheClosingDialogToWhereTheyAreUsed) {
  const auto placeOf = [](const engine::SceneObject& object) { return glm::vec2(object.transform().position()); };
  ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest004"), "outro");  // coins, and one more shop
  city.stage.frames(60);
  // The reference notices when the sheet is destroyed, which is checked after the dialog has been
  // told to close. The sheet must still exist then, because it leaves with a movement.
  const engine::Ref<engine::SceneObject> sheet(city.stage.app->world().find("Done/Sheet"));
  ASSERT_TRUE(sheet);
  const engine::Ref<engine::SceneObject> shop(&sheet->below<QuestRewardCellZone>()->object());
  // The place of the coins is kept as a number, since the cell itself goes away with the dialog.
  // The anchor from which coins fly must later be within one unit of this place.
  const glm::vec2 coins = placeOf(sheet->below<QuestRewardCellItem>()->object());
  const float stood = placeOf(*sheet).y;
  ToDoList::Instance().Controller()->OnBackButton();
  city.stage.frames(8);
  ASSERT_TRUE(sheet);
  // Eight frames after closing, the sheet has to be more than 20 units lower.
  EXPECT_LT(placeOf(*sheet).y, stood - 20);
  ASSERT_TRUE(until([&] { return top().empty(); }));
  EXPECT_LT(glm::distance(placeOf(*card.DooberAnchor), coins), 1);
  // Follows the shop until it disappears and keeps the last distance to the build button. It
  // starts at infinity, so a shop that was not seen flying fails the check instead of passing it.
  float left = INFINITY;
  EXPECT_TRUE(until([&] {
    if (shop && shop->active()) left = glm::distance(placeOf(*shop), placeOf(*UIContext::Instance().BuildButton));
    return !shop || !shop->active();
  }));
  EXPECT_LT(left, 30);
}

// On a narrow screen there is room on only one side of the path.
TEST_F(Quests, CoinsFlyWithinTheScreen) {
  const engine::Camera& eye = *UIContext::Instance().UICamera;
  // Makes an object at a place given in fractions of the screen, where 0 is one edge and 1 the
  // opposite one. The test thus depends on the shape of the screen but not on its size.
  const auto at = [&](float x, float y) {
    auto& object = engine::makeObject("Place", UIContext::Instance().DooberRoot.get());
    object.transform().setPosition(eye.viewportToWorld({x, y, 0}));
    return engine::Ref<engine::SceneObject>(&object);
  };
  DooberMotionParameters motion;
  motion.PositionCurve = engine::Curve::linear();
  // The path may bend to either side by a random amount, somewhat before its middle. It runs from
  // x = 0.15 to x = 0.1, close to the left edge, so a strong bend to the left would leave the
  // screen.
  motion.ControlPoints = {{.MinDistance = 0.4f, .MaxDistance = 0.5f, .MinMagnitude = -0.4f, .MaxMagnitude = 0.4f}};
  DooberParams params;
  params.StartTarget = at(0.15f, 0.1f), params.EndTarget = at(0.1f, 0.95f);
  params.DooberMotion = &motion;
  // The coins must survive their arrival, because their positions are read for 50 frames. They are
  // destroyed at the end of the test instead.
  params.KillDoober = false;
  std::vector<engine::Ref<engine::SceneObject>> coins;
  // Thirty coins, as the bend is chosen at random and a single one might happen to go the other
  // way.
  for (int i = 0; i < 30; ++i) {
    coins.push_back(at(0.5f, 0.5f));
    ControlDoober(params, *coins.back());
  }
  // The smallest x of all coins in all frames decides. It has to stay above 2% of the width, not
  // merely above 0.
  float least = 1;
  for (int i = 0; i < 50; ++i) {
    city.stage.frame();
    for (const auto& coin : coins) least = std::min(least, eye.worldToViewport(coin->transform().position()).x);
  }
  EXPECT_GT(least, 0.02f);
  for (const auto& coin : coins) engine::destroy(coin);
}

TEST_F(Quests, AGiftOfCoinsForWhichTheresNoRoomSaysSo) {
  // The same praise is shown with an empty purse and with one at its limit. The note about missing
  // room must appear in the second case and be absent in the first.
  for (const bool full : {false, true}) {
    save.Inventory.Set("Coin", full ? BuffHelper::GetMaxGold(db, save) : 0);
    ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest002"), "outro");
    city.stage.frames(3);
    EXPECT_EQ(city.stage.app->world().find("Done/Sheet/Note") != nullptr, full);
    ToDoList::Instance().Controller()->OnBackButton();
    ASSERT_TRUE(until([&] { return top().empty(); }));
  }
}

TEST_F(Quests, CoinsThatFindNoRoomWaitOnARoof) {
  reachGoal();
  city.HearOut();  // the second quest gives 140 coins and room
  // Leaves room for 40 coins. Of the 140 that the quest gives, 100 find no place and have to be
  // kept somewhere.
  save.Inventory.Set("Coin", BuffHelper::GetMaxGold(db, save) - 40);
  reachGoal();
  changed();
  // Ten seconds of play in steps of a tenth, enough for the praise and the flight of the coins.
  for (int i = 0; i < 100; ++i) city.stage.frame(0.1);
  int32_t most = 0;
  // Looks for the largest amount on one roof and not for the sum, so the 100 coins have to wait
  // together.
  for (const auto& [tile, roof] : save.Cities["0"]->TapToCollect)
    most = std::max(most, roof->Payload.valueOr("Coin", 0));
  EXPECT_GE(most, 100);
}

TEST_F(Quests, NothingIsAskedForThatIsBeingBuiltAlready) {
  reachGoal();
  city.HearOut();  // this quest gives two cottages
  changed();
  city.stage.frames(5);
  ASSERT_TRUE(city.find("Hand"));
  // Plans a home and applies the plan, then gives the hints ten frames to react. Construction has
  // begun but need not be finished, and the hint must already count it.
  const auto build = [&](int32_t x) {
    BuildModeModel& plan = *city.root->BuildModeModel;
    plan.Set({x, 2}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
    plan.ApplyPlanning({});
    city.stage.frames(10);
  };
  build(-4);
  EXPECT_TRUE(city.find("Hand")) << "one building is still missing";
  build(-6);
  EXPECT_FALSE(city.find("Hand"));
}

TEST_F(Quests, AQuestIsNotIntroducedIfItsBuildingHasBeenBegun) {
  // The tools are open before the quest changes, so its introduction is held back. Fifteen seconds
  // later the shop is begun, and only then do the tools close.
  ShowBuildTools();
  city.stage.frames(30);
  save.CompletedQuest.SetValue(base::OptText("Quest004"));  // the next one asks for a shop
  changed();
  city.stage.frames(900);
  BuildModeModel& plan = *city.root->BuildModeModel;
  plan.Set({-4, 2}, std::make_shared<TileData>("BuildingShop_0", 0));
  plan.ApplyPlanning({});
  ToDoList::Instance().Controller()->OnBackButton();
  bool asked = false;
  ASSERT_TRUE(until([&] {
    // The scene could come and go between two looks at the result, so it is remembered as soon as
    // it is seen. Waiting ends with the advisor or with the open card, whichever is first.
    asked |= top() == "AdvisorScene";
    return asked || card.GetState() == State::OPEN;
  }));
  EXPECT_FALSE(asked);
}

TEST_F(Quests, AQuestIsNotIntroducedIfItsBuildingStands) {
  ShowBuildTools();
  city.stage.frames(30);
  save.CompletedQuest.SetValue(base::OptText("Quest010"));  // the next one asks for roads, which are built at once
  changed();
  city.stage.frames(900);
  // Here the goal is already reached while the tools hold the story back, so the quest has an end
  // but has not had a beginning on the screen.
  reachGoal();
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  // This path fits the sheet of an introduction as well as the one of praise. Waiting for either
  // is what gives the next two checks a meaning.
  ASSERT_TRUE(until([&] { return engine::World::current().find("Sheet/Words") != nullptr; }));
  EXPECT_FALSE(engine::World::current().find("Ask/Sheet/Words"));
  EXPECT_TRUE(engine::World::current().find("Done/Sheet/Words"));
}

TEST_F(Quests, OfferedPlacesAreNotHintedOnceThePlanHasThem) {
  reachGoal();
  city.HearOut();  // this quest asks for two homes, and offers places for them
  changed();
  ShowBuildTools();
  BuildModeModel& plan = *city.root->BuildModeModel;
  // With the road tool in hand the places for homes must not be shown. They appear once the tool
  // for homes is chosen.
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ROAD, ZoneType::ROAD});
  city.stage.frames(30);
  EXPECT_FALSE(shownHint(city, "show_home")) << "the player would lay roads there";
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::HOME});
  // The homes are only planned here, not built. The hint has to be visible before each of the two
  // is placed, and must disappear as soon as the plan holds both.
  for (const int32_t x : {-8, -5}) {
    city.stage.frames(30);
    EXPECT_TRUE(shownHint(city, "show_home")) << x;
    plan.Set({x, -1}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  }
  city.stage.frames(30);
  EXPECT_FALSE(shownHint(city, "show_home"));
}

TEST_F(Quests, TheCameraReturnsToTheTownWithTheNextQuest) {
  save.Flags.Set("camera", 1);
  city.HearOut();
  GameboardCameraSystem& eye = *city.root->GameboardCameraSystem;
  const glm::vec2 town = eye.FocusPoint.Value();
  eye.LookAtMe(town + glm::vec2(-40, 0), 0.1f);  // behind a balloon
  city.stage.frames(30);
  // Makes sure that the camera really is away from the town. If a limit had stopped it nearby, the
  // return below would prove nothing.
  ASSERT_GT(glm::distance(eye.FocusPoint.Value(), town), 8);
  save.CompletedQuest.SetValue("Quest004");
  changed();
  EXPECT_TRUE(until([&] { return glm::distance(eye.FocusPoint.Value(), town) < 3; }));
}

// A player may have merged up to a town house before a quest asks for one: the quest still appears, and is already
// complete.
TEST_F(Quests, AQuestForAMergedBuildingAcceptsAnExistingOne) {
  // The first basic home is turned into a higher one by changing its id in the tile, as if the
  // player had merged it long ago. No action reports the building, so the quest has to find it in
  // the town.
  const auto& town = city.root->GameboardModel->City()->TileDict;
  const auto home = std::ranges::find_if(town, [](const auto& one) { return one.second->Id == "BuildingHomeBasic_0"; });
  home->second->Id = "BuildingHomeBasic_3";  // and further
  save.CompletedQuest.SetValue("Quest016");
  reachGoal();
  changed();
  // Quest017 has just been completed, so the quest that asks for the merged building is current
  // now. It must end without any further deed, which the move to Quest019 shows.
  ASSERT_EQ(QuestHelper::GetQuest(save, db)->id, "Quest018");
  city.HearOut();
  EXPECT_TRUE(until([&] { return QuestHelper::GetQuest(save, db)->id == "Quest019"; }));
}

TEST_F(Quests, WhileTheToolsAreOpenOnlyTheHintedTilesCanBePlanned) {
  auto& quest = const_cast<ProtoQuest&>(*QuestHelper::GetQuest(save, db));
  // Replaces the quest's hinted places with two tiles of its own and restores them at the end of
  // the test.
  const auto own = std::exchange(quest.MakeZoneHints, {{-6, 3, ""}, {-5, 3, ""}});
  // An empty screen under the name of the build tools is enough for the hints, so the test can
  // choose the mode itself without the behaviour of the real tools.
  const auto tools = std::make_shared<kit::EmptyScreen>("BuildAll");
  ToDoList::Instance().Add(tools);
  city.stage.frames(2);
  EXPECT_FALSE(QuestHints::Instance()->EnabledTiles()) << "the player must choose the tool first";
  city.root->BuildModeModel->BuildMode.SetValue(BuildModeType::ROAD);
  city.stage.frames(2);
  const QuestHints& hints = *QuestHints::Instance();
  ASSERT_TRUE(hints.EnabledTiles());
  EXPECT_TRUE(hints.IsQuestWaitingForGameboardInteraction());
  BuildModeModel& plan = *city.root->BuildModeModel;
  // Tries to plan a road and tells whether the plan took it. This shows that the limit applies to
  // the plan itself and not merely to what is drawn.
  const auto lay = [&](int32_t x, int32_t z) {
    plan.Set({x, z}, std::make_shared<TileData>("BuildingRoad_0", 0));
    return plan.AnyChanges({x, z});
  };
  EXPECT_FALSE(lay(-3, 3));
  EXPECT_TRUE(lay(-6, 3));
  // The signal that tiles have changed makes the hints look at the plan again. The tile that was
  // just laid leaves the set, and the other one stays.
  plan.TilesChanged.raise();
  EXPECT_FALSE(hints.EnabledTiles()->contains(TileCoordinates::Index(-6, 3))) << "this tile is done";
  EXPECT_TRUE(lay(-5, 3));
  // The single hinted place is now one that cannot be used. Keeping to it would enable no tile at
  // all, so the limit has to go.
  quest.MakeZoneHints = {{-5, 2, ""}};
  plan.TilesChanged.raise();
  EXPECT_FALSE(hints.EnabledTiles()) << "the tile is already taken, and the player must be able to continue";
  city.root->BuildModeModel->BuildMode.SetValue(BuildModeType::NONE);
  tools->Exit();
  city.stage.frames(2);
  EXPECT_FALSE(hints.EnabledTiles()) << "outside the tools all tiles are enabled";
  quest.MakeZoneHints = own;
}

TEST_F(Quests, ALessonSaysWhereToTapAfterATapElsewhere) {
  auto& quest = const_cast<ProtoQuest&>(*QuestHelper::GetQuest(save, db));
  const auto own = std::exchange(quest.MakeZoneHints, {{-6, 3, ""}, {-5, 3, ""}});
  city.HearOut();
  city.root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ROAD});
  ShowBuildTools();
  city.stage.frames(60);
  ASSERT_TRUE(QuestHints::Instance()->EnabledTiles());
  // A click on a tile outside the hinted ones plans nothing, and a message tells the player where
  // to tap.
  city.root->GameboardInputSystem->PointerClicked({-3, 3});
  city.stage.frames(2);
  EXPECT_TRUE(Flyoff::Says("PlaceRinged"));
  EXPECT_FALSE(city.root->BuildModeModel->AnyChanges({-3, 3}));

  // While the card is away the lesson has no say: one planned tile is enough for the apply button
  // to look usable. When the card is open, the same plan is incomplete, because the second hinted
  // tile is missing.
  card.SetState(State::OFFSCREEN);  // it arrives after the tool has been taken
  QuestHints::Instance()->SetHints();
  city.root->GameboardInputSystem->PointerClicked({-6, 3});
  city.stage.frames(30);
  const auto isPale = [&] { return city.find("Tools")->find("Apply")->find("NoPlan")->active(); };
  EXPECT_FALSE(isPale());
  card.SetState(State::OPEN);
  QuestHints::Instance()->SetHints();
  city.stage.frames(30);
  EXPECT_TRUE(isPale()) << "the lesson has one more tile";
  city.root->GameboardInputSystem->PointerClicked({-3, 3});
  city.stage.frames(2);
  // After one correct tile the message is a different one, which tells the player that another
  // place remains.
  EXPECT_TRUE(Flyoff::Says("PlaceRingedToo"));
  quest.MakeZoneHints = own;
}

TEST_F(Quests, AdvisorsWaitForABalloonThatCanBeTapped) {
  const engine::RoutineRef shows = sendBalloon();
  city.stage.frames(120);
  ASSERT_TRUE(shows.running());
  // The goal is reached two seconds into the balloon's show. For the next ten seconds no screen
  // may open, but the balloon must not block the story for ever.
  reachGoal();
  city.stage.frames(600);
  EXPECT_EQ(top(), "");
  EXPECT_TRUE(until([&] { return top() != ""; })) << "the story must continue";
}

TEST_F(Quests, AdvisorsWaitForABalloonsCoins) {
  const engine::RoutineRef shows = sendBalloon();
  // This time the show is over before the goal is reached, and the balloon is still there to be
  // tapped.
  ASSERT_TRUE(until([&] { return !shows.running(); }));
  reachGoal();
  city.stage.frames(120);
  auto* balloon = city.root->City->CritterSystem->View()->ActiveBalloon()->object().get<HotAirBalloon>();
  // A single tap may not be enough, so it is tapped up to 60 times with ten frames between. The
  // check afterwards separates a balloon that did not burst from a story that did not wait.
  for (int tap = 0; tap < 60 && !balloon->HasPopped(); ++tap) {
    balloon->OnPointerClicked();
    city.stage.frames(10);
  }
  ASSERT_TRUE(balloon->HasPopped());
  // More than two seconds after the burst its coins still hold the advisor back.
  city.stage.frames(140);
  EXPECT_EQ(top(), "");
  EXPECT_TRUE(until([&] { return top() != ""; })) << "the story must continue";
}

// ---- the tasks of the day ------------------------------------------------------------------------------------------

TEST_F(Quests, TasksArePaidOnceAndTheChestClosesTheDay) {
  // Three tasks that pay 250 coins each. The first has 2 of 3 steps and is therefore open, and the
  // other two are done. A start amount of 5 is added to what the row shows: 5 + 2 = 7 of 5 + 3 =
  // 8.
  for (int i = 0; i < 3; ++i) {
    const auto task = std::make_shared<DailyTaskData>();
    task->GoalId = "task_score", task->RewardId = smallGift();
    task->Requirement = 3, task->StartAmount = 5;
    task->Progress.SetValue(i == 0 ? 2 : 3);
    save.DailyTasks.push_back(task);
  }
  save.DailyTaskStartTime.SetValue(base::offsetNow().plusSeconds(-18.5 * 3600));
  ShowDailyTasks();
  ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
  city.stage.frames(5);
  auto& dialog = *city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  // The day began 18.5 hours ago, so 5.5 hours are left, which is 19,800 seconds. Two seconds of
  // tolerance cover the frames in between.
  EXPECT_NEAR(dialog.GetDailyTaskSeconds(), 19800, 2);
  const auto rows = dialog.object().all<DailyTaskCellViewModel>();
  ASSERT_EQ(rows.size(), 3u);
  EXPECT_EQ(rows[0]->GetCurrentProgress(), 7);
  EXPECT_EQ(rows[0]->GetTargetProgress(), 8);
  EXPECT_EQ(rows[0]->GetState(), DailyTaskCellViewModel::State::NORMAL);
  // Collecting an open task must change nothing. The same row is used again below, once the task
  // has been finished.
  rows[0]->Collect();
  EXPECT_FALSE(save.DailyTasks[0]->Collected.Value());

  save.DailyTasks[0]->Progress.SetValue(3);
  changed();
  const int32_t before = save.Inventory["Coin"];
  // Each row is collected twice in a row, before the first call can have been answered on the
  // screen. The purse must still grow by 3 x 250 = 750 and not by 1500.
  for (auto* row : rows) {
    EXPECT_EQ(row->GetState(), DailyTaskCellViewModel::State::READY);
    row->Collect();
    row->Collect();
  }
  ASSERT_TRUE(until([&] { return dialog.GetDailyTaskState() == DynamicQuestDialogViewModel::DailyTaskState::READY; }));
  EXPECT_EQ(save.Inventory["Coin"], before + 750);
  // The chest is also taken twice. It is paid on top of the 750 coins, and taking it ends the day.
  dialog.DailyTaskCollectCrate();
  dialog.DailyTaskCollectCrate();
  ASSERT_TRUE(until([&] { return save.DailyTasksRewardCollected.Value(); }));
  EXPECT_GT(save.Inventory["Coin"], before + 750);
  EXPECT_TRUE(until([&] { return top().empty(); })) << "the dialog must close by itself";
}

// The content may have no third task for this player. Opening the list must not reset their progress, but otherwise
// draws again, as the player may be able to do a third task by now.
TEST_F(Quests, ADayOfTwoTasksGoesOnOnceItHasBegun) {
  const auto today = base::OffsetDate::of(base::Date::of(2024, 1, 1, 2).ticks, -8 * 60);
  save.Cities["0"]->Placed.Set(DailyTaskHelper::kStadium, 1);  // so now they can play at the fair
  // In the first round the second task has a progress of 1, so the day has begun and stays at two
  // tasks. In the second both are at 0, and a new draw may bring three.
  for (const int32_t done : {1, 0}) {
    save.DailyTasks.clear();
    for (int i = 0; i < 2; ++i) {
      const auto task = std::make_shared<DailyTaskData>();
      task->GoalId = "task_score", task->Requirement = 3;
      task->Progress.SetValue(i * done);
      save.DailyTasks.push_back(task);
    }
    save.DailyTaskStartTime.SetValue(today);
    changed();
    ShowDailyTasks();
    ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
    // That nothing is drawn can be seen only by waiting, so the loop ends after two seconds or as
    // soon as there are three tasks.
    const double soon = engine::frameTime().now + 2;
    until([&] { return save.DailyTasks.size() == 3 || engine::frameTime().now > soon; });
    EXPECT_EQ(save.DailyTasks.size(), done ? 2u : 3u);
    ToDoList::Instance().Controller()->OnBackButton();
    ASSERT_TRUE(until([&] { return top().empty(); }));
  }
}

// Otherwise the player would be stuck: the goal is reached, and nothing more can be done for it.
TEST_F(Quests, WhatIsThereAlreadyEndsEachKindOfWish) {
  for (const char* flag : {"cars", "recalculating", "jobs"}) save.Flags.Set(flag, 1);
  // Marks all pages of all project books as done, so a quest that asks for a project finds it
  // completed and has no further one to wait for.
  for (const ProtoProjectSchedule& book : db.GetDataByType<ProtoProjectSchedule>())
    save.ProjectScheduleProgress.Set(book.id, static_cast<int32_t>(book.ProjectChoices.size()));
  city.stage.frames(300, 0.1);
  for (const QuestGoalType kind : {QuestGoalType::PROJECT_COMPLETE, QuestGoalType::COINS_PER_HOUR}) {
    SCOPED_TRACE(base::nameOf(kind));
    const ProtoQuest *before = nullptr, *wish = db.GetDataByTypeAndId<ProtoQuest>("Quest001");
    // Follows the chain of quests to the first of the wanted kind and keeps the one before it,
    // because the save can only name the last completed quest. A kind that is missing, or has no
    // predecessor, stops the test below.
    while (wish && wish->goalType != kind) {
      before = wish;
      wish = db.GetDataByTypeAndId<ProtoQuest>(wish->nextQuestId);
    }
    ASSERT_TRUE(before && wish);
    // With a goal of 1 the town already has what is asked for. The quest must therefore end by
    // itself within the 1200 steps of 0.1 s, which are two minutes.
    const int32_t goal = std::exchange(const_cast<ProtoQuest*>(wish)->goalAmount, 1);
    save.CompletedQuest.SetValue(before->id);
    changed();
    city.HearOut();
    for (int frame = 0; frame < 1200 && QuestHelper::GetQuest(save, db) == wish; ++frame) city.stage.frame(0.1);
    EXPECT_NE(QuestHelper::GetQuest(save, db), wish);
    city.HearOut();
    const_cast<ProtoQuest*>(wish)->goalAmount = goal;
  }
}

// "Show me a house": the road in front of it is first in the list of what was built. Players who can't merge yet, or
// have no matching pair, are led to the tools.
TEST_F(Quests, ATaskLeadsToWhereItCanBeDone) {
  // Collects the homes that the task has led to. The same task comes twice in the list below, and
  // the second time it must choose another home.
  std::set<int32_t> toPaint;
  for (const auto& [goal, leadsTo] :
       {std::pair("task_paint", "BuildingInspect"), {"task_merge", "BuildAll"}, {"task_paint", "BuildingInspect"}}) {
    const auto task = std::make_shared<DailyTaskData>();
    task->GoalId = goal, task->Requirement = 3;
    // The same task fills all three places, so the first row that is found is the one under test.
    // Changing its goal further down changes all three.
    save.DailyTasks = {task, task, task};
    save.DailyTaskStartTime.SetValue(base::offsetNow());
    ShowDailyTasks();
    ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
    city.stage.frames(5);
    city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
    ASSERT_TRUE(until([&, leadsTo = leadsTo] { return top() == leadsTo; })) << goal;
    // Coordinates exist only if a building is being inspected. When the task leads to the tools,
    // there is no tile to check.
    const auto tile = city.root->GameboardInputSystem->inspectCoords.Value();
    if (tile) {
      EXPECT_EQ(city.root->GameboardModel->Get(*tile)->ZoneType(db), ZoneType::HOME) << goal;
      EXPECT_TRUE(toPaint.insert(tile->index).second) << "the same home again";
    }
    ToDoList::Instance().Controller()->OnBackButton();
    ASSERT_TRUE(until([&] { return top().empty(); }));
  }
  // The goal in the content is changed to a building that the town does not have. The dialog must
  // then stay open and explain itself, without a button that would lead nowhere. The name is
  // emptied again at the end.
  auto& wanted = const_cast<ProtoDailyTaskGoal*>(db.GetDataByTypeAndId<ProtoDailyTaskGoal>("task_paint"))->building;
  wanted = "BuildingStadiumSoccer";
  save.DailyTasks[0]->GoalId = "task_paint";
  ShowDailyTasks();
  ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
  city.stage.frames(5);
  auto& dialog = *city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  dialog.object().below<DailyTaskCellViewModel>()->Go();
  city.stage.frames(60);
  EXPECT_EQ(top(), "DynamicQuestDialog") << "there is no house to go to";
  EXPECT_TRUE(dialog.ShouldShowTooltip());
  EXPECT_FALSE(dialog.CanShowTooltipCTA());
  wanted.clear();
}

// Leads to two buildings that the player can afford to merge; without coins, to what can still be built.
TEST_F(Quests, ATaskForTheScoreLeadsToWhatRaisesItNow) {
  std::vector<ModifyCityAction> twins;
  // Two equal homes side by side, which are the pair that can be merged.
  for (const int32_t x : {-7, -6}) twins.push_back({x, 0, std::make_shared<TileData>("BuildingHomeBasic_0", x + 100)});
  city.root->TransactionProcessor->CommitAsync(std::make_shared<ModifyCity>("0", twins)).value();
  save.CompletedQuest.SetValue("Quest003");  // merging is unlocked
  city.HearOut();
  // The city must not earn anything meanwhile. Otherwise the purse of 0 in the second round would
  // fill up, and the player could afford the merge after all.
  const base::Hold still = city.root->GameboardModel->PauseGoldAccumulation();
  int shown = 0;
  // Counts only calls that name a pair, since the signal can also come without one.
  const auto asked = city.root->Wishes->TwinsAsked.on([&](const Twins* pair) { shown += pair != nullptr; });
  beginDay({"task_score", "task_merge", "task_paint"});
  // With 1000 coins the dialog closes and the pair is pointed out. With 0 the tools open instead,
  // and the count has to stay at 1.
  for (const int32_t purse : {1000, 0}) {
    save.Inventory.Set("Coin", purse);
    changed();
    ShowDailyTasks();
    ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
    city.stage.frames(5);
    city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
    ASSERT_TRUE(until([&] { return top() == (purse > 0 ? "" : "BuildAll"); }));
    EXPECT_EQ(shown, 1);
  }
}

// In a full city, merging homes makes room for another one; merging shops brings nobody.
TEST_F(Quests, ATaskForPeopleLeadsToHomes) {
  // There are two pairs of equal buildings, homes of level 1 and shops. The shops stand next to
  // each other and the homes do not, so nearness would favour the wrong pair.
  const std::vector<std::pair<TileCoordinates, const char*>> town{
      {{-5, 2}, "BuildingHomeBasic_1"}, {{-3, 0}, "BuildingHomeBasic_1"}, {{-3, 2}, "BuildingHomeBasic_2"},
      {{-7, 2}, "BuildingHomeBasic_3"}, {{-7, 0}, "BuildingShop_0"},      {{-6, 0}, "BuildingShop_0"}};
  std::vector<ModifyCityAction> built;
  for (const auto& [at, id] : town) built.push_back({at.x, at.y, std::make_shared<TileData>(id, at.x + 100)});
  city.root->TransactionProcessor->CommitAsync(std::make_shared<ModifyCity>("0", built)).value();
  save.CompletedQuest.SetValue("Quest003");  // merging is unlocked
  changed();
  city.HearOut();
  GameboardModel& board = *city.root->GameboardModel;
  // Takes all plots from the list of empty ones. With room left, building another home would be a
  // possible answer as well.
  for (const int32_t plot : board.empty.items()) board.empty.remove(plot);
  std::vector<TileCoordinates> shown;
  const auto asked = city.root->Wishes->TwinsAsked.on([&](const Twins* pair) {
    if (pair) shown = {pair->one, pair->other};
  });
  beginDay({"task_population", "task_merge", "task_paint"});
  ShowDailyTasks();
  ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
  city.stage.frames(5);
  city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
  // The pair is named while the click is being handled, so it is checked without running more
  // frames.
  ASSERT_EQ(shown.size(), 2u);
  for (const TileCoordinates home : shown) EXPECT_EQ(board.Get(home)->ZoneType(db), ZoneType::HOME);
}

// If there is no animal to tap, the player is told that one will come, and the camera goes to it then. If none can
// come, it is explained how they do.
TEST_F(Quests, ATaskForAnimalsLeadsToOne) {
  ICritterView& animals = *city.root->City->CritterSystem->View();
  // The duck will stand on the last empty plot. Its place is fixed in advance, so that the
  // camera's aim can be compared with it.
  const TileCoordinates tile(city.root->GameboardModel->empty.items().back());
  const auto spawn = [&] {
    animals.SpawnWildernessCritter(*db.GetDataByTypeAndId<ProtoCritter>("critter_duck"), tile);
  };
  // The camera aims at the duck if it is less than one tile from the middle of its plot. The
  // target is read and not the current position, because the movement takes a while.
  const auto looksAtIt = [&] {
    const glm::vec2 duck = glm::vec2(tile.x, tile.y) + 0.5f;
    return glm::distance(city.root->GameboardCameraSystem->focusTarget(), duck) < 1;
  };
  const auto go = [&] {
    ShowDailyTasks();
    ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
    city.stage.frames(5);
    city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
    city.stage.frames(5);
  };
  beginDay({"task_animals", "task_merge", "task_paint"});
  // With a duck present, the camera goes there at once and the hand shows it. Without one, a
  // message promises the next animal, and the camera must go to the duck that is spawned
  // afterwards, without another click.
  for (const bool isThere : {true, false}) {
    animals.ClearAllCritters();
    if (isThere) spawn();
    go();
    EXPECT_TRUE(top().empty());
    EXPECT_EQ(Flyoff::Says("NextAnimalSoon"), !isThere);
    EXPECT_EQ(looksAtIt(), isThere);
    EXPECT_EQ(shownHint(city, "hand"), isThere);
    if (!isThere) spawn();
    EXPECT_TRUE(until(looksAtIt));
  }
  EXPECT_TRUE(until([&] { return shownHint(city, "hand"); }));
  ShowBuildTools();
  city.stage.frames(5);
  EXPECT_FALSE(shownHint(city, "hand")) << "it would be over the panel";
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top().empty(); }));
  animals.ClearAllCritters();
  // Without an empty plot no animal can appear. The promise would be wrong then, so the dialog has
  // to stay and show its explanation.
  for (const int32_t plot : city.root->GameboardModel->empty.items()) city.root->GameboardModel->empty.remove(plot);
  go();
  const auto* dialog = city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  EXPECT_TRUE(dialog && dialog->ShouldShowTooltip());
}

// Right after a start all cars are at home: the player is told so, and the camera follows the first one that leaves.
TEST_F(Quests, ATaskForCarsWaitsForOne) {
  // The test is about a city without a car on its roads. If one were already driving, the camera
  // could follow it at once.
  ASSERT_TRUE(std::ranges::none_of(city.root->CitySim->Agents(),
                                   [](const auto& one) { return one->Kind() == AgentKind::Car; }));
  beginDay({"task_cars", "task_merge", "task_paint"});
  ShowDailyTasks();
  ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
  city.stage.frames(5);
  city.find("Dialogs")->below<DynamicQuestDialogViewModel>()->object().below<DailyTaskCellViewModel>()->Go();
  city.stage.frames(5);
  EXPECT_TRUE(top().empty());
  EXPECT_TRUE(Flyoff::Says("NextCarSoon"));
  // Sends the people out instead of waiting for it. The camera must attach itself to a car,
  // although the click on the task was some time ago.
  city.root->GameboardModel->TriggerOutings();
  EXPECT_TRUE(until([&] { return bool{city.root->GameboardCameraSystem->followTransform}; }));
}

TEST_F(Quests, ThePrizesOfATaskStandInALine) {
  beginDay({"task_animals", "task_merge", "task_paint"});
  ShowDailyTasks();
  ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
  city.stage.frames(5);
  const auto& dialog = *city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  const engine::SceneObject& row = *dialog.object().below<DailyTaskCellViewModel>()->flyOffAnchor;
  // Short, long and very long numbers: two labels placed at a fixed distance would overlap with
  // the longer ones.
  for (const auto& [coins, points] : {std::pair{1, 2}, {345'000, 12'900}, {999'900'000, 12'900}}) {
    // The second label is created first, because the first is given it as a neighbour and has to
    // keep clear of it.
    const Flyoff* second = dialog.ShowFlyOff(row, "DailyTaskFlyoff_EPYellow", points);
    const Flyoff* first = dialog.ShowFlyOff(row, "DailyTaskFlyoff_Coin", coins, second);
    ASSERT_TRUE(first && second);
    city.stage.frames(20);
    // Half the width that the label would like to have, times its present scale. The gap is the
    // distance between the middles less both halves, so it is the empty space between the words.
    const auto half = [](const Flyoff& words) {
      return words.object().below<engine::Label>(engine::Search::All)->wish(0).liked / 2 *
             words.transform().localScale().x;  // they swell as they appear
    };
    const float gap = second->transform().position().x - first->transform().position().x - half(*first) - half(*second);
    EXPECT_GT(gap, 15) << coins;
  }
}

// Players who return a day later may build and merge before they open the list: yesterday's rewards are paid, and new
// actions count for today. A full purse loses nothing.
TEST_F(Quests, ANewDayBeginsByItselfAndPaysForTheOld) {
  // Coins that did not fit into the purse wait on roofs. Both are added up, so that a full purse
  // does not look like a loss.
  const auto owned = [&] {
    int32_t all = save.Inventory["Coin"];
    for (const auto& [tile, roof] : save.Cities["0"]->TapToCollect) all += roof->Payload.valueOr("Coin", 0);
    return all;
  };
  const auto coins = [&] { return city.root->GameboardModel->GetInventoryObservable("Coin").Value(); };
  const auto soon = [&](const std::function<bool()>& there) {
    // At most 400 steps of a tenth of a second, which is 40 s of play.
    for (int frame = 0; frame < 400 && !there(); ++frame) hurry();
    return there();
  };
  save.Flags.Set("dailytasks", 1);
  changed();
  EXPECT_TRUE(soon([&] { return !save.DailyTasks.empty(); }))
      << "the first tasks must also be ready before the player looks";
  // With two of three tasks done, at least 2 x 250 = 500 coins are due. With all three it is 750
  // and the chest, for which at least 1000 more are expected.
  for (const bool all : {false, true}) {
    SCOPED_TRACE(all);
    save.DailyTasks.clear();
    for (int i = 0; i < 3; ++i) {
      const auto task = std::make_shared<DailyTaskData>();
      task->GoalId = "task_score", task->RewardId = smallGift(), task->Requirement = 3;
      task->Progress.SetValue(i == 2 && !all ? 2 : 3);
      save.DailyTasks.push_back(task);
    }
    // Moves the beginning of the day back by 24 hours, so that it is over now.
    save.DailyTaskStartTime.SetValue(save.DailyTaskStartTime.Value().plusSeconds(-24 * 3600));
    // Leaves room for 100 coins, which is less than either payment. The counter may therefore rise
    // by exactly 100, and the rest has to turn up on the roofs.
    save.Inventory.Set("Coin", BuffHelper::GetMaxGold(db, save) - 100);
    changed();
    const int32_t before = owned(), shown = coins();
    ASSERT_TRUE(soon([&] { return story.Day.SecondsLeft() > 0; }));
    EXPECT_EQ(coins(), shown) << "the counter must wait until the player sees the coins arrive";
    EXPECT_LE(story.Day.SecondsLeft(), 24 * 3600) << "the tasks must last one day";
    // The new tasks start at 0 and the chest is closed again, although yesterday's were finished.
    for (const auto& task : save.DailyTasks) EXPECT_EQ(task->Progress.Value(), 0);
    EXPECT_FALSE(save.DailyTasksRewardCollected.Value());
    EXPECT_TRUE(soon([] { return HUDTween::Showing("DynamicQuestToast"); })) << "the player must be notified";
    ASSERT_TRUE(soon([] { return !HUDTween::Showing("DynamicQuestToast"); }));
    EXPECT_GE(owned(), before + (all ? 750 + 1000 : 500));
    EXPECT_TRUE(soon([&] { return coins() == shown + 100; })) << "only as many as fit, not " << coins() - shown;
  }
}

// The player has opened a screen, and sees the prizes arrive only afterwards: by then the purse includes them.
TEST_F(Quests, YesterdaysPrizesAreCountedOnceHoweverLateTheyAreSeen) {
  // Lets the game run and returns the highest value that the counter had. The highest is needed
  // and not the last, because a sum that was counted twice might be corrected a moment later.
  const auto pass = [&](double seconds, const std::function<bool()>& there) {
    int32_t most = 0;
    for (double time = 0; time < seconds && !there(); time += 0.1) {
      hurry();
      most = std::max(most, coins.Value());
    }
    return most;
  };
  beginDay({"task_score", "task_merge"});
  save.DailyTasks[0]->RewardId = smallGift();
  save.DailyTasks[0]->Progress.SetValue(3);
  // The day began 25 hours ago, so it ended an hour ago with one finished task that has not been
  // collected.
  save.DailyTaskStartTime.SetValue(base::offsetNow().plusSeconds(-25 * 3600));
  changed();
  const int32_t before = coins.Value();
  // Holding the cover stands for an open screen. The new day begins behind it, and after 20 more
  // seconds the counter includes the 250 coins even though nobody has seen them arrive.
  base::Hold dialog = CityCovered().take();
  pass(60, [&] { return story.Day.SecondsLeft() > 0; });
  pass(20, [] { return false; });
  EXPECT_EQ(coins.Value(), before + 250);
  dialog.release();
  // Now the coins are shown. The counter must not go above the same sum: a value of 500 more than
  // before would mean that they were added a second time.
  EXPECT_EQ(pass(20, [] { return false; }), before + 250);
  EXPECT_TRUE(story.Day.Brought.empty());
}

// Otherwise the player would wait for the night's chest, and its coins would find the purse full.
TEST_F(Quests, YesterdaysPrizesFollowTheNightsChest) {
  GameboardModel& board = *city.root->GameboardModel;
  // Somebody listens to the news of the night's earnings and does nothing with it. The chest
  // therefore stays uncollected until the test takes it.
  const base::Subscription asks = board.OfflineEarningsFound.on([](const std::string&) {});
  beginDay({"task_score"});
  save.DailyTasks[0]->RewardId = smallGift();
  save.DailyTasks[0]->Progress.SetValue(3);
  save.DailyTaskStartTime.SetValue(base::offsetNow().plusSeconds(-25 * 3600));
  save.Flags.Set("offlinecollect", 1);
  board.City()->AverageCurrencyPerHour.Set("Rep", 10);
  board.City()->LastBankTime.SetValue(base::offsetNow().plusSeconds(-9 * 3600));
  changed();
  board.BankGoldOffline();
  ASSERT_TRUE(board.OfflineEarningsWait());
  // For 20 seconds the old day has to remain over without a new one beginning, which the negative
  // number of seconds shows. Once the chest is collected, the new day must begin within 40 s.
  for (int frame = 0; frame < 200; ++frame) hurry();
  EXPECT_LT(story.Day.SecondsLeft(), 0);
  board.CollectBankAction(board.CityId.Value(), base::offsetNow()).value();
  for (int frame = 0; frame < 400 && story.Day.SecondsLeft() < 0; ++frame) hurry();
  EXPECT_GT(story.Day.SecondsLeft(), 0);
}

// A sync takes the server's save, which knows nothing of the last chest, and then repeats what the player has done
// since.
TEST_F(Quests, ASyncBringsNoSecondChest) {
  GameboardModel& board = *city.root->GameboardModel;
  const auto bankedBefore = [&](int seconds) {
    board.City()->LastBankTime.SetValue(base::offsetNow().plusSeconds(-seconds));
  };
  // When the chest is announced, the last banking is suddenly only five seconds ago, as after a
  // sync. The dialog is then opened for earnings that have already been taken.
  const base::Subscription asks = board.OfflineEarningsFound.on([&](const std::string& id) {
    bankedBefore(5);
    ShowOfflineEarnings(id);
  });
  save.Flags.Set("offlinecollect", 1);
  // At 36,000 an hour even five seconds bring 50, so the remainder is not zero. The city must
  // still stop waiting for the chest and not offer another one for this.
  board.City()->AverageCurrencyPerHour.Set("Rep", 36000);
  bankedBefore(9 * 3600);
  changed();
  board.BankGoldOffline();
  EXPECT_TRUE(until([&] { return !board.OfflineEarningsWait(); }));
}

// Follows a delivery from the first sign on the button through gathering to the reward. The list
// itself brings the wish, an early attempt to hand it over does nothing, and the dialog closes
// only after the reward has flown.
TEST_F(Quests, ADeliveryIsGatheredBroughtAndThankedFor) {
  save.Flags.Set("dailytasks", 1);
  city.root->GameboardModel->SocialEnabled = true;
  changed();
  engine::SceneObject* const button = city.find("HUD/Safe/Daily")->find("Button/Contents/New");
  save.DailyTaskStartTime.SetValue(base::offsetNow());
  EXPECT_TRUE(until([&] { return button->activeSelf(); })) << "the player has not opened the list yet";
  changed();
  ShowDailyTasks();
  ASSERT_TRUE(until([&] { return save.DynamicQuestId.Value().has_value(); }));
  // Copied here, because the save forgets the id as soon as the delivery is complete.
  const std::string id = *save.DynamicQuestId.Value();
  const auto& wish = *db.GetDataByTypeAndId<ProtoDynamicQuest>(id);
  city.stage.frames(5);
  EXPECT_FALSE(button->activeSelf());
  auto& dialog = *city.find("Dialogs")->below<DynamicQuestDialogViewModel>();
  EXPECT_TRUE(dialog.object().find("Delivery")->active());
  EXPECT_EQ(dialog.GetTitleKey(), id + "_title");
  const auto gauges = dialog.object().all<QuestRadialViewModel>();
  // A wish has one or two goals. Each one that exists adds 1, so the sum is the number of gauges
  // that must be shown.
  ASSERT_EQ(gauges.size(), size_t{wish.goal1.has_value()} + wish.goal2.has_value())
      << "a gauge for each goal, including coins";
  const int32_t target = gauges[0]->GetTargetProgress();
  EXPECT_GT(target, 0);
  EXPECT_FALSE(gauges[0]->IsComplete());
  dialog.OnComplete();
  EXPECT_EQ(dialog.GetState(), DynamicQuestDialogViewModel::State::NORMAL);
  for (const auto* goal : {&wish.goal1, &wish.goal2}) {
    // One more than needed is put in. The gauge must stop at its target and not show the surplus.
    if (*goal) save.DynamicQuestInventory.Set((*goal)->item, (*goal)->amount + 1);
  }
  changed();
  ASSERT_TRUE(until([&] { return dialog.GetState() == DynamicQuestDialogViewModel::State::READY; }));
  EXPECT_TRUE(until([&] { return gauges[0]->GetCurrentProgress() == target; })) << "the gauge must fill up";
  const auto* count = gauges[0]->object().find("Count")->get<engine::Label>();
  // The items leave the save when the delivery is handed over. The text is kept to make sure that
  // the gauge does not fall back to zero while the reward is being collected.
  const std::string full = count->text();
  dialog.OnComplete();
  EXPECT_TRUE(until([&] { return dialog.GetState() == DynamicQuestDialogViewModel::State::COLLECTING; }));
  EXPECT_EQ(count->text(), full);
  EXPECT_TRUE(until([&] { return DialogScrimSystem::Instance().ScrimRatio.Value() == 0; }));
  EXPECT_EQ(top(), "DynamicQuestDialog") << "the reward must fly in front of the undimmed city";
  EXPECT_TRUE(until([&] { return top().empty(); })) << "the dialog must close when the reward has arrived";
  EXPECT_FALSE(save.DynamicQuestId.Value());
  city.stage.frames(200);
  EXPECT_FALSE(button->activeSelf()) << "the next wish must not come immediately";
  // The pause before the next wish depends on the time of day. With the clock a day back, the
  // remainder would be more than a day, and the wish has to be offered instead.
  city.stage.clock->turn(base::TimeSpan{-base::TimeSpan::kDay});
  base::syncUtc();
  EXPECT_TRUE(Deliveries::WishWaits()) << "setting the clock back must not cause a day of waiting";
}

// The first message belongs to the new button, and then the first and the second task bring one
// each. The last task brings none. Loading the same save again must not repeat them, although all
// fields are set anew.
TEST_F(Quests, EachFinishedTaskIsAnnouncedOnce) {
  beginDay({"task_score", "task_merge", "task_cars"});
  EXPECT_TRUE(tells(1)) << "the new button brings its own message";
  EXPECT_TRUE(HUDTween::Showing("DynamicQuestContents"));
  EXPECT_FALSE(tells(6));
  save.DailyTasks[0]->Progress.SetValue(3);
  EXPECT_TRUE(tells(1));
  EXPECT_FALSE(tells(6));
  save.DailyTasks[1]->Progress.SetValue(3);  // the first was not collected yet, but the second is done
  EXPECT_TRUE(tells(1));
  save.DailyTasks[2]->Progress.SetValue(3);
  EXPECT_FALSE(tells(6)) << "the player opens the list anyway";
  save.Deserialize(save.Serialize(), true);
  EXPECT_FALSE(tells(1)) << "the server has sent the same tasks again";
}

TEST_F(Quests, ANoteWaitsUntilItCanBeRead) {
  beginDay({"task_score"});
  EXPECT_FALSE(tells(7));
  // With the city covered, the finished task is kept for later. The note has to appear within half
  // a second after the cover has gone.
  base::Hold dialog = CityCovered().take();
  save.DailyTasks[0]->Progress.SetValue(3);
  EXPECT_FALSE(tells(7));
  dialog.release();
  EXPECT_TRUE(tells(0.5));
  dialog = CityCovered().take();
  EXPECT_FALSE(tells(7)) << "another dialog opened before the player could read it";
  dialog.release();
  // Half a second was too short to read the note, so it comes again. After being visible for about
  // three seconds it counts as read, and a further interruption must not bring it back.
  EXPECT_TRUE(tells(3));
  dialog = CityCovered().take();
  EXPECT_FALSE(tells(1));
  dialog.release();
  EXPECT_FALSE(tells(2)) << "the player has already been told";
}

TEST_F(Quests, AfterTheListWasOpenOnlyNewlyFinishedTasksAreAnnounced) {
  beginDay({"task_score", "task_merge", "task_cars"});
  EXPECT_FALSE(tells(7));
  for (const bool another : {false, true}) {
    base::Hold covered = CityCovered().take();
    // The flag serves as an index: the first round finishes task 0 and the second task 1. Both are
    // done before the list is opened, so the list has already shown them.
    save.DailyTasks[another]->Progress.SetValue(3);
    city.stage.frames(10);
    engine::PointerEvent finger;
    city.find("HUD/Safe/Daily/Button/Contents/Tasks")->need<engine::DraggableButton>().OnPointerClicked(finger);
    ASSERT_TRUE(until([&] { return top() == "DynamicQuestDialog"; }));
    ToDoList::Instance().Controller()->OnBackButton();
    ASSERT_TRUE(until([&] { return top().empty(); }));
    // In the second round another task is finished after the list was closed. This is the news
    // that the player has not seen, so a note is expected in this round alone.
    if (another) save.DailyTasks[2]->Progress.SetValue(3);
    covered.release();
    EXPECT_EQ(tells(3), another);
  }
}

TEST_F(Quests, NoNoteBeginsWhileTheCityCloses) {
  beginDay({"task_score"});
  EXPECT_FALSE(tells(7));
  std::string told;
  engine::sendFaultsTo({[&](const std::string& text, std::exception_ptr) { told += text; }});
  // The button is destroyed while the tasks are still being watched, as when a city closes. The
  // progress that follows must not reach it, which would be reported as a fault.
  engine::destroy(engine::Ref<engine::SceneObject>(city.find("HUD/Safe/Daily")));
  save.DailyTasks[0]->Progress.SetValue(3);
  engine::sendFaultsTo({});
  EXPECT_EQ(told, "");
}

// Thanks, and the chest of the night, come first. A note that is shown can be read before anybody speaks.
TEST_F(Quests, ANoteNeitherInterruptsNorIsInterrupted) {
  // Watches all the time until the screen appears and remembers whether a note was visible on the
  // way. The result is true only if the screen came and no note was seen before it.
  const auto noneBefore = [&](const char* screen) {
    bool told = false;
    const bool came = until([&] {
      told |= HUDTween::Showing("DynamicQuestToast");
      return top() == screen;
    });
    return came && !told;
  };
  beginDay({"task_score", "task_merge"});
  EXPECT_FALSE(tells(7));
  changed();
  // Quest and task are finished in the same moment. The thanks come first, and the note follows
  // after everything has been said.
  reachGoal();
  save.DailyTasks[0]->Progress.SetValue(3);
  EXPECT_TRUE(noneBefore("AdvisorScene"));
  city.HearOut();
  EXPECT_TRUE(tells(1));
  // Now the note is on the screen when the goal is reached. It must stay for at least two more
  // seconds with no screen over it, and only then may the advisor speak.
  reachGoal();
  EXPECT_TRUE(tells(2));
  EXPECT_EQ(top(), "");
  EXPECT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  city.HearOut();

  comeBack();
  save.DailyTasks[1]->Progress.SetValue(3);
  EXPECT_TRUE(noneBefore("CollectDialog"));
}

// Coins collected before anybody asks for them do not count.
TEST_F(Quests, CoinsCountOnlyOnceTheQuestHasAskedForThem) {
  // Counts 99 coins as collected, in the way an action does, and has the save accepted. Whether
  // they complete the quest depends on when this happens.
  const auto collect = [&] {
    const ProtoQuest* quest = nullptr;
    QuestHelper::Collect(save, db, "Coin", 99, quest);
    changed();
  };
  // The first time, the quest has not been introduced yet, so the coins must leave it open. The
  // second time its card is open, and the same amount completes it.
  save.CompletedQuest.SetValue("Quest003");
  collect();
  ASSERT_TRUE(until([&] { return top() == "AdvisorScene"; }));
  city.HearOut();
  ASSERT_EQ(save.CompletedQuest.Value(), "Quest003");
  EXPECT_TRUE(until([&] { return card.GetState() == State::OPEN; }));
  collect();
  EXPECT_EQ(save.CompletedQuest.Value(), "Quest004");
}

// However long the last content was loading: the time to look around starts when the camera has arrived.
TEST_F(Quests, ThePlayerSeesTheTownBeforeAnAdvisorSpeaks) {
  // A screen of the highest rank stands for the first look at the town. Ten seconds behind it
  // count for nothing.
  const auto look = std::make_shared<kit::EmptyScreen>("FirstLook", GameController::SUPERMAX);
  ToDoList::Instance().Add(look);
  story.Begin();
  city.stage.frames(600);
  EXPECT_FALSE(story.HasLookedAround());
  look->Exit();
  // One second after it has gone is not enough, and three seconds are. The time to look around
  // therefore lies between these two.
  city.stage.frames(60);
  EXPECT_FALSE(story.HasLookedAround());
  city.stage.frames(120);
  EXPECT_TRUE(story.HasLookedAround());
}

TEST_F(Quests, ALateGiftOfThePeopleKnowsHowManyTheyAre) {
  save.PopulationMilestoneIndex.SetValue(1);
  // With 60 people the text keeps to the milestone of 40, and with 1300 it names the real number.
  // The space at the end of each text prevents a match with the beginning of a longer number.
  for (const auto& [people, told] : {std::pair(60, "first 40 "), {1300, "1,300 "}}) {
    city.root->GameboardModel->Population.SetValue(people);
    ShowAnnouncement(AnnouncementType::CityPopulationMilestone);
    ASSERT_TRUE(until([&] { return top() == "ProjectCompleteDialog"; }));
    city.stage.frames(2);
    bool found = false;
    city.find("Dialogs")->each<engine::Label>(
        [&, told = told](const engine::Label& label) { found |= label.text().find(told) != std::string::npos; },
        engine::Search::All);
    EXPECT_TRUE(found) << people;
    ToDoList::Instance().Controller()->OnBackButton();
    ASSERT_TRUE(until([&] { return top().empty(); }));
  }
}

// ---- hints ---------------------------------------------------------------------------------------------------------

TEST_F(Quests, TheFirstRoadHasItsPlace) {
  // The hand leads step by step: to the build button, to the road tool, to the tiles, and finally
  // to the button that applies the plan. Before the last step all tools can be used; after it only
  // that button responds.
  const QuestHints& hints = *QuestHints::Instance();
  const auto hand = [&](const char* gesture) { return shownHint(city, gesture); };
  city.stage.frames(2);
  EXPECT_TRUE(hand("show_build"));
  ShowBuildTools();
  city.stage.frames(30);
  EXPECT_TRUE(hand("show_road"));
  EXPECT_FALSE(hints.EnabledUI()) << "the player may open every tool";
  BuildModeModel& plan = *city.root->BuildModeModel;
  plan.BuildMode.SetValue(BuildModeType::ROAD);
  city.stage.frames(3);
  EXPECT_TRUE(hand("mark_tile") && hand("show_road_line"));
  // The first of the three tiles is not part of the lesson, and the plan has to refuse it. The
  // other two complete the road.
  for (const TileCoordinates tile : {TileCoordinates(-2, -1), {-1, 0}, {-1, -1}})
    plan.Set(tile, std::make_shared<TileData>("BuildingRoad_0", 0));
  EXPECT_FALSE(plan.AnyChanges({-2, -1}));
  plan.TilesChanged.raise();
  city.stage.frames(10);
  EXPECT_FALSE(hand("mark_tile"));
  const engine::SceneObject* apply = engine::World::current().find("Tools/Apply");
  ASSERT_TRUE(apply && hints.EnabledUI());
  EXPECT_EQ(hints.EnabledUI()->front().get(), apply);
}

TEST_F(Quests, APlayerWhoBuildsBeforeTheQuestBeginsMayFinish) {
  // With the card away the quest has not begun. The same two tiles as in the lesson are planned,
  // but the interface must stay fully usable.
  card.SetState(State::OFFSCREEN);
  ShowBuildTools();
  city.stage.frames(30);
  BuildModeModel& plan = *city.root->BuildModeModel;
  plan.BuildMode.SetValue(BuildModeType::ROAD);
  for (const TileCoordinates tile : {TileCoordinates(-1, 0), {-1, -1}})
    plan.Set(tile, std::make_shared<TileData>("BuildingRoad_0", 0));
  plan.TilesChanged.raise();
  city.stage.frames(3);
  EXPECT_FALSE(QuestHints::Instance()->EnabledUI()) << "the build button must respond";
}

// The player first has time to find the tool. Nothing is asked for that is already being built.
TEST_F(Quests, TheToolIsHighlightedAfterAWhile) {
  save.CompletedQuest.SetValue("Quest004");
  changed();
  city.HearOut();
  const auto hand = [&] { return shownHint(city, "hand"); };
  // Nothing is shown for the first five seconds, and at seven the hand is there. The later wait of
  // seven seconds is therefore long enough to show that it stays away once the shop has been
  // begun.
  city.stage.frames(5 * 60);
  EXPECT_FALSE(hand());
  city.stage.frames(2 * 60);
  EXPECT_TRUE(hand());
  ShowBuildTools();
  city.stage.frames(60);
  EXPECT_TRUE(hand()) << "the hand must now point to the shop";
  city.root->BuildModeModel->BuildZone.SetValue(ZoneType::SHOP);
  city.root->BuildModeModel->BuildMode.SetValue(BuildModeType::ZONE);
  city.stage.frames(10);
  EXPECT_FALSE(hand());
  city.root->BuildModeModel->Set({-5, 0}, std::make_shared<TileData>("BuildingShop_0", 0));
  city.root->BuildModeModel->ApplyPlanning({});
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top().empty(); }));
  city.stage.frames(7 * 60);
  EXPECT_FALSE(hand()) << "building has already begun";
}

// ---- projects ------------------------------------------------------------------------------------------------------

// A swipe on a book turns to the next one; only a touch beside it reaches the city, which closes them.
TEST_F(Quests, ACardOpensItsOwnBookWhileOneBeforeItIsLocked) {
  // The books of two discoveries are open, and one that lies between them is still locked. The
  // book has to be found by its name, because a position counted among all books would lead to
  // another one.
  unlockBooks({"EPYellow", "EPViolet"});
  ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleViolet"));
  city.stage.frames(60);
  EXPECT_EQ(city.find("Panels")->below<EnhancementDialogViewModel>()->CurrentFocus(), "ScheduleViolet");
}

TEST_F(Quests, FirstPointsThatFillAPageMakeItReady) {
  save.Flags.Set("jobs", 1);
  // The points are in the save before their kind is discovered. The page is full from the first
  // moment, and there is no later gain that could mark it as ready.
  save.Inventory.Set("EPGreen", 50);
  unlockBooks({"EPGreen"});
  UIRootViewModel::Instance()->ShowCityPanel();
  city.stage.frames(30);
  const engine::SceneObject* card = engine::World::current().find("Cards/Green");
  ASSERT_TRUE(card);
  EXPECT_TRUE(card->find("Ready")->activeSelf());
}

TEST_F(Quests, AFullPageIsReadyOnceItCanBePaid) {
  save.Flags.Set("jobs", 1);
  save.Inventory.Set("Coin", 0);
  save.Inventory.Set("EPGreen", 50);
  unlockBooks({"EPGreen"});
  UIRootViewModel::Instance()->ShowCityPanel();
  city.root->ProjectMonitoringSystem->UpdateProjectState("ScheduleGreen", false);  // the player has seen the book
  const engine::SceneObject* card = engine::World::current().find("Cards/Green");
  ASSERT_TRUE(card);
  // The coins come and go again, so the card must follow in both directions: ready while the page
  // can be paid, and the price while it cannot.
  for (const int32_t coins : {0, 1000, 0}) {
    save.Inventory.Set("Coin", coins);
    city.stage.frames(30);
    EXPECT_EQ(card->find("Ready")->activeSelf(), coins > 0);
    EXPECT_EQ(card->find("Price")->activeSelf(), coins == 0);
  }
}

TEST_F(Quests, OnlyTheNewestPageIsMarkedAsNew) {
  save.Flags.Set("jobs", 1);
  unlockBooks({"EPYellow", "EPGreen", "EPPink"});
  UIRootViewModel::Instance()->ShowCityPanel();
  // The map goes through the books by name: green, pink, yellow. The newest page is thus entered
  // first, and the older ones that follow must not take the mark from it.
  const std::map<std::string, int> days = {{"Yellow", 2}, {"Green", 3}, {"Pink", 1}};
  const auto update = [&](const std::string& book) {
    city.root->ProjectMonitoringSystem->UpdateProjectState("Schedule" + book, false);
  };
  // Joins the names of all marked cards. Two marks at once would give a longer text and fail, so a
  // single comparison covers both which card is marked and how many.
  const auto marked = [&] {
    city.stage.frames(30);
    std::string cards;
    for (const auto& [book, day] : days)
      cards += engine::World::current().find("Cards/" + book)->find("New")->activeSelf() ? book : "";
    return cards;
  };
  for (const auto& [book, day] : days) {
    save.NewProjects.set("Schedule" + book, base::OffsetDate::fromUnixSeconds(day * 86400));
    update(book);
  }
  EXPECT_EQ(marked(), "Green");
  // When the newest page has been seen, the mark must pass to the next newest, which is day 2, and
  // not simply disappear.
  save.NewProjects.remove("ScheduleGreen");  // the player has looked at it
  update("Green");
  EXPECT_EQ(marked(), "Yellow");
}

TEST_F(Quests, ASwipeTurnsToTheNextBook) {
  unlockBooks({"EPYellow", "EPGreen"});
  ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow"));
  city.stage.frames(60);
  const auto& books = *city.find("Panels")->below<EnhancementDialogViewModel>();
  kit::Fingers fingers(city.stage);
  // A tap on the middle of the book must not close it. If it did, the swipes below would find no
  // book and return an empty name.
  fingers.tap({540, 700});
  // Drags sideways at one height and returns the book that is in focus afterwards. The empty text
  // stands for a gesture that has closed the books.
  const auto swipe = [&](float height, float from, float to) {
    fingers.drag({from, height}, {to, height});
    city.stage.frames(60);
    return top() == "EnhancementDialog" ? books.CurrentFocus() : "";
  };
  EXPECT_EQ(swipe(700, 800, 300), "ScheduleGreen");
  const engine::Transform& points = books.object().find("Swipe/Books/GreenBook/Sheet/Points")->transform();
  // The points are a button, and their height on the screen is calculated from the interface's
  // camera. A drag that starts there turns the page, while a tap at the same height opens the
  // explanation.
  const float row = engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(points.position()).y;
  EXPECT_EQ(swipe(row, 300, 800), "ScheduleYellow") << "a swipe may also start on a button";
  fingers.tap({540, row});
  ASSERT_TRUE(until([&] { return top() == "EnhancementDialogTooltip"; }));
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top() == "EnhancementDialog"; }));
  fingers.tap({1040, 1500});
  EXPECT_TRUE(until([&] { return top().empty(); }));
}

// The project may be just what somebody has asked for. The thanks come first, and do not close the tools again.
TEST_F(Quests, AProjectThatMakesRoomLeadsToTheTools) {
  save.CompletedQuest.SetValue(base::OptText("Quest008"));
  changed();
  city.HearOut();
  // The quest is completed just before the project, so thanks and tools compete for the screen.
  // The tools are expected first, with shops chosen, and the next quest is introduced after they
  // have been closed.
  reachGoal();
  ShowProjectComplete(*db.GetDataByTypeAndId<ProtoProject>("ProjectMarketDay"));
  ASSERT_TRUE(until([&] { return top() == "ProjectCompleteDialog"; }));
  ToDoList::Instance().Controller()->OnBackButton();
  ASSERT_TRUE(until([&] { return top() == "BuildAll"; }));
  EXPECT_EQ(city.root->BuildModeModel->BuildZone.Value(), ZoneType::SHOP);
  city.stage.frames(120);
  EXPECT_EQ(top(), "BuildAll") << "the thanks must wait until the player has built";
  ToDoList::Instance().Controller()->OnBackButton();
  city.HearOut();
  EXPECT_EQ(card.GetDirectiveKey(), "Quest010_directive");
}

TEST_F(Quests, AProjectOffersNoToolThatCannotBePaid) {
  city.HearOut();
  // With 10 coins the shop cannot be bought. Ten seconds after the project has been praised, the
  // city must still be uncovered.
  save.Inventory.Set("Coin", 10);
  ShowProjectComplete(*db.GetDataByTypeAndId<ProtoProject>("ProjectMarketDay"));
  ASSERT_TRUE(until([&] { return top() == "ProjectCompleteDialog"; }));
  ToDoList::Instance().Controller()->OnBackButton();
  city.HearOut();
  city.stage.frames(600);
  EXPECT_EQ(top(), "");
}

TEST_F(Quests, AProjectIsPaidForAndItsBookTurnsThePage) {
  save.DiscoveredIds.Add("EPYellow");
  city.HearOut();
  until([&] { return top() == "ProjectCompleteDialog"; });  // these points are new to the player
  if (top() == "ProjectCompleteDialog") ToDoList::Instance().Controller()->OnBackButton();
  city.stage.frames(30);
  const auto* schedule = db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow");
  ShowProjectBooks(schedule);
  ASSERT_TRUE(until([&] { return top() == "EnhancementDialog"; }));
  city.stage.frames(60);
  auto* offer = city.find("Panels")->below<EnhancementContentViewModel>();
  ASSERT_TRUE(offer);
  // Keeps the page as a reference, so that messages can be sent to it by name. Each message must
  // find exactly one receiver.
  const engine::Ref<engine::SceneObject> page(offer->object());
  for (const char* call : {"SpawnContent", "HandleCellCountChanged"})
    EXPECT_EQ(engine::send(page, call), 1) << "older templates call this function";
  EXPECT_FALSE(offer->MeetsAllRequirements());
  // Points and coins are missing, so the attempt must leave the progress at 0. The same call
  // succeeds further down, after both have been added.
  offer->TryCompleteProject();
  EXPECT_EQ(save.ProjectScheduleProgress.Items().valueOr("ScheduleYellow", 0), 0);
  save.Inventory.Set("EPYellow", 100);
  save.Inventory.Set("Coin", 500);
  changed();
  city.stage.frames(2);
  ASSERT_TRUE(offer->MeetsAllRequirements());
  // Two attempts in a row may complete one page only. The progress has to be 1, and the price is
  // taken from the 500 coins a single time.
  offer->TryCompleteProject();
  offer->TryCompleteProject();
  ASSERT_TRUE(until([&] { return top() == "ProjectCompleteDialog"; }));
  EXPECT_EQ(save.ProjectScheduleProgress.Items().valueOr("ScheduleYellow", 0), 1);
  EXPECT_EQ(save.Inventory["Coin"], 500 - db.GetDataByTypeAndId<ProtoProject>("ProjectMarketDay")->GoldCost);
}

TEST_F(Quests, APageThatGivesAParkShowsItsStickerBesideIt) {
  save.DiscoveredIds.Add("EPYellow");
  city.HearOut();
  until([&] { return top() == "ProjectCompleteDialog"; });  // these points are new to the player
  // The dialog about new points may have been closed already while the city was heard out, so it
  // is checked before going back.
  if (top() == "ProjectCompleteDialog") ToDoList::Instance().Controller()->OnBackButton();
  for (const auto& [page, shown] : {std::pair(0, "Sticker"), std::pair(7, "AndPark")}) {
    SCOPED_TRACE(page);
    city.stage.frames(60);
    save.ProjectScheduleProgress.Set("ScheduleYellow", page);
    ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow"));
    ASSERT_TRUE(until([&] { return top() == "EnhancementDialog"; }));
    city.stage.frames(60);
    const auto& offer = *city.find("Panels")->below<EnhancementContentViewModel>();
    // The offer has one picture for each way of showing a page. Exactly the one that fits may be
    // visible: the plain sticker on page 0, and the one with a park beside it on page 7.
    for (const engine::SceneObject* picture : offer.object().find("Picture")->children())
      EXPECT_EQ(picture->active(), picture->name() == shown) << picture->name();
    ToDoList::Instance().Controller()->OnBackButton();
  }
}

TEST_F(Quests, APlayerWhoLacksCoinsReadsHowLongTheCityTakesToEarnThem) {
  city.HearOut();
  save.Inventory.Set("Coin", 0);
  // With 100 coins an hour, 520 take 5.2 hours and are told as about 5 h. For 30 coins it is 0.3
  // hours, which is told as 18 min.
  save.Cities["0"]->AverageCurrencyPerHour.Set("Coin", 100);
  changed();
  for (const auto& [missing, time] : {std::pair(520, "about 5 h."), std::pair(30, "about 18 min.")}) {
    ShowOutOfCurrency(missing);
    ASSERT_TRUE(until([&] { return top() == "OutOfCurrencyDialog"; }));
    city.stage.frames(30);
    // The last child is the dialog opened most recently. One that is still closing would stand
    // before it.
    const engine::SceneObject* dialog = UIContext::Instance().DialogRoot->children().back();
    const std::string hint = dialog->find("Hint")->get<engine::Label>()->text();
    EXPECT_NE(hint.find(time), std::string::npos) << "\"" << hint << "\"";
    ToDoList::Instance().Controller()->OnBackButton();
    city.stage.frames(60);
  }
}

// A day has easy tasks and a hard one, and they are drawn separately.
TEST_F(Quests, NoKindOfTaskIsBothEasyAndHard) {
  // The first goal of each type decides whether the type is hard. try_emplace keeps that entry
  // when another goal of the same type follows, so a goal that disagrees with it is reported by
  // its id.
  std::map<DailyTaskGoalType, bool> pools;
  for (const ProtoDailyTaskGoal& goal : db.GetDataByType<ProtoDailyTaskGoal>())
    EXPECT_EQ(pools.try_emplace(goal.goalType, goal.hard).first->second, goal.hard) << goal.id;
}

}  // namespace
}  // namespace game
