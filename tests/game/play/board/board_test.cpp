// The camera, and who gets a tap on the city.
#include "game/play/board/gameboard_input_system.h"

#include <gtest/gtest.h>

#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/city/agents/car.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/loot.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/play/board/city_hand.h"
#include "game/play/board/into_view.h"
#include "game/play/board/view_clearer.h"
#include "game/play/city/city_life.h"
#include "game/play/markers/screen_box.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/city_covered.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/modify_city.h"
#include "game/ui/context/free_room.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/screens/simple_dialog.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/i_building_action.h"
#include "game/view/buildings/placement_animation.h"
#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/life/blips.h"
#include "game/view/life/bounce.h"
#include "tests/game/play/play.h"
#include "tests/kit/screens/empty_screen.h"

namespace game {
namespace {

// Plays the running game with simulated fingers and frames, then reads the models, the camera and
// the open screens to see who received a touch and where the view went. Many cases first jump to a
// later quest or lift the tutorial's hold on the camera. Tiles are turned into screen positions
// with the view of that moment, so a position has to be taken again once the camera has moved.
// Frames must run between an input and its result, because movements and screens take time. The
// component here claims a tap by returning true and records the tile, so a test can tell who
// answered.
struct OwnAnswer final : engine::Component, IBuildingAction {
  int startCount = 0;
  std::vector<TileCoordinates> tappedTiles;
  void StartForGameboard() override { ++startCount; }
  bool HandleTap(TileCoordinates tile) override {
    tappedTiles.push_back(tile);
    return true;
  }
};

// The same drag is tried before and after the "camera" flag is set. In between, a tap on a house
// shows that the lock stops the player's drags but not movements started by the game.
TEST_F(Play, TheFirstQuestUnlocksTheCamera) {
  const GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  // The 60 frames after the drag let a camera that merely gave way return, so the result is the
  // lasting shift and not the one under the finger.
  const auto dragged = [&] {
    const glm::vec2 before = camera.FocusPoint.Value(), middle = glm::vec2(engine::screenSize()) / 2.0f;
    fingers.drag(middle, middle * 0.4f, 12);
    stage.frames(60);
    return glm::distance(camera.FocusPoint.Value(), before);
  };
  const glm::vec2 begins = camera.FocusPoint.Value();
  EXPECT_EQ(dragged(), 0);
  fingers.tap(at(-8, -2));
  stage.frames(60);
  EXPECT_GT(glm::distance(camera.FocusPoint.Value(), begins), 1) << "the game may still move the camera to a house";
  ASSERT_TRUE(ToDoList::Instance().Controller()) << "the tap opens the house";
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(90);
  // The start is compared with a small tolerance here, as the camera has really travelled and come
  // back, while the refused drag above must leave exactly 0.
  EXPECT_LT(glm::distance(camera.FocusPoint.Value(), begins), 0.01f) << "but the camera returns from there";
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  EXPECT_GT(dragged(), 0.5f);
}

TEST_F(Play, ACameraThatIsHeldGivesWayALittleAndComesBack) {
  const glm::vec2 middle = glm::vec2(engine::screenSize()) / 2.0f, rests = at(-8, -2);
  // Measures in pixels how far the picture has slipped: the tile is projected anew at each call
  // and compared with where it stood at rest.
  const auto pulled = [&] { return glm::distance(at(-8, -2), rests); };
  fingers.down(middle);
  stage.frame();
  // Ten steps of 30 pixels with a frame after each, like a real finger. It ends 300 pixels away,
  // so the upper limit of 150 below means that the board follows by less than half of the way.
  for (float distance = 30; distance <= 300; distance += 30) {
    fingers.move(middle + glm::vec2(distance, 0));
    stage.frame();
  }
  EXPECT_GT(pulled(), 5);
  EXPECT_LT(pulled(), 150) << "the board resists instead of following the finger";
  fingers.up(middle + glm::vec2(300, 0));
  stage.frames(90);
  EXPECT_LT(pulled(), 0.1f);

  // Both fingers land on the same point and the second one alone moves, so their middle travels
  // 150 pixels while the gap between them grows from 0 to 300.
  for (const int finger : {0, 1}) fingers.down(middle, finger);
  stage.frame();
  fingers.move(middle + glm::vec2(0, 300), 1);
  stage.frame();
  EXPECT_GT(pulled(), 2) << "two fingers meet the same resistance";
  for (const int finger : {0, 1}) fingers.up(middle, finger);
  stage.frames(90);
  EXPECT_LT(pulled(), 0.1f);
}

// Both helpers are tried on a visit and at home. At home the target of the camera has to change,
// on a visit it has to stay at the place that was set.
TEST_F(Play, TheCameraComesBackToTheTownButNotAtANeighbours) {
  constexpr glm::vec2 kAway(4, -10);
  GameboardModel& board = *root->GameboardModel;
  GameboardCameraSystem& eye = *root->GameboardCameraSystem;
  eye.IsHeldByTutorial = {};
  // The visit shows the player's own data under another id, so the land is the same in both rounds
  // and the difference can only come from the visit.
  board.Visit(sdk::Pid(int64_t{42}), board.Blob(), "0", board.City());
  stage.frames(2);
  for (const bool isVisiting : {true, false}) {
    if (!isVisiting) board.EndVisit();
    for (const auto bring : {BringTownIntoView, FillViewWithTown}) {
      // Set again for each helper, because at home the helper before it has moved the target away
      // from this place.
      eye.LookAtMe(kAway, 0.1f);
      stage.frames(30);
      bring(*root);
      // The target is compared and not the present focus point, so no frames are needed for the
      // movement itself.
      EXPECT_EQ(eye.FocusTarget() == kAway, isVisiting);
    }
  }
}

// Wherever the city is dragged, and from any height: a third of the view below the counters is land.
TEST_F(Play, TheCameraCannotLoseSightOfTheLand) {
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  const auto& controller = *camera->object().get<GameboardCameraController>();
  const glm::vec2 size(engine::screenSize()), middle = size / 2.0f;
  for (const float zoom : {0.4f, 0.76f, 1.0f}) {
    root->GameboardCameraSystem->Zoom.SetValue(zoom);
    for (const glm::vec2 direction : {glm::vec2(1, 0), {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}}) {
      start.skipDialogs();
      // Repeated strokes in one direction push the camera against its border. With direction (1,
      // 0) on a screen 1080 wide, each stroke goes from x = 216 to x = 864.
      for (int i = 0; i < 8; ++i)
        fingers.drag(middle - direction * middle * 0.6f, middle + direction * middle * 0.6f, 12);
      stage.frames(60);
      int land = 0, all = 0;
      for (float x = 0.05f; x < 1; x += 0.1f) {
        // The count is raised in the loop header so that a point that meets no ground, and leaves
        // the body early, still counts as a point without land.
        for (float y = 0.05f; y < 0.75f; y += 0.1f, ++all) {
          const auto ground = controller.GroundAt(size * glm::vec2(x, y));
          if (!ground) continue;
          // Rounding down matters west and south of the origin: a ground position of -0.3 lies on
          // tile -1, while the cast alone would make it 0. The z of the world is the y of a tile.
          const TileCoordinates tile(static_cast<int32_t>(std::floor(ground->x)),
                                     static_cast<int32_t>(std::floor(ground->z)));
          land += root->GameboardModel->Get(tile) && root->LandSubdivisionSystem->IsUnlocked(tile.index);
        }
      }
      // Whole percent, rounded down: 21 of 70 points give 30 and fail, 22 of 70 give 31 and pass.
      EXPECT_GT(land * 100 / all, 30) << zoom << " " << direction.x << " " << direction.y;
    }
  }
}

TEST_F(Play, WhatRisesAtTheEdgeOfThePictureIsBroughtIntoIt) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  const TileCoordinates shop(-8, -2);
  constexpr float kRoof = 1.5f;
  // The box reaches from the ground up to the roof height, so a building whose roof alone is cut
  // off does not fit.
  const auto fits = [&] { return FreeRoom::VisibleShare(ScreenBoxOf(*root->GameboardModel, shop, kRoof)) >= 1; };
  // Asks for the building to be brought into view and tells whether the camera went anywhere. The
  // exact comparison works because a camera that is left alone keeps the very same value.
  const auto moves = [&] {
    const glm::vec2 rests = camera.FocusPoint.Value();
    BringIntoView(*root, shop, kRoof);
    stage.frames(90);
    return camera.FocusPoint.Value() != rests;
  };
  struct Case {
    glm::vec2 aside;
    bool isCut;  // else it is far below the counters, or off the screen: the player looks at something else
  };
  // The offsets are added to the shop's tile to get the place the camera looks at. At 2.5 tiles
  // aside the shop is cut by the edge and must be fetched, at 3.5 or 6 it must be left alone.
  for (const auto& [aside, isCut] :
       {Case{{2.5f, -2.5f}, true}, {{-2.5f, 2.5f}, true}, {{-6, -6}, false}, {{-3.5f, 3.5f}, false}}) {
    start.skipDialogs();
    camera.LookAtMe(glm::vec2(shop.x, shop.y) + aside, 0.1f);
    stage.frames(30);
    // Without this the rest would prove nothing, since a building that already fits gives no
    // reason to move.
    ASSERT_FALSE(fits());
    {
      // The hold ends with this block, so the same request is refused while the city is covered
      // and is then tried again with the city open.
      const base::Hold dialog = CityCoverHolds().take();
      EXPECT_FALSE(moves()) << "the player reads a dialog";
    }
    EXPECT_EQ(moves(), isCut) << aside.x;
    EXPECT_EQ(fits(), isCut) << aside.x;
    EXPECT_FALSE(moves()) << "it is already visible, or the player is looking elsewhere";
  }
}

// A new player cannot move the camera yet.
TEST_F(Play, AllTilesOfALessonAreBroughtIntoThePicture) {
  // The tutorial's hold stays in force here, so the movement tested is one that the game makes for
  // a player who cannot drag.
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  const TileCoordinates tiles[] = {{-8, -2}, {-5, 2}, {-4, -1}};
  for (const TileCoordinates first : tiles) {
    SCOPED_TRACE(first.x);
    start.skipDialogs();
    // Three times the tile's own coordinates, for example (-24, -6) for (-8, -2), asks for a view
    // far off the lesson and makes each round start from another side.
    camera.LookAtMe(glm::vec2(first.x, first.y) * 3.0f, 0.1f);
    stage.frames(30);
    root->BuildModeModel->EnabledTiles.emplace();
    for (const TileCoordinates tile : tiles) root->BuildModeModel->EnabledTiles->add(tile.index);
    BringLessonIntoView(*root);
    // The limit on tiles is lifted before the frames run, so the target must have been fixed by
    // the call itself and the camera must finish its way without the set.
    root->BuildModeModel->EnabledTiles.reset();
    stage.frames(90);
    for (const TileCoordinates tile : tiles) {
      // The position as a share of the screen: 0 and 1 are the edges, so all tiles must keep a
      // margin of a twentieth on both axes.
      const glm::vec2 share = at(tile.x, tile.y) / glm::vec2(engine::screenSize());
      EXPECT_GT(std::min(share.x, share.y), 0.05f) << tile.x;
      EXPECT_LT(std::max(share.x, share.y), 0.95f) << tile.x;
    }
  }
}

TEST_F(Play, AStreetGoesOnFromTheEdgeOfTheScreen) {
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  root->LocalPlayerInfo->Blob.CompletedQuest.SetValue("Quest012");  // the first road has been built
  stage.frames(120);
  tapButton("Build");
  tapButton("Tools/Road");
  // A drag that begins on this tile with the road tool must do two things at once: move the camera
  // when the finger nears the edge, and plan tiles on the way. The next check covers the planning.
  EXPECT_GT(cameraShiftWhileDragging({-4, 1}), 0.2f);
  EXPECT_GT(root->BuildModeModel->GetPlanningCount(), 0);
  // A drag that plans must give the camera back when it ends, otherwise the player could no longer
  // move the board.
  EXPECT_EQ(CameraLockSystem::Instance().State.Value(), CameraLockSystem::LockState::FREE)
      << "the board can be moved again";
}

TEST_F(Play, ATapOnATipPlansNoRoadBehindIt) {
  root->LocalPlayerInfo->Blob.CompletedQuest.SetValue("Quest012");
  stage.frames(120);
  tapButton("Build");
  tapButton("Tools/Road");
  int presses = 0;
  // Counts the presses that get through to the board. The subscription has to stay in a variable
  // for as long as the presses are to be counted.
  const base::Subscription pressed = root->GameboardInputSystem->OnPressed.on([&] { ++presses; });
  tapButton("Tip");
  EXPECT_EQ(presses, 0);
  // Tries a second kind of bubble, hung on the tool bar, since the tip above is a button of the
  // panel and this one is made by the tooltip code.
  Tooltip::Show(*start.find("Tools"), {0, 400, 0}, "", "", "StorageEmpty");
  tapButton(Tooltip::Shown()->name() + "/Bubble");
  EXPECT_EQ(presses, 0);
  EXPECT_EQ(root->BuildModeModel->GetPlanningCount(), 0);
}

TEST_F(Play, AHouseIsCarriedOnFromTheEdgeOfTheScreen) {
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  root->LocalPlayerInfo->Blob.CompletedQuest.SetValue("Quest012");  // from then on buildings can be lifted
  stage.frames(120);
  // Uses the same drag as the street test, but with no tool open and from a tile with a house, so
  // the shift has to come from carrying the building.
  EXPECT_GT(cameraShiftWhileDragging({-8, -2}), 0.2f);
}

TEST_F(Play, WithClearADoubleClickTakesOneTowerAndLaterTapsTakeWhatTheyShow) {
  root->LocalPlayerInfo->Blob.Flags.Set("MaxCaps", 100);
  start.startAt("Quest015");
  // The plots are copied first so that no loop runs over the model's own set of free plots while
  // buildings are being placed on them.
  std::vector<int32_t> plots;
  for (const int32_t plot : root->GameboardModel->empty) {
    if (root->LandSubdivisionSystem->IsUnlocked(plot)) plots.push_back(plot);
  }
  for (const int32_t plot : plots) start.place(TileCoordinates(plot), "BuildingOffice_3");
  stage.frames(100, 0.1);
  // Closing one dialog can let the next one open, hence the long wait inside the loop. It ends
  // when no controller is left.
  while (GameController* dialog = ToDoList::Instance().Controller()) {  // about the grown town
    dialog->OnBackButton();
    stage.frames(100, 0.1);
  }
  ShowBuildTools({BuildModeType::ERASE, ZoneType::EMPTY});
  root->GameboardCameraSystem->LookAtMe({-4, 1}, 0.1f);
  stage.frames(60);
  // A fixed point a little below the middle of the screen. What stands there changes as towers in
  // front are taken away, and that is what the taps below rely on.
  const glm::vec2 wall = glm::vec2(engine::screenSize()) * glm::vec2(0.5f, 0.45f);
  // Two quick taps 14 pixels apart are one double click. The comma keeps the wait of 6 frames
  // inside the loop, so the second tap comes after the first one has taken effect, yet soon enough
  // to belong to it.
  for (const float slip : {0.0f, 14.0f}) fingers.tap(wall + glm::vec2(0, slip)), stage.frames(6);
  EXPECT_EQ(root->BuildModeModel->GetPlanningCount(), 1) << "the building behind it has only just come into sight";
  // The pause and the drag separate the next tap from the double click. Each round must add
  // exactly one building, from 1 to 2 to 3, so the drag itself may plan nothing.
  for (const int32_t plannedCount : {2, 3}) {
    stage.frames(30);
    fingers.drag(wall, wall + glm::vec2(300, 0), 12);
    stage.frames(60);
    fingers.tap(wall);
    EXPECT_EQ(root->BuildModeModel->GetPlanningCount(), plannedCount);
  }
}

// From far away, they are nearer to each other than the clicks of a double click may be; near the ground, one plot is
// wider than that.
TEST_F(Play, QuickTapsOnNeighbouringPlotsAllPlanAndADoubleClickPlansOnce) {
  start.startAt("Quest007");
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  ShowBuildTools({BuildModeType::ROAD, ZoneType::ROAD});
  stage.frames(60);
  // A share of -0.3 goes beyond the first position and 0.3 towards the second. With the plots at x
  // = 100 and x = 140 the taps land at 88 and 112, both on the first plot.
  for (const float aside : {-0.3f, 0.3f}) fingers.tap(glm::mix(at(-5, 0), at(-4, 0), aside));
  // A tap on a planned plot takes the plan back, so this holds only if the two quick taps counted
  // as one.
  EXPECT_TRUE(root->BuildModeModel->AnyChanges(TileCoordinates(-5, 0)));
  stage.frames(60);
  // After a pause the tap counts by itself again and undoes the plan, which also leaves the plot
  // free for the second half of the test.
  fingers.tap(at(-5, 0));
  EXPECT_FALSE(root->BuildModeModel->AnyChanges(TileCoordinates(-5, 0)));
  // A tiny screen has the effect of a view from far away: neighbouring plots come so close
  // together that distance alone cannot tell a double click from taps on two plots.
  engine::setScreenSize({144, 256});
  stage.frames(60);
  const std::vector<TileCoordinates> plots{{-4, 0}, {-5, -1}, {-5, 0}};
  ASSERT_LT(glm::distance(at(-5, 0), at(-4, 0)), 16);
  for (const TileCoordinates plot : plots) fingers.tap(at(plot.x, plot.y));
  // Together with the last tap of the loop above, this plot gets three quick taps in a row and
  // must still end up planned, while its neighbours keep their plans.
  for (int taps = 0; taps < 2; ++taps) fingers.tap(at(-5, 0));
  for (const TileCoordinates plot : plots) EXPECT_TRUE(root->BuildModeModel->AnyChanges(plot)) << plot.x;
}

TEST_F(Play, ABuildingSiteAnswersATap) {
  start.startAt("Quest012");
  start.place({-5, 0}, "BuildingPostOffice", 36000);
  stage.frames(60);
  fingers.tap(at(-5, 0));
  // The message may take some frames to appear, so the test waits for it and does not look at
  // once.
  start.until([] { return Flyoff::IsShowing("BuiltInHours"); });
}

TEST_F(Play, AHouseOpensThoughItsCoinsDoNotFitIntoThePurse) {
  start.startAt("Quest012");
  // Fills the purse first, so that the 50 coins put on the house in the next step find no room.
  // The tap then has nothing to collect and must open the card.
  root->GameboardModel->AddCurrency("Coin", 1'000'000);
  root->GameboardModel->GetTapToCollectObservable(TileCoordinates(-8, -2).index).Set("Coin", 50);
  stage.frames(60);
  fingers.tap(at(-8, -2));
  start.until([&] { return root->GameboardInputSystem->IsInspecting(); });
}

TEST_F(Play, ATapOnTheSeaClosesTheCardOfABuilding) {
  root->GameboardInputSystem->Inspect({-8, -2});
  stage.frames(70);
  ASSERT_TRUE(root->GameboardInputSystem->IsInspecting());
  // Places the camera object itself and leaves the focus point alone. From a height of 9 and with
  // a pitch of 89 degrees it looks almost straight down at x = -40, far from the tiles of the
  // town.
  camera->transform().setPosition({-40, 9, 0});
  camera->transform().setEuler({89, 0, 0});
  fingers.tap(glm::vec2(engine::screenSize()) * glm::vec2(0.1f, 0.7f));
  start.until([&] { return !root->GameboardInputSystem->IsInspecting(); });
}

TEST_F(Play, ANeighboursHouseCannotBeLifted) {
  start.startAt("Quest007");  // the player's own can
  GameboardModel& board = *root->GameboardModel;
  // The visited city is a copy of the player's own, so the same tile holds the same house and
  // ownership is all that differs.
  board.Visit(sdk::Pid(int64_t{42}), board.Blob(), "0", board.City());
  stage.frames(60);
  fingers.down(at(-5, 2));
  // Holding a finger for 60 frames on this tile lifts the house in the player's own city at this
  // quest, as the test about an ended touch shows, so the wait is long enough for the refusal to
  // mean something.
  stage.frames(60);
  EXPECT_FALSE(MergeHandleViewModel::Active());
  fingers.up(at(-5, 2));
}

// A call comes in.
TEST_F(Play, AHouseGoesBackWhenThePhoneEndsTheTouch) {
  constexpr TileCoordinates kHome(-5, 2), kFree(-5, -1);
  start.startAt("Quest007");                          // it can be lifted
  const base::Hold dialog = CityCoverHolds().take();  // pauses automatic collection
  root->GameboardModel->GetTapToCollectObservable(kHome.index).Set("Coin", 12);
  stage.frames(30);
  bool givesCoins = false;
  // The sound is taken as the sign that the coins were collected. The |= keeps the answer true
  // when other sounds follow.
  const auto subscription =
      AudioRaised().on([&](const AudioRequest& sound) { givesCoins |= sound.id == "BuildingCoinTap"; });
  fingers.down(at(kHome.x, kHome.y));
  stage.frames(60);
  ASSERT_TRUE(MergeHandleViewModel::Active());
  EXPECT_TRUE(givesCoins) << "the coins on its roof must not be lost";
  fingers.move(at(kFree.x, kFree.y));
  stage.frame();
  // Posted straight to the input because lifting the finger would be a normal drop. A cancelled
  // touch ends at the free plot as well, but must not place the house there.
  engine::input().post({.kind = engine::InputEvent::Kind::TouchCancel, .position = at(kFree.x, kFree.y)});
  stage.frames(120);
  // Both plots are checked: the house must stand where it was, and no second one may be left where
  // the finger ended.
  EXPECT_EQ(buildingAt(kHome.x, kHome.y), "BuildingHomeBasic_0");
  EXPECT_EQ(buildingAt(kFree.x, kFree.y), "BuildingEmpty");
}

// From near or from low, the ground that is seen behind a roof is many tiles away.
TEST_F(Play, AHouseIsCarriedToTheSamePlaceFromEveryView) {
  // The twin gets the same building as the home and so is a target for merging, while the third
  // tile stays empty. Both kinds of target have to be found from each view.
  constexpr TileCoordinates kHome(-5, 0), kTwin(-7, 0), kFree(-4, -1);
  start.startAt("Quest007");  // it can be lifted
  for (const TileCoordinates tile : {kHome, kTwin}) start.place(tile, "BuildingHomeBasic_0");
  GameboardCameraSystem& view = *root->GameboardCameraSystem;
  view.IsHeldByTutorial = {};
  struct Case {
    const char* what;
    float zoom, pitch;
  };
  // An upright and a wide window, since the shape changes how far behind a roof the ground
  // appears.
  for (const glm::ivec2 window : {glm::ivec2(1080, 1920), glm::ivec2(1280, 778)}) {
    engine::setScreenSize(window);
    for (const Case& test : {Case{"usual", 0.76f, 31}, Case{"near", 1, 15}, Case{"low", 0.76f, 12}}) {
      view.Zoom.SetValue(test.zoom);
      view.Pitch.SetValue(test.pitch);
      for (const float height : {0.1f, 0.6f}) {
        for (const TileCoordinates target : {kTwin, kFree}) {
          SCOPED_TRACE(std::string(test.what) + " in a window " + std::to_string(window.x) + " wide, held at " +
                       std::to_string(height) + ", to " + std::to_string(target.x));
          start.skipDialogs();
          view.LookAtMe({-5.5f, 0.5f}, 0.1f);
          stage.frames(30);
          // The middle of a tile, raised to where the finger touches the house. For the home tile
          // and a height of 0.6 the point is (-4.5, 0.6, 0.5).
          const glm::vec3 above(0.5f, height, 0.5f);
          const glm::vec2 from(camera->worldToScreen(glm::vec3(kHome.x, 0, kHome.y) + above)),
              to(camera->worldToScreen(glm::vec3(target.x, 0, target.y) + above));
          fingers.down(from);
          // The finger must rest until the house is lifted. If it moved earlier, the drag could be
          // meant for the board.
          start.until([] { return MergeHandleViewModel::Active() != nullptr; });
          // Six steps with a frame after each; the last share is exactly 1, so the finger ends on
          // the point that was computed for the target.
          for (int step = 1; step <= 6; ++step) {
            fingers.move(glm::mix(from, to, static_cast<float>(step) / 6));
            stage.frame();
          }
          EXPECT_EQ(MergeHandleViewModel::Active()->Held().Target(), target);
          stage.frames(20);
          const glm::vec3 house = MergeHandleViewModel::Active()->transform().position();
          // Compares the house on the screen with the ground right beneath it. The difference is
          // how high it seems to hover, and may be at most a tenth of the window: 192 pixels of
          // 1920, or 77.8 of 778.
          const float floatsPixels = camera->worldToScreen(house).y - camera->worldToScreen({house.x, 0, house.z}).y;
          EXPECT_LT(floatsPixels, 0.1f * static_cast<float>(window.y)) << "it floats beside the finger";
          // The back button cancels before the finger lifts, so the release does not drop the
          // house and the next round finds the same board.
          ToDoList::Instance().Controller()->OnBackButton();
          fingers.up(to);
          start.until([] { return !ToDoList::Busy(); });
        }
      }
    }
  }
}

// Near the ground, a finger on a wall is far above the land behind it.
TEST_F(Play, AHouseGoesToTheMatchingOneUnderTheFingerAndNotBehindIt) {
  constexpr TileCoordinates kHome(-5, 0), kTwin(-5, 1);
  start.startAt("Quest007");  // it can be lifted
  for (const TileCoordinates tile : {kHome, kTwin}) start.place(tile, "BuildingHomeBasic_0");
  GameboardCameraSystem& view = *root->GameboardCameraSystem;
  view.IsHeldByTutorial = {};
  engine::setScreenSize({1280, 778});
  view.Zoom.SetValue(1);
  view.Pitch.SetValue(12);
  view.LookAtMe({-4.5f, 0.5f}, 0.1f);
  stage.frames(30);
  // The finger starts low in the home tile, at a height of 0.1, and ends on the twin's wall at
  // 0.4. In this flat view the ray through that wall meets the ground well behind the twin.
  const glm::vec2 doorstep(camera->worldToScreen({kHome.x + 0.5f, 0.1f, kHome.y + 0.5f})),
      wall(camera->worldToScreen({kTwin.x + 0.5f, 0.4f, kTwin.y + 0.5f}));
  fingers.down(doorstep);
  start.until([] { return MergeHandleViewModel::Active() != nullptr; });
  for (const float share : {0.25f, 0.5f, 0.75f, 1.0f}) {
    fingers.move(glm::mix(doorstep, wall, share));
    stage.frame();
  }
  // The tile of the building under the finger must win over the tile of the ground that the same
  // ray reaches further back.
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().Target(), kTwin);
}

// Without a graphics chip, a frame takes a tenth of a second.
TEST_F(Play, OnASlowDeviceATapStaysATapAndAHeldHouseStaysInTheHand) {
  constexpr TileCoordinates kHome(-5, 2);
  constexpr double kFrameSeconds = 0.1;
  start.startAt("Quest007");  // it can be lifted
  const glm::vec2 from = at(kHome.x, kHome.y);
  fingers.down(from);
  // Two long frames keep the finger down for 0.2 seconds, which must still count as a tap and open
  // the card without lifting the house.
  stage.frames(2, kFrameSeconds);
  fingers.up(from);
  stage.frame(kFrameSeconds);
  EXPECT_FALSE(MergeHandleViewModel::Active());
  EXPECT_TRUE(root->GameboardInputSystem->IsInspecting());
  ToDoList::Instance().Controller()->OnBackButton();
  start.until([] { return !ToDoList::Busy(); });

  // Lets the view come to rest after the card has closed. The position of the house is then asked
  // for again, because the first one may no longer be right.
  stage.frames(60);
  // The step is the way on the screen from this tile to its neighbour in x, so adding it to the
  // finger's position means one tile further.
  const glm::vec2 settled = at(kHome.x, kHome.y), step = at(kHome.x + 1, kHome.y) - settled;
  fingers.down(settled);
  stage.frame(kFrameSeconds);
  fingers.move(settled + glm::vec2(8, 0));  // the hand settles
  // With the frame before the small movement this allows at most six frames, or 0.6 seconds, for
  // the lift. The loop stops as soon as the house is in the hand.
  for (int frame = 0; frame < 5 && !MergeHandleViewModel::Active(); ++frame) stage.frame(kFrameSeconds);
  ASSERT_TRUE(MergeHandleViewModel::Active());
  fingers.move(settled + step);  // before the next frame
  stage.frames(2, kFrameSeconds);
  // The finger jumped a whole tile between two frames. The house must have followed it and not
  // been dropped because of the sudden distance.
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().Target(), kHome + TileCoordinates(1, 0));
  fingers.up(settled + step);
}

// Large buildings are mostly touched at their roof, far from the middle of their ground.
TEST_F(Play, ALandmarkInTheHandIsCarriedOnByATouchOnItsRoof) {
  constexpr TileCoordinates kFirst(-5, 0), kSecond(-4, 0), kFree(-5, -1);
  start.startAt("Quest007");  // it can be lifted
  // The landmark covers two tiles: the first holds the building, the second a reference to it.
  // Both go into one transaction so that the city never holds just one half.
  root->CitySim->Commit(std::make_shared<ModifyCity>(
      root->GameboardModel->CityId.Value(),
      std::vector<ModifyCityAction>{
          {kFirst.x, kFirst.y, std::make_shared<TileData>("BuildingLibrary", 0)},
          {kSecond.x, kSecond.y, std::make_shared<TileData>("BuildingLibrary", TileReference::X)}}));
  start.skipDialogs();
  // Holding and letting go without a movement leaves the building lifted, so the handle is still
  // active when the second touch begins.
  fingers.down(at(kFirst.x, kFirst.y));
  stage.frames(60);
  fingers.up(at(kFirst.x, kFirst.y));
  stage.frames(60);
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  ASSERT_TRUE(handle);
  const glm::vec3 ahead = camera->transform().forward();
  // Takes the signs of the view direction to find the corner farthest from the camera. Looking
  // towards positive x and negative z gives (0.9, 0.9, -0.4).
  const glm::vec3 corner(std::copysign(0.9f, ahead.x), 0.9f, std::copysign(0.4f, ahead.z));
  const glm::vec2 roof(camera->worldToScreen(handle->transform().position() + corner));
  // The drag is as long on the screen as the way between the two tiles and starts at the roof. The
  // building must move by that way and not jump to the tile under the finger.
  fingers.drag(roof, roof + at(kFree.x, kFree.y) - at(kFirst.x, kFirst.y), 12);
  stage.frames(120);
  EXPECT_EQ(buildingAt(kFree.x, kFree.y), "BuildingLibrary");
}

TEST_F(Play, TheBoardFollowsOnlyADeliberateDrag) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  const TileCoordinates shop(-8, -2);
  camera.LookAtMe({shop.x, shop.y}, 0.1f);
  stage.frames(30);
  const glm::vec2 pressed = at(shop.x, shop.y);
  fingers.down(pressed);
  stage.frame();
  // Moves the finger to a distance from where it went down and returns how far the shop has moved
  // on the screen, so a result equal to the argument means that the board sticks to the finger.
  const auto follows = [&](float pixels) {
    fingers.move(pressed + glm::vec2(pixels, 0));
    stage.frame();
    return at(shop.x, shop.y).x - pressed.x;
  };
  // At 10 pixels the board goes along by about 4, so that a tap hardly shakes the picture. By 60
  // pixels it has caught up with the finger.
  EXPECT_NEAR(follows(10), 3.9f, 0.3f) << "a short movement may just be a trembling finger";
  EXPECT_NEAR(follows(60), 60, 0.5f);
  // Goes on to 390 pixels in steps of 30, one per frame, so the finger is still fast when it lifts
  // there. The glide that is checked next needs that speed.
  for (float distance = 90; distance < 400; distance += 30) follows(distance);
  const glm::vec2 left = camera.FocusPoint.Value();
  fingers.up(pressed + glm::vec2(390, 0));
  stage.frames(40);
  EXPECT_GT(glm::distance(camera.FocusPoint.Value(), left), 0.2f) << "the board keeps gliding";
  EXPECT_FALSE(root->GameboardInputSystem->IsInspecting()) << "the player did not tap the shop under the finger";
  const glm::vec2 rests = camera.FocusPoint.Value();
  // Ten more frames without any change show that the glide has come to an end and does not creep
  // on.
  stage.frames(10);
  EXPECT_EQ(camera.FocusPoint.Value(), rests);
}

// The first click of a double click may be on a button that leads to another place, and then disappears.
TEST_F(Play, ADoubleClickDoesNotStopTheCameraOnItsWay) {
  constexpr glm::vec2 kPlace(-2, 4);
  start.startAt("Quest007");
  start.skipDialogs();
  GameboardCameraSystem& view = *root->GameboardCameraSystem;
  view.IsHeldByTutorial = {};
  const glm::vec2 button = glm::vec2(engine::screenSize()) / 2.0f;
  fingers.tap(button);
  root->InputSystem->ForgetClick();
  view.LookAtMe(kPlace, 0.6f);
  // The second tap has to fall while the camera is still on its way, so just a few frames pass
  // here and the full wait follows after the tap.
  stage.frames(6);
  fingers.tap(button);
  stage.frames(60);
  // Arriving exactly at the place shows that the tap did not end the movement halfway.
  EXPECT_LT(glm::distance(view.FocusPoint.Value(), kPlace), 0.01f);
}

TEST_F(Play, WhenOneOfTwoFingersLiftsTheOtherOneContinues) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  const glm::vec2 middle = glm::vec2(engine::screenSize()) / 2.0f;
  struct Case {
    const char* what;
    float from, to;  // half the distance between the fingers
  };
  for (const Case& test : {Case{"apart", 100, 200}, Case{"far apart", 50, 500}, Case{"together", 400, 60}}) {
    for (const int first : {0, 1}) {
      SCOPED_TRACE(std::string(test.what) + ", finger " + std::to_string(first) + " lifts first");
      start.skipDialogs();
      // Finger 0 is on the left and finger 1 on the right of the middle. With a distance of 100
      // they are 200 pixels apart.
      const auto positionOf = [&](int finger, float distance) {
        return middle + glm::vec2(finger == 0 ? -distance : distance, 0);
      };
      for (const int finger : {0, 1}) fingers.down(positionOf(finger, test.from), finger);
      stage.frame();
      for (int step = 1; step <= 10; ++step) {
        const float distance = glm::mix(test.from, test.to, static_cast<float>(step) / 10);
        for (const int finger : {0, 1}) fingers.move(positionOf(finger, distance), finger);
        stage.frame();
        // Checked at each step, because spreading from 50 to 500 is a tenfold change and could
        // carry the zoom out of its range in the middle of the gesture.
        EXPECT_GE(camera.Zoom.Value(), 0);
        EXPECT_LE(camera.Zoom.Value(), 1);
      }
      fingers.up(positionOf(first, test.to), first);
      stage.frame();
      const int other = 1 - first;
      // Taken after one finger has lifted and a frame has passed, so what is measured is how the
      // board goes on with the remaining finger.
      const glm::vec2 before = at(-8, -2);
      // The remaining finger moves 6 pixels in all. A shift of 20 or more would mean that the
      // board jumped, for instance because the drag was still measured from the middle of both
      // fingers.
      for (int step = 1; step <= 3; ++step) {
        fingers.move(positionOf(other, test.to) + glm::vec2(2.0f * static_cast<float>(step), 0), other);
        stage.frame();
      }
      EXPECT_LT(glm::distance(at(-8, -2), before), 20);
      fingers.up(positionOf(other, test.to), other);
      stage.frames(60);
    }
  }
}

TEST_F(Play, TheWheelBringsWhatThePointerShowsNearer) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  const glm::vec2 size(engine::screenSize());
  for (const TileCoordinates house : {TileCoordinates(-5, 2), TileCoordinates(-1, -1), TileCoordinates(2, 3)}) {
    camera.Zoom.SetValue(0.1f);
    stage.frames(60);
    // Taken once, after the far view has settled, and then kept for all steps, since a real
    // pointer stays in its place while the city grows beneath it.
    const glm::vec2 pointer = at(house.x, house.y);
    for (int step = 0; step < 10; ++step) {
      // The local name hides the fixture's camera, which is the object that carries the
      // controller.
      this->camera->object().need<GameboardCameraController>().OnScroll(pointer, 100);
      stage.frame();
    }
    EXPECT_EQ(camera.Zoom.Value(), 1);
    // Zooming to the middle of the screen would push a house near the edge out of the picture.
    // Here it must end within three tenths of the height from the middle.
    EXPECT_LT(glm::distance(at(house.x, house.y), size / 2.0f), 0.3f * size.y) << house.x;
  }
}

// The game may show a place so far out that the player could not drag there. From there the camera glides back.
TEST_F(Play, ZoomingDoesNotTearTheCameraFromTheBorder) {
  GameboardCameraSystem& system = *root->GameboardCameraSystem;
  system.IsHeldByTutorial = {};
  auto& controller = camera->object().need<GameboardCameraController>();
  const glm::vec2 middle = glm::vec2(engine::screenSize()) / 2.0f, border(9, -9);
  // The finger moves by a hundredth of a pixel only. Such a gesture asks for next to nothing, so a
  // large jump of the camera can only come from the limit being applied at once.
  const engine::PointerEvent twist{.position = {0.01f, 300}, .pressPosition = {0, 300}};
  // The gesture has to be opened before the twist is reported, as it would be with real fingers.
  const auto turn = [&] {
    controller.OnBeginTiltPeek();
    controller.OnTwistPinch(twist);
  };
  const std::pair<const char*, std::function<void()>> gestures[] = {
      {"a twist", turn}, {"the wheel", [&] { controller.OnScroll(middle, 10); }}};
  for (const auto& [gesture, move] : gestures) {
    system.Zoom.SetValue(0.5f);
    system.LookAtMe(border, 0.1f);
    stage.frames(30);
    move();
    stage.frame();
    // Looks one frame after the gesture: by then the camera may have begun to glide back, but by
    // less than 1.5 units.
    EXPECT_LT(glm::distance(system.FocusPoint.Value(), border), 1.5f) << gesture;
  }
}

TEST_F(Play, TheCameraComesNearerAsSoonAsTheWindowIsWide) {
  GameboardCameraSystem& system = *root->GameboardCameraSystem;
  system.Zoom.SetValue(0.6f);
  stage.frames(60);
  const float before = camera->transform().position().y;
  const glm::ivec2 phone = engine::screenSize();
  engine::setScreenSize({1920, 1080});
  stage.frame();
  // A single frame has to be enough, so the new height is taken at once and not approached slowly.
  EXPECT_LT(camera->transform().position().y, 0.7f * before);
  engine::setScreenSize(phone);
  stage.frame();
  // The old window must give the old height again, so that turning back and forth does not make
  // the camera drift.
  EXPECT_FLOAT_EQ(camera->transform().position().y, before);
}

TEST_F(Play, ADragNearTheHorizonDoesNotThrowTheCameraIntoTheHills) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  // These settings know where the focus point may be. They are read from the fixture's camera,
  // which the local name hides.
  const auto* settings = this->camera->object().below<GameboardCameraSettings>();
  camera.Zoom.SetValue(1);
  camera.SetPitch(1);
  stage.frames(30);
  const glm::vec2 size(engine::screenSize());
  for (const float from : {0.98f, 0.75f, 0.6f}) {  // share of the height: sky, last houses, middle of the city
    // The screen's y grows upwards, so the finger starts high in the picture and is pulled down to
    // a tenth of its height.
    glm::vec2 finger = size * glm::vec2(0.5f, from), before = camera.FocusPoint.Value();
    fingers.down(finger);
    for (; finger.y > size.y * 0.1f; finger.y -= 20) {
      fingers.move(finger);
      stage.frame();
      const glm::vec2 now = camera.FocusPoint.Value();
      // The exchange hands out the focus point of the frame before and stores the new one, so the
      // limit applies to the way of one frame and not to the whole drag.
      EXPECT_LT(glm::distance(now, std::exchange(before, now)), 1.5f) << from;
      // Clamping gives the allowed place for this point, so the distance says how far beyond the
      // border the drag has pulled the view.
      EXPECT_LT(glm::distance(now, settings->ClampFocusPoint(now)), 3.1f) << from;
    }
    fingers.up(finger);
    stage.frames(60);
  }
}

TEST_F(Play, ATapOpensOnlyTheHouseThatItMeetsAndMayOpen) {
  const TileCoordinates shop(-8, -2);
  const TileSet onlyShop{shop.index}, onlyOther{TileCoordinates(-8, 2).index};
  const InputLimits::Roots city{InputSystem::Instance().CatchAllObject};
  InputLimits& limits = InputSystem::Instance().Limits;
  // The first tap is the plain case with no limits set: a house that is still being built has no
  // card to open.
  start.place({-5, 0}, "BuildingHomeBasic_0", 3600);
  fingers.tap(at(-5, 0));
  EXPECT_FALSE(root->GameboardInputSystem->IsInspecting()) << "it is still being built";
  struct Case {
    const char* what;
    std::optional<TileSet> tiles;
    const InputLimits::Roots* screen;
    bool isInSky, opensCard;
  };
  // Three reasons why a tap must open nothing, then the case in which the limit names the very
  // tile that is tapped.
  for (const Case& test :
       {Case{"the sky", {}, nullptr, true, false}, Case{"another tile is shown", onlyOther, nullptr, false, false},
        Case{"a button is shown", {}, &city, false, false},
        Case{"this tile is shown", onlyShop, nullptr, false, true}}) {
    start.skipDialogs();
    root->BuildModeModel->EnabledTiles = test.tiles;
    // The limit reads the case of this round through a reference, so it must not outlive the loop
    // and is cleared at the end of the test.
    limits.HintUI = [&] { return test.screen; };
    // Somebody walks in front of the house that is shown, and must not take the tap.
    stage.app->world().first<CityHand>()->AgentTapHandler = [&](const engine::Camera&, glm::vec2) {
      // The passer takes the tap only in the round that should open the card, where the house must
      // win. In the others it declines, so that a closed card is not the passer's doing.
      return test.opensCard;
    };
    const glm::vec2 finger = at(shop.x, shop.y);
    const glm::vec3 angles = camera->transform().localEuler();
    // The finger's position was computed before the camera turns upwards, so the same spot on the
    // screen now points at the sky. The angles are put back after the tap.
    if (test.isInSky) camera->transform().setLocalEuler({-60, 0, 0});
    fingers.tap(finger);
    EXPECT_EQ(root->GameboardInputSystem->IsInspecting(), test.opensCard) << test.what;
    camera->transform().setLocalEuler(angles);
  }
  limits.HintUI = {};
}

TEST_F(Play, ATapCountsWhileTheCameraStillComesDownToTheTown) {
  const auto firstLook = std::make_shared<kit::EmptyScreen>(screens::kFirstLook, GameController::SUPERMAX);
  ToDoList::Instance().Add(firstLook);
  // The tap is made while the first look is still on the list, and the card is awaited after that
  // screen has left, so the tap must not be lost in between.
  fingers.tap(at(-8, -2));
  firstLook->Exit();
  start.until([&] { return root->GameboardInputSystem->IsInspecting(); });
}

TEST_F(Play, BuildingsSignsAndLockedLandMayAnswerTapsThemselves) {
  const TileCoordinates shop(-8, -2), sign(4, 1), meadow(5, 4);
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  const ShownBoard& shown = *root->ShownBoard;
  BoardLook& look = *engine::load<BoardLook>("board/look");
  const auto original = look.EmptyLockedSign;
  // The component goes onto a copy so that the loaded sign itself stays unchanged. The look is
  // pointed back at the original after the refresh has built a sign from the copy.
  look.EmptyLockedSign = engine::copy(*original);
  look.EmptyLockedSign->add<OwnAnswer>();
  root->LandSubdivisionSystem->SubdivisionVisualRefresh.raise(sign);
  stage.frames(2);
  look.EmptyLockedSign = original;
  ASSERT_TRUE(shown.land.SignAt(sign)->get<OwnAnswer>());
  // Exactly one start is expected when the sign is made, so neither none nor a second one from the
  // refresh.
  EXPECT_EQ(shown.land.SignAt(sign)->get<OwnAnswer>()->startCount, 1);
  // One tile for each kind of object that can be tapped: a building, a sign and a piece of locked
  // land.
  for (const auto& [tile, object] : {std::pair{shop, shown.buildings.GetBuilding(shop)},
                                     {sign, shown.land.SignAt(sign)},
                                     {meadow, shown.land.Find(meadow)->object.get()}}) {
    start.skipDialogs();
    root->GameboardCameraSystem->LookAtMe({tile.x, tile.y}, 0.1f);
    stage.frames(30);
    // The sign already carries the component from its model, while the other two get it here.
    auto& answer = object->getOrAdd<OwnAnswer>();
    fingers.tap(at(tile.x, tile.y));
    // The list must hold this tile once and nothing else, so a tap that is reported twice or with
    // a neighbour's tile fails as well.
    EXPECT_EQ(answer.tappedTiles, std::vector{tile});
    EXPECT_FALSE(root->GameboardInputSystem->IsInspecting()) << "the tap has been answered";
  }
}

TEST_F(Play, ADialogDoesNotDarkenWhatThePlayerOpensAsItAppears) {
  start.startAt("Quest007");
  const auto isDark = [] { return DialogScrimSystem::Instance().TakesTouches.Value(); };
  ShowAnnouncement(AnnouncementType::EPDiscovered, "EPYellow");
  start.until([&] { return start.top() == screens::kCelebration; });
  // The card is opened as soon as the celebration is on top, while its darkening may still be on
  // the way.
  root->GameboardInputSystem->Inspect(TileCoordinates(-8, -2));
  start.until([&] { return start.top() == "BuildingInspect"; });
  EXPECT_FALSE(isDark()) << "the dialog must not darken what the player has opened meanwhile";
  ToDoList::Instance().Controller()->OnBackButton();
  // The celebration must come back once the card is closed, and now it has to be dark, so the
  // darkening was put off and not lost.
  start.until([&] { return start.top() == screens::kCelebration; });
  EXPECT_TRUE(isDark());
}

TEST_F(Play, ADialogThatOpensByItselfDoesNotTakeTheCurrentTap) {
  constexpr TileCoordinates kShop(-8, -2);
  const auto open = [] {
    ShowDialog({.TextBundle = "Dialogs",
                .TitleKey = "Visit_Failed_Title",
                .BodyKey = "Visit_Failed_Text",
                .Buttons = {{"Dialogs", "Okay"}}});
  };
  const auto close = [&] {
    ToDoList::Instance().Controller()->OnBackButton();
    start.until([&] { return start.top() != "GenericDialog"; });
    stage.frames(30);
  };
  start.startAt("Quest007");
  root->GameboardCameraSystem->LookAtMe({kShop.x, kShop.y}, 0.1f);
  stage.frames(60);  // the dialog will cover the shop
  auto& shop = root->ShownBoard->buildings.GetBuilding(kShop)->getOrAdd<OwnAnswer>();
  const glm::vec2 place = at(kShop.x, kShop.y);
  // The finger goes down on the shop, the dialog opens, and the finger lifts. A touch belongs to
  // whatever it began on, so the shop gets the tap.
  fingers.down(place);
  stage.frame();
  open();
  stage.frame();
  fingers.up(place);
  stage.frame();
  EXPECT_EQ(shop.tappedTiles.size(), 1) << "the finger was already down";
  // Takes the middle of the button's rectangle into the world and from there through the interface
  // camera, as this camera and not the one of the city draws it.
  const auto onScreen = [](const engine::SceneObject& button) {
    const glm::vec3 middle = button.transform().toWorld(glm::vec3(button.need<engine::Rect>().box().centre(), 0));
    return engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle);
  };
  stage.frames(20);  // it no longer moves
  const glm::vec2 okay = onScreen(*start.find("Only"));
  // Two early taps, one beside the button and one on it. Neither may close the dialog, and the
  // shop below must not get the first one.
  fingers.tap(place), fingers.tap(okay);
  stage.frames(60);
  EXPECT_EQ(start.top(), "GenericDialog") << "nobody has read it yet";
  fingers.tap(place);
  EXPECT_EQ(shop.tappedTiles.size(), 1) << "it covers the shop";
  // The same tap as before, but after the 60 frames, when it counts as an answer.
  fingers.tap(okay);
  start.until([&] { return start.top().empty(); });

  // The player asks for these, so they answer at once.
  const auto expectNoticed = [&](const char* why) {
    ASSERT_EQ(start.top(), "GenericDialog");
    EXPECT_TRUE(InputSystem::Instance().TakesTouches()) << why;
    close();
  };
  stage.frames(60);
  // Opens a dialog on any click, so the tap that follows is itself the cause. It is cleared right
  // after that tap, as the next one would open another dialog.
  base::Subscription answer = root->InputSystem->AnyClick.on([&](const auto&) { open(); });
  fingers.tap(okay);
  answer = {};
  // The second tap comes 8 frames after the first, on the place where the button has just
  // appeared, like the second half of a double click.
  stage.frames(8);
  fingers.tap(okay);
  stage.frames(60);
  EXPECT_EQ(start.top(), "GenericDialog") << "a double click must not answer it";
  close();
  answer = root->InputSystem->AnyClick.on([&](const auto&) { open(); });
  fingers.tap(place);
  expectNoticed("after a tap on the city");
  const auto notice = std::make_shared<kit::EmptyScreen>("Notice");
  // A screen that waits in the list without being shown. It must not make the dialog look as if it
  // had opened by itself.
  notice->state = GameController::State::PENDING;
  ToDoList::Instance().Add(notice);
  fingers.tap(place);
  stage.frame();
  expectNoticed("while a notice waits");
  notice->Exit();
  answer = {};
  bool isAnswered = false;
  // The button's own action opens the next dialog, so one answer follows directly from another.
  // The flag tells when that action has run.
  ShowDialog({.TextBundle = "Dialogs", .Buttons = {{"Dialogs", "Okay", [&] { isAnswered = true, open(); }}}});
  stage.frames(60);
  fingers.tap(onScreen(*start.find("Only")));
  start.until([&] { return isAnswered; });
  expectNoticed("after the button of another dialog");
}

TEST_F(Play, TheSignOfNewLandGetsTheTapInsteadOfPassers) {
  constexpr TileCoordinates kSign(4, 1);
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  start.skipDialogs();
  root->GameboardCameraSystem->LookAtMe({kSign.x, kSign.y}, 0.1f);
  stage.frames(30);
  // This passer claims any tap that it is asked about, so the sign receives one only if it is
  // asked first.
  stage.app->world().first<CityHand>()->AgentTapHandler = [](const engine::Camera&, glm::vec2) { return true; };
  auto& answer = root->ShownBoard->land.SignAt(kSign)->getOrAdd<OwnAnswer>();
  fingers.tap(at(kSign.x, kSign.y));
  EXPECT_EQ(answer.tappedTiles, std::vector{kSign});
}

TEST_F(Play, LandThatIsReachedOpensWhereverItIsTapped) {
  const TileCoordinates sign(4, 1), meadow(5, 4);
  const LandSubdivisionSystem& lands = *root->LandSubdivisionSystem;
  const int32_t needed = lands.GetSubdivision(sign.index)->UnlockAmount;
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  // Starts one point short and then reaches the amount. The order matters, because the second
  // round unlocks the land for good.
  for (const int32_t missing : {1, 0}) {
    start.skipDialogs();
    root->GameboardCameraSystem->LookAtMe({meadow.x, meadow.y}, 0.1f);
    stage.frames(30);
    root->GameboardModel->CityScore.SetValue(needed - missing);  // the tap is faster than the event about the score
    const glm::vec2 signPosition(sign.x, sign.y);
    // Clamping returns a point unchanged when the camera may look there. This is checked before
    // the tap, when the land is ready but not yet opened.
    EXPECT_EQ(root->GameboardCameraSystem->ClampFocusPoint(signPosition) == signPosition, missing == 0)
        << "the player may look for the sign of land that is ready";
    fingers.tap(at(meadow.x, meadow.y));
    EXPECT_EQ(root->GameboardInputSystem->IsInspecting(), missing > 0) << "the panel shows what is missing";
    EXPECT_EQ(lands.IsUnlocked(meadow.index), missing == 0);
    const glm::vec2 position(meadow.x, meadow.y);
    // The same question for the meadow after the tap: it becomes a permitted place only by being
    // unlocked.
    EXPECT_EQ(root->GameboardCameraSystem->ClampFocusPoint(position) == position, missing == 0)
        << "the player may look at it";
    // Only the round with a point missing opens the panel, so there may be nothing to close here.
    if (GameController* controller = ToDoList::Instance().Controller()) controller->OnBackButton();
    stage.frames(90);
  }
}

TEST_F(Play, ASwipeTakesEveryOfferedHouseOnItsWay) {
  constexpr TileCoordinates kFirst(-5, 0), kLast(-4, 0);
  start.startAt("Quest007");  // there is room for homes
  OfferedHouses& offers = *root->Systems->OfferedHouses;
  const ProtoBuilding& home = ProtoBuilding::Find(*root->ProtoDB, "BuildingHomeBasic_0");
  // The offers lie on neighbouring tiles and do not expire, so the swipe is the one thing that can
  // take them away.
  for (const TileCoordinates tile : {kFirst, kLast}) offers.Offer(tile, home, 0, {}, OfferExpiry::Never);
  stage.frames(60);
  fingers.down(at(kFirst.x, kFirst.y));
  stage.frame();
  fingers.move(at(kLast.x, kLast.y));
  stage.frame();
  fingers.up(at(kLast.x, kLast.y));
  stage.frame();
  EXPECT_FALSE(offers.IsOffered(kFirst) || offers.IsOffered(kLast));
  // The swipe held the camera so that the board stayed still under the finger. This hold must end
  // with the touch.
  EXPECT_EQ(CameraLockSystem::Instance().State.Value(), CameraLockSystem::LockState::FREE);
}

// Its roof covers a part of the next plot.
TEST_F(Play, ATapOnTheRoofOfAnOfferedHouseMeansItsPlot) {
  constexpr TileCoordinates kOffered(-5, 0);
  start.startAt("Quest007");  // there is room for homes
  tapButton("Build");
  tapButton("Tools/Home");
  const ProtoBuilding& home = ProtoBuilding::Find(*root->ProtoDB, "BuildingHomeBasic_0");
  root->Systems->OfferedHouses->Offer(kOffered, home, 0, {}, OfferExpiry::Never);
  stage.frames(60);
  const glm::vec3 ahead = camera->transform().forward();
  // Starts over the middle of the plot, (-4.5, 0.5), at a height of 0.4 and goes a quarter of a
  // tile away from the camera, to the rear of the roof.
  const glm::vec3 roof = glm::vec3(-4.5f, 0.4f, 0.5f) + 0.25f * glm::normalize(glm::vec3(ahead.x, 0, ahead.z));
  const glm::vec2 finger(camera->worldToScreen(roof));
  const auto ground = camera->object().get<GameboardCameraController>()->GroundAt(finger);
  // Makes sure that the ground behind this point belongs to another plot. Otherwise the test would
  // pass even if the roof were ignored.
  ASSERT_FALSE(ground && TileAt(root->ShownBoard->root.transform(), *ground) == kOffered);
  fingers.tap(finger);
  EXPECT_TRUE(root->BuildModeModel->AnyChanges(kOffered));
}

TEST_F(Play, WhilePlanningARoofHidesStreetsButNotFreeLand) {
  const GameboardModel& board = *root->GameboardModel;
  BuildModeModel& plan = *root->BuildModeModel;
  start.startAt("Quest007");  // there is room for homes
  for (const TileCoordinates tile : {TileCoordinates(-5, 0), {-7, 0}, {-4, 2}})
    start.place(tile, "BuildingHomeBasic_2");
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  tapButton("Build");
  tapButton("Tools/Road");
  stage.frames(60);
  // The plot that the ground alone would give for a point on the screen, whatever stands in front
  // of it. A point without ground throws here.
  const auto plotAt = [&](const glm::vec2& point) {
    return TileAt(root->ShownBoard->root.transform(),
                  camera->object().get<GameboardCameraController>()->GroundAt(point).value());
  };
  // A point on a house where the ground behind it is one of these tiles.
  const auto roofBefore = [&](const TileSet& hidden) {
    for (const int32_t home : *board.GetTilesById("BuildingHomeBasic_2")) {
      // Climbs each house in steps of 0.1 until a point is found that touches this house and has
      // one of the wanted tiles behind it. Neither condition is enough alone: a nearer house could
      // cover the point.
      for (float height = 0.2f; height < 2; height += 0.1f) {
        const TileCoordinates tile(home);
        const glm::vec2 point(camera->worldToScreen(glm::vec3(tile.x, height, tile.y) + glm::vec3(0.5f, 0, 0.5f)));
        const auto seen = TouchedBuilding(camera->ray(point), *root->ShownBoard, *root->Systems);
        if (seen == tile && hidden.contains(plotAt(point).index)) return point;
      }
    }
    throw base::NotFound("No house hides such a tile.");
  };
  const glm::vec2 beforeStreet = roofBefore(board.roads);
  fingers.tap(beforeStreet);
  EXPECT_FALSE(plan.AnyPlanningChanges()) << "the player has not seen that street";
  const glm::vec2 focus = root->GameboardCameraSystem->FocusPoint.Value();
  // The same point is now dragged. As the touch did not begin on a street that can be seen, it
  // moves the board and must not plan a road.
  fingers.drag(beforeStreet, beforeStreet + glm::vec2(200, 0), 12);
  EXPECT_GT(glm::distance(root->GameboardCameraSystem->FocusPoint.Value(), focus), 0.5f);
  EXPECT_FALSE(plan.AnyPlanningChanges());
  stage.frames(60);
  // The point is searched for again because the drag has moved the camera. Free land counts
  // although a roof is in front of it.
  fingers.tap(roofBefore(board.empty));
  EXPECT_TRUE(plan.AnyPlanningChanges());
}

TEST_F(Play, TheTreeOfAFreePlotMeansThatPlot) {
  const GameboardModel& board = *root->GameboardModel;
  start.startAt("Quest007");
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  constexpr TileCoordinates kPlot(-5, 0);
  const glm::vec3 ahead = camera->transform().forward();
  // The diagonal neighbour on the far side of the plot: if the camera looks towards positive x and
  // negative z, this is (-4, -1). The house there is what the tap must not choose.
  const TileCoordinates behind = kPlot + TileCoordinates(ahead.x > 0 ? 1 : -1, ahead.z > 0 ? 1 : -1);
  start.place(behind, "BuildingHomeBasic_0");
  tapButton("Build");
  tapButton("Tools/Road");
  stage.frames(60);
  // A free plot may be drawn by the buildings or by the land, so both are asked for the object
  // that the tree is attached to.
  engine::SceneObject* plot = root->ShownBoard->buildings.GetBuilding(kPlot);
  if (!plot) plot = root->ShownBoard->land.Find(kPlot)->object.get();
  ASSERT_TRUE(plot && board.empty.contains(kPlot.index));
  engine::SceneObject& tree = engine::copy(*engine::load<engine::SceneObject>("models/tree_street"), plot);
  tree.transform().setPosition({kPlot.x + 0.5f, 0, kPlot.y + 0.5f});
  // Four times the normal size makes the tree tall enough to stand before the ground of the tile
  // behind.
  tree.transform().setLocalScale(glm::vec3(4));
  for (float height = 0.2f; height < 3; height += 0.05f) {
    const glm::vec2 finger(camera->worldToScreen({kPlot.x + 0.5f, height, kPlot.y + 0.5f}));
    const auto ground = camera->object().get<GameboardCameraController>()->GroundAt(finger);
    // Skips heights that would not test anything: the ground behind the point must be the other
    // tile, and the ray must really meet the tree.
    if (!ground || !(TileAt(root->ShownBoard->root.transform(), *ground) == behind) ||
        !DistanceToFaces(camera->ray(finger), tree))
      continue;
    fingers.tap(finger);
    EXPECT_TRUE(root->BuildModeModel->AnyChanges(kPlot));
    // One fitting point is enough. Reaching the end of the loop means that none was found, and
    // then the test fails so that it cannot pass without a tap.
    return;
  }
  FAIL() << "The tree hides no house.";
}

TEST_F(Play, TowersBeforeTheCameraStayFoldedExceptWithClear) {
  start.startAt("Quest012");
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  for (const TileCoordinates tile : {TileCoordinates(-5, 0), {-4, 0}, {-5, -1}, {-4, -1}})
    start.place(tile, "BuildingHomeBasic_9");
  root->GameboardCameraSystem->Zoom.SetValue(1);
  root->GameboardCameraSystem->SetPitch(1);
  // Waits until the buildings have finished moving, then counts those whose height is below a
  // fifth of the normal one.
  const auto countFolded = [&] {
    stage.frames(120);
    int folded = 0;
    for (const int32_t home : *root->GameboardModel->GetTilesById("BuildingHomeBasic_9"))
      folded += root->ShownBoard->buildings.GetBuilding(TileCoordinates(home))->transform().localScale().y < 0.2f;
    return folded;
  };
  const glm::vec3 ahead = camera->transform().forward();
  // Looks 3 units beyond the block of towers, so that they stand between the camera and the place
  // in the middle of the picture.
  root->GameboardCameraSystem->LookAtMe(glm::vec2(-4, 0) + glm::normalize(glm::vec2(ahead.x, ahead.z)) * 3.0f, 0.1f);
  const int before = countFolded();
  EXPECT_GT(before, 0);
  root->BuildModeModel->IsBuildPanel.SetValue(true);
  root->BuildModeModel->BuildMode.SetValue(BuildModeType::ROAD);
  // The count is compared with the one before the panel was opened: another tool must neither
  // raise the towers nor fold more of them.
  EXPECT_EQ(countFolded(), before);
  root->BuildModeModel->BuildMode.SetValue(BuildModeType::ERASE);
  EXPECT_EQ(countFolded(), 0);
}

TEST_F(Play, APlannedHomeTakesTouchesOnItsRoof) {
  constexpr TileCoordinates kHome(-5, 0), kNext(-4, 0);
  start.startAt("Quest007");  // there is room for homes
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  tapButton("Build");
  tapButton("Tools/Home");
  for (int taps = 0; taps < 2; ++taps) fingers.tap(at(kHome.x, kHome.y));  // a double click plans it, too
  stage.frames(60);
  ASSERT_TRUE(root->BuildModeModel->AnyChanges(kHome));
  const glm::vec2 roof(camera->worldToScreen({kHome.x + 0.5f, 0.45f, kHome.y + 0.5f}));
  // The drag begins on the roof and not on the plot's ground, and must be understood as starting
  // from the planned home.
  fingers.drag(roof, at(kNext.x, kNext.y));
  EXPECT_TRUE(root->BuildModeModel->AnyChanges(kNext)) << "a row begins there";
  // The tap meets the roof of something that is only planned, and has to undo it as a tap on its
  // ground would.
  fingers.tap(roof);
  EXPECT_FALSE(root->BuildModeModel->AnyChanges(kHome)) << "it is taken back";
}

TEST_F(Play, AHouseFoldsDownWhileItHidesAWatchedAgent) {
  const TileCoordinates home(-5, 2);
  engine::SceneObject* house = root->ShownBoard->buildings.GetBuilding(home);
  ASSERT_TRUE(house);
  const glm::vec3 housePosition = house->transform().position(), ahead = camera->transform().forward();
  // A step of 0.75 along the view, seen from above. Added to the house's place it is hidden by the
  // house, subtracted it is in front of it.
  const glm::vec2 behind = glm::normalize(glm::vec2(ahead.x, ahead.z)) * 0.75f;
  auto& viewClearer = *start.stage.app->world().first<ViewClearer>();
  // The way behind the house turned by 90 degrees and made 1.2 times as long, which is 0.9 units
  // to the side.
  const glm::vec2 beside = glm::vec2(-behind.y, behind.x) * 1.2f;
  // Returns the height of the house as a share: 1 is upright and below 0.2 is folded. The inner
  // function copies the offset, as it is still called after this helper has returned.
  const auto heightWhen = [&](const glm::vec2& offset, float aside = 0) {
    viewClearer.Watched = [=] {
      return ViewClearer::Watch{glm::vec2(housePosition.x, housePosition.z) + offset, aside};
    };
    stage.frames(120);  // after a while it rises again
    return house->transform().localScale().y;
  };
  // Asks for two coins and counts those that float within half a unit of the house, seen from
  // above. A folded house must show none.
  const auto shownCoins = [&] {
    BlipQueue::Of(*house).AddBlip(*root->ProtoDB->GetDataByTypeAndId<ProtoCityItem>("Coin"), 2);
    stage.frames(3);
    return std::ranges::count_if(engine::World::current().all<Blip>(), [&](const Blip* coin) {
      const glm::vec3 away = coin->transform().position() - housePosition;
      return std::hypot(away.x, away.z) < 0.5f;
    });
  };
  EXPECT_LT(heightWhen(behind), 0.2f) << "someone is behind the house";
  EXPECT_EQ(shownCoins(), 0) << "they would float over the street";
  EXPECT_FLOAT_EQ(heightWhen(-behind), 1) << "someone is in front of the house";
  EXPECT_GE(shownCoins(), 2);
  EXPECT_FLOAT_EQ(heightWhen(behind + beside), 1) << "someone is next to the house";
  // The same place as before, but what is watched there is now 0.6 wide to the side, so the house
  // covers a part of it.
  EXPECT_LT(heightWhen(behind + beside, 0.6f), 0.2f) << "a sign is half behind the house";

  viewClearer.Watched = [=] {
    return ViewClearer::Watch{.place = glm::vec2(housePosition.x, housePosition.z) + behind, .foldsBuildings = false};
  };
  stage.frames(120);
  EXPECT_FLOAT_EQ(house->transform().localScale().y, 1) << "only trees make way for a park";

  // The house is folded again first, since only then can the next check show that it rises, here
  // within 30 frames.
  EXPECT_LT(heightWhen(behind), 0.2f);
  viewClearer.Watched = [=] { return ViewClearer::Watch{glm::vec2(housePosition.x, housePosition.z)}; };
  stage.frames(30);
  EXPECT_FLOAT_EQ(house->transform().localScale().y, 1) << "the player taps the folded house itself";

  EXPECT_LT(heightWhen(behind), 0.2f);
  viewClearer.Watched = [] { return std::nullopt; };
  stage.frames(30);
  EXPECT_FLOAT_EQ(house->transform().localScale().y, 1) << "the house rises as soon as no one is behind it";

  EXPECT_FLOAT_EQ(heightWhen(-behind), 1);
  house->find("CoinAnchor")->transform().setLocalPosition({0, 3, 0});  // makes it a tower
  // The place is 1.05 units behind the middle of the house. What is watched stays in front, so the
  // folding can only come from the place to be revealed.
  root->ShownBoard->buildings.RevealPlace(housePosition + glm::vec3(behind.x, 0, behind.y) * 1.4f, 5);
  EXPECT_LT(heightWhen(-behind), 0.2f) << "there is a new house behind it";
  PlacementAnimation::Begin(*house);
  EXPECT_FLOAT_EQ(heightWhen(-behind), 1) << "the house itself is new";
  root->ShownBoard->buildings.RevealPlace(housePosition, 0);
  EXPECT_FLOAT_EQ(heightWhen(-behind), 1);

  viewClearer.Watched = [] { return std::nullopt; };
  engine::SceneObject* tower = nullptr;
  // Prepares the street as a tower: it loses its lamp and gets an anchor at a height of 4. The
  // object is looked up at each call, because it may have been replaced since the last one.
  const auto raise = [&] {
    tower = root->ShownBoard->buildings.GetBuilding(home + TileCoordinates(-2, -1));  // a street, without its lamp
    if (engine::SceneObject* lamp = tower->find(TileModels::kTreeName)) engine::destroyNow(lamp);
    engine::makeObject("CoinAnchor", tower).transform().setLocalPosition({0, 4, 0});
  };
  raise();
  root->GameboardModel->constructing.add(home.index);
  stage.frames(60);
  EXPECT_LT(tower->transform().localScale().y, 0.2f) << "there is a building site behind it";
  // The site is still there after these frames, so the tower must rise because time has passed and
  // not because the building is finished.
  stage.frames(180);
  EXPECT_FLOAT_EQ(tower->transform().localScale().y, 1) << "building takes longer than the player watches";

  root->GameboardModel->constructing.remove(home.index);  // on a visit other building sites are shown
  stage.frame();
  root->GameboardModel->constructing.add(home.index);
  // Announces a new board with the site already on it. This must not be taken for a site that has
  // just been started.
  root->GameboardModel->OnGameboardInitialized.raise();
  stage.frames(2);
  // Asked for again after the announcement, as the objects of the board may be new by then.
  raise();
  stage.frames(60);
  EXPECT_FLOAT_EQ(tower->transform().localScale().y, 1) << "nothing has been built behind it in the player's own city";
}

TEST_F(Play, ALampFoldsDownForAPersonButNotForACar) {
  engine::SceneObject* lamp = nullptr;
  root->ShownBoard->buildings.ForEach([&](TileCoordinates, const GameboardView::Data& tileView) {
    // Keeps the first lamp that is found; later tiles are passed over.
    if (tileView.object && !lamp) lamp = tileView.object->find(TileModels::kTreeName);
  });
  ASSERT_TRUE(lamp);
  const glm::vec3 ahead = camera->transform().forward(), stands = lamp->transform().position();
  const glm::vec2 behind = glm::vec2(stands.x, stands.z) + glm::normalize(glm::vec2(ahead.x, ahead.z)) * 0.2f;
  auto& viewClearer = *start.stage.app->world().first<ViewClearer>();
  // The car comes first, while the lamp is still upright, so the first round shows that it stays
  // so and the second that it folds from there.
  for (const bool isPerson : {false, true}) {
    viewClearer.Watched = [=] { return ViewClearer::Watch{.place = behind, .foldsTrees = isPerson}; };
    stage.frames(60);
    EXPECT_EQ(lamp->transform().localScale().y < 0.2f, isPerson);
  }
}

}  // namespace
}  // namespace game
