// The storage of buildings, over the shipped city.
#include "engine/draw/camera.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/tool_box.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/projects/project_screens.h"
#include "game/play/tools/build_all_controller.h"
#include "game/play/tools/build_mode_view_model.h"
#include "game/play/tools/merge_mode.h"
#include "game/play/tools/storage_cell.h"
#include "game/shell/local_player_info.h"
#include "game/transactions/actions/modify_city.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/widgets/tooltip.h"
#include "tests/game/play/tools/tools.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/scene/fingers.h"

namespace game {
namespace {

// Taking a building out settles the one held before it, and the target tile decides how. Over free
// land (-5, -1) the park is built, over locked land the post office goes back, and over a home the
// fire station must not replace it. No stored counts are set up, because takeFromStorage hands the
// controller a tile it has just made.
TEST_F(Tools, ABuildingFromTheStorageStaysWhenTheNextOneIsTakenOut) {
  constexpr TileCoordinates kFree(-5, -1), kLocked(-3, 5), kHome(-5, 2);
  ShowStorage();
  stage.frames(60);
  takeFromStorage("BuildingPark_0", kFree);
  // The park is only in the hand so far. The board changes when the next building is taken out.
  EXPECT_EQ(buildingAt(kFree), "BuildingEmpty");
  takeFromStorage("BuildingPostOffice", kLocked);
  EXPECT_EQ(buildingAt(kFree), "BuildingPark_0");
  takeFromStorage("BuildingFireStation",
                  kHome);  // the previous one is over locked land, and goes back into the storage
  EXPECT_EQ(buildingAt(kLocked), "BuildingEmpty");
  EXPECT_EQ(engine::World::current().all<MergeHandleViewModel>().size(), 1u) << "only the last one is in the hand";
  takeFromStorage("BuildingWaterTower", {-4, -1});
  EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0") << "a home must not be replaced without confirmation";
  // The cast to a reference throws if the controller on top is not a MergeController, so the
  // storage screen must still be open here.
  const auto& hangs = dynamic_cast<MergeController&>(*ToDoList::Instance().Controller()).GetHeldPlace();
  EXPECT_EQ(hangs.footprint, glm::ivec2(1));
  // A footprint of one tile is centred half a tile in: -4 + 0.5 = -3.5.
  EXPECT_NEAR(hangs.position.x, -3.5f, 0.1f);
  // Leaving drops what is still in the hand, but must not undo the park that was already put down.
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return !ToDoList::Busy(); });
  EXPECT_EQ(buildingAt(kFree), "BuildingPark_0");
  EXPECT_EQ(root->BuildModeModel->BuildMode.Value(), BuildModeType::NONE);
}

// The tapped cell gets no tile, so the game has to pick one. Each offer must be confirmable at
// once and replace nothing, although the building offered before it has just been settled on the
// board.
TEST_F(Tools, EachTappedBuildingFindsAPlaceOfItsOwn) {
  skipLessons();
  const std::vector<std::string> storedIds = {"BuildingPark_0",      "BuildingPostOffice", "BuildingWaterTower",
                                              "BuildingFireStation", "BuildingSchoolyard", "BuildingLibrary"};
  for (const std::string& id : storedIds) root->LocalPlayerInfo->Blob.Storage.Set(id, 1);
  ShowStorage();
  stage.frames(60);
  for (const std::string& id : storedIds) {
    // The cells are looked up again in every round, since taking a building out and running frames
    // may change which ones exist.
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
TEST_F(Tools, ALongBuildingIsTurnedToFitWhereItIsOffered) {
  constexpr const char* kLibrary = "BuildingLibrary";
  skipLessons();
  root->LocalPlayerInfo->Blob.Storage.Set(kLibrary, 1);
  // The count was written straight into the blob rather than by a transaction, so it is accepted
  // before the commits below.
  kit::acceptSave(*root->TransactionProcessor);
  // A copy from before the loop. The first pass fills most of these tiles with homes, and the
  // second must still visit them, for example to free (-4, 0) again.
  const TileSet land = root->GameboardModel->empty;
  // The two pairs run along different axes, (-5, -1) to (-5, 0) in y and (-5, 0) to (-4, 0) in x,
  // so one fixed direction of the library cannot fit both.
  for (const auto& [first, last] : {std::pair(TileCoordinates(-5, -1), TileCoordinates(-5, 0)), {{-5, 0}, {-4, 0}}}) {
    std::vector<ModifyCityAction> changes;
    for (const int32_t index : land) {
      const TileCoordinates tile(index);
      const char* building = tile == first || tile == last ? "BuildingEmpty" : "BuildingHomeBasic_0";
      // Locked tiles are left alone, and tiles that already hold the right building add no change
      // to the commit.
      if (root->LandSubdivisionSystem->IsUnlocked(index) && buildingAt(tile) != building)
        changes.push_back({tile.x, tile.y, std::make_shared<TileData>(building, 7)});
    }
    const auto commit = std::make_shared<ModifyCity>("0", changes);
    ASSERT_TRUE(root->TransactionProcessor->CommitAsync(commit).value()->IsSuccess());
    // Both ways of getting a library share the same two free tiles. The back button must therefore
    // leave them free, and return the library to the storage for the next pair, as its count is
    // set just once.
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
      // The offer is anchored at the first tile of the pair in both directions. With nothing
      // replaced, the second half must lie on the other free tile.
      EXPECT_EQ(held.Target(), first);
      EXPECT_TRUE(held.Replaced().empty());
      ToDoList::Instance().Controller()->OnBackButton();
      until([] { return !ToDoList::Busy(); });
    }
  }
}

// The parameter picks the route: true clears the park with the erase tool, false lifts it and
// stores it from its handle. The first park has a critter to lose, the second has Xp.
struct ParkWithSomethingToLose : Tools, testing::WithParamInterface<bool> {};

TEST_P(ParkWithSomethingToLose, GoesIntoTheStorageOnlyAfterAYes) {
  constexpr TileCoordinates kPark(-5, -1);
  const auto park = std::make_shared<TileData>("BuildingPark_0", 7);
  const bool isCleared = GetParam();  // or picked up and stored
  // The two assignments have different types, and the casts to void let one conditional expression
  // hold both.
  isCleared ? void(park->CritterId = "critter_duck") : void(park->Xp = 3);
  ASSERT_TRUE(
      root->TransactionProcessor
          ->CommitAsync(std::make_shared<ModifyCity>("0", std::vector{ModifyCityAction{kPark.x, kPark.y, park}}))
          .value()
          ->IsSuccess());
  skipLessons();
  // The limit of ten keeps a screen that will not close from hanging the test. The queue has to be
  // empty, because the steps below expect their own controller on top.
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
    // Without a new tile to hold, this lifts the park that stands there.
    HoldBuilding({kPark, nullptr});
  }
  stage.frames(60);
  // The no must leave the tool or the handle as it was, since the second round uses it again
  // without setting anything up.
  for (const char* answer : {"Second", "First"}) {  // no, then yes
    SCOPED_TRACE(answer);
    if (isCleared) {
      dynamic_cast<BuildAllController&>(*ToDoList::Instance().Controller()).Apply();
    } else {
      ASSERT_TRUE(MergeHandleViewModel::Active());
      MergeHandleViewModel::Active()->StoreButton();
    }
    stage.frames(60);
    // Holds in both rounds: while the question is open, nothing has been removed yet.
    EXPECT_EQ(buildingAt(kPark), "BuildingPark_0");
    ASSERT_EQ(top(), "GenericDialog");
    press(answer);
    stage.frames(60);
  }
  EXPECT_EQ(buildingAt(kPark), "BuildingEmpty");
  EXPECT_FALSE(ToDoList::Busy());
}
INSTANTIATE_TEST_SUITE_P(Tools, ParkWithSomethingToLose, testing::Bool());

TEST_F(Tools, AStoredBuildingLeavesTheOneBelowItAlone) {
  constexpr TileCoordinates kPark(-5, -1), kHome(-5, 2);
  place(kPark, "BuildingPark_0");
  skipLessons();
  ASSERT_TRUE(pickUp(kPark));
  // The click moves the held park over the home, which plans a change there without committing it.
  root->GameboardInputSystem->OnClick.raise(kHome);
  stage.frames(5);
  ASSERT_TRUE(root->BuildModeModel->AnyChanges(kHome)) << "they would swap";
  MergeHandleViewModel::Active()->StoreButton();
  // Storing must drop that planned swap. The park leaves its own tile, and the home stays where it
  // was.
  until([&] { return buildingAt(kPark) == "BuildingEmpty"; });
  EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0");
}

TEST_F(Tools, APaintedHouseGoesIntoTheStorageOnlyAfterAYes) {
  constexpr TileCoordinates kHome(-5, 2);
  // The colour is the one thing this house is given to lose, and it must be enough to bring up the
  // question.
  ChangeTile(*root->GameboardModel->City(), kHome.index, [](TileData& house) { house.PaletteId = "blue"; });
  ASSERT_TRUE(pickUp(kHome));
  MergeHandleViewModel::Active()->StoreButton();
  stage.frames(60);
  EXPECT_EQ(top(), "GenericDialog");
}

TEST_F(Tools, AHeldBuildingIsNotInTheStorage) {
  const UIRootViewModel& hud = *UIRootViewModel::Instance();
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  EXPECT_EQ(hud.NumBuildingsStored(), 1);
  int storageEvents = 0;
  // The comparison adds 1 for a storage event and 0 for any other, so opening the storage must be
  // reported exactly once.
  const auto subscription =
      CountTracked().on([&](const CountStat& stat) { storageEvents += stat.kingdom == "storage"; });
  ShowBuildTools();
  stage.frames(30);
  find("Panels")->child<BuildToolCell>("Storage").Take();
  stage.frames(60);
  EXPECT_EQ(storageEvents, 1);
  takeFromStorage("BuildingPostOffice", {-5, -1});
  // The count falls while the post office is still in the hand, before it is placed anywhere.
  EXPECT_EQ(hud.NumBuildingsStored(), 0);
  EXPECT_FALSE(hud.HasStorageBuilding());
}

TEST_F(Tools, APlannedBuildingIsNotInTheStorage) {
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  ASSERT_EQ(StoredBuildings(*root->Systems).size(), 1u);
  // The test does not lower the stored count. The list itself has to leave out a building that the
  // plan already uses.
  root->BuildModeModel->Set({-5, -1}, std::make_shared<TileData>("BuildingPostOffice", 7));
  EXPECT_TRUE(StoredBuildings(*root->Systems).empty()) << "it would be offered a second time";
}

TEST_F(Tools, AStoredBuildingIsDraggedOutOfItsPanel) {
  skipLessons();
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  ShowStorage();
  stage.frames(60);
  const auto* cell = engine::World::current().first<StorageCellViewModel>();
  ASSERT_TRUE(cell);
  const engine::Rect& card = *cell->object().get<engine::Rect>();
  // The card is drawn by the interface camera and the board by the city camera, so each end of the
  // drag is turned into screen pixels by its own. The world point (-4.5, 0, -0.5) is the centre of
  // tile (-5, -1).
  const glm::vec2 from(engine::Camera::forLayer(engine::Layer::Interface)
                           ->worldToScreen(card.transform().toWorld(glm::vec3(card.box().centre(), 0))));
  const glm::vec2 to(UIContext::Instance().CityCamera->worldToScreen({-4.5f, 0, -0.5f}));
  kit::Fingers finger(stage);
  finger.down(from);
  stage.frame();
  // Twenty moves with a frame after each let the game see a drag rather than a jump. The last has
  // a weight of 20 / 20 and ends exactly on the target.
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
  // The same handle is read after the finger lifts, so letting go must keep the building in the
  // hand, ready to confirm.
  EXPECT_TRUE(handle->canConfirm.Value());
}

// An older game could only put it down with the wrong size.
TEST_F(Tools, ABuildingFromNewerContentStaysInTheStorage) {
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingOfTomorrow", 1);
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  const std::vector<StorageModel> offered = StoredBuildings(*root->Systems);
  // Both ids have a count of 1, but the one without a definition is not offered.
  ASSERT_EQ(offered.size(), 1);
  EXPECT_EQ(offered[0].Data->Id, "BuildingPostOffice");
}

TEST_F(Tools, TheStorageTakesThePlaceOfToolsThatAreDone) {
  skipLessons();
  BuildModeModel& plan = *root->BuildModeModel;
  auto& hud = *UIRootViewModel::Instance();
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  hud.OnBuildRoadsPressed();
  stage.frames(60);
  root->ToolBox->SetBlockStorage(true);  // a quest speaks of it first
  hud.OnStorageButtonPressed();
  stage.frames(60);
  // While the storage is blocked, the button must leave the road tools open.
  EXPECT_EQ(top(), "BuildAll");
  root->ToolBox->SetBlockStorage(false);
  plan.Set({-5, -1}, std::make_shared<TileData>("BuildingRoad", 0));
  hud.OnStorageButtonPressed();
  until([&] { return top() == "GenericDialog"; });  // the player must decide what happens to the plan
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::ROAD);
  // Backing out of the question keeps the road plan, so it is cleared by hand. With nothing left
  // to decide, the next press goes straight to the storage.
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  plan.ClearPlanning();
  hud.OnStorageButtonPressed();
  until([&] { return top() == "Merge"; });
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::STORAGE);
  hud.OnStorageButtonPressed();
  EXPECT_FALSE(plan.BuildModeTarget.Value()) << "the next tools would open with the storage";
}

TEST_F(Tools, TheStorageIsNoLongerCalledEmptyOnceAGiftArrives) {
  ShowBuildTools();
  stage.frames(60);
  auto& storage = find("Panels")->child<BuildToolCell>("Storage");
  // The storage is empty at this point, so taking the tool shows a tooltip instead of opening it.
  ASSERT_TRUE(storage.IsLocked());
  storage.Take();
  stage.frames(10);
  ASSERT_TRUE(Tooltip::Shown());
  int changes = 0;
  const base::Subscription subscription = storage.PropertyChanged.on([&](const auto&) { ++changes; });
  root->LocalPlayerInfo->Blob.Storage.Set("BuildingPostOffice", 1);
  // No frame runs after the gift is stored, so the tooltip must close, and the cell must announce
  // its change, within that very call.
  EXPECT_FALSE(Tooltip::Shown());
  EXPECT_GT(changes, 0);
  root->ToolBox->SetBlockStorage(true);  // a quest speaks of the gift first
  storage.Take();
  ASSERT_TRUE(Tooltip::Shown());
  EXPECT_EQ(Tooltip::Shown()->get<TooltipViewModel>()->GetBodyLocKey(), "ZoneLocked");
}

TEST_F(Tools, AGiftReplacesAHomeOnlyAfterAYes) {
  constexpr TileCoordinates kHome(-5, 2);
  skipLessons();
  ShowStorage();
  stage.frames(60);
  takeFromStorage("BuildingPark_0", kHome);
  for (const char* answer : {"Second", "First"}) {  // no, then yes
    SCOPED_TRACE(answer);
    // In the second round this proves that the no left the park in the hand.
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

TEST_F(Tools, APlanMadeInTheStorageIsPaidForAndClosesIt) {
  constexpr TileCoordinates kFree(-5, -1);
  skipLessons();
  ShowStorage();
  stage.frames(60);
  auto& model = *engine::World::current().first<MergeModeViewModel>(engine::Search::All);
  // The park stays in the hand over another tile while a home is planned on the free one, so the
  // payment has to deal with both.
  takeFromStorage("BuildingPark_0", {-4, -1});
  root->BuildModeModel->Set(kFree, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  auto& purse = root->LocalPlayerInfo->Blob.Inventory;
  // Read once, before the loop, because a paid plan no longer has this cost.
  const int32_t price = root->BuildModeModel->GetPlanningCost();
  ASSERT_GT(price, 0);
  // One coin short, then the exact price: at a price of 50 that is 49 and 50. The first try must
  // build nothing and keep the screen open, the second builds the home and closes it.
  for (const int32_t coins : {price - 1, price}) {
    purse.Set("Coin", coins);
    kit::acceptSave(*root->TransactionProcessor);
    model.OnApplyButton();
    // Checked before any frame runs: after a successful payment the handle must be gone at once.
    EXPECT_EQ(MergeHandleViewModel::Active() != nullptr, coins < price) << "no button may place it after the payment";
    stage.frames(60);
    EXPECT_EQ(buildingAt(kFree), coins < price ? "BuildingEmpty" : "BuildingHomeBasic_0");
    EXPECT_EQ(ToDoList::Busy(), coins < price);
  }
}

}  // namespace
}  // namespace game
