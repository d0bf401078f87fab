// Buildings in the player's hand, over the shipped city.
#include <gtest/gtest.h>

#include "engine/draw/mesh_renderer.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/project.h"
#include "game/ui/merge/merge_controller.h"
#include "game/ui/merge/merge_handle.h"
#include "game/ui/merge/show.h"
#include "game/ui/quests/show.h"
#include "game/ui/screens/show.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/gameboard_input_system.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/shown_board.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

// Inheriting the played city lets the tests use root and stage directly, and each test gets a city
// of its own because gtest builds a new fixture for it.
struct Merging : testing::Test, kit::PlayedCity {
  std::string standing(TileCoordinates tile) { return root->GameboardModel->Get(tile)->Id.value_or(""); }
  void takeOut(const char* building, TileCoordinates tile) {
    // The cast to a reference throws if another screen is on top, so the storage must have been
    // opened and given its frames first.
    auto& screen = dynamic_cast<MergeController&>(*ToDoList::Instance().Controller());
    screen.Place(std::make_shared<TileData>(building, 7), tile);
    stage.frames(60);
  }
};

// A building taken out is at first only held: the model still reads BuildingEmpty under it. Taking
// out the next one puts it down if its tile allows that, as kFree does and kLocked does not.
TEST_F(Merging, WhatComesOutOfTheStoreStaysWhenTheNextOneComes) {
  constexpr TileCoordinates kFree(-5, -1), kLocked(-3, 5);
  ShowStorage();
  stage.frames(60);
  takeOut("BuildingPark_0", kFree);
  EXPECT_EQ(standing(kFree), "BuildingEmpty");
  takeOut("BuildingPostOffice", kLocked);
  EXPECT_EQ(standing(kFree), "BuildingPark_0");
  takeOut("BuildingWaterTower", {-4, -1});  // the one before hangs where it may not stand, and goes back into its box
  EXPECT_EQ(standing(kLocked), "BuildingEmpty");
  // Going back ends the screen and drops the tower still in the hand, but must not undo the park
  // that was already put down.
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  EXPECT_FALSE(ToDoList::Busy());
  EXPECT_EQ(standing(kFree), "BuildingPark_0");
}

TEST_F(Merging, WhateverIsMoreImportantBringsItBack) {
  constexpr TileCoordinates kHome(-5, 2), kFree(-5, -1);
  // The target has to be set before ShowMerge, which opens with that building in the hand.
  root->BuildModeModel->TargetBuilding = BuildModeModel::Focus{kHome, nullptr};
  ShowMerge();
  stage.frames(30);
  MergeHandleViewModel* held = MergeHandleViewModel::Active();
  ASSERT_TRUE(held);
  root->GameboardInputSystem->OnClick.raise(kFree);
  // The click moves only the held building's target; the board changes on confirmation, which
  // never comes here.
  EXPECT_EQ(held->Held().Target(), kFree);
  ShowOutOfCurrency(5);
  stage.frames(120);
  // Comparing the pointers first makes sure the handle is still the active one before it is
  // dereferenced again.
  ASSERT_EQ(held, MergeHandleViewModel::Active());
  EXPECT_EQ(held->Held().Target(), kHome);
  EXPECT_EQ(standing(kHome), "BuildingHomeBasic_0");
  EXPECT_EQ(standing(kFree), "BuildingEmpty");
}

TEST_F(Merging, WhoeverMovesKeepsHisLooks) {
  // A look is the palette together with the addresses of all meshes in the building. The addresses
  // are only compared, never followed, so they may be kept across the move.
  const auto look = [&](TileCoordinates tile) {
    std::vector<const void*> shapes;
    root->ShownBoard->city.GetBuilding(tile)->each<engine::MeshFilter>(
        [&](const engine::MeshFilter& part) { shapes.push_back(&*part.mesh()); });
    return std::pair(root->GameboardModel->Get(tile)->PaletteId, shapes);
  };
  constexpr TileCoordinates kHome(-5, 2), kShop(-8, -2);
  const auto home = look(kHome), shop = look(kShop);
  root->BuildModeModel->TargetBuilding = BuildModeModel::Focus{kHome, nullptr};
  ShowMerge();
  stage.frames(30);
  // The clicked tile is occupied, so confirming exchanges the two buildings, and each must bring
  // its look along.
  root->GameboardInputSystem->OnClick.raise(kShop);
  stage.frames(60);
  ASSERT_TRUE(MergeHandleViewModel::Active());
  MergeHandleViewModel::Active()->ConfirmButton();
  stage.frames(60);
  EXPECT_EQ(look(kShop), home);
  EXPECT_EQ(look(kHome), shop);
}

TEST_F(Merging, AFingerThatWaitsAtTheEdgeDoesNotLeaveTheCity) {
  GameboardCameraSystem& eye = *root->GameboardCameraSystem;
  engine::PointerEvent finger;
  finger.position = {1, 1};
  const glm::vec2 before = eye.FocusPoint.Value();
  eye.Press();
  for (int frame = 0; frame < 600; ++frame) eye.EdgeDrag(finger);
  EXPECT_NE(eye.FocusPoint.Value(), before);
  // A focus point inside the city is left as it is by clamping, so equality shows that 600 drags
  // in one direction stopped at the limit.
  EXPECT_EQ(eye.FocusPoint.Value(), eye.ClampFocusPoint(eye.FocusPoint.Value()));
}

TEST_F(Merging, AProjectPutsItsBuildingIntoTheHand) {
  const auto* project = root->ProtoDB->GetDataByTypeAndId<ProtoProject>("ProjectDuckPond");
  ASSERT_TRUE(project);
  ShowProjectComplete(*project);
  // Screens may come one after another before the building is in the hand. Each round lets one
  // open, goes back from it and gives the next one time, for at most ten rounds.
  for (int second = 0; second < 10 && !MergeHandleViewModel::Active(); ++second) {
    stage.frames(60);
    if (ToDoList::Busy()) ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
  ASSERT_TRUE(MergeHandleViewModel::Active());
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().Data().Id, project->BuildingReward->BuildingId);
}

TEST_F(Merging, AGreatFindIsToldOnce) {
  const ProtoBuilding& found = ProtoBuilding::Find(*root->ProtoDB, "BuildingPark_2");
  ASSERT_TRUE(found.ConstructionData.Celebrate);
  root->BuildModeModel->Discovered.raise({-5, -1}, found);
  int told = 0;
  for (int frame = 0; frame < 600; ++frame) {
    // The screen is looked for at frames 119, 239, 359, 479 and 599, and closed when found. One
    // sighting in five looks means that the find did not come up again.
    if (frame % 120 == 119 && ToDoList::Busy()) {
      ++told;
      ToDoList::Instance().Controller()->OnBackButton();
    }
    stage.frame();
  }
  EXPECT_EQ(told, 1);
}

}  // namespace
}  // namespace game
