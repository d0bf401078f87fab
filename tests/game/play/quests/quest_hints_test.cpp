// The hands and gestures that show what to do for a quest, and the tiles that it leaves free.
#include "game/play/quests/quest_hints.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/progress/quest_helper.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/tools/tool_screens.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/pickups/flyoff.h"
#include "tests/game/play/quests/quests.h"
#include "tests/game/play/quests/shown_hint.h"
#include "tests/kit/screens/empty_screen.h"

namespace game {
namespace {

using Hints = Quests;

// Checks which gestures, buttons and tiles the hints offer while a player follows a quest or
// strays from it. What is shown depends on the current quest, the state of its card, the open
// screen, the chosen tool and what the plan already holds. EnabledUI and EnabledTiles are
// optional: without a value nothing is restricted. The plan obeys these limits too, so a tile that
// is not hinted is refused by Set. After a change of the plan a test raises TilesChanged or runs
// frames before it looks again.
TEST_F(Hints, TheFirstRoadHasItsPlace) {
  const QuestHints& hints = *QuestHints::Instance();
  const auto hand = [&](const char* gesture) { return isHintShown(city, gesture); };
  city.stage.frames(2);
  EXPECT_TRUE(hand("show_build"));
  ShowBuildTools();
  until([&] { return hand("show_road"); });
  EXPECT_FALSE(hints.EnabledUI()) << "the player may open every tool";
  BuildModeModel& plan = *city.root->BuildModeModel;
  plan.BuildMode.SetValue(BuildModeType::ROAD);
  city.stage.frames(3);
  EXPECT_TRUE(hand("mark_tile") && hand("show_road_line"));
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

// The same two tiles finish the lesson in the test above and leave only the apply button enabled.
// Here the card is off the screen, so the lesson has not begun and must restrict nothing.
TEST_F(Hints, APlayerWhoBuildsBeforeTheQuestBeginsMayFinish) {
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
TEST_F(Hints, TheToolIsHighlightedAfterAWhile) {
  city.startAt("Quest005");
  const auto hand = [&] { return isHintShown(city, "hand"); };
  // The hand must come between frame 300 and frame 420, neither at once nor much later.
  city.stage.frames(5 * 60);
  EXPECT_FALSE(hand());
  city.stage.frames(2 * 60);
  EXPECT_TRUE(hand());
  ShowBuildTools();
  city.stage.frames(60);
  EXPECT_TRUE(hand()) << "the hand must now point to the shop";
  city.root->BuildModeModel->BuildZone.SetValue(ZoneType::SHOP);
  city.root->BuildModeModel->BuildMode.SetValue(BuildModeType::ZONE);
  // With the shop tool in hand there is nothing left to point to, so the hand must go before
  // anything has been placed.
  city.stage.frames(10);
  EXPECT_FALSE(hand());
  city.root->BuildModeModel->Set({-5, 0}, std::make_shared<TileData>("BuildingShop_0", 0));
  city.root->BuildModeModel->ApplyPlanning({});
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top().empty(); });
  // As long as the hand took to appear at the beginning. A shorter wait would prove nothing,
  // because the hand would not have come yet anyway.
  city.stage.frames(7 * 60);
  EXPECT_FALSE(hand()) << "building has already begun";
}

TEST_F(Hints, AHighlightedToolIsForgottenWithItsQuest) {
  city.startAt("Quest005");
  const auto hand = [&] { return isHintShown(city, "hand"); };
  // The hand must really be there before the quest changes, or its absence afterwards would say
  // nothing.
  until(hand);
  city.startAt("Quest009");
  city.stage.frames(30);
  EXPECT_FALSE(hand());
}

TEST_F(Hints, NothingIsAskedForThatIsBeingBuiltAlready) {
  reachGoal();
  city.skipDialogs();  // this quest gives two cottages
  acceptSave();
  city.stage.frames(5);
  ASSERT_TRUE(city.find("Hand"));
  // ApplyPlanning turns the planned home into a construction, and it is constructions that must
  // count here, since none is finished within these few frames.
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

TEST_F(Hints, TheHandLeavesWhileAScreenIsOpen) {
  city.startAt("Quest003");
  const auto hand = [&] { return isHintShown(city, "show_merge"); };
  for (const char* name : {"Merge", "SettingsDialog"}) {
    // In the second round this also proves that the hand came back after the first screen was
    // closed.
    until(hand);
    const auto screen = std::make_shared<kit::EmptyScreen>(name);
    ToDoList::Instance().Add(screen);
    city.stage.frames(30);
    EXPECT_FALSE(hand()) << name;
    screen->Exit();
  }
}

TEST_F(Hints, OfferedPlacesAreNotHintedOnceThePlanHasThem) {
  reachGoal();
  city.skipDialogs();  // this quest asks for two homes, and offers places for them
  acceptSave();
  ShowBuildTools();
  BuildModeModel& plan = *city.root->BuildModeModel;
  // The tools are open, but for roads. The places offered for homes must stay unmarked until the
  // target is the home zone.
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ROAD, ZoneType::ROAD});
  city.stage.frames(30);
  EXPECT_FALSE(isHintShown(city, "show_home")) << "the player would lay roads there";
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::HOME});
  for (const int32_t x : {-8, -5}) {
    city.stage.frames(30);
    // Checked before each home is planned: after the one at -8 the place at -5 is still free, so
    // the gesture must stay. Only when both are planned does it go.
    EXPECT_TRUE(isHintShown(city, "show_home")) << x;
    plan.Set({x, -1}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  }
  city.stage.frames(30);
  EXPECT_FALSE(isHintShown(city, "show_home"));
}

TEST_F(Hints, WhileTheToolsAreOpenOnlyTheHintedTilesCanBePlanned) {
  auto& quest = *kit::editable<ProtoQuest>(db, QuestHelper::GetQuest(blob, db)->id);
  // std::exchange puts in the two test tiles and returns the quest's own hints, which the last
  // line puts back because the definition itself has been edited.
  const auto originalHints = std::exchange(quest.MakeZoneHints, {{-6, 3, ""}, {-5, 3, ""}});
  // An empty screen with the name of the build tools is enough to make the hints believe that the
  // tools are open.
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
  // Returns whether the plan has accepted the road, which shows from outside if the tile was
  // enabled.
  const auto lay = [&](int32_t x, int32_t z) {
    plan.Set({x, z}, std::make_shared<TileData>("BuildingRoad_0", 0));
    return plan.AnyChanges({x, z});
  };
  EXPECT_FALSE(lay(-3, 3));
  // The override lets the same tile through that was just refused. It must be taken back and the
  // hints set anew, or the checks below would pass for any tile.
  QuestHints::Instance()->ForceAllowInput(true);
  EXPECT_TRUE(lay(-3, 3));
  QuestHints::Instance()->ForceAllowInput(false);
  QuestHints::Instance()->SetHints();
  EXPECT_TRUE(lay(-6, 3));
  // The hints react while the event is raised, so the next line can look without running a frame.
  plan.TilesChanged.raise();
  EXPECT_FALSE(hints.EnabledTiles()->contains(TileCoordinates::Index(-6, 3))) << "this tile is done";
  EXPECT_TRUE(lay(-5, 3));
  // The only hinted tile is now one that cannot be built on. The result must be no value, not an
  // empty set: an empty set would forbid every tile and trap the player in the lesson.
  quest.MakeZoneHints = {{-5, 2, ""}};
  plan.TilesChanged.raise();
  EXPECT_FALSE(hints.EnabledTiles()) << "the tile is already taken, and the player must be able to continue";
  city.root->BuildModeModel->BuildMode.SetValue(BuildModeType::NONE);
  tools->Exit();
  city.stage.frames(2);
  EXPECT_FALSE(hints.EnabledTiles()) << "outside the tools all tiles are enabled";
  quest.MakeZoneHints = originalHints;
}

TEST_F(Hints, ALessonSaysWhereToTapAfterATapElsewhere) {
  auto& quest = *kit::editable<ProtoQuest>(db, QuestHelper::GetQuest(blob, db)->id);
  const auto originalHints = std::exchange(quest.MakeZoneHints, {{-6, 3, ""}, {-5, 3, ""}});
  city.skipDialogs();
  city.root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ROAD});
  ShowBuildTools();
  // The tap must come after the limit is in force, or it would simply plan a road on (-3, 3).
  until([&] { return QuestHints::Instance()->EnabledTiles().has_value(); });
  city.root->GameboardInputSystem->PointerClicked({-3, 3});
  city.stage.frames(2);
  EXPECT_TRUE(Flyoff::IsShowing("PlaceRinged"));
  EXPECT_FALSE(city.root->BuildModeModel->AnyChanges({-3, 3}));

  card.SetState(State::OFFSCREEN);  // it arrives after the tool has been taken
  QuestHints::Instance()->SetHints();
  city.root->GameboardInputSystem->PointerClicked({-6, 3});
  city.stage.frames(30);
  // The apply button is pale while its NoPlan part is active.
  const auto isPale = [&] { return city.find("Tools")->find("Apply")->find("NoPlan")->active(); };
  // One hinted tile is planned and one is missing, but with the card away the lesson does not hold
  // the player back. Once the card is open, the same plan makes the button pale.
  EXPECT_FALSE(isPale());
  card.SetState(State::OPEN);
  QuestHints::Instance()->SetHints();
  until(isPale);  // the lesson has one more tile
  city.root->GameboardInputSystem->PointerClicked({-3, 3});
  city.stage.frames(2);
  // The second tap elsewhere, now that one tile is planned, gets a different text from the first.
  EXPECT_TRUE(Flyoff::IsShowing("PlaceRingedToo"));
  quest.MakeZoneHints = originalHints;
}

}  // namespace
}  // namespace game
