// The order of the story: when it speaks, what it waits for, and what it leaves out.
#include "game/play/quests/quest_story.h"

#include <gmock/gmock-matchers.h>

#include "base/data/random.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/label.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/project.h"
#include "game/input/input_system.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/earlier_progress.h"
#include "game/play/quests/newest_building.h"
#include "game/play/quests/outro_camera.h"
#include "game/play/quests/reward_cells.h"
#include "game/play/tasks/task_screens.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/player_prefs.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/social/social_screens.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/screens/settings.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/quests/quests.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/empty_screen.h"

namespace game {
namespace {

// Each row closes the praise for one quest, waits until the coin counter has caught up, and times
// the pause before the next advisor. A touched screen stretches that pause: after Quest010 it is 3
// to 5 seconds without taps, but 8 to 15 with them.
TEST_F(Quests, TheNextQuestWaitsLongerWhileThePlayerIsBusy) {
  const struct {
    const char* done;
    bool plays;
    // Both are counted from the frame in which the counter has caught up, not from the closing of
    // the screen.
    double least, most;  // seconds
  } rows[] = {{"Quest002", false, 0, 2}, {"Quest010", false, 3, 5}, {"Quest010", true, 8, 15}};
  for (const auto& row : rows) {
    SCOPED_TRACE(std::string(row.done) + (row.plays ? " busy" : ""));
    blob.CompletedQuest.SetValue(base::OptText(row.done));
    acceptSave();
    city.skipDialogs();
    reachGoal();
    until([&] { return top() == "AdvisorScene"; });
    ToDoList::Instance().Controller()->OnBackButton();
    const int32_t before = coins.Value();
    // Equality alone could already hold before the payout starts, so the counter must also have
    // risen since the praise was closed.
    until([&] { return coins.Value() == blob.Inventory["Coin"] && coins.Value() > before; });
    const double paid = engine::frameTime().now;
    // The loop gives up after the longest allowed pause. A late advisor therefore shows up below
    // as a wrong top screen, and an early one as too short a time.
    for (int frame = 0; top() != "AdvisorScene" && engine::frameTime().now < paid + row.most; ++frame) {
      // Frames 0 to 5 of each 60 renew the touch time, so the last touch stays less than a second
      // old for the whole wait.
      if (row.plays && frame % 60 < 6) InputSystem::Instance().TouchedAt = engine::frameTime().now;  // a tap a second
      city.stage.frame();
    }
    EXPECT_GE(engine::frameTime().now - paid, row.least);
    EXPECT_EQ(top(), "AdvisorScene");
  }
}

TEST_F(Quests, TheOnlyPointThatAQuestAsksForDoesNotDependOnLuck) {
  city.startAt("Quest007");
  const double start = engine::frameTime().now;
  // Nothing is left on a roof by the test itself. The town has to produce the yellow point on its
  // own, and within ten seconds, however the dice fall.
  until([&] {
    return std::ranges::any_of(blob.Cities["0"]->TapToCollect,
                               [](const auto& roof) { return roof.second->Payload.valueOr("EPYellow", 0) > 0; });
  });
  EXPECT_LT(engine::frameTime().now - start, 10);
}

TEST_F(Quests, TheCameraShowsOnceWhereTheWantedPointWaits) {
  blob.Flags.Set("camera", 1);
  city.startAt("Quest007");
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  for (const bool isSecondTime : {false, true}) {
    camera.LookAtMe({4, -10}, 0.1f);
    city.stage.frames(30);
    // The position is read back rather than taken as (4, -10), so the exact comparison below holds
    // even if the camera comes to rest elsewhere.
    const glm::vec2 away = camera.FocusPoint.Value();
    // Raising the signal by hand repeats the moment when the story falls silent, without playing a
    // whole quest for it.
    story.Finished.raise();
    city.stage.frames(600);
    // The first pass needs a camera that has moved (equal is false), the second one that has
    // stayed (equal is true).
    EXPECT_EQ(camera.FocusPoint.Value() == away, isSecondTime);
  }
}

// An advisor may have just asked the player to tap a house.
TEST_F(Quests, BuildingsTakeTapsUntilTheNextQuestSpeaks) {
  city.startAt("Quest009");
  // Read before the goal is reached, so that any later rise must come from the reward.
  const int32_t before = coins.Value();
  reachGoal();
  EXPECT_FALSE(card.AllowsBuildingTaps());
  until([&] { return top() == "AdvisorScene"; });
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return coins.Value() > before; });
  const TileCoordinates home(*city.root->GameboardModel->GetTilesByType(ZoneType::HOME).begin());
  // Half a tile is added to aim at the middle of the house, and a low height to hit its wall: a
  // home at (-7, 0) gives (-6.5, 0.2, 0.5).
  const glm::vec3 wall(home.x + 0.5f, 0.2f, home.y + 0.5f);
  city.root->GameboardCameraSystem->LookAtMe({wall.x, wall.z}, 0.1f);
  city.stage.frames(60);
  // Tapping stops as soon as a screen opens, because another tap would land on that screen. The 30
  // frames after each tap give the inspect screen time to appear.
  for (int taps = 0; taps < 3 && top().empty(); ++taps, city.stage.frames(30))  // the first may collect coins
    kit::Fingers(city.stage).tap(UIContext::Instance().CityCamera->worldToScreen(wall));
  ASSERT_EQ(top(), "BuildingInspect");
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "AdvisorScene"; });
  EXPECT_FALSE(card.AllowsBuildingTaps());
}

TEST_F(Quests, TheCameraStaysAtAnInspectedBuildingWhenAnOutroEnds) {
  city.startAt("Quest006");  // the next outro ends by zooming out
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  ToDoList::Instance().Controller()->OnBackButton();
  // The card is complete while the end of the outro is still to come. Only in this gap can the
  // player open a building before the camera zooms out.
  until([&] { return card.GetState() == State::COMPLETE; });
  ASSERT_TRUE(card.AllowsBuildingTaps());
  ShowBuildingInspect(TileCoordinates(*city.root->GameboardModel->GetTilesByType(ZoneType::HOME).begin()));
  until([&] { return top() == "BuildingInspect"; });
  const float close = city.root->GameboardCameraSystem->ExtraZoomTarget();
  // An inspected building must have brought the camera closer first; otherwise an unchanged zoom
  // would prove nothing.
  ASSERT_GT(close, 0);
  // Long enough for the rest of the outro to run while the building is still being inspected.
  city.stage.frames(240);
  EXPECT_EQ(city.root->GameboardCameraSystem->ExtraZoomTarget(), close);
}

TEST_F(Quests, TheStoryWaitsOnlyForShortConstructions) {
  city.place({-7, 0}, "BuildingHomeBasic_0", 10);
  const double seconds = SecondsUntilBuilt(*city.root->Systems, INFINITY);
  // The lower bound leaves room for time that passes while the house is placed; the upper one is
  // its full ten seconds.
  EXPECT_GT(seconds, 5);
  EXPECT_LE(seconds, 10);
  // The house now seems to be finished a day and ten seconds from now, about 86410 seconds. The
  // answer has to be 0 instead, so that the story does not wait at all.
  city.stage.clock->changeDeviceClock(base::TimeSpan{-base::TimeSpan::kDay});
  base::syncUtc();
  EXPECT_EQ(SecondsUntilBuilt(*city.root->Systems, INFINITY), 0)
      << "setting the clock back must not cause a day of waiting";
}

TEST_F(Quests, ABuildingJustBegunIsFinishedBeforeAnAdvisorSpeaks) {
  city.startAt("Quest008");
  city.place({-7, 0}, "BuildingHomeBasic_0", 20);
  // Taken before the goal is reached and kept as a point in time, so that it does not matter how
  // long the steps in between take.
  const double finishTime = engine::frameTime().now + SecondsUntilBuilt(*city.root->Systems, INFINITY);
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  EXPECT_GE(engine::frameTime().now, finishTime);
}

// The camera starts twelve tiles to the left of a house with the wanted point. It must move just
// far enough to make the bubble fully visible, and must ignore the same spot on a second visit.
TEST_F(Quests, TheCameraShowsTheItemThatAQuestAsksFor) {
  blob.CompletedQuest.SetValue(base::OptText("Quest006"));
  blob.Flags.Set("camera", 1);
  acceptSave();
  city.skipDialogs();
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  const TileCoordinates roof(*city.root->GameboardModel->GetTilesByType(ZoneType::HOME).begin());
  const glm::vec2 position(roof.x + 0.5f, roof.y + 0.5f), away = position + glm::vec2(-12, 0);
  // Without the clamp the camera can really reach a place twelve tiles away, even if that lies
  // beyond the edge of the town. The exact comparison at the end relies on it.
  camera.ClampFocusPoint = nullptr;
  camera.LookAtMe(away, 0.1f);
  city.stage.frames(20);
  city.root->CitySim->Earnings.LeaveAtBuilding(roof, "EPYellow", 1);
  // The other homes get a different point, so a camera that simply goes to any filled roof would
  // be caught.
  for (const int32_t home : city.root->GameboardModel->GetTilesByType(ZoneType::HOME))  // nobody has asked for these
    if (home != roof.index) city.root->CitySim->Earnings.LeaveAtBuilding(TileCoordinates(home), "EPGreen", 1);
  city.root->CitySim->Earnings.CollectAccumulatedGold();
  city.stage.frames(600);
  const UIContext& context = UIContext::Instance();
  // The world point above the roof is projected to the screen and back into the units of the
  // interface, since the free room is measured there and not in the city.
  const glm::vec2 bubble(
      context.UICamera->screenToWorld(context.CityCamera->worldToScreen({position.x, 1, position.y})));
  // A square of 80 by 80 units around the bubble must be completely free, neither cut off by the
  // edge nor covered.
  EXPECT_EQ(FreeRoom::VisibleShare({bubble - 40.0f, bubble + 40.0f}), 1);
  // The camera comes from the left, so stopping before the house means a smaller x. Centring on
  // the house would give its own x and fail.
  EXPECT_LT(camera.FocusTarget().x, position.x - 0.5f) << "the camera must go no further than needed";
  camera.LookAtMe(away, 0.1f);
  city.stage.frames(20);
  city.stage.frames(600);
  EXPECT_EQ(camera.FocusTarget(), away) << "the camera must show it only once";
}

// If a step throws, the story reports the fault and goes on with the next quest; it must not leave
// the player without one.
TEST_F(Quests, AStepThatFailsDoesNotEndTheStory) {
  auto& end = kit::editable<ProtoQuest>(db, "Quest001")->Outro;
  // The outro is cut down to its last step, so the failure happens exactly where the quest is
  // handed over to the next.
  const auto before = std::exchange(end, {{ProtoQuestSequenceType::QUEST_COMPLETE, "", 0, {}}});
  // The exception leaves the listener and rises into the step that asked for the sound. That makes
  // the step fail without a special hook in the story.
  const base::Subscription audioSubscription = AudioRaised().on([](const AudioRequest& sound) {
    if (sound.id == "QuestComplete") throw base::NoObject("the step that ends the quest");
  });
  reachGoal();
  city.skipDialogs();
  end = before;
  // Exactly one fault is expected, and it has to name the quest so that broken data can be found.
  EXPECT_THAT(city.faults, testing::ElementsAre(testing::HasSubstr("Quest001")));
  city.faults.clear();
  EXPECT_EQ(card.GetState(), State::OPEN);
  EXPECT_EQ(card.GetDirectiveKey(), "Quest002_directive");
}

// The step that ends the quest is followed by one more scene here. The handover to Quest002 must
// neither drop that scene nor get stuck behind it.
TEST_F(Quests, TheStoryContinuesAfterASceneAtItsEnd) {
  auto& end = kit::editable<ProtoQuest>(db, "Quest001")->Outro;
  const auto before = std::exchange(
      end, {{ProtoQuestSequenceType::QUEST_COMPLETE, "", 0, {}}, {ProtoQuestSequenceType::ADVISOR_SCENE, "", 0, {}}});
  reachGoal();
  city.skipDialogs();
  EXPECT_EQ(card.GetDirectiveKey(), "Quest002_directive");
  EXPECT_EQ(card.GetState(), State::OPEN);
  end = before;
}

// An intro may take its time, but continues at once when the player has reached the goal.
TEST_F(Quests, AnIntroductionHurriesOnceTheGoalIsReached) {
  const auto introOf = [&](const char* id) -> std::vector<ProtoQuestSequence>& {
    return kit::editable<ProtoQuest>(db, id)->Intro;
  };
  // Both introductions get the same shape: a wait of 3.5 seconds, then the card. The wait is the
  // part that can be cut short.
  const std::vector<ProtoQuestSequence> slow = {{ProtoQuestSequenceType::WAIT, "", 3.5f, {}},
                                                {ProtoQuestSequenceType::QUEST_ONSCREEN, "", 0, {}}};
  const auto second = std::exchange(introOf("Quest002"), slow), third = std::exchange(introOf("Quest003"), slow);
  // Ends the current quest, closes its praise, and returns the seconds from the card's change to
  // the given quest until it opens. If the card is still closed after reachedAfter seconds, the
  // goal is reached in the middle of the introduction.
  const auto secondsUntilOpen = [&](const char* quest, double reachedAfter) {
    reachGoal();
    until([&] { return top() == "AdvisorScene"; });
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return card.GetDirectiveKey() == quest + std::string("_directive"); });
    const double from = engine::frameTime().now;
    // Whichever comes first ends this wait. With 10 seconds the card opens first, after 3.5, and
    // the goal is left alone.
    until([&] { return card.GetState() == State::OPEN || engine::frameTime().now > from + reachedAfter; });
    if (card.GetState() != State::OPEN) reachGoal();
    until([&] { return card.GetState() == State::OPEN; });
    return engine::frameTime().now - from;
  };
  EXPECT_NEAR(secondsUntilOpen("Quest002", 10), 3.5, 0.1);
  city.stage.frames(1);
  // Open is a state that begins before the card has arrived. One frame later it is still more than
  // half of its way out to the left.
  EXPECT_LT(card.GetRootPosition().x, -card.contentOpenX / 2) << "the card is still sliding in";
  city.stage.frames(40);
  const float x = card.GetRootPosition().x;
  city.stage.frames(10);
  EXPECT_EQ(card.GetRootPosition().x, x) << "the card must arrive within half a second";
  // The goal is reached 1.5 seconds into a wait of 3.5, so the card opens at 1.5 and the remaining
  // two seconds are dropped.
  EXPECT_NEAR(secondsUntilOpen("Quest003", 1.5), 1.5, 0.1);
  introOf("Quest002") = second, introOf("Quest003") = third;
}

// One action may end a quest while the previous one is still being celebrated.
TEST_F(Quests, TwoQuestsThatEndAtOnceAreBothTold) {
  std::vector<std::string> directives;
  reachGoal();
  reachGoal();
  // Runs until neither a screen nor the story is active. The limit of 3000 frames turns a story
  // that never ends into a failed test instead of a hanging one.
  for (int frame = 0; frame < 3000 && (ToDoList::Busy() || story.IsPlaying()); ++frame) {
    if (top() == "AdvisorScene") {
      const std::string directive = card.GetDirectiveKey();
      // One quest can fill several scenes in a row, or stay on top for several frames, so repeats
      // of the same directive are counted once.
      if (directives.empty() || directives.back() != directive) directives.push_back(directive);
      ToDoList::Instance().Controller()->OnBackButton();
    }
    city.stage.frame();
  }
  // The first two are praised in turn, and the third is there because its introduction follows.
  EXPECT_EQ(directives, (std::vector<std::string>{"Quest001_directive", "Quest002_directive", "Quest003_directive"}));
  EXPECT_FALSE(story.IsCompletePending());
  until([&] { return coins.Value() == blob.Inventory["Coin"]; });  // the counter must not stay frozen
}

// They pay more than the card of the first one has promised.
TEST_F(Quests, QuestsThatEndTogetherArePraisedTogether) {
  city.startAt("Quest011");
  // An open screen holds the story back, so both goals are reached before the first word of
  // praise. Without it the first quest might be praised alone.
  ShowSettings();
  reachGoal();
  reachGoal();
  city.stage.frames(60);
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "AdvisorScene"; });
  const engine::SceneObject* header = nullptr;
  // The scene is on top some time before its sheet exists, so the header is awaited separately.
  until([&] { return (header = engine::World::current().find("Done/Header")) != nullptr; });
  EXPECT_EQ(header->get<engine::Label>()->text(), "Several quests done!");
  // Looked up anew on each call, because every celebration brings its own sheet.
  const auto words = [] { return engine::World::current().find("Done/Sheet/Words")->get<engine::Label>()->text(); };
  EXPECT_TRUE(words().ends_with("\nAlso done: Build 3 homes.")) << words();
  // A set counts equal icons once, so the result is the number of different rewards and not of
  // cells.
  std::set<std::string> room;
  engine::World::current()
      .find("Done/Sheet")
      ->each<QuestRewardCellZone>([&](auto& cell) { room.insert(cell.GetIcon()); }, engine::Search::Active);
  EXPECT_EQ(room.size(), 2u) << "for homes, and for the offices that the second quest gives";

  // The next one ends before anybody has spoken of it.
  ToDoList::Instance().Controller()->OnBackButton();
  // Consecutive scenes share one id. The old one has to be seen leaving first, or the next wait
  // would end at once on the scene just closed.
  until([&] { return top() != "AdvisorScene"; });
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  until([&] { return engine::World::current().find("Done/Sheet/Words") != nullptr; });
  EXPECT_TRUE(words().ends_with("\nYou beat me to it: Build an office.")) << words();

  // What the next one asks for has stood there for a while, so its introduction is left out.
  acceptSave();
  city.place({-5, 2}, "BuildingShop_1");
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() != "AdvisorScene"; });
  until([&] { return top() == "AdvisorScene"; });
  until([&] { return engine::World::current().find("Done/Sheet/Words") != nullptr; });
  EXPECT_TRUE(words().ends_with("\nYou beat me to it: Merge two shops.")) << words();
}

TEST_F(Quests, TheCameraGoesToAnOldBuildingThatAQuestAsksFor) {
  constexpr TileCoordinates kSite(-4, 2);
  blob.Flags.Set("camera", 1);
  engine::SceneObject& tower = *city.root->ShownBoard->buildings.GetBuilding({-5, 2});
  // A high anchor makes the neighbour count as tall enough to hide what is behind it.
  tower.find("CoinAnchor")->transform().setLocalPosition({0, 3, 0});
  // The lighthouse enters the board directly and long before its quest, so nothing about its
  // construction can draw the camera to it.
  city.root->GameboardModel->City()->TileDict.Set(kSite.index, std::make_shared<TileData>("BuildingLighthouse", 7));
  city.skipDialogs();
  city.stage.frames(300);
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  camera.LookAtMe({4, -10}, 0.1f);
  city.stage.frames(30);
  blob.CompletedQuest.SetValue("Quest065");
  acceptSave();
  until([&] {
    if (top() == "AdvisorScene") ToDoList::Instance().Controller()->OnBackButton();  // the quest is introduced
    // The goal is the centre of the tile: (-4, 2) becomes (-3.5, 2.5).
    return glm::distance(camera.FocusTarget(), glm::vec2(kSite.x, kSite.y) + 0.5f) < 0.1f;
  });
  city.stage.frames(60);
  // A building in the way is flattened to less than a fifth of its height, not removed.
  EXPECT_LT(tower.transform().localScale().y, 0.2f) << "it stands in front of the building";
}

TEST_F(Quests, AfterEachOutroTheCameraReturnsToWhereItWas) {
  ProtoQuest quest;
  quest.goalTileId = "BuildingPostOffice";
  blob.Flags.Set("camera", 1);
  city.skipDialogs();
  acceptSave();
  city.place({-5, 0}, quest.goalTileId);
  city.stage.frames(300);
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  OutroCamera outro(camera, *city.root->GameboardModel);
  // Two different places show that the way back is remembered anew with each outro, and not just
  // from the first.
  for (const glm::vec2 place : {glm::vec2(4, -10), glm::vec2(2, 6)}) {
    camera.LookAtMe(place, 0.1f);
    city.stage.frames(30);
    outro.ShowBuilding(quest, false, city.root->ShownBoard);
    // If the camera had not left, the check after the return would pass without proving anything.
    ASSERT_NE(camera.FocusTarget(), place);
    city.stage.frames(60);
    outro.Return();
    EXPECT_EQ(camera.FocusTarget(), place);
  }
}

// The player has put the building down without merging it.
TEST_F(Quests, TheLessonAboutMergingReturnsOnceNoScreenIsOpen) {
  city.startAt("Quest003");
  const auto speaks = [] { return HUDPanels::Instance()->GetTopId() == "AdvisorPopPanel"; };
  until(speaks);
  // An empty screen with this id is enough to make the advisor fall silent. It closes again
  // without any merge having happened.
  const auto merging = std::make_shared<kit::EmptyScreen>("Merge");
  ToDoList::Instance().Add(merging);
  until([&] { return !speaks(); });
  merging->Exit();
  city.stage.frames(30);
  // Opened before the lesson has come back. The advisor must then stay silent for as long as the
  // settings are open, here two seconds, and speak once they close.
  ShowSettings();
  city.stage.frames(120);
  EXPECT_FALSE(speaks());
  ToDoList::Instance().Controller()->OnBackButton();
  until(speaks);
}

// They were asked for it before the game was closed.
TEST_F(Quests, AQuestFromTheLastVisitIsNotCalledEarly) {
  blob.CompletedQuest.SetValue(base::OptText("Quest012"));
  acceptSave();
  BuildModeModel& plan = *city.root->BuildModeModel;
  // The office is begun while Quest013 is current but not yet introduced in this session, just as
  // if it had been left over from the last one.
  plan.Set({-4, 2}, std::make_shared<TileData>("BuildingOffice_0", 0));
  plan.ApplyPlanning({});
  city.skipDialogs();
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  const engine::SceneObject* words = nullptr;
  until([&] { return (words = engine::World::current().find("Done/Sheet/Words")) != nullptr; });
  // The whole text is compared, so an added line such as "You beat me to it" would fail the test.
  EXPECT_EQ(words->get<engine::Label>()->text(), T("Dialogs", "Quest013_outro"));
}

// Otherwise the player would not know what a fold is.
struct NewLand : Quests {
  void tellsItsStory(bool areTogether) {
    auto& fold = *kit::editable<ProtoQuest>(db, "Quest010");
    // With a goal of 1 the town already has what Quest010 asks for, so that quest can end without
    // any further deed.
    const int32_t goal = std::exchange(fold.goalAmount, 1);
    blob.CompletedQuest.SetValue(base::OptText("Quest008"));
    acceptSave();
    city.skipDialogs();
    reachGoal();
    if (areTogether) reachGoal();
    acceptSave();
    std::vector<std::string> texts;
    for (int frame = 0; frame < 4000 && texts.size() < 3; ++frame) {
      city.stage.frame();
      if (top() != "AdvisorScene") continue;
      // Gives the sheet time to be built before its words are read.
      city.stage.frames(30);
      // A question and a praise use different sheets; whichever is present supplies the text.
      const engine::SceneObject* words = engine::World::current().find("Ask/Sheet/Words");
      if (!words) words = engine::World::current().find("Done/Sheet/Words");
      texts.push_back(words->get<engine::Label>()->text());
      ToDoList::Instance().Controller()->OnBackButton();
      // Without this wait the loop would read the closing scene again and count it twice.
      until([&] { return top() != "AdvisorScene"; });
    }
    // Restored before the next check, because a failed assertion leaves the function at once.
    fold.goalAmount = goal;
    ASSERT_EQ(texts.size(), 3u);
    EXPECT_TRUE(texts[1].starts_with("The map is folded here")) << texts[1];
    EXPECT_EQ(texts[2], "The first fold opens. Look, a meadow!");
  }
};
TEST_F(NewLand, TellsItsStoryIfTheTownHasEarnedItBefore) { tellsItsStory(false); }
TEST_F(NewLand, TellsItsStoryIfTheQuestBeforeItEndsAtTheSameTime) { tellsItsStory(true); }

TEST_F(Quests, AQuestIsNotIntroducedIfItsBuildingHasBeenBegun) {
  // The open tools keep the advisor waiting for 900 frames. That leaves time to begin the shop
  // after Quest005 has become current, but before it is introduced.
  ShowBuildTools();
  city.stage.frames(30);
  blob.CompletedQuest.SetValue(base::OptText("Quest004"));  // the next one asks for a shop
  acceptSave();
  city.stage.frames(900);
  BuildModeModel& plan = *city.root->BuildModeModel;
  plan.Set({-4, 2}, std::make_shared<TileData>("BuildingShop_0", 0));
  plan.ApplyPlanning({});
  ToDoList::Instance().Controller()->OnBackButton();
  bool wasAsked = false;
  // Ends with whichever comes first, the advisor or the open card, so the result tells which of
  // the two the story chose.
  until([&] {
    wasAsked |= top() == "AdvisorScene";
    return wasAsked || card.GetState() == State::OPEN;
  });
  EXPECT_FALSE(wasAsked);
}

TEST_F(Quests, AQuestIsNotIntroducedIfItsBuildingStands) {
  ShowBuildTools();
  city.stage.frames(30);
  blob.CompletedQuest.SetValue(base::OptText("Quest010"));  // the next one asks for roads, which are built at once
  acceptSave();
  city.stage.frames(900);
  reachGoal();
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "AdvisorScene"; });
  // This shorter path fits the sheets of both question and praise. The next two lines then tell
  // which of them came.
  until([&] { return engine::World::current().find("Sheet/Words") != nullptr; });
  EXPECT_FALSE(engine::World::current().find("Ask/Sheet/Words"));
  EXPECT_TRUE(engine::World::current().find("Done/Sheet/Words"));
}

TEST_F(Quests, TheCameraReturnsToTheTownWithTheNextQuest) {
  blob.Flags.Set("camera", 1);
  city.skipDialogs();
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  const glm::vec2 town = camera.FocusPoint.Value();
  camera.LookAtMe(town + glm::vec2(-40, 0), 0.1f);  // behind a balloon
  city.stage.frames(30);
  // Makes sure that the camera really went far away. If it had been held near the town, coming
  // within 3 tiles would mean nothing.
  ASSERT_GT(glm::distance(camera.FocusPoint.Value(), town), 8);
  blob.CompletedQuest.SetValue("Quest004");
  acceptSave();
  until([&] { return glm::distance(camera.FocusPoint.Value(), town) < 3; });
}

// A player may have merged up to a town house before a quest asks for one: the quest still appears, and is already
// complete.
TEST_F(Quests, AQuestForAMergedBuildingAcceptsAnExistingOne) {
  const TileCoordinates home = city.root->GameboardModel->TryFindBuilding("BuildingHomeBasic_0").value();
  ChangeTile(*city.root->GameboardModel->City(), home.index,
             [](TileData& house) { house.Id = "BuildingHomeBasic_3"; });  // and further
  blob.CompletedQuest.SetValue("Quest016");
  // Ends Quest017, so that the quest for the merged building becomes current only after the house
  // is already beyond what it asks for.
  reachGoal();
  acceptSave();
  ASSERT_EQ(QuestHelper::GetQuest(blob, db)->id, "Quest018");
  city.skipDialogs();
  // No further goal is reached by hand; the standing house alone has to complete the quest.
  until([&] { return QuestHelper::GetQuest(blob, db)->id == "Quest019"; });
}

// Otherwise the player would be stuck: the goal is reached, and nothing more can be done for it.
TEST_F(Quests, AQuestEndsAtOnceIfItsGoalIsAlreadyReached) {
  for (const char* flag : {"cars", "recalculating", "jobs"}) blob.Flags.Set(flag, 1);
  // Each project book is set to the number of its choices, which leaves no project to finish. A
  // quest that asks for one could then never progress by play.
  for (const ProtoProjectSchedule& book : db.GetDataByType<ProtoProjectSchedule>())
    blob.ProjectScheduleProgress.Set(book.id, static_cast<int32_t>(book.ProjectChoices.size()));
  city.stage.frames(300, 0.1);
  for (const QuestGoalType kind : {QuestGoalType::PROJECT_COMPLETE, QuestGoalType::COINS_PER_HOUR}) {
    SCOPED_TRACE(base::nameOf(kind));
    const ProtoQuest *before = nullptr, *wish = db.GetDataByTypeAndId<ProtoQuest>("Quest001");
    // Follows the chain from the first quest to the first one with this kind of goal. The quest
    // before it is kept, since marking that as completed is what makes the wanted one current.
    while (wish && wish->goalType != kind) {
      before = wish;
      wish = db.GetDataByTypeAndId<ProtoQuest>(wish->nextQuestId);
    }
    ASSERT_TRUE(before && wish);
    const int32_t goal = std::exchange(kit::editable<ProtoQuest>(db, wish->id)->goalAmount, 1);
    blob.CompletedQuest.SetValue(before->id);
    acceptSave();
    city.skipDialogs();
    // At 0.1 seconds a frame this allows two minutes, and stops as soon as the quest has changed.
    for (int frame = 0; frame < 1200 && QuestHelper::GetQuest(blob, db) == wish; ++frame) city.stage.frame(0.1);
    EXPECT_NE(QuestHelper::GetQuest(blob, db), wish);
    city.skipDialogs();
    // The old goal returns before the next pass, which walks through the same chain.
    kit::editable<ProtoQuest>(db, wish->id)->goalAmount = goal;
  }
}

TEST_F(Quests, AGoalThatIsLoweredToWhatThePlayerHasEndsTheQuestWithItsReward) {
  blob.CompletedQuest.SetValue("Quest003");
  acceptSave();
  until([&] { return top() == "AdvisorScene"; });
  city.skipDialogs();
  until([&] { return card.GetState() == State::OPEN; });
  blob.QuestProgress.SetValue(5);
  acceptSave();
  // The progress stays at 5 and only the goal comes down to it. No new progress will arrive to end
  // the quest, so the check is called explicitly on the next line.
  kit::editable<ProtoQuest>(db, "Quest004")->goalAmount = 5;
  CompleteReachedQuest(*city.root->Systems);
  until([&] { return top() == "AdvisorScene"; });
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return card.GetState() == State::COMPLETE; });
}

// Coins collected before anybody asks for them do not count.
TEST_F(Quests, CoinsCountOnlyOnceTheQuestHasAskedForThem) {
  // Adds 99 coins, more than Quest004 needs. Whether the quest ends therefore depends only on when
  // they are collected.
  const auto collect = [&] {
    const ProtoQuest* quest = nullptr;
    QuestHelper::Collect(blob, db, "Coin", 99, quest);
    acceptSave();
  };
  blob.CompletedQuest.SetValue("Quest003");
  // The quest is current here but has not been introduced, so these coins are not counted.
  collect();
  until([&] { return top() == "AdvisorScene"; });
  city.skipDialogs();
  ASSERT_EQ(blob.CompletedQuest.Value(), "Quest003");
  until([&] { return card.GetState() == State::OPEN; });
  collect();
  EXPECT_EQ(blob.CompletedQuest.Value(), "Quest004");
}

// However long the last content was loading: the time to look around starts when the camera has arrived.
TEST_F(Quests, ThePlayerSeesTheTownBeforeAnAdvisorSpeaks) {
  // The highest priority keeps this screen in front of whatever the story wants to show, as a
  // loading screen would.
  const auto screen = std::make_shared<kit::EmptyScreen>("FirstLook", GameController::SUPERMAX);
  ToDoList::Instance().Add(screen);
  story.Begin();
  city.stage.frames(600);
  EXPECT_FALSE(story.HasLookedAround());
  screen->Exit();
  // At 60 frames a second this is one second after the screen has gone, which is too early. After
  // two more the look around must be over, so the required time lies between one and three
  // seconds.
  city.stage.frames(60);
  EXPECT_FALSE(story.HasLookedAround());
  city.stage.frames(120);
  EXPECT_TRUE(story.HasLookedAround());
}

// The server's save replaces the player's: first all fields are empty, then they return one by one.
TEST_F(Quests, AfterASyncOnlyQuestsThatTheServerLacksAreToldAgain) {
  blob.DiscoveredIds.Add("EPYellow");
  until([&] { return top() == "ProjectCompleteDialog"; });
  ToDoList::Instance().Controller()->OnBackButton();
  reachGoal();
  city.skipDialogs();
  ASSERT_EQ(card.GetDirectiveKey(), "Quest002_directive");
  const std::string second = blob.Serialize();
  // The same state comes back, so nothing is new. Each of the next 60 frames is checked, because
  // even a scene that flashes up briefly would be wrong.
  blob.Deserialize(second);
  for (int frame = 0; frame < 60; ++frame) {
    city.stage.frame();
    ASSERT_EQ(top(), "");
  }
  reachGoal();
  city.skipDialogs();
  ASSERT_EQ(card.GetDirectiveKey(), "Quest003_directive");
  // This save knows Quest001 but not Quest002, so only Quest002 is open again and may be
  // celebrated a second time.
  blob.Deserialize(second);  // the last quest was lost
  until([&] { return top() == "AdvisorScene"; });
  city.skipDialogs();
  EXPECT_EQ(card.GetDirectiveKey(), "Quest002_directive");
  EXPECT_EQ(card.GetState(), State::OPEN);
  reachGoal();
  EXPECT_TRUE(story.IsCompletePending()) << "it must be celebrated again";
  EXPECT_EQ(PrefKey<std::string>("untoldQuests").Value(), "Quest002") << "also if the game ends before";
}

// Actions that waited for a connection run again, with the goals that they reached.
TEST_F(Quests, AfterARestartASyncDoesNotRepeatWhatWasTold) {
  // Taken before the goal is reached, so loading it later undoes Quest001.
  const std::string synced = blob.Serialize();
  reachGoal(), acceptSave();
  city.skipDialogs();
  city.root->TransactionProcessor->Owner.Changed.raise();  // the story forgets, as between two starts
  // Begins while the save still contains Quest001 as completed. That is how the story knows it was
  // told before the older save arrives and the goal is reached again.
  story.Begin();
  blob.Deserialize(synced);
  reachGoal(), acceptSave();
  EXPECT_FALSE(story.IsCompletePending());
}

// The player spent the reward, and the game ended before it was shown.
TEST_F(Quests, ASpentRewardDoesNotMakeThePurseNegativeAfterARestart) {
  city.startAt("Quest009");  // the one before it gives 200 coins
  blob.Inventory.Set("Coin", 30);
  city.root->TransactionProcessor->Owner.Changed.raise();  // the story forgets, as between two starts
  ASSERT_EQ(coins.Value(), 30);
  // This preference survives the end of the game and names a quest whose reward has not been shown
  // yet.
  PrefKey<std::string>("untoldQuests").Set("Quest008");
  story.Begin();
  EXPECT_TRUE(story.HasMissedRewards());
  // The counter shows the coins without the untold reward: 30 - 200 would be -170, so it stops at
  // 0. With 35 coins the result is the same.
  EXPECT_EQ(coins.Value(), 0);
  blob.Inventory.Set("Coin", 35);
  EXPECT_EQ(coins.Value(), 0) << "the counter waits until the reward is shown";
}

// Another player has logged in, or an older city has come back: what was told in the last one counts no more.
TEST_F(Quests, ThePurseOfAnotherPlayerIsNotHeldBack) {
  // The untold reward now holds the counter back. The change of owner has to release it, or the
  // new player would see too few coins.
  reachGoal();
  blob.Inventory.Set("Coin", 321);
  city.root->TransactionProcessor->Owner.Changed.raise();
  city.stage.frames(2);
  EXPECT_EQ(coins.Value(), 321);
}

// Otherwise the story would wait until the card's bar is full, but the other player has not reached the goal.
TEST_F(Quests, AnotherCityEndsAnOutro) {
  const std::string before = blob.Serialize();
  reachGoal();
  // Stops at the moment when the bar is on its way to a full goal. The older city takes that
  // progress away, so the bar can no longer arrive.
  until([&] { return story.IsCompletePending() && card.IsBarFilling() && card.GetProgress() == card.GetGoal(); });
  blob.Deserialize(before);
  city.root->TransactionProcessor->Owner.Changed.raise();
  city.stage.frames(300);
  EXPECT_FALSE(story.IsPlaying());
  EXPECT_EQ(card.GetState(), State::OPEN);
  EXPECT_EQ(top(), "");
}

TEST_F(Quests, LandThatIsReachedWhileOtherLandIsAnnouncedIsNotForgotten) {
  const auto lands = city.root->LandSubdivisionSystem->GetActiveSignSubdivisions();
  ASSERT_GE(lands.size(), 2u);
  city.root->GameboardModel->CityScore.SetValue(lands[0]->UnlockAmount);
  until([&] { return top() == "GenericForcedDialog"; });
  // The second land is reached while the dialog for the first is still open, and two frames are
  // enough for the change to be noticed.
  city.root->GameboardModel->CityScore.SetValue(lands[1]->UnlockAmount);
  city.stage.frames(2);
  ToDoList::Instance().Controller()->OnBackButton();
  city.stage.frames(2);
  // After the first answer the stored name must have moved on to the second land rather than been
  // cleared.
  EXPECT_EQ(PrefKey<std::string>("unansweredLand").Value(), lands[1]->SubdivisionId) << "the next start announces it";
}

// Goes through discoveries, land, daily tasks and outros in turn. For each one a change of owner
// must make the story forget what it has told, so the next player hears the same news, while
// nothing of the former player is carried over.
TEST_F(Quests, AnotherCityAnnouncesItsOwnNews) {
  const auto changeOwner = [&] { city.root->TransactionProcessor->Owner.Changed.raise(); };
  const auto awaitAndClose = [&](const char* screen) {
    until([&] { return top() == screen; });
    ToDoList::Instance().Controller()->OnBackButton();
    city.stage.frames(60);
  };
  Observable<int32_t>& score = city.root->GameboardModel->CityScore;
  const ProtoSubdivision& land = *city.root->LandSubdivisionSystem->GetActiveSignSubdivisions()[0];
  const int32_t open = land.UnlockAmount;
  const auto looksAtSign = [&] {
    const glm::vec2 sign = glm::vec2(land.SignCoordinate->X, land.SignCoordinate->Z) + 0.5f;
    return glm::distance(city.root->GameboardCameraSystem->FocusTarget(), sign) < 0.1f;
  };
  // Both rounds bring the same news. The discoveries and the score are reset in between, so the
  // second round passes only if the story has forgotten the first.
  for (const int city : {1, 2}) {
    blob.DiscoveredIds.Add("EPYellow");
    awaitAndClose("ProjectCompleteDialog");
    score.SetValue(open);
    awaitAndClose("GenericForcedDialog");
    EXPECT_TRUE(looksAtSign()) << city;
    EXPECT_EQ(PrefKey<std::string>("unansweredLand").Value(), "") << "the next start must not ask again";
    blob.DiscoveredIds.Clear();
    score.SetValue(0);
    changeOwner();
  }
  score.SetValue(open);
  // Two frames let the story notice the land but not finish announcing it. The announcement must
  // survive the change that follows.
  city.stage.frames(2);
  changeOwner();  // the game was closed before it could tell, and has started again
  awaitAndClose("GenericForcedDialog");
  until([&] { return !city.root->GameboardCameraSystem->IsPresenting(); });  // the player looks at the land
  beginDay({"task_score"});
  EXPECT_TRUE(showsTaskNoteWithin(1));
  EXPECT_FALSE(showsTaskNoteWithin(6));
  // Progress on the task is fresh news, so its note may appear once more, and then once for the
  // next owner.
  blob.DailyTasks[0]->Progress.SetValue(3);
  for (const int city : {1, 2}) {
    EXPECT_TRUE(showsTaskNoteWithin(1)) << city;
    EXPECT_FALSE(showsTaskNoteWithin(6));
    EXPECT_NE(PrefKey<std::string>("toldTasks").Value(), "");
    changeOwner();
    EXPECT_EQ(PrefKey<std::string>("toldTasks").Value(), "") << "the new player may have the same tasks";
  }
  int endings = 0;
  const base::Subscription subscription =
      CountTracked().on([&](const CountStat& stat) { endings += stat.phylum == "outro"; });
  // While the camera is held, the goal is reached but its outro cannot begin. The owner changes in
  // exactly this state, and the hold is released only afterwards.
  base::Hold presentation = city.root->GameboardCameraSystem->Present();  // the outro waits
  reachGoal();
  EXPECT_TRUE(story.IsCompletePending());
  changeOwner();
  presentation.release();
  city.skipDialogs();
  EXPECT_EQ(endings, 0) << "somebody else has reached that goal";
  until([&] { return coins.Value() == blob.Inventory["Coin"]; });  // the counter must not stay frozen
  const std::string earlierSave = blob.Serialize();
  reachGoal();
  // The goal is undone and the owner changes. Reaching it again must count as new, unlike after a
  // mere sync, where a told quest stays told.
  blob.Deserialize(earlierSave);
  changeOwner();
  EXPECT_FALSE(story.IsCompletePending());
  reachGoal();
  EXPECT_TRUE(story.IsCompletePending()) << "the new player has reached the same goal";
}

// Quests don't wait for each other: goals are reached while others are celebrated, while screens are open, and while
// the server's save replaces the player's.
TEST_F(Quests, EachQuestIsToldOnceInRandomSessions) {
  blob.DiscoveredIds.Add("EPYellow");
  std::map<std::string, int> timesTold;
  // Only the first part of an outro is counted, so an outro with several parts still counts as one
  // telling. The quest's id serves as the key.
  const base::Subscription subscription = CountTracked().on([&](const CountStat& stat) {
    if (stat.counter == "ftue_automated" && stat.phylum == "outro" && stat.class_ == "0")
      ++timesTold[stat.kingdom.value_or("")];
  });
  TileCoordinates home;
  for (const auto& [index, tile] : city.root->GameboardModel->City()->TileDict) {
    if (tile->Id == "BuildingHomeBasic_0") home = TileCoordinates(index);
  }
  std::string synced = blob.Serialize();
  const std::function<void()> deeds[] = {
      [&] { reachGoal(), acceptSave(); },
      [&] { synced = blob.Serialize(); },
      [&] {  // unsent actions run again on the server's save
        // The server's save comes from an earlier point of the same chain, so reaching goals one
        // by one leads back to the quest that was current before.
        const ProtoQuest* now = QuestHelper::GetQuest(blob, db);
        blob.Deserialize(synced);
        while (QuestHelper::GetQuest(blob, db) != now) reachGoal();
        acceptSave();
      },
      [] { ShowSettings(); },
      [] { ShowDailyTasks(); },
      [] { ShowBuildTools(); },
      [] { ShowVisit(1, "0", ""); },
      [&] { ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow")); },
      [&] { ShowBuildingInspect(home); },
      [&] { card.Explain(); }};
  const auto goBack = [] {
    if (GameController* screen = ToDoList::Instance().Controller()) screen->OnBackButton();
  };
  // A failing session can be repeated or varied through the environment; without a value the seed
  // is 7, so ordinary runs are identical.
  const char* seed = std::getenv("CITY_SEED");
  base::Random random(seed ? std::strtoull(seed, nullptr, 10) : 7);
  for (int i = 0; i < 300; ++i) {
    // The range is twice the number of deeds, so about half of the steps close a screen instead.
    // With ten deeds, 3 opens the settings and 14 goes back.
    const int32_t index = random.between(0, 2 * static_cast<int32_t>(std::size(deeds)));
    index < static_cast<int32_t>(std::size(deeds)) ? deeds[index]() : goBack();
    // Pauses of different lengths let the next step fall into the middle of animations, outros and
    // waits.
    city.stage.frames(random.between(0, 90));
  }
  // Closes what is still open and lets the story finish. The limit of 200 rounds keeps a stuck
  // story from blocking the test.
  for (int i = 0; i < 200 && (ToDoList::Busy() || story.IsPlaying()); ++i) goBack(), city.stage.frames(30);
  city.skipDialogs();
  const ProtoQuest* now = QuestHelper::GetQuest(blob, db);
  ASSERT_TRUE(now);
  EXPECT_EQ(card.GetDirectiveKey(), now->id + "_directive");
  EXPECT_EQ(card.GetState(), State::OPEN);
  EXPECT_TRUE(card.AllowsBuildingTaps());
  // Holds 1 for each quest from the first up to the current one. Any other quest reads as 0 below,
  // so telling one that was not finished fails as well.
  std::map<std::string, int> once;
  for (const auto* quest = db.GetDataByTypeAndId<ProtoQuest>("Quest001"); quest != now;
       quest = db.GetDataByTypeAndId<ProtoQuest>(quest->nextQuestId))
    once[quest->id] = 1;
  // Guards against a session in which hardly anything happened and the comparison would be empty.
  EXPECT_GT(once.size(), 5u);
  // Quests whose goals were reached early are told together with the previous one.
  for (const auto& [quest, times] : timesTold) EXPECT_EQ(times, once[quest]) << quest;
  // The loop above passes if nothing was counted at all, so at least the first quest must have
  // been told.
  EXPECT_TRUE(timesTold.contains("Quest001"));
  until([&] { return coins.Value() == blob.Inventory["Coin"]; });  // the counter must not stay frozen
}

}  // namespace
}  // namespace game
