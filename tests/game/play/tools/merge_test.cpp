// Buildings that the player holds, over the shipped city.
#include <gtest/gtest.h>

#include <cmath>
#include <glm/geometric.hpp>

#include "base/tasks/clock.h"
#include "engine/device/screen.h"
#include "engine/device/window.h"
#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"
#include "engine/ui/graphic.h"
#include "engine/ui/widgets/button.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/tool_box.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/project.h"
#include "game/data/save/player_blob.h"
#include "game/data/save/reward_surplus.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/coin_wallet.h"
#include "game/play/hud/hold_ring.h"
#include "game/play/hud/hud_root.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/tools/build_all_controller.h"
#include "game/play/tools/build_cost.h"
#include "game/play/tools/build_mode_view_model.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/merge_compass.h"
#include "game/play/tools/merge_controller.h"
#include "game/play/tools/merge_handle.h"
#include "game/play/tools/merge_mode.h"
#include "game/play/tools/road_arrows.h"
#include "game/play/tools/storage_cell.h"
#include "game/play/tools/tool_callouts.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/editable.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

struct Merging : testing::Test, kit::PlayedCity {
  // What the player did, as the statistics report it: the action, how, and how much of it.
  std::vector<std::string> trackedActions;
  const base::Subscription trackedSubscription = CountTracked().on([this](const CountStat& stat) {
    const std::string action = stat.class_.value_or("");
    if (stat.counter == "game_action" && !action.starts_with("Building"))
      trackedActions.push_back(action + " " + stat.family.value_or("-") + " " + std::to_string(stat.value));
  });
  std::string buildingAt(TileCoordinates tile) { return root->GameboardModel->Get(tile)->Id.value_or(""); }
  const BuildTipViewModel* openTools() {
    skipLessons();
    ShowBuildTools();
    stage.frames(60);
    return UIRootViewModel::Instance()->object().below<BuildTipViewModel>(engine::Search::All);
  }
  // Lifts the building on this tile, or holds a new one over it. Null if that fails.
  MergeHandleViewModel* pickUp(TileCoordinates tile, std::shared_ptr<TileData> added = nullptr) {
    HoldBuilding({tile, std::move(added)});
    until([] { return MergeHandleViewModel::Active() != nullptr; });
    return MergeHandleViewModel::Active();
  }
  void buildTwins(TileCoordinates first, TileCoordinates other) {
    for (const TileCoordinates& tile : {first, other}) place(tile, "BuildingHomeBasic_0");
    skipLessons();
  }
  // For tests that count coins, whatever the content's prices are.
  void setPrices() {
    for (const auto& [home, price] :
         {std::pair("BuildingHomeBasic_0", 50), {"BuildingHomeBasic_1", 120}, {"BuildingHomeBasic_2", 1500}})
      kit::editable<ProtoBuilding>(*root->ProtoDB, home)->ConstructionData.Cost = price;
  }
  // From here on no lesson interferes.
  void skipLessons() { startAt("Quest007"); }
  // A touch that begins on the held building.
  static engine::PointerEvent pressed(const MergeHandleViewModel& handle, glm::vec2 position) {
    engine::PointerEvent finger;
    finger.position = finger.pressPosition = position;
    finger.currentRaycast.object = engine::Ref<engine::SceneObject>(handle.object());
    return finger;
  }
  void takeFromStorage(const char* buildingId, TileCoordinates tile) {
    auto& screen = dynamic_cast<MergeController&>(*ToDoList::Instance().Controller());
    screen.TakeFromStorage(std::make_shared<TileData>(buildingId, 7), tile);
    stage.frames(60);
  }
};

TEST_F(Merging, ABuildingFromTheStorageStaysWhenTheNextOneIsTakenOut) {
  constexpr TileCoordinates kFree(-5, -1), kLocked(-3, 5), kHome(-5, 2);
  ShowStorage();
  stage.frames(60);
  takeFromStorage("BuildingPark_0", kFree);
  EXPECT_EQ(buildingAt(kFree), "BuildingEmpty");
  takeFromStorage("BuildingPostOffice", kLocked);
  EXPECT_EQ(buildingAt(kFree), "BuildingPark_0");
  takeFromStorage("BuildingFireStation",
                  kHome);  // the previous one is over locked land, and goes back into the storage
  EXPECT_EQ(buildingAt(kLocked), "BuildingEmpty");
  EXPECT_EQ(engine::World::current().all<MergeHandleViewModel>().size(), 1u) << "only the last one is in the hand";
  takeFromStorage("BuildingWaterTower", {-4, -1});
  EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0") << "a home must not be replaced without confirmation";
  const auto& hangs = dynamic_cast<MergeController&>(*ToDoList::Instance().Controller()).GetHeldPlace();
  EXPECT_EQ(hangs.footprint, glm::ivec2(1));
  EXPECT_NEAR(hangs.position.x, -3.5f, 0.1f);
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return !ToDoList::Busy(); });
  EXPECT_EQ(buildingAt(kFree), "BuildingPark_0");
  EXPECT_EQ(root->BuildModeModel->BuildMode.Value(), BuildModeType::NONE);
}

TEST_F(Merging, EachTappedBuildingFindsAPlaceOfItsOwn) {
  skipLessons();
  const std::vector<std::string> storedIds = {"BuildingPark_0",      "BuildingPostOffice", "BuildingWaterTower",
                                              "BuildingFireStation", "BuildingSchoolyard", "BuildingLibrary"};
  for (const std::string& id : storedIds) root->LocalPlayerInfo->Blob.Storage.Set(id, 1);
  ShowStorage();
  stage.frames(60);
  for (const std::string& id : storedIds) {
    const auto cells = engine::World::current().all<StorageCellViewModel>();
    const auto cell = std::ranges::find(cells, id, &StorageCellViewModel::GetModel);
    ASSERT_NE(cell, cells.end()) << id;
    engine::PointerEvent tap;
    (*cell)->OnPointerClicked(tap);
    stage.frames(60);
    const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
    ASSERT_TRUE(handle);
    EXPECT_EQ(handle->Held().Data().Id, id);
    EXPECT_TRUE(handle->Held().Replaced().empty() && handle->canConfirm.Value()) << id;
  }
}

// A library is two tiles long, and only two free ones are left.
TEST_F(Merging, ALongBuildingIsTurnedToFitWhereItIsOffered) {
  constexpr const char* kLibrary = "BuildingLibrary";
  skipLessons();
  root->LocalPlayerInfo->Blob.Storage.Set(kLibrary, 1);
  kit::acceptSave(*root->TransactionProcessor);
  const TileSet land = root->GameboardModel->empty;
  for (const auto& [first, last] : {std::pair(TileCoordinates(-5, -1), TileCoordinates(-5, 0)), {{-5, 0}, {-4, 0}}}) {
    std::vector<ModifyCityAction> changes;
    for (const int32_t index : land) {
      const TileCoordinates tile(index);
      const char* building = tile == first || tile == last ? "BuildingEmpty" : "BuildingHomeBasic_0";
      if (root->LandSubdivisionSystem->IsUnlocked(index) && buildingAt(tile) != building)
        changes.push_back({tile.x, tile.y, std::make_shared<TileData>(building, 7)});
    }
    const auto commit = std::make_shared<ModifyCity>("0", changes);
    ASSERT_TRUE(root->TransactionProcessor->CommitAsync(commit).value()->IsSuccess());
    for (const bool isStored : {false, true}) {
      SCOPED_TRACE(std::to_string(last.x) + (isStored ? ", from the storage" : ", won"));
      if (isStored) {
        ShowStorage();
        stage.frames(60);
        engine::PointerEvent tap;
        engine::World::current().first<StorageCellViewModel>()->OnPointerClicked(tap);
      } else {
        OfferWonBuilding(*root, kLibrary);
      }
      until([] { return MergeHandleViewModel::Active() != nullptr; });
      const HeldBuilding& held = MergeHandleViewModel::Active()->Held();
      EXPECT_EQ(held.Target(), first);
      EXPECT_TRUE(held.Replaced().empty());
      ToDoList::Instance().Controller()->OnBackButton();
      until([] { return !ToDoList::Busy(); });
    }
  }
}

// The touch also reaches the building behind the button.
TEST_F(Merging, ItsButtonsDoNotMoveALargeBuilding) {
  constexpr const char* kStadium = "BuildingStadiumSoccer";
  skipLessons();
  engine::setScreenSize({1280, 778});
  ShowStorage();
  stage.frames(60);
  const TileCoordinates tile =
      root->GameboardModel->PlaceToOffer(ProtoBuilding::Find(*root->ProtoDB, kStadium), -4, 1, 1).tile;
  takeFromStorage(kStadium, tile);
  kit::Fingers finger(stage);
  for (const char* name : {"Turn", "Confirm"}) {
    stage.frames(60);
    const engine::Rect& button = *find("FrostingGuitarPick")->find(name)->get<engine::Rect>();
    const glm::vec2 middle(engine::Camera::forLayer(engine::Layer::Interface)
                               ->worldToScreen(button.transform().toWorld(glm::vec3(button.box().centre(), 0))));
    finger.down(middle);
    stage.frame();
    finger.move(middle + glm::vec2(5, 5));
    stage.frame();
    ASSERT_TRUE(MergeHandleViewModel::Active());
    EXPECT_EQ(MergeHandleViewModel::Active()->Held().Target(), tile) << name;
    finger.up(middle + glm::vec2(5, 5));
    stage.frame();
  }
  until([&] { return buildingAt(tile) == kStadium; });
}

TEST_F(Merging, ABuildingThatRestsStaysThereWhileThePlayerIsAway) {
  constexpr TileCoordinates kFree(-5, -1), kOther(-4, -1), kLocked(-3, 5);
  ShowStorage();
  stage.frames(60);
  takeFromStorage("BuildingPark_0", kFree);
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
    EXPECT_LT(glm::distance(glm::vec2(position.x, position.z), glm::vec2(target.x, target.y) + 0.5f), 0.1f);
  }
}

TEST_F(Merging, AMoreImportantDialogPutsTheHeldBuildingBack) {
  constexpr TileCoordinates kHome(-5, 2), kFree(-5, -1);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  const glm::vec2 focus = camera.FocusPoint.Value();
  MergeHandleViewModel* handle = pickUp(kHome);
  ASSERT_TRUE(handle);
  root->GameboardInputSystem->OnClick.raise(kFree);
  EXPECT_EQ(handle->Held().Target(), kFree);
  const auto onScreen = [](float x, float z) {
    return glm::vec2(UIContext::Instance().CityCamera->worldToScreen({x, 0, z}));
  };
  engine::PointerEvent finger = pressed(*handle, onScreen(-4.5f, -0.5f));
  handle->OnDragStarted(finger);
  camera.LookAtMe({4, -10}, 0.1f);
  stage.frames(30);
  ShowOutOfCurrency(5);
  stage.frames(120);
  EXPECT_EQ(camera.FocusTarget(), focus);
  finger.position = onScreen(-3.5f, -0.5f);
  finger.delta = finger.position - finger.pressPosition;
  handle->OnDragMoved(finger);
  ASSERT_EQ(handle, MergeHandleViewModel::Active());
  EXPECT_EQ(handle->Held().Target(), kHome) << "the finger must not carry it on";
  EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0");
  EXPECT_EQ(buildingAt(kFree), "BuildingEmpty");
}

// The player has continued with the city on another device.
TEST_F(Merging, AnotherCityEndsTheMergeAndStaysUnchanged) {
  constexpr TileCoordinates kHome(-5, 2), kFree(-5, -1);
  ASSERT_TRUE(pickUp(kHome));
  root->GameboardInputSystem->OnClick.raise(kFree);
  auto& cities = root->LocalPlayerInfo->Blob.Cities;
  const std::string id = root->GameboardModel->CityId.Value();
  cities.Set(id, std::make_shared<CityData>(*cities[id]));
  stage.frames(120);
  EXPECT_FALSE(MergeHandleViewModel::Active());
  EXPECT_FALSE(ToDoList::Busy());
  EXPECT_FALSE(root->BuildModeModel->AnyPlanningChanges());
  EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0");
  EXPECT_EQ(buildingAt(kFree), "BuildingEmpty");
}

struct ParkWithSomethingToLose : Merging, testing::WithParamInterface<bool> {};

TEST_P(ParkWithSomethingToLose, GoesIntoTheStorageOnlyAfterAYes) {
  constexpr TileCoordinates kPark(-5, -1);
  const auto park = std::make_shared<TileData>("BuildingPark_0", 7);
  const bool isCleared = GetParam();  // or picked up and stored
  isCleared ? void(park->CritterId = "critter_duck") : void(park->Xp = 3);
  ASSERT_TRUE(
      root->TransactionProcessor
          ->CommitAsync(std::make_shared<ModifyCity>("0", std::vector{ModifyCityAction{kPark.x, kPark.y, park}}))
          .value()
          ->IsSuccess());
  skipLessons();
  for (int i = 0; i < 10 && ToDoList::Busy(); ++i) {  // the park is celebrated
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
  if (isCleared) {
    ShowBuildTools();
    stage.frames(60);
    root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ERASE, ZoneType::EMPTY});
    root->GameboardInputSystem->OnClick.raise(kPark);
  } else {
    HoldBuilding({kPark, nullptr});
  }
  stage.frames(60);
  for (const char* answer : {"Second", "First"}) {  // no, then yes
    SCOPED_TRACE(answer);
    if (isCleared) {
      dynamic_cast<BuildAllController&>(*ToDoList::Instance().Controller()).Apply();
    } else {
      ASSERT_TRUE(MergeHandleViewModel::Active());
      MergeHandleViewModel::Active()->StoreButton();
    }
    stage.frames(60);
    EXPECT_EQ(buildingAt(kPark), "BuildingPark_0");
    ASSERT_EQ(top(), "GenericDialog");
    press(answer);
    stage.frames(60);
  }
  EXPECT_EQ(buildingAt(kPark), "BuildingEmpty");
  EXPECT_FALSE(ToDoList::Busy());
}
INSTANTIATE_TEST_SUITE_P(Merging, ParkWithSomethingToLose, testing::Bool());

TEST_F(Merging, AStoredBuildingLeavesTheOneBelowItAlone) {
  constexpr TileCoordinates kPark(-5, -1), kHome(-5, 2);
  place(kPark, "BuildingPark_0");
  skipLessons();
  ASSERT_TRUE(pickUp(kPark));
  root->GameboardInputSystem->OnClick.raise(kHome);
  stage.frames(5);
  ASSERT_TRUE(root->BuildModeModel->AnyChanges(kHome)) << "they would swap";
  MergeHandleViewModel::Active()->StoreButton();
  until([&] { return buildingAt(kPark) == "BuildingEmpty"; });
  EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0");
}

TEST_F(Merging, APaintedHouseGoesIntoTheStorageOnlyAfterAYes) {
  constexpr TileCoordinates kHome(-5, 2);
  ChangeTile(*root->GameboardModel->City(), kHome.index, [](TileData& house) { house.PaletteId = "blue"; });
  ASSERT_TRUE(pickUp(kHome));
  MergeHandleViewModel::Active()->StoreButton();
  stage.frames(60);
  EXPECT_EQ(top(), "GenericDialog");
}

TEST_F(Merging, AHeldBuildingIsNotInTheStorage) {
  const UIRootViewModel& hud = *UIRootViewModel::Instance();
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  EXPECT_EQ(hud.NumBuildingsStored(), 1);
  int storageEvents = 0;
  const auto subscription =
      CountTracked().on([&](const CountStat& stat) { storageEvents += stat.kingdom == "storage"; });
  ShowBuildTools();
  stage.frames(30);
  find("Panels")->child<BuildToolCell>("Storage").Take();
  stage.frames(60);
  EXPECT_EQ(storageEvents, 1);
  takeFromStorage("BuildingPostOffice", {-5, -1});
  EXPECT_EQ(hud.NumBuildingsStored(), 0);
  EXPECT_FALSE(hud.HasStorageBuilding());
}

TEST_F(Merging, APlannedBuildingIsNotInTheStorage) {
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  ASSERT_EQ(StoredBuildings(*root->Systems).size(), 1u);
  root->BuildModeModel->Set({-5, -1}, std::make_shared<TileData>("BuildingPostOffice", 7));
  EXPECT_TRUE(StoredBuildings(*root->Systems).empty()) << "it would be offered a second time";
}

TEST_F(Merging, ABuildingThatWasPutBackIsVisible) {
  constexpr TileCoordinates kHome(-5, 2);
  for (const bool isTurned : {false, true}) {
    const int32_t rotation = root->GameboardModel->Get(kHome)->Rotation;
    ASSERT_TRUE(pickUp(kHome));
    if (isTurned) MergeHandleViewModel::Active()->RotateButton();
    stage.frames(60);
    MergeHandleViewModel::Active()->ConfirmButton();
    stage.frames(60);
    ASSERT_TRUE(root->ShownBoard->buildings.GetBuilding(kHome));
    EXPECT_TRUE(root->ShownBoard->buildings.GetBuilding(kHome)->active()) << isTurned;
    EXPECT_EQ(root->GameboardModel->Get(kHome)->Rotation != rotation, isTurned);
  }
}

TEST_F(Merging, AMovedBuildingKeepsItsLooks) {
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
  EXPECT_EQ(looksOf(kShop), home);
  EXPECT_EQ(looksOf(kHome), shop);
}

TEST_F(Merging, AFingerThatWaitsAtTheEdgeDoesNotLeaveTheCity) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  engine::PointerEvent finger;
  finger.position = {1, 1};
  const glm::vec2 before = camera.FocusPoint.Value();
  camera.Press();
  for (int frame = 0; frame < 600; ++frame) camera.EdgeDrag(finger);
  EXPECT_NE(camera.FocusPoint.Value(), before);
  EXPECT_EQ(camera.FocusPoint.Value(), camera.ClampFocusPoint(camera.FocusPoint.Value()));
}

TEST_F(Merging, TheBoardRestsOnceAHeldBuildingHasReachedAMatchingOne) {
  constexpr TileCoordinates kHeld(-7, 0), kTwin(-6, 0);
  buildTwins(kHeld, kTwin);
  GameboardCameraSystem& eye = *root->GameboardCameraSystem;
  eye.IsHeldByTutorial = {};
  MergeHandleViewModel* handle = pickUp(kHeld);
  ASSERT_TRUE(handle);
  engine::Camera& camera = *UIContext::Instance().CityCamera;
  const auto onScreen = [&](TileCoordinates tile) {
    return glm::vec2(camera.worldToScreen({static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f}));
  };
  const glm::vec3 right = camera.transform().right();
  const float edge = 0.93f * static_cast<float>(engine::screenSize().x);
  for (int step = 0; step < 100 && onScreen(kTwin).x < edge; ++step) {
    eye.SetCameraFocus(eye.FocusPoint.Value() - 0.1f * glm::vec2(right.x, right.z));
    stage.frame();
  }
  engine::PointerEvent finger = pressed(*handle, onScreen(kHeld));
  handle->OnDragStarted(finger);
  finger.delta = onScreen(kTwin) - finger.position;
  finger.position += finger.delta;
  handle->OnDragMoved(finger);
  ASSERT_TRUE(handle->Held().CanMerge());
  finger.delta = {};
  for (int frame = 0; frame < 60; ++frame) stage.frame(), handle->OnDragMoved(finger);
  EXPECT_EQ(handle->Held().Target(), kTwin);
}

// The price beside the house can be tapped while another finger still holds it there.
TEST_F(Merging, ASecondFingerMergesAHouseThatTheFirstStillCarries) {
  constexpr TileCoordinates kHeld(-7, 0), kTwin(-6, 0);
  buildTwins(kHeld, kTwin);
  MergeHandleViewModel* handle = pickUp(kHeld);
  ASSERT_TRUE(handle);
  const engine::Camera& camera = *UIContext::Instance().CityCamera;
  engine::PointerEvent finger = pressed(*handle, glm::vec2(camera.worldToScreen({-6.5f, 0, 0.5f})));
  handle->OnDragStarted(finger);
  finger.position = glm::vec2(camera.worldToScreen({-5.5f, 0, 0.5f}));
  handle->OnDragMoved(finger);
  UIContext::Instance().GuitarPickRoot->below<MergePanelViewModel>(engine::Search::All)->OnUpgradButtonPressed();
  ASSERT_TRUE(handle->IsMerging());
  handle->OnDragMoved(finger);
  until([&] { return buildingAt(kTwin) == "BuildingHomeBasic_1"; });
}

// The floating house hides its twin, so the ground below it is not what the player looks at.
TEST_F(Merging, AHouseLandsOnTheMatchingOneThatItCoversOrTheFingerPointsAt) {
  constexpr TileCoordinates kHeld(-7, 0), kTwin(-4, 0);
  buildTwins(kHeld, kTwin);
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  struct Case {
    const char* what;
    float from, to;  // where the finger presses and ends: height above the middle of the house and of its twin
    bool merges;
  };
  for (const Case& test :
       {Case{"the finger points at the twin", 0.8f, 0.1f, true}, Case{"the house covers the twin", 0.5f, -0.2f, true},
        Case{"free land in front of the twin is nearer", 0, -0.5f, false},
        Case{"both are far in front of the twin", 0, -2.5f, false}}) {
    MergeHandleViewModel* handle = pickUp(kHeld);
    ASSERT_TRUE(handle) << test.what;
    const engine::Camera& camera = *UIContext::Instance().CityCamera;
    engine::PointerEvent finger = pressed(*handle, glm::vec2(camera.worldToScreen({-6.5f, test.from, 0.5f})));
    finger.position = glm::vec2(camera.worldToScreen({-3.5f, test.to, 0.5f}));
    finger.delta = finger.position - finger.pressPosition;
    handle->OnDragStarted(finger);
    handle->OnDragMoved(finger);
    EXPECT_EQ(handle->Held().CanMerge(), test.merges) << test.what;
    EXPECT_EQ(handle->Held().Target() == kTwin, test.merges) << test.what;
    dynamic_cast<MergeController&>(*ToDoList::Instance().Controller()).TryClose();
    stage.frames(90);
  }
}

TEST_F(Merging, ABuildingCarriedToTheEdgeStaysNearTheTownAndTheCameraComesBackWithIt) {
  constexpr TileCoordinates kHome(-5, 2);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  auto* border = engine::World::current().first<GameboardCameraSettings>();
  ASSERT_TRUE(border);
  border->Min -= 30.0f, border->Max += 30.0f;  // as in a town with a wild corner
  camera.Zoom.SetValue(0.9f);
  camera.LookAtMe({-4.5f, 2.5f}, 0.1f);
  stage.frames(30);
  ASSERT_TRUE(pickUp(kHome));
  engine::PointerEvent finger;
  finger.position = {1, 1};
  finger.pressPosition = glm::vec2(engine::screenSize()) * 0.5f;
  camera.Press();
  for (int frame = 0; frame < 600; ++frame) ScrollAtEdge(*root, finger), stage.frame();
  camera.EndDrag();
  const glm::vec2 away = camera.FocusPoint.Value();
  EXPECT_TRUE(std::ranges::any_of(*root->GameboardModel->AllTiles(), [&](const auto& tile) {
    const TileCoordinates coordinates(tile.first);
    return root->LandSubdivisionSystem->IsUnlocked(coordinates.index) &&
           glm::distance(glm::vec2(coordinates.x, coordinates.y), away) < 4;
  }));
  const auto isSeen = [] {
    const glm::vec3 point = UIContext::Instance().CityCamera->worldToViewport({-4.5f, 0, 2.5f});
    return std::min(point.x, point.y) > 0 && std::max(point.x, point.y) < 1;
  };
  ASSERT_FALSE(isSeen());
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frame();
  const engine::SceneObject* home = root->ShownBoard->buildings.GetBuilding(kHome);
  ASSERT_TRUE(home && home->active());
  EXPECT_GT(home->transform().position().y, 0.1f) << "it sinks back from the hand";
  until(isSeen);
}

// A gift may be offered a place far from what the player was looking at.
TEST_F(Merging, AGiftThatGoesBackToItsPlaceIsSeenThere) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  camera.Zoom.SetValue(0.9f);
  const auto lookAway = [&] {
    camera.LookAtMe({4, -10}, 0.1f);
    stage.frames(30);
  };
  lookAway();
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
TEST_F(Merging, AGiftBuiltOutsideThePictureIsBroughtIntoIt) {
  skipLessons();
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  camera.Zoom.SetValue(0.9f);
  const engine::Camera& view = *UIContext::Instance().CityCamera;
  const auto isSeen = [&](const glm::vec2& place) {
    const glm::vec3 point = view.worldToViewport({place.x, 0, place.y});
    return point.z > 0 && std::min(point.x, point.y) > 0 && std::max(point.x, point.y) < 1;
  };
  struct Case {
    TileCoordinates tile;
    glm::vec2 lookedAt;  // before the tap on the tick
  };
  for (const auto& [tile, lookedAt] : {Case{{2, -2}, {-9, 4}}, Case{{-9, -2}, {3, 4}}}) {
    SCOPED_TRACE(tile.x);
    const glm::vec2 place = glm::vec2(tile.x, tile.y) + 0.5f;
    ASSERT_TRUE(pickUp(tile, std::make_shared<TileData>("BuildingPark_0", 7)));
    stage.frames(90);
    camera.LookAtMe(lookedAt, 0.1f);
    stage.frames(30);
    ASSERT_FALSE(isSeen(place));
    const engine::SceneObject* tick = find("FrostingGuitarPick")->find("Confirm");
    EXPECT_TRUE(tick && tick->active()) << "its buttons stay in the picture";
    MergeHandleViewModel::Active()->ConfirmButton();
    until([&] { return isSeen(place); });
    until([] { return !ToDoList::Busy(); });
  }
}

TEST_F(Merging, TheLabelForMatchingBuildingsOutsideThePictureLeadsThere) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  ASSERT_TRUE(pickUp({-5, 2}));
  camera.Zoom.SetValue(0.9f);
  camera.LookAtMe({4, -10}, 0.1f);
  stage.frames(30);
  const auto labels = engine::World::current().all<MergeCompassViewModel>();
  const auto label = std::ranges::find_if(labels, [](auto* entry) { return entry->GetCompassNum() > 0; });
  ASSERT_NE(label, labels.end());
  const int32_t hidden = (*label)->GetCompassNum();
  (*label)->OnClick();
  stage.frames(60);
  EXPECT_LT((*label)->GetCompassNum(), hidden);
  ASSERT_TRUE(Tooltip::Shown());
  const engine::SceneObject* explained = Tooltip::Shown()->need<TooltipViewModel>().Target();
  ASSERT_TRUE(explained);
  EXPECT_EQ(explained->name(), "CoinAnchor") << "the words must stand over the twin, as the label disappears";
}

// Five in a row; the city banks what its screen has promised, and the statistics get each action once.
TEST_F(Merging, FiveBecomeThree) {
  setPrices();
  for (int32_t x = -7; x < -3; ++x) place({x, 0}, "BuildingHomeBasic_0");
  PlayerBlob& blob = root->LocalPlayerInfo->Blob;
  startAt("Quest004");  // merging is unlocked
  blob.Inventory.Set("Coin", 320);
  kit::acceptSave(*root->TransactionProcessor);
  const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
  root->TransactionProcessor
      ->CommitAsync(std::make_shared<BankTapToCollectCurrency>(
          "0", std::vector{ModifyTapToCollectBankAction{-5, 0, {{"Coin", 12}}}},
          BankTapToCollectCurrency::CollectReason::NORMAL, base::offsetNow()))
      .value();
  stage.frames(2);

  ASSERT_TRUE(pickUp({-7, 0}));
  root->GameboardInputSystem->OnClick.raise({-6, 0});
  EXPECT_EQ(MergeHandleViewModel::Active()->numMergeTargets.Value(), 5);
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().MergeCost(), 300);
  const auto& screen = *find("Merge")->get<MergeModeViewModel>();
  EXPECT_TRUE(screen.CanMerge() && screen.CanAffordMerge() && !screen.NoMergeTargets() && !screen.ShowCenterText());
  const auto* offer = UIContext::Instance().GuitarPickRoot->below<MergingToolViewModel>(engine::Search::All);
  EXPECT_EQ(offer->GetResult() + " " + offer->GetBetter(), "×3 BuildingHomeBasic_1");
  GameboardViewCity& city = root->ShownBoard->buildings;
  const engine::Ref<engine::SceneObject> twin(city.GetBuilding({-6, 0}));
  std::vector<int64_t> joined;  // half tones
  float melody = 0;             // seconds
  bool hasHeardGift = false;
  const auto subscription = AudioRaised().on([&](const AudioRequest& sound) {
    if (sound.id == "TwinJoins") joined.push_back(std::lround(12 * std::log2(sound.pitch)));
    if (sound.id.starts_with("BuildingUpgrade")) melody = sound.delaySeconds;
    hasHeardGift |= sound.id == "MergeGift";
  });
  const engine::Ref<engine::SceneObject> otherHouse(city.GetBuilding({-4, 0}));
  for (int frame = 0; frame < 240 && !MergeHandleViewModel::Active()->IsMerging(); ++frame) stage.frame();
  std::string found;  // the held one drops by itself, and the merge counts while the others still move
  for (int32_t x = -7; x < -2; ++x) found += buildingAt({x, 0}).back();
  EXPECT_EQ(found, "y111y");
  EXPECT_GE(blob.Inventory.Items().valueOr("Coin", 0), 20 + 12) << "the coins on a roof must not vanish with it";
  stage.frames(3);
  EXPECT_TRUE(twin);
  float highest = 0;
  for (int frame = 0; frame < 240; ++frame) {
    stage.frame();
    if (otherHouse) highest = std::max(highest, otherHouse->transform().position().y);
  }
  EXPECT_GT(highest, 0.2f) << "they jump to the first one";
  EXPECT_FALSE(twin);
  EXPECT_TRUE(city.GetBuilding({-6, 0}));
  EXPECT_EQ(joined, (std::vector<int64_t>{0, 2, 4}));
  EXPECT_NEAR(melody, 0.36, 0.01) << "the melody ends when the new houses appear";
  EXPECT_TRUE(hasHeardGift);
  EXPECT_EQ(trackedActions, (std::vector<std::string>{"pickup city 1", "merge 5 1", "apply - 5", "click collect 1"}));
}

TEST_F(Merging, AMergeThatTheSaveRefusesLeavesBothHousesAsTheyWere) {
  constexpr TileCoordinates kHeld(-7, 0), kTwin(-6, 0);
  buildTwins(kHeld, kTwin);
  stage.frames(240);  // until both are painted
  const auto appearance = [&] {
    std::string text;
    for (const TileCoordinates tile : {kHeld, kTwin}) {
      const engine::SceneObject& house = *root->ShownBoard->buildings.GetBuilding(tile);
      text += buildingAt(tile) + " " + std::to_string(house.transform().localScale().y);
      house.each<engine::MeshRenderer>([&](const engine::MeshRenderer& part) {
        engine::ValueBlock values;
        part.read(values);
        text += " " + std::to_string(values.getFloat(engine::propertyId("_Bare"), 0));
      });
    }
    return text;
  };
  const std::string before = appearance();
  ASSERT_TRUE(pickUp(kHeld));
  Observable<std::string>& id = root->GameboardModel->CityId;
  const std::string city = id.Value();
  id.SetValue("nowhere");
  root->GameboardInputSystem->OnClick.raise(kTwin);
  until([] { return MergeHandleViewModel::Active()->IsMerging(); });
  until([] { return !ToDoList::Busy(); });
  stage.frames(240);
  EXPECT_EQ(appearance(), before);
  id.SetValue(city);
}

TEST_F(Merging, AStoredBuildingIsDraggedOutOfItsPanel) {
  skipLessons();
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  ShowStorage();
  stage.frames(60);
  const auto* cell = engine::World::current().first<StorageCellViewModel>();
  ASSERT_TRUE(cell);
  const engine::Rect& card = *cell->object().get<engine::Rect>();
  const glm::vec2 from(engine::Camera::forLayer(engine::Layer::Interface)
                           ->worldToScreen(card.transform().toWorld(glm::vec3(card.box().centre(), 0))));
  const glm::vec2 to(UIContext::Instance().CityCamera->worldToScreen({-4.5f, 0, -0.5f}));
  kit::Fingers finger(stage);
  finger.down(from);
  stage.frame();
  for (int step = 1; step <= 20; ++step) {
    finger.move(glm::mix(from, to, static_cast<float>(step) / 20));
    stage.frame();
  }
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  ASSERT_TRUE(handle);
  EXPECT_EQ(handle->Held().Data().Id, "BuildingPostOffice");
  EXPECT_EQ(handle->Held().Target(), TileCoordinates(-5, -1)) << "it follows the finger that took it out";
  finger.up(to);
  stage.frames(60);
  EXPECT_TRUE(handle->canConfirm.Value());
}

// An older game could only put it down with the wrong size.
TEST_F(Merging, ABuildingFromNewerContentStaysInTheStorage) {
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingOfTomorrow", 1);
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  const std::vector<StorageModel> offered = StoredBuildings(*root->Systems);
  ASSERT_EQ(offered.size(), 1);
  EXPECT_EQ(offered[0].Data->Id, "BuildingPostOffice");
}

// It cannot be taken back. A player who has confirmed one is not asked again when dragging, which shows the price.
TEST_F(Merging, TheFirstMergeThatCostsMostOfThePurseNeedsASecondTap) {
  setPrices();
  PlayerBlob& blob = root->LocalPlayerInfo->Blob;
  constexpr int32_t kPrice = 1500;
  const auto dragToTwin = [&](bool isSeen) {
    const engine::Camera& camera = *UIContext::Instance().CityCamera;
    engine::PointerEvent finger =
        pressed(*MergeHandleViewModel::Active(), glm::vec2(camera.worldToScreen({-4.5f, 0, 2.5f})));
    MergeHandleViewModel::Active()->OnDragStarted(finger);
    finger.position = glm::vec2(camera.worldToScreen({-3.5f, 0, 2.5f}));
    finger.delta = finger.position - finger.pressPosition;
    for (int frame = 0; frame < (isSeen ? 2 : 1); ++frame) {
      if (frame > 0) stage.frame();
      MergeHandleViewModel::Active()->OnDragMoved(finger);
    }
    MergeHandleViewModel::Active()->OnDragStopped(finger);
  };
  struct Case {
    const char* what;
    int32_t coins;
    bool isDragged, waits, isSeen = true;
  };
  for (const auto& [what, coins, isDragged, waits, isSeen] :
       {Case{"a rich player is not asked, which does not count as a yes", 4000, true, false},
        Case{"the first tap", 1910, false, true}, Case{"a drag after the yes", 1910, true, false},
        Case{"another tap", 1910, false, true},
        Case{"a drag that ends before its price was drawn", 1910, true, true, false}}) {
    SCOPED_TRACE(what);
    for (const int32_t x : {-5, -4}) place({x, 2}, "BuildingHomeBasic_1");
    RewardSurplus::Forget(blob);  // the worth of the house that was replaced
    blob.Inventory.Set("Coin", coins);
    root->GameboardModel->City()->AverageCurrencyPerHour.Set("Coin", 1000);
    skipLessons();
    const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
    ASSERT_TRUE(pickUp({-5, 2}));
    isDragged ? dragToTwin(isSeen) : root->GameboardInputSystem->OnClick.raise({-4, 2});
    stage.frames(120);
    EXPECT_EQ(buildingAt({-4, 2}), waits ? "BuildingHomeBasic_1" : "BuildingHomeBasic_2");
    if (waits) {
      ASSERT_TRUE(MergeHandleViewModel::Active());
      const auto* panel = UIContext::Instance().GuitarPickRoot->below<MergePanelViewModel>(engine::Search::All);
      ASSERT_TRUE(panel);
      EXPECT_TRUE(panel->GetPromise().ends_with(" an hour</color>")) << panel->GetPromise();
      EXPECT_TRUE(MergeHandleViewModel::Active()->canConfirm.Value());
      MergeHandleViewModel::Active()->ConfirmButton();
      until([&] { return buildingAt({-4, 2}) == "BuildingHomeBasic_2"; });
    }
    EXPECT_EQ(blob.Inventory.Items().valueOr("Coin", 0), coins - kPrice);
    stage.frames(240);
    skipDialogs();
  }
}

TEST_F(Merging, AMergeThatIsTooExpensiveSaysItsPrice) {
  setPrices();
  for (const int32_t x : {-5, -4}) place({x, 2}, "BuildingHomeBasic_1");
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 1394);
  skipLessons();
  const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
  ASSERT_TRUE(pickUp({-5, 2}));
  const auto* tip = UIRootViewModel::Instance()->object().below<BuildTipViewModel>(engine::Search::All);
  EXPECT_EQ(tip->GetText(), "Not enough coins: merging costs 1,500");
}

TEST_F(Merging, MergesThatCostTooMuchAreExplained) {
  setPrices();
  for (int32_t x = -7; x < -3; ++x) place({x, 0}, "BuildingHomeBasic_0");
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 130);  // enough for one pair
  skipLessons();
  const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
  ASSERT_TRUE(pickUp({-7, 0}));
  root->GameboardInputSystem->OnClick.raise({-6, 0});
  ASSERT_TRUE(MergeHandleViewModel::Active());
  EXPECT_FALSE(MergeHandleViewModel::Active()->Held().UnaffordableMatches().empty());
  const auto* tip = UIRootViewModel::Instance()->object().below<BuildTipViewModel>(engine::Search::All);
  EXPECT_EQ(tip->GetText(), "Not enough coins to merge those with a warning, too");
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 900);  // a car has been tapped
  EXPECT_TRUE(MergeHandleViewModel::Active()->Held().UnaffordableMatches().empty());

  const auto areMarked = [] { return UIContext::Instance().GuitarPickRoot->find("TooDearGuitarPick") != nullptr; };
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 130);
  EXPECT_TRUE(areMarked());
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  EXPECT_FALSE(areMarked());
}

TEST_F(Merging, TheNextHouseIsLiftedWhileTheLastOneTakesItsPaint) {
  constexpr TileCoordinates kNext(-5, 2);
  for (int32_t x = -7; x < -5; ++x) place({x, 0}, "BuildingHomeBasic_0");
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 900);
  skipLessons();
  ASSERT_TRUE(pickUp({-7, 0}));
  root->GameboardInputSystem->OnClick.raise({-6, 0});
  for (int frame = 0; frame < 240 && !MergeHandleViewModel::Active()->IsMerging(); ++frame) stage.frame();
  root->GameboardInputSystem->PointerPressed(kNext, {});
  for (int frame = 0; frame < 45; ++frame) {  // alone, the paint takes longer
    root->GameboardInputSystem->PointerHeld();
    stage.frame();
  }
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  ASSERT_TRUE(handle && !handle->IsMerging());
  EXPECT_EQ(handle->Held().Origin(), kNext);
}

TEST_F(Merging, AGiftIsCountedOnce) {
  ASSERT_TRUE(pickUp({-5, -1}, std::make_shared<TileData>("BuildingPark_0", 7)));
  MergeHandleViewModel::Active()->ConfirmButton();
  if (ToDoList::Busy()) ToDoList::Instance().Controller()->OnBackButton();  // too late
  stage.frames(60);
  EXPECT_EQ(buildingAt({-5, -1}), "BuildingPark_0");
  EXPECT_EQ(trackedActions, (std::vector<std::string>{"pickup city 1", "apply - 1"}));
}

// The camera may have followed it to the edge of the town.
TEST_F(Merging, TheCameraLeavesAPlacedGiftOnlyIfItHasLeftTheTown) {
  skipLessons();
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  for (const auto& [tile, lookedAt, returns] :
       {std::tuple(TileCoordinates(-5, -1), glm::vec2(-5, -5), true), {{-8, 0}, {-7.5f, 0.5f}, false}}) {
    ASSERT_TRUE(pickUp(tile, std::make_shared<TileData>("BuildingPark_0", 7)));
    stage.frames(90);
    camera.LookAtMe(lookedAt, 0.1f);
    stage.frames(30);
    const glm::vec2 before = camera.FocusTarget();
    MergeHandleViewModel::Active()->ConfirmButton();
    stage.frames(120);
    EXPECT_EQ(glm::distance(camera.FocusTarget(), before) > 2, returns) << tile.x;
    until([] { return !ToDoList::Busy(); });
  }
}

TEST_F(Merging, ATowerInTheHandIsHeldByItsRoof) {
  constexpr TileCoordinates kHeld(-5, 0), kTwin(-4, 0);
  for (const TileCoordinates tile : {kHeld, kTwin}) place(tile, "BuildingHomeBasic_9");
  skipLessons();
  const MergeHandleViewModel* handle = pickUp(kHeld);
  ASSERT_TRUE(handle);
  stage.frames(60);
  const engine::Camera& camera = *UIContext::Instance().CityCamera;
  kit::Fingers fingers(stage);
  for (const float share : {0.5f, 0.95f}) {
    const glm::vec3 foot = handle->transform().position();
    fingers.tap(glm::vec2(camera.worldToScreen(glm::mix(foot, handle->Top(), share))));
    stage.frames(30);
    EXPECT_EQ(handle->Held().Target(), kHeld) << share;
  }
}

TEST_F(Merging, AHouseThatIsStillBeingBuiltSaysSo) {
  constexpr TileCoordinates kSite(-5, 0);
  place(kSite, "BuildingPostOffice", 36000);  // only a tap unwraps it
  startAt("Quest004");                        // merging is unlocked
  GameboardInputSystem& input = *root->GameboardInputSystem;
  int eventCount = 0;
  const base::Subscription subscription = input.UnfinishedBuildingTouched.on([&](TileCoordinates) { ++eventCount; });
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
  ChangeTile(*root->GameboardModel->City(), kSite.index,
             [](TileData& site) { site.ConstructionTime = base::offsetNow().plusSeconds(-1); });
  EXPECT_EQ(holdFor(60), 1) << "it is ready";
  until([&] { return hasKnocked; });  // somebody wants to get out
}

TEST_F(Merging, AHeldHouseMergesOnceTheMatchingOneBelowItIsFinished) {
  constexpr TileCoordinates kHeld(-7, 0), kSite(-6, 0);
  buildTwins(kHeld, kSite);
  const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
  place(kSite, "BuildingHomeBasic_0", 36000);
  stage.frames(60);
  ASSERT_TRUE(pickUp(kHeld));
  root->GameboardInputSystem->OnClick.raise(kSite);
  stage.frames(60);
  ASSERT_TRUE(MergeHandleViewModel::Active());
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().Target(), kSite);
  place(kSite, "BuildingHomeBasic_0");
  stage.frames(60);
  EXPECT_EQ(buildingAt(kSite), "BuildingHomeBasic_1");
}

// A bubble that passed the press on is gone before the finger lifts.
TEST_F(Merging, TheRingOfALostPressDisappears) {
  buildTwins({-6, 0}, {-5, 0});
  GameboardInputSystem& input = *root->GameboardInputSystem;
  input.PointerPressed({-5, 0}, {});
  for (int frame = 0; frame < 8; ++frame) {
    input.PointerHeld();
    stage.frame();
  }
  ASSERT_GT(input.HoldPercent.Value(), 0.5f);
  ASSERT_LT(input.HoldPercent.Value(), 1);
  stage.frames(20);
  EXPECT_EQ(input.HoldPercent.Value(), 0);
  EXPECT_EQ(HoldRing::Instance()->Alpha(), 0);
}

TEST_F(Merging, ALessonLetsThePlayerLiftOnlyItsOwnBuilding) {
  buildTwins({-6, 0}, {-5, 0});
  auto& quest = *kit::editable<ProtoQuest>(*root->ProtoDB, "Quest007");
  const auto originalHints = std::exchange(quest.CityHints, {{-6, 0, ""}});
  QuestHints::Instance()->SetHints();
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

TEST_F(Merging, TheUseOfToolsIsReported) {
  std::vector<std::string> used;
  const base::Subscription subscription = CountTracked().on([&](const CountStat& stat) {
    if (stat.phylum == "add") used.push_back(stat.kingdom.value_or("") + " " + stat.class_.value_or("-"));
  });
  ShowBuildTools();
  stage.frames(60);
  const auto use = [&](BuildModeType tool, ZoneType zone, TileCoordinates tile) {
    root->BuildModeModel->ClearPlanning();
    root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{tool, zone});
    root->GameboardInputSystem->OnClick.raise(tile);
  };
  use(BuildModeType::ERASE, ZoneType::EMPTY, {-5, 2});
  use(BuildModeType::ROAD, ZoneType::ROAD, {-5, 1});  // a road that is removed
  use(BuildModeType::ROAD, ZoneType::ROAD, {-5, 0});
  EXPECT_EQ(used, (std::vector<std::string>{"erase BuildingHomeBasic_0", "road -"}));
}

// After declining a change of tools, the player keeps the old one, and is later offered all of them.
TEST_F(Merging, ADeclinedToolIsNotOfferedAgain) {
  skipLessons();
  BuildModeModel& plan = *root->BuildModeModel;
  auto& hud = *UIRootViewModel::Instance();
  hud.OnBuildRoadsPressed();
  stage.frames(60);
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  hud.OnBuildPressed();
  stage.frames(60);
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::NONE) << "the road tool was put away";
  hud.SelectTool(BuildModeType::ROAD, ZoneType::ROAD);
  stage.frames(60);
  plan.Set({-5, -1}, std::make_shared<TileData>("BuildingRoad", 0));
  for (int ask = 0; ask < 2; ++ask) {  // the question comes each time
    hud.SelectTool(BuildModeType::ZONE, ZoneType::HOME);
    until([&] { return top() == "GenericDialog"; });
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
    EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::ROAD);
  }
  plan.ClearPlanning();
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  hud.OnBuildPressed();
  stage.frames(60);
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::NONE);
}

TEST_F(Merging, TheFullPurseLeadsBackToTheTools) {
  skipLessons();
  BuildModeModel& plan = *root->BuildModeModel;
  auto& hud = *UIRootViewModel::Instance();
  hud.OnBuildRoadsPressed();
  stage.frames(60);
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::ROAD);
  auto* wallet = engine::World::current().first<CoinWalletViewModel>();
  ASSERT_TRUE(wallet);
  EXPECT_EQ(wallet->GetFullKey(), "PurseFull");
  wallet->OnFullPressed();
  stage.frames(60);
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::NONE);
}

TEST_F(Merging, TheWindowAsksEachTimeBeforeItClosesWithAPlan) {
  openTools();
  root->BuildModeModel->Set({-5, -1}, std::make_shared<TileData>("BuildingRoad", 0));
  for (int ask = 0; ask < 2; ++ask) {
    bool stays = false;
    engine::closeRequested().raise(stays);
    EXPECT_TRUE(stays) << ask;
    until([&] { return top() == "GenericDialog"; });
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
}

TEST_F(Merging, TheStorageTakesThePlaceOfToolsThatAreDone) {
  skipLessons();
  BuildModeModel& plan = *root->BuildModeModel;
  auto& hud = *UIRootViewModel::Instance();
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  hud.OnBuildRoadsPressed();
  stage.frames(60);
  root->ToolBox->SetBlockStorage(true);  // a quest speaks of it first
  hud.OnStorageButtonPressed();
  stage.frames(60);
  EXPECT_EQ(top(), "BuildAll");
  root->ToolBox->SetBlockStorage(false);
  plan.Set({-5, -1}, std::make_shared<TileData>("BuildingRoad", 0));
  hud.OnStorageButtonPressed();
  until([&] { return top() == "GenericDialog"; });  // the player must decide what happens to the plan
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::ROAD);
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  plan.ClearPlanning();
  hud.OnStorageButtonPressed();
  until([&] { return top() == "Merge"; });
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::STORAGE);
  hud.OnStorageButtonPressed();
  EXPECT_FALSE(plan.BuildModeTarget.Value()) << "the next tools would open with the storage";
}

TEST_F(Merging, ArrowsGoWithTheFingerThatLaidAStreet) {
  struct Stroke {
    BuildModeType tool;
    ZoneType zone;
    TileCoordinates from;
  };
  for (const auto& [tool, zone, from] :
       {Stroke{BuildModeType::ROAD, ZoneType::ROAD, {-5, 1}}, Stroke{BuildModeType::ZONE, ZoneType::HOME, {-5, 2}}}) {
    startAt("Quest007");  // there is room for homes
    root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{tool, zone});
    ShowBuildTools();
    stage.frames(60);
    GameboardInputSystem& input = *root->GameboardInputSystem;
    engine::PointerEvent finger;
    input.OnDragBegin.raise(from, glm::vec2(0));
    input.OnDrag.raise({-5, 0}, finger);
    ASSERT_TRUE(root->BuildModeModel->AnyPlanningChanges()) << static_cast<int>(tool);
    input.OnDragEnd.raise(finger);
    EXPECT_EQ(CameraLockSystem::Instance().State.Value(), CameraLockSystem::LockState::FREE);
    const auto* arrows = engine::World::current().first<RoadArrows>(engine::Search::All);
    ASSERT_TRUE(arrows);
    EXPECT_EQ(arrows->GetState() != RoadArrows::State::NONE, tool == BuildModeType::ZONE);
    const glm::vec3 position = arrows->transform().localPosition();
    if (tool == BuildModeType::ZONE) {
      EXPECT_LT(glm::distance(glm::vec2(position.x, position.z), glm::vec2(-4.5f, 0.5f)), 0.1f);
      stage.frames(2);
      for (const engine::SceneObject* arrow : arrows->object().children())
        EXPECT_GT(glm::length(arrow->transform().localPosition()), 0.3f) << "they would lie on the house";
    }
    dynamic_cast<BuildAllController&>(*ToDoList::Instance().Controller()).Undo();
    EXPECT_FALSE(root->BuildModeModel->AnyPlanningChanges()) << "one step takes back the whole stroke";
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
}

TEST_F(Merging, AnOpenToolBoxHearsOfTheRoomThatAQuestGives) {
  ShowBuildTools();
  stage.frames(60);
  auto& homes = *find("Tools")->find("Home")->get<BuildToolCell>();
  const std::string before = homes.GetCount();
  int changes = 0;
  const base::Subscription subscription = homes.PropertyChanged.on([&](const auto&) { ++changes; });
  UIRootViewModel::Instance()->ForceLockZone(ZoneType::HOME, true);  // a lesson does the same
  EXPECT_GT(std::exchange(changes, 0), 0);
  EXPECT_TRUE(homes.IsLocked());
  auto& completed = root->LocalPlayerInfo->Blob.CompletedQuest;
  completed.SetValue(completed.Value() == "Quest003" ? "Quest004" : "Quest003");
  EXPECT_GT(changes, 0);
  UIRootViewModel::Instance()->ForceLockZone(ZoneType::HOME, false);
  const bool hasRoom = root->ToolBox->ZoneCountRemaining(ZoneType::HOME) > 0;
  EXPECT_EQ(homes.GetState(), hasRoom ? BuildToolCell::State::New : BuildToolCell::State::Max);
}

TEST_F(Merging, TheStorageIsNoLongerCalledEmptyOnceAGiftArrives) {
  ShowBuildTools();
  stage.frames(60);
  auto& storage = find("Panels")->child<BuildToolCell>("Storage");
  ASSERT_TRUE(storage.IsLocked());
  storage.Take();
  stage.frames(10);
  ASSERT_TRUE(Tooltip::Shown());
  int changes = 0;
  const base::Subscription subscription = storage.PropertyChanged.on([&](const auto&) { ++changes; });
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  EXPECT_FALSE(Tooltip::Shown());
  EXPECT_GT(changes, 0);
  root->ToolBox->SetBlockStorage(true);  // a quest speaks of the gift first
  storage.Take();
  ASSERT_TRUE(Tooltip::Shown());
  EXPECT_EQ(Tooltip::Shown()->get<TooltipViewModel>()->GetBodyLocKey(), "ZoneLocked");
}

// A building over a place where it can't stand gets pale; a gift does not open the storage again.
TEST_F(Merging, AHeldBuildingShowsWhereItDoesNotFit) {
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  HoldBuilding({{-5, -1}, std::make_shared<TileData>("BuildingPark_0", 7)});
  stage.frames(60);
  const auto& screen = *find("Merge")->get<MergeModeViewModel>();
  EXPECT_TRUE(screen.HasStorage());
  EXPECT_FALSE(screen.ShowsStorage());
  EXPECT_TRUE(screen.IsFrosting());
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  ASSERT_TRUE(handle);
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
  const auto freeGround = ground();
  EXPECT_TRUE(freeGround);
  root->GameboardInputSystem->OnClick.raise({-3, 5});  // locked land
  stage.frame();
  EXPECT_EQ(pale(), 0.5f);
  EXPECT_TRUE(ground() && ground() != freeGround);
  root->GameboardInputSystem->OnClick.raise({-4, -1});
  EXPECT_EQ(pale(), 1);
}

TEST_F(Merging, AGiftNamesWhatItWouldTakeAway) {
  ASSERT_TRUE(pickUp({-5, -1}, std::make_shared<TileData>("BuildingPark_0", 7)));
  const auto* tip = UIRootViewModel::Instance()->object().below<BuildTipViewModel>(engine::Search::All);
  ASSERT_TRUE(tip);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipStorage"));
  root->GameboardInputSystem->OnClick.raise({-5, 2});
  EXPECT_EQ(tip->GetText(), "Replaces: " + T("Dialogs", buildingAt({-5, 2}) + "_name"));
  stage.frames(60);
  const auto* buttons = UIContext::Instance().GuitarPickRoot->below<FrostingToolViewModel>(engine::Search::All);
  EXPECT_EQ(buttons->ConfirmIcon(), "bulldozer");
  EXPECT_TRUE(buttons->CanStore());
  root->GameboardInputSystem->OnClick.raise({-3, 1});
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipCutsStreet"));
}

TEST_F(Merging, AGiftReplacesAHomeOnlyAfterAYes) {
  constexpr TileCoordinates kHome(-5, 2);
  skipLessons();
  ShowStorage();
  stage.frames(60);
  takeFromStorage("BuildingPark_0", kHome);
  for (const char* answer : {"Second", "First"}) {  // no, then yes
    SCOPED_TRACE(answer);
    ASSERT_TRUE(MergeHandleViewModel::Active());
    MergeHandleViewModel::Active()->ConfirmButton();
    stage.frames(60);
    EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0");
    ASSERT_EQ(top(), "GenericDialog");
    press(answer);
    stage.frames(60);
  }
  EXPECT_EQ(buildingAt(kHome), "BuildingPark_0");
  EXPECT_FALSE(ToDoList::Busy());
}

TEST_F(Merging, AToolWithoutRoomSaysHowToGetMore) {
  const BuildTipViewModel* tip = openTools();
  ASSERT_TRUE(tip);
  BuildModeModel& plan = *root->BuildModeModel;
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::HOME});
  const int32_t room = root->GameboardModel->GetZoneLimit(ZoneType::HOME) - plan.GetZoneCount(ZoneType::HOME);
  ASSERT_GT(room, 0);
  for (int32_t home = 0; home < room; ++home) {
    EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipHome")) << home;
    plan.Set({-6 + home, -1}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  }
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipPlaced")) << "there was room for the home";
  root->GameboardInputSystem->OnClick.raise({-5, 0});
  stage.frame();
  EXPECT_TRUE(Flyoff::IsShowing("AtZoneLimit")) << "but not for one more";
  stage.frames(30);
  plan.BuildZone.SetValue(ZoneType::FACTORY);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "AtZoneLimitOfOne")) << "there are no factories to merge";
  root->GameboardInputSystem->OnClick.raise({-5, 0});
  stage.frame();
  EXPECT_TRUE(Flyoff::IsShowing("AtZoneLimitOfOne"));
  stage.frame();
  EXPECT_EQ(tip->GetShownText(), T("Dialogs", "BuildModeTipPlaced")) << "the last text has to fade first";
  stage.frames(30);
  EXPECT_EQ(tip->GetShownText(), tip->GetText());

  plan.ClearPlanning();
  plan.BuildZone.SetValue(ZoneType::HOME);
  EXPECT_STREQ(TextKeyWhenFull(*root->Systems), "AtZoneLimit") << "two homes can merge";
  plan.BuildMode.SetValue(BuildModeType::ERASE);
  stage.frames(30);
  EXPECT_EQ(tip->GetShownText(), T("Dialogs", "BuildModeTipErase"));
  for (const auto& [tile, isBare] : {std::pair(TileCoordinates(-5, 2), false), {{-5, 0}, true}}) {
    for (int taps = 0; taps < 2; ++taps) root->GameboardInputSystem->OnClick.raise(tile);
    stage.frame();
    EXPECT_EQ(
        std::ranges::count(engine::World::current().all<FlyoffTextSimple>(), "NothingToClear", &Flyoff::GetLocKey),
        isBare)
        << "the second tap keeps the first one, and its answer replaces the last one";
  }
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipErase"));
  root->GameboardInputSystem->OnClick.raise({-5, 2});
  root->GameboardModel->AddCurrency("Coin", 1'000'000);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipPurseFull"));
}

TEST_F(Merging, ATapOnThePaleBuildButtonPointsToTheTip) {
  const BuildTipViewModel* tip = openTools();
  ASSERT_TRUE(tip);
  root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::SHOP});
  stage.frames(30);
  ASSERT_EQ(tip->GetGlow(), 0);
  engine::PointerEvent tap;
  find("Tools")->find("Apply")->find("NoPlan")->get<engine::Button>()->OnPointerClicked(tap);
  stage.frames(10);
  EXPECT_GT(tip->GetGlow(), 0);
  stage.frames(300);
  EXPECT_EQ(tip->GetGlow(), 0);
}

// Cars, and with them all earnings, come only by road.
TEST_F(Merging, TheTipAsksToJoinASeparateStreetToTheOthers) {
  const BuildTipViewModel* tip = openTools();
  ASSERT_TRUE(tip);
  const GameboardModel& board = *root->GameboardModel;
  BuildModeModel& plan = *root->BuildModeModel;
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ROAD, ZoneType::EMPTY});
  const auto besideRoad = [&](int32_t tile) {
    return std::ranges::any_of(TileCoordinates::CardinalNeighbors,
                               [&](TileCoordinates step) { return board.IsRoad(TileCoordinates(tile) + step); });
  };
  const auto lay = [&](bool isJoined) {
    const auto found = std::ranges::find_if(board.empty, [&](int32_t tile) { return besideRoad(tile) == isJoined; });
    plan.Set(TileCoordinates(*found), std::make_shared<TileData>("BuildingRoad_0", 0));
  };
  lay(true);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipRoad"));
  lay(false);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipRoadApart"));
  auto& tools = dynamic_cast<BuildAllController&>(*ToDoList::Instance().Controller());
  tools.Apply();
  EXPECT_TRUE(plan.AnyPlanningChanges()) << "the first attempt points to the gap";
  tools.Apply();
  until([&] { return !plan.AnyPlanningChanges(); });

  const auto isLonely = [&](int32_t tile) { return board.empty.contains(tile) && !besideRoad(tile); };
  const auto east = [](int32_t tile) { return (TileCoordinates(tile) + TileCoordinates(1, 0)).index; };
  const auto gap = std::ranges::find_if(
      board.empty, [&](int32_t tile) { return isLonely(tile) && isLonely(east(tile)) && isLonely(east(east(tile))); });
  ASSERT_NE(gap, board.empty.end());
  const TileCoordinates west(*gap);
  for (const int32_t x : {0, 2}) place(west + TileCoordinates(x, 0), "BuildingRoad_0");
  plan.Set(west + TileCoordinates(1, 0), std::make_shared<TileData>("BuildingRoad_0", 0));
  EXPECT_FALSE(FindSeparatePlannedRoad(*root->Systems)) << "two streets that are both cut off become one";
}

TEST_F(Merging, TheTownIsInSightWhenTheToolsOpen) {
  skipLessons();
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  const glm::vec2 town = camera.FocusPoint.Value(), aside = town + glm::vec2(1.5f, 0);
  for (const auto& [from, to] : {std::pair(aside, aside), {town + glm::vec2(-40, 0), town}}) {
    camera.LookAtMe(from, 0.1f);
    stage.frames(30);
    ASSERT_LT(glm::distance(camera.FocusPoint.Value(), from), 1);
    ShowBuildTools();
    stage.frames(90);
    EXPECT_LT(glm::distance(camera.FocusPoint.Value(), to), 1);
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
}

TEST_F(Merging, TheTipWarnsAboutAFactoryBesideHomes) {
  const BuildTipViewModel* tip = openTools();
  ASSERT_TRUE(tip);
  BuildModeModel& plan = *root->BuildModeModel;
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::FACTORY});
  for (const auto& [tile, bothers] : {std::pair(TileCoordinates(2, 2), false), {{-5, 1}, true}}) {
    plan.Set(tile, std::make_shared<TileData>("BuildingFactory_0", 0));
    EXPECT_EQ(tip->GetText() == T("Dialogs", "BuildModeTipSmoke"), bothers);
  }
}

TEST_F(Merging, TheShopLeadsBackToTheCity) {
  int closed = 0;
  ShowStorePanel([&] { ++closed; });
  stage.frames(60);
  auto& hud = *UIRootViewModel::Instance();
  hud.OnStoreButtonPressed();  // already open
  stage.frames(60);
  EXPECT_EQ(top(), "StorePanel");
  hud.GoToCityPanel();
  until([&] { return !ToDoList::Busy(); });
  EXPECT_EQ(closed, 1);
  hud.GoToCityPanel();  // no effect any more
}

TEST_F(Merging, TheTipDescribesThePlan) {
  ShowBuildTools();
  stage.frames(30);
  auto* box = find("Tools")->get<BuildModeViewModel>();
  ASSERT_TRUE(box);
  BuildModeModel& plan = *root->BuildModeModel;
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::HOME});
  stage.frames(30);
  plan.Set({-5, -1}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  EXPECT_EQ(box->GetPlanned(), "1 home");
  plan.Set({-4, -1}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  auto& purse = root->LocalPlayerInfo->Blob.Inventory;
  for (const int32_t missing : {1, 0}) {  // the last coin counts
    purse.Set("Coin", plan.GetPlanningCost() - missing);
    EXPECT_EQ(box->GetMissing(), missing);
    EXPECT_EQ(box->CannotAfford(), missing > 0);
    stage.frames(90);
    using enum BuildCostViewModel::CostState;
    EXPECT_EQ(box->object().below<BuildCostViewModel>(engine::Search::All)->GetCostState(),
              missing > 0 ? CANNOT_AFFORD : CAN_AFFORD);
    if (missing == 0) continue;
    bool isRefused = false;
    const auto subscription = AudioRaised().on([&](const AudioRequest& sound) { isRefused |= sound.id == "No"; });
    box->OnApplyButton();
    EXPECT_TRUE(isRefused);
    stage.frames(30);
    EXPECT_EQ(buildingAt({-5, -1}), "BuildingEmpty") << "nothing may be built without enough coins";
  }
  plan.Set({-5, 2}, std::make_shared<TileData>("BuildingEmpty", 0));
  EXPECT_EQ(box->GetPlanned(), "2 homes, 1 plot cleared");
}

TEST_F(Merging, TheToolsSayThatAClearedGiftIsNotLost) {
  constexpr TileCoordinates kLibrary(-5, -2), kHome(-5, 2);
  const auto part = [](TileReference offset) { return std::make_shared<TileData>("BuildingLibrary", offset); };
  const std::vector<ModifyCityAction> library{{kLibrary.x, kLibrary.y, part(TileReference::O)},
                                              {kLibrary.x + 1, kLibrary.y, part(TileReference::X)}};
  ASSERT_TRUE(root->TransactionProcessor->CommitAsync(std::make_shared<ModifyCity>("0", library)).value()->IsSuccess());
  openTools();
  root->BuildModeModel->Erase(kLibrary);
  const auto* box = find("Tools")->get<BuildModeViewModel>();
  EXPECT_EQ(box->GetPlanned(), "1 building stored");
  root->BuildModeModel->Erase(kHome);
  EXPECT_EQ(box->GetPlanned(), "1 plot cleared, 1 building stored");
}

TEST_F(Merging, ADemolitionCanBeUndone) {
  ShowBuildTools();
  stage.frames(30);
  root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ERASE, ZoneType::EMPTY});
  stage.frames(30);
  const auto* undo = find("Tools")->find("Undo")->get<engine::Graphic>();
  EXPECT_FALSE(undo->touchTarget) << "nothing is planned";
  root->BuildModeModel->Erase({-5, 2});
  EXPECT_TRUE(undo->touchTarget);
}

// The refund fills the purse, so the coins that waited go to another home.
TEST_F(Merging, NothingThatWaitsAtAClearedBuildingIsLost) {
  constexpr TileCoordinates kHome(-5, 2);
  setPrices();
  PlayerBlob& player = root->LocalPlayerInfo->Blob;
  player.Inventory.Set("Coin", BuffHelper::GetMaxGold(*root->ProtoDB, player) - 50);
  kit::acceptSave(*root->TransactionProcessor);
  const std::vector<ModifyTapToCollectBankAction> earnings{{kHome.x, kHome.y, {{"EPGreen", 3}, {"Coin", 26}}}};
  const auto earning = std::make_shared<BankTapToCollectCurrency>(
      "0", earnings, BankTapToCollectCurrency::CollectReason::NORMAL, base::offsetNow());
  earning->IsReward = true;
  ASSERT_TRUE(root->TransactionProcessor->CommitAsync(earning).value()->IsSuccess());
  stage.frames(90);
  ShowBuildTools();
  stage.frames(30);
  root->BuildModeModel->Erase(kHome);
  ASSERT_EQ(root->BuildModeModel->GetPlanningCost(), -50);
  find("Tools")->get<BuildModeViewModel>()->OnApplyButton();
  const auto& roofs = player.Cities["0"]->TapToCollect;
  until([&] { return root->GameboardModel->Get(kHome)->IsEmptyPlot() && !roofs.contains(kHome.index); });
  EXPECT_EQ(player.GetInventoryAmount("EPGreen"), 3);
  const auto waitingCoins = [&] {
    int32_t sum = 0;
    for (const auto& [tileIndex, waiting] : roofs) sum += waiting->Payload.valueOr("Coin", 0);
    return sum;
  };
  until([&] { return waitingCoins() == 26; });
  EXPECT_EQ(player.GetInventoryAmount("Coin"), BuffHelper::GetMaxGold(*root->ProtoDB, player));
}

TEST_F(Merging, TheCostOfAPlanPaysForIt) {
  constexpr TileCoordinates kFree(-5, 0);
  openTools();
  const Observable<bool> canConfirm(true);
  auto& bill = find("Tools")->add<CakeToolViewModel>();
  EXPECT_FALSE(bill.CanConfirm()) << "nothing is known yet";
  bill.Initialize(find("Tools")->get<BuildModeViewModel>(), &canConfirm);
  EXPECT_FALSE(bill.HasCost());
  root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ROAD, ZoneType::ROAD});
  root->GameboardInputSystem->OnClick.raise(kFree);
  EXPECT_TRUE(bill.CanConfirm());
  EXPECT_EQ(bill.GetCost(), root->BuildModeModel->GetPlanningCost());
  bool isTold = false;
  const auto following = root->BuildModeModel->TilesChanged.on([&] { isTold = true; });
  root->BuildModeModel->ClearPlanning();
  EXPECT_TRUE(isTold) << "the purse must no longer show what it would cost";
  root->GameboardInputSystem->OnClick.raise(kFree);
  stage.frames(30);
  bill.ConfirmButton();
  until([&] {
    const engine::SceneObject* tools = find("Tools");
    const engine::SceneObject* undo = tools ? tools->find("Undo") : nullptr;
    EXPECT_FALSE(undo && undo->find("NoUndo")->active()) << "the tools leave as they were when they were paid";
    return !ToDoList::Busy();
  });
  EXPECT_EQ(root->GameboardModel->ZoneAt(kFree.index), ZoneType::ROAD);
}

// A player who plans one plot after the other must not buy, or miss, with the next tap.
TEST_F(Merging, NothingButTheCityTakesTheNextTapAroundAPlan) {
  openTools();
  root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::HOME});
  stage.frames(30);
  root->GameboardInputSystem->OnClick.raise({-5, 0});
  ASSERT_TRUE(root->BuildModeModel->AnyPlanningChanges());
  stage.frames(180);
  std::vector<engine::Hit> hits;
  for (int x = -2; x <= 2; ++x) {
    for (int y = -1; y <= 2; ++y) {
      const glm::vec3 pixel = UIContext::Instance().CityCamera->worldToScreen({-4.5f + x, 0, 0.5f + y});
      engine::EventSystem::current().findHits(pixel, hits);
    }
  }
  for (const engine::Hit& hit : hits) EXPECT_FALSE(hit.object->get<engine::IClickHandler>()) << hit.object->name();
}

TEST_F(Merging, APlanMadeInTheStorageIsPaidForAndClosesIt) {
  constexpr TileCoordinates kFree(-5, -1);
  skipLessons();
  ShowStorage();
  stage.frames(60);
  auto& model = *engine::World::current().first<MergeModeViewModel>(engine::Search::All);
  takeFromStorage("BuildingPark_0", {-4, -1});
  root->BuildModeModel->Set(kFree, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  auto& purse = root->LocalPlayerInfo->Blob.Inventory;
  const int32_t price = root->BuildModeModel->GetPlanningCost();
  ASSERT_GT(price, 0);
  for (const int32_t coins : {price - 1, price}) {
    purse.Set("Coin", coins);
    kit::acceptSave(*root->TransactionProcessor);
    model.OnApplyButton();
    EXPECT_EQ(MergeHandleViewModel::Active() != nullptr, coins < price) << "no button may place it after the payment";
    stage.frames(60);
    EXPECT_EQ(buildingAt(kFree), coins < price ? "BuildingEmpty" : "BuildingHomeBasic_0");
    EXPECT_EQ(ToDoList::Busy(), coins < price);
  }
}

TEST_F(Merging, TheBackKeyDoesNotCloseToolsThatALessonOpened) {
  ShowBuildTools();
  stage.frames(60);
  InputLimits& limits = InputSystem::Instance().Limits;
  const InputLimits::Roots hinted;
  const auto before = std::exchange(limits.HintUI, [&] { return &hinted; });
  for (int press = 0; press < 2; ++press) {  // "Leave the game?", and back
    root->BackButtonStack->OnBackButton();
    stage.frames(60);
  }
  limits.HintUI = before;
  ASSERT_TRUE(ToDoList::Busy());
  EXPECT_EQ(top(), "BuildAll");
  EXPECT_FALSE(dynamic_cast<BuildAllController&>(*ToDoList::Instance().Controller()).IsClosing());
}

TEST_F(Merging, AProjectPutsItsBuildingIntoTheHand) {
  const auto* project = root->ProtoDB->GetDataByTypeAndId<ProtoProject>("ProjectDuckPond");
  ASSERT_TRUE(project);
  ShowProjectComplete(*project);
  for (int second = 0; second < 10 && !MergeHandleViewModel::Active(); ++second) {
    stage.frames(60);
    if (ToDoList::Busy()) ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
  ASSERT_TRUE(MergeHandleViewModel::Active());
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().Data().Id, project->BuildingReward->BuildingId);
}

TEST_F(Merging, ADiscoveredBuildingIsAnnouncedOnce) {
  const ProtoBuilding& found = ProtoBuilding::Find(*root->ProtoDB, "BuildingPark_2");
  ASSERT_TRUE(found.ConstructionData.Celebrate);
  for (int time = 0; time < 2; ++time) root->BuildModeModel->Discovered.raise({-5, -1}, found);
  int dialogCount = 0;
  for (int frame = 0; frame < 600; ++frame) {
    if (frame % 120 == 119 && ToDoList::Busy()) {
      ++dialogCount;
      ToDoList::Instance().Controller()->OnBackButton();
    }
    stage.frame();
  }
  EXPECT_EQ(dialogCount, 1);
}

}  // namespace
}  // namespace game
