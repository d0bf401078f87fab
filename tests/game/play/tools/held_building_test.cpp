// Buildings that the player holds, over the shipped city.
#include <glm/geometric.hpp>

#include "base/tasks/clock.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/records/project.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hold_ring.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/tools/merge_mode.h"
#include "game/play/tools/tool_callouts.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/shell/translate.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/tools/tools.h"
#include "tests/kit/scene/fingers.h"

namespace game {
namespace {

// The touch also reaches the building behind the button.
TEST_F(Tools, ItsButtonsDoNotMoveALargeBuilding) {
  // The first tap turns the building and the second confirms it. In that order the building is
  // still in the hand for both rounds, as confirming ends the holding.
  constexpr const char* kStadium = "BuildingStadiumSoccer";
  skipLessons();
  engine::setScreenSize({1280, 778});
  ShowStorage();
  stage.frames(60);
  // The model picks the place, so the test compares with whatever tile was offered for a stadium
  // near (-4, 1) and does not depend on the exact layout of the shipped city.
  const TileCoordinates tile =
      root->GameboardModel->PlaceToOffer(ProtoBuilding::Find(*root->ProtoDB, kStadium), -4, 1, 1).tile;
  takeFromStorage(kStadium, tile);
  kit::Fingers finger(stage);
  for (const char* name : {"Turn", "Confirm"}) {
    stage.frames(60);
    const engine::Rect& button = *find("FrostingGuitarPick")->find(name)->get<engine::Rect>();
    // The box of a button lies in the button's own coordinates. Its middle goes to world space
    // first and then through the camera of the interface layer, because the finger works in screen
    // positions.
    const glm::vec2 middle(engine::Camera::forLayer(engine::Layer::Interface)
                               ->worldToScreen(button.transform().toWorld(glm::vec3(button.box().centre(), 0))));
    finger.down(middle);
    stage.frame();
    // The finger slips by a few pixels, as a real one does. If the press also reached the
    // building, this move could pass for a drag and carry the building to another tile.
    finger.move(middle + glm::vec2(5, 5));
    stage.frame();
    // This is checked while the finger is still down: once it lifts from Confirm, the handle may
    // be gone.
    ASSERT_TRUE(MergeHandleViewModel::Active());
    EXPECT_EQ(MergeHandleViewModel::Active()->Held().Target(), tile) << name;
    finger.up(middle + glm::vec2(5, 5));
    stage.frame();
  }
  // Shows that the slip of the finger did not cost the button its tap either: the stadium ends up
  // on the tile.
  until([&] { return buildingAt(tile) == kStadium; });
}

// Leaving the app must neither end the holding nor change the target. The building is carried to a
// place, the app is paused and resumed at once, and the handle is then compared with the expected
// tile, first by its target and then by its position in the world.
TEST_F(Tools, ABuildingThatRestsStaysThereWhileThePlayerIsAway) {
  constexpr TileCoordinates kFree(-5, -1), kOther(-4, -1), kLocked(-3, 5);
  ShowStorage();
  stage.frames(60);
  takeFromStorage("BuildingPark_0", kFree);
  // Each pair is the tapped tile and the tile where the building should be afterwards. Over free
  // land both are (-4, -1). Over locked land at (-3, 5) it goes back to (-5, -1), where it was
  // taken out, and not to (-4, -1), where it rested last.
  for (const auto& [tile, target] : {std::pair(kOther, kOther), {kLocked, kFree}}) {
    root->GameboardInputSystem->OnClick.raise(tile);
    stage.frames(60);
    stage.app->setPaused(true);
    stage.app->setPaused(false);
    const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
    ASSERT_TRUE(handle);
    EXPECT_EQ(handle->Held().Target(), target);
    stage.frames(60);
    const glm::vec3 position = handle->transform().position();
    // A tile is named by its corner, so its middle is half a unit further: (-4, -1) has its middle
    // at x -3.5 and z -0.5. The height is left out, since a held building may float.
    EXPECT_LT(glm::distance(glm::vec2(position.x, position.z), glm::vec2(target.x, target.y) + 0.5f), 0.1f);
  }
}

// A dialog arrives in the middle of a drag. The building has to return to its own tile, the camera
// to where it looked before the pick-up, and the finger that is still down must lose its grip on
// the building.
TEST_F(Tools, AMoreImportantDialogPutsTheHeldBuildingBack) {
  constexpr TileCoordinates kHome(-5, 2), kFree(-5, -1);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  // Read before the pick-up and before the camera is sent away, because this is the point to which
  // it has to come back.
  const glm::vec2 focus = camera.FocusPoint.Value();
  MergeHandleViewModel* handle = pickUp(kHome);
  ASSERT_TRUE(handle);
  root->GameboardInputSystem->OnClick.raise(kFree);
  EXPECT_EQ(handle->Held().Target(), kFree);
  // Gives the pixel of a point on the ground as the camera stands at the moment of the call. The
  // camera moves during the test, so a pixel from an earlier call can't be used again for the same
  // point.
  const auto onScreen = [](float x, float z) {
    return glm::vec2(UIContext::Instance().CityCamera->worldToScreen({x, 0, z}));
  };
  // (-4.5, -0.5) is the middle of the free tile (-5, -1), over which the house hangs since the
  // tap. The finger therefore presses on the house and not on its old place.
  engine::PointerEvent finger = pressed(*handle, onScreen(-4.5f, -0.5f));
  handle->OnDragStarted(finger);
  camera.LookAtMe({4, -10}, 0.1f);
  stage.frames(30);
  ShowOutOfCurrency(5);
  stage.frames(120);
  EXPECT_EQ(camera.FocusTarget(), focus);
  // The same drag goes on, one tile further to the right in x. The press position is still the one
  // from before the dialog, as it would be for a finger that was not lifted.
  finger.position = onScreen(-3.5f, -0.5f);
  finger.delta = finger.position - finger.pressPosition;
  handle->OnDragMoved(finger);
  // The dialog sends the house home but does not end the holding: the same handle stays active,
  // with its target back at the origin.
  ASSERT_EQ(handle, MergeHandleViewModel::Active());
  EXPECT_EQ(handle->Held().Target(), kHome) << "the finger must not carry it on";
  EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0");
  EXPECT_EQ(buildingAt(kFree), "BuildingEmpty");
}

// Confirming a building on its own tile has to show it again, both when nothing has changed and
// when it was turned. In the first case there is no change to the city that could make the board
// draw it anew.
TEST_F(Tools, ABuildingThatWasPutBackIsVisible) {
  constexpr TileCoordinates kHome(-5, 2);
  for (const bool isTurned : {false, true}) {
    const int32_t rotation = root->GameboardModel->Get(kHome)->Rotation;
    ASSERT_TRUE(pickUp(kHome));
    if (isTurned) MergeHandleViewModel::Active()->RotateButton();
    stage.frames(60);
    MergeHandleViewModel::Active()->ConfirmButton();
    stage.frames(60);
    ASSERT_TRUE(root->ShownBoard->buildings.GetBuilding(kHome));
    // A building that exists on the board can still be switched off, so finding it is not enough.
    EXPECT_TRUE(root->ShownBoard->buildings.GetBuilding(kHome)->active()) << isTurned;
    EXPECT_EQ(root->GameboardModel->Get(kHome)->Rotation != rotation, isTurned);
  }
}

// Two buildings swap places, and each must arrive with its own palette and shapes. On the way the
// held house visits the shop, leaves it for free land and returns, so the swap has to be planned,
// dropped and planned again.
TEST_F(Tools, AMovedBuildingKeepsItsLooks) {
  // Shapes are compared by the address of their meshes, which tells whether the same mesh is used
  // without looking into it. Nothing is read through these pointers later.
  const auto looksOf = [&](TileCoordinates tile) {
    std::vector<const void*> shapes;
    root->ShownBoard->buildings.GetBuilding(tile)->each<engine::MeshFilter>(
        [&](const engine::MeshFilter& part) { shapes.push_back(&*part.mesh()); });
    return std::pair(root->GameboardModel->Get(tile)->PaletteId, shapes);
  };
  constexpr TileCoordinates kHome(-5, 2), kShop(-8, -2), kFree(-5, -1);
  const auto home = looksOf(kHome), shop = looksOf(kShop);
  ASSERT_TRUE(pickUp(kHome));
  for (const TileCoordinates tile : {kShop, kFree, kShop}) {
    root->GameboardInputSystem->OnClick.raise(tile);
    stage.frames(5);
    // The changes at the shop's tile follow the hand: yes over the shop, no over free land, yes
    // again. A swap left behind from the first visit would show up in the second round.
    EXPECT_EQ(root->BuildModeModel->AnyChanges(kShop), tile == kShop) << "only there they would swap";
  }
  stage.frames(60);
  ASSERT_TRUE(MergeHandleViewModel::Active());
  const auto* buttons = UIContext::Instance().GuitarPickRoot->below<FrostingToolViewModel>(engine::Search::All);
  EXPECT_EQ(buttons->ConfirmIcon(), "swap");
  EXPECT_EQ(find("Merge")->get<MergeModeViewModel>()->GetState(), PlanningViewModel::State::UNCHANGED)
      << "the panel must not offer the same once more";
  EXPECT_FALSE(buttons->CanStore()) << "the storage is for parks and landmarks";
  MergeHandleViewModel::Active()->ConfirmButton();
  stage.frames(60);
  // The comparison is crosswise: the shop's tile has the looks that the home had at the start, and
  // the other way round.
  EXPECT_EQ(looksOf(kShop), home);
  EXPECT_EQ(looksOf(kHome), shop);
}

// The finger rests one pixel from the corner, which is at the edge in both directions, and the
// camera is pushed on many times. It must move, yet stop at the border.
TEST_F(Tools, AFingerThatWaitsAtTheEdgeDoesNotLeaveTheCity) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  engine::PointerEvent finger;
  finger.position = {1, 1};
  const glm::vec2 before = camera.FocusPoint.Value();
  camera.Press();
  for (int frame = 0; frame < 600; ++frame) camera.EdgeDrag(finger);
  // Without this, a camera that did not scroll at all would pass the next check.
  EXPECT_NE(camera.FocusPoint.Value(), before);
  // Clamping leaves a point inside the border as it is, so equality means that the camera has not
  // gone beyond it.
  EXPECT_EQ(camera.FocusPoint.Value(), camera.ClampFocusPoint(camera.FocusPoint.Value()));
}

// Two things are tested one after the other: how far the camera follows a building held at the
// edge of the screen, and whether it finds the way back to the building's own tile once the player
// cancels.
TEST_F(Tools, ABuildingCarriedToTheEdgeStaysNearTheTownAndTheCameraComesBackWithIt) {
  constexpr TileCoordinates kHome(-5, 2);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  auto* border = engine::World::current().first<GameboardCameraSettings>();
  ASSERT_TRUE(border);
  // With the border 30 units wider on each side, clamping no longer stops the camera close to the
  // town. What keeps it there has to be the scrolling itself.
  border->Min -= 30.0f, border->Max += 30.0f;  // as in a town with a wild corner
  camera.Zoom.SetValue(0.9f);
  camera.LookAtMe({-4.5f, 2.5f}, 0.1f);
  stage.frames(30);
  ASSERT_TRUE(pickUp(kHome));
  engine::PointerEvent finger;
  finger.position = {1, 1};
  finger.pressPosition = glm::vec2(engine::screenSize()) * 0.5f;
  camera.Press();
  // The scrolling comes before the frame in each step, and the finger stays in the corner
  // throughout.
  for (int frame = 0; frame < 600; ++frame) ScrollAtEdge(*root, finger), stage.frame();
  camera.EndDrag();
  const glm::vec2 away = camera.FocusPoint.Value();
  // At least one unlocked tile has to lie within 4 units of the point looked at. With the camera
  // at (10, 3), an unlocked tile at (7, 1) would do, as it is about 3.6 away, while one at (6, 3)
  // would be exactly 4 away and would not.
  EXPECT_TRUE(std::ranges::any_of(*root->GameboardModel->AllTiles(), [&](const auto& tile) {
    const TileCoordinates coordinates(tile.first);
    return root->LandSubdivisionSystem->IsUnlocked(coordinates.index) &&
           glm::distance(glm::vec2(coordinates.x, coordinates.y), away) < 4;
  }));
  // In the viewport the picture runs from 0 to 1 in both directions. The smaller coordinate tests
  // the left and lower sides, the larger one the other two: a point at (0.4, 1.2) fails because of
  // 1.2.
  const auto isSeen = [] {
    const glm::vec3 point = UIContext::Instance().CityCamera->worldToViewport({-4.5f, 0, 2.5f});
    return std::min(point.x, point.y) > 0 && std::max(point.x, point.y) < 1;
  };
  // If the home were still in the picture here, the wait at the end would be over at once and
  // prove nothing.
  ASSERT_FALSE(isSeen());
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frame();
  const engine::SceneObject* home = root->ShownBoard->buildings.GetBuilding(kHome);
  ASSERT_TRUE(home && home->active());
  // One frame after the back button the house is visible on its tile but still above the ground,
  // so it neither jumps down nor stays hidden until it has landed.
  EXPECT_GT(home->transform().position().y, 0.1f) << "it sinks back from the hand";
  until(isSeen);
}

// A gift may be offered a place far from what the player was looking at.
TEST_F(Tools, AGiftThatGoesBackToItsPlaceIsSeenThere) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  camera.Zoom.SetValue(0.9f);
  // Called before the pick-up, so that the gift is offered far from the view, and once more after
  // it, since taking up the gift may move the camera there.
  const auto lookAway = [&] {
    camera.LookAtMe({4, -10}, 0.1f);
    stage.frames(30);
  };
  lookAway();
  // The tile data handed over makes this a new building instead of one lifted from the city. Its
  // place is the offered tile (-5, -1), whose middle is tested below.
  ASSERT_TRUE(pickUp({-5, -1}, std::make_shared<TileData>("BuildingPark_0", 7)));
  lookAway();
  const auto isSeen = [] {
    const glm::vec3 point = UIContext::Instance().CityCamera->worldToViewport({-4.5f, 0, -0.5f});
    return std::min(point.x, point.y) > 0 && std::max(point.x, point.y) < 1;
  };
  ASSERT_FALSE(isSeen());
  ShowOutOfCurrency(5);
  until(isSeen);
}

// The player may have moved the map since taking it out, even until the building is behind the camera.
TEST_F(Tools, AGiftBuiltOutsideThePictureIsBroughtIntoIt) {
  skipLessons();
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  camera.Zoom.SetValue(0.9f);
  const engine::Camera& view = *UIContext::Instance().CityCamera;
  // The depth has to be positive as well. A point behind the camera can be projected to
  // coordinates between 0 and 1 and would otherwise count as seen.
  const auto isSeen = [&](const glm::vec2& place) {
    const glm::vec3 point = view.worldToViewport({place.x, 0, place.y});
    return point.z > 0 && std::min(point.x, point.y) > 0 && std::max(point.x, point.y) < 1;
  };
  struct Case {
    TileCoordinates tile;
    glm::vec2 lookedAt;  // before the tap on the tick
  };
  // The camera looks about 12.7 units away from the middle of the tile in both cases, once towards
  // lower x and once towards higher x.
  for (const auto& [tile, lookedAt] : {Case{{2, -2}, {-9, 4}}, Case{{-9, -2}, {3, 4}}}) {
    SCOPED_TRACE(tile.x);
    const glm::vec2 place = glm::vec2(tile.x, tile.y) + 0.5f;
    ASSERT_TRUE(pickUp(tile, std::make_shared<TileData>("BuildingPark_0", 7)));
    stage.frames(90);
    camera.LookAtMe(lookedAt, 0.1f);
    stage.frames(30);
    ASSERT_FALSE(isSeen(place));
    const engine::SceneObject* tick = find("FrostingGuitarPick")->find("Confirm");
    // The buttons must stay although the building is out of the picture, or the player could not
    // confirm it from here.
    EXPECT_TRUE(tick && tick->active()) << "its buttons stay in the picture";
    MergeHandleViewModel::Active()->ConfirmButton();
    until([&] { return isSeen(place); });
    // The next round picks up another gift, so the work that follows the first one has to be over.
    until([] { return !ToDoList::Busy(); });
  }
}

// Pressing back straight after confirming must neither undo the gift nor report it again. The
// whole list of tracked actions is compared, so a second entry of either kind would fail the test.
TEST_F(Tools, AGiftIsCountedOnce) {
  ASSERT_TRUE(pickUp({-5, -1}, std::make_shared<TileData>("BuildingPark_0", 7)));
  MergeHandleViewModel::Active()->ConfirmButton();
  if (ToDoList::Busy()) ToDoList::Instance().Controller()->OnBackButton();  // too late
  stage.frames(60);
  EXPECT_EQ(buildingAt({-5, -1}), "BuildingPark_0");
  EXPECT_EQ(trackedActions, (std::vector<std::string>{"pickup city 1", "apply - 1"}));
}

// The camera may have followed it to the edge of the town.
TEST_F(Tools, TheCameraLeavesAPlacedGiftOnlyIfItHasLeftTheTown) {
  skipLessons();
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  // The first gift lies at (-5, -1) while the camera looks at (-5, -5), from where it should
  // return. The second is looked at exactly in the middle of its tile, so there is no reason to
  // move.
  for (const auto& [tile, lookedAt, returns] :
       {std::tuple(TileCoordinates(-5, -1), glm::vec2(-5, -5), true), {{-8, 0}, {-7.5f, 0.5f}, false}}) {
    ASSERT_TRUE(pickUp(tile, std::make_shared<TileData>("BuildingPark_0", 7)));
    stage.frames(90);
    camera.LookAtMe(lookedAt, 0.1f);
    stage.frames(30);
    const glm::vec2 before = camera.FocusTarget();
    MergeHandleViewModel::Active()->ConfirmButton();
    stage.frames(120);
    // Small shifts are allowed. Only a change of more than 2 units counts as a return.
    EXPECT_EQ(glm::distance(camera.FocusTarget(), before) > 2, returns) << tile.x;
    until([] { return !ToDoList::Busy(); });
  }
}

// A tall building covers ground that belongs to tiles behind it. A tap on its upper part has to
// count as a touch of the building, or it would jump to whatever tile lies under that pixel.
TEST_F(Tools, ATowerInTheHandIsHeldByItsRoof) {
  constexpr TileCoordinates kHeld(-5, 0), kTwin(-4, 0);
  for (const TileCoordinates tile : {kHeld, kTwin}) place(tile, "BuildingHomeBasic_9");
  skipLessons();
  const MergeHandleViewModel* handle = pickUp(kHeld);
  ASSERT_TRUE(handle);
  stage.frames(60);
  const engine::Camera& camera = *UIContext::Instance().CityCamera;
  kit::Fingers fingers(stage);
  for (const float share : {0.5f, 0.95f}) {
    // Measured anew in each round, because the handle may have moved. A share of 0.5 is halfway
    // up, and 0.95 is just below the roof.
    const glm::vec3 foot = handle->transform().position();
    fingers.tap(glm::vec2(camera.worldToScreen(glm::mix(foot, handle->Top(), share))));
    stage.frames(30);
    EXPECT_EQ(handle->Held().Target(), kHeld) << share;
  }
}

// Holding an unfinished building raises an event instead of lifting it, a short tap does not, and
// a finished one is answered with a knock from inside.
TEST_F(Tools, AHouseThatIsStillBeingBuiltSaysSo) {
  constexpr TileCoordinates kSite(-5, 0);
  place(kSite, "BuildingPostOffice", 36000);  // only a tap unwraps it
  startAt("Quest004");                        // merging is unlocked
  GameboardInputSystem& input = *root->GameboardInputSystem;
  int eventCount = 0;
  const base::Subscription subscription = input.UnfinishedBuildingTouched.on([&](TileCoordinates) { ++eventCount; });
  // Returns the total since the start of the test, not the events of this press. The results 0, 1
  // and 1 therefore mean none, one and none. The hold is reported before each frame, since a press
  // that is not reported counts as lost.
  const auto holdFor = [&](int frames) {
    input.PointerPressed(kSite, {});
    for (int frame = 0; frame < frames; ++frame) {
      input.PointerHeld();
      stage.frame();
    }
    input.PointerReleased();
    return eventCount;
  };
  bool hasKnocked = false;
  const base::Subscription knocks =
      AudioRaised().on([&](const AudioRequest& sound) { hasKnocked |= sound.id == "Knock"; });
  EXPECT_EQ(holdFor(5), 0);  // a tap
  EXPECT_EQ(holdFor(60), 1);
  EXPECT_FALSE(hasKnocked);
  // Moving the end of the construction one second into the past finishes the house, while it stays
  // wrapped until somebody taps it.
  ChangeTile(*root->GameboardModel->City(), kSite.index,
             [](TileData& site) { site.ConstructionTime = base::offsetNow().plusSeconds(-1); });
  EXPECT_EQ(holdFor(60), 1) << "it is ready";
  until([&] { return hasKnocked; });  // somebody wants to get out
}

// A bubble that passed the press on is gone before the finger lifts.
TEST_F(Tools, TheRingOfALostPressDisappears) {
  buildTwins({-6, 0}, {-5, 0});
  GameboardInputSystem& input = *root->GameboardInputSystem;
  input.PointerPressed({-5, 0}, {});
  // Eight frames bring the ring past the half but not to its end, which the two checks below make
  // sure of. A full ring would be a completed hold and not a lost one.
  for (int frame = 0; frame < 8; ++frame) {
    input.PointerHeld();
    stage.frame();
  }
  ASSERT_GT(input.HoldPercent.Value(), 0.5f);
  ASSERT_LT(input.HoldPercent.Value(), 1);
  // Neither a hold nor a release is reported in these frames. The input has to notice by itself
  // that the press is gone.
  stage.frames(20);
  EXPECT_EQ(input.HoldPercent.Value(), 0);
  EXPECT_EQ(HoldRing::Instance()->Alpha(), 0);
}

// While a quest points at one building, holding its twin must not lift that twin.
TEST_F(Tools, ALessonLetsThePlayerLiftOnlyItsOwnBuilding) {
  buildTwins({-6, 0}, {-5, 0});
  auto& quest = *kit::editable<ProtoQuest>(*root->ProtoDB, "Quest007");
  // This edits the shared game data, so the old hints are kept and put back at the end. The checks
  // in the loop do not stop the test when they fail, so the last line is still reached.
  const auto originalHints = std::exchange(quest.CityHints, {{-6, 0, ""}});
  QuestHints::Instance()->SetHints();
  // The refused house comes first. After (-6, 0) is lifted a handle is active, and the check for
  // the other house could no longer tell whether it had been refused.
  for (const int32_t x : {-5, -6}) {
    root->GameboardInputSystem->PointerPressed({x, 0}, {});
    for (int frame = 0; frame < 60; ++frame) {
      root->GameboardInputSystem->PointerHeld();
      stage.frame();
    }
    EXPECT_EQ(MergeHandleViewModel::Active() != nullptr, x == -6) << x;
  }
  quest.CityHints = originalHints;
}

// A building over a place where it can't stand gets pale; a gift does not open the storage again.
TEST_F(Tools, AHeldBuildingShowsWhereItDoesNotFit) {
  // With something in the storage, the closed storage panel is a decision of the screen and not
  // just the lack of content.
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  HoldBuilding({{-5, -1}, std::make_shared<TileData>("BuildingPark_0", 7)});
  stage.frames(60);
  const auto& screen = *find("Merge")->get<MergeModeViewModel>();
  EXPECT_TRUE(screen.HasStorage());
  EXPECT_FALSE(screen.ShowsStorage());
  EXPECT_TRUE(screen.IsFrosting());
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  ASSERT_TRUE(handle);
  // Reads the value that the renderer was given for fading. A renderer without one counts as 1,
  // which is fully visible.
  const auto pale = [&] {
    engine::ValueBlock values;
    handle->object().below<engine::MeshRenderer>()->read(values);
    return values.getFloat(engine::propertyId("_Fade"), 1);
  };
  const auto ground = [] {  // the shape that marks its plot
    const auto* mark = engine::World::current().find("Footprint")->below<engine::MeshFilter>();
    return mark ? mark->mesh() : nullptr;
  };
  EXPECT_EQ(pale(), 1);
  // Kept to compare by identity: over locked land the mark must be another mesh, not merely
  // present.
  const auto freeGround = ground();
  EXPECT_TRUE(freeGround);
  root->GameboardInputSystem->OnClick.raise({-3, 5});  // locked land
  stage.frame();
  EXPECT_EQ(pale(), 0.5f);
  EXPECT_TRUE(ground() && ground() != freeGround);
  // No frame runs before the next check, so the house has to get its full colour back within the
  // tap itself.
  root->GameboardInputSystem->OnClick.raise({-4, -1});
  EXPECT_EQ(pale(), 1);
}

// The tip is read directly after each move, over free land without a road, a place with a road, a
// house and a street. The order matters little, as each text depends on the current target.
TEST_F(Tools, AGiftNamesWhatItWouldTakeAwayAndWhetherItNeedsARoad) {
  ASSERT_TRUE(pickUp({-5, -1}, std::make_shared<TileData>("BuildingPark_0", 7)));
  const auto* tip = UIRootViewModel::Instance()->object().below<BuildTipViewModel>(engine::Search::All);
  ASSERT_TRUE(tip);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "NoRoadYet"));
  root->GameboardInputSystem->OnClick.raise({-5, 0});
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipStorage"));
  root->GameboardInputSystem->OnClick.raise({-5, 2});
  // The key of the name is the building's id with a suffix, for example BuildingHomeBasic_0_name.
  EXPECT_EQ(tip->GetText(), "Replaces: " + T("Dialogs", buildingAt({-5, 2}) + "_name"));
  stage.frames(60);
  const auto* buttons = UIContext::Instance().GuitarPickRoot->below<FrostingToolViewModel>(engine::Search::All);
  // A house from the city would swap places here, but a gift has no tile of its own to give in
  // return, so what stands there is torn down.
  EXPECT_EQ(buttons->ConfirmIcon(), "bulldozer");
  EXPECT_TRUE(buttons->CanStore());
  root->GameboardInputSystem->OnClick.raise({-3, 1});
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipCutsStreet"));
}

TEST_F(Tools, AProjectPutsItsBuildingIntoTheHand) {
  const auto* project = root->ProtoDB->GetDataByTypeAndId<ProtoProject>("ProjectDuckPond");
  ASSERT_TRUE(project);
  ShowProjectComplete(*project);
  // Each round gives the screens time, closes whatever is open with the back button and waits
  // again. The limit of ten rounds ends the test with a failure instead of an endless loop.
  for (int second = 0; second < 10 && !MergeHandleViewModel::Active(); ++second) {
    stage.frames(60);
    if (ToDoList::Busy()) ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
  ASSERT_TRUE(MergeHandleViewModel::Active());
  // The expected id comes from the project's own data, so another reward in the data does not
  // break the test.
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().Data().Id, project->BuildingReward->BuildingId);
}

}  // namespace
}  // namespace game
