/*
 * Plays the presentation that follows a finished project, in which its new sights appear in the
 * city and the camera moves in on them. The fixture completes every book first, so the sights of
 * all projects already stand on the board. The tests then start ShowNewSights, look at the board
 * and camera while it runs, and look again after its callback.
 */
#include "game/play/projects/new_sights.h"
#include "game/data/definitions/proto_database.h"

#include <gtest/gtest.h>

#include "game/play/board/gameboard_input_system.h"
#include "game/shell/local_player_info.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/placement_animation.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

// With all books complete.
struct NewSights : testing::Test {
  kit::PlayedCity city;
  const ShownBoard& shown = *city.root->ShownBoard;
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  // The references above are bound before this body runs, so they already point into the city that
  // is changed here.
  NewSights() {
    PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
    for (const ProtoProjectSchedule& book : city.root->ProtoDB->GetDataByType<ProtoProjectSchedule>())
      blob.ProjectScheduleProgress.Set(book.id, static_cast<int32_t>(book.ProjectChoices.size()));
    city.skipDialogs();
    city.stage.frames(3);
  }
};

// Each pavement of a street shows another project's sight.
TEST_F(NewSights, OnlyTheProjectsOwnSightsAppearAndTheCameraKeepsItsTilt) {
  // Collects the sights among the direct children of the building on a tile, recognised by their
  // name. It reads the board anew each time, as the pieces may be replaced.
  const auto sightsAt = [&](TileCoordinates tile) {
    std::vector<engine::SceneObject*> found;
    std::ranges::copy_if(shown.buildings.GetBuilding(tile)->children(), std::back_inserter(found),
                         [](const engine::SceneObject* piece) { return piece->name() == TileModels::kSightName; });
    return found;
  };
  const ProtoProject* shared = nullptr;
  TileCoordinates street;
  for (const ProtoProject& project : city.root->ProtoDB->GetDataByType<ProtoProject>()) {
    for (const TileCoordinates tile : shown.sights.TilesOf(project.id)) {
      // Two sights on one tile are needed: with a single one, the test could not tell whether a
      // foreign sight is wrongly animated too.
      if (shown.sights.SideOf(project.id) && sightsAt(tile).size() == 2) shared = &project, street = tile;
    }
  }
  ASSERT_TRUE(shared);

  camera.SetPitch(0);
  camera.Zoom.SetValue(0.2f);
  city.stage.frames(2);
  // The tilt is read after the zoom has been set and two frames have passed, so it is the settled
  // value to which the camera must return.
  const float steep = camera.Pitch.Value();
  bool isDone = false;
  ShowNewSights(*city.root, *shared, [&](bool) { isDone = true; });
  city.stage.frames(2);
  const auto isAnimated = [](const engine::SceneObject* piece) { return piece->get<PlacementAnimation>() != nullptr; };
  // Both sights stand on this street, but only the one of the presented project may carry the
  // animation.
  EXPECT_EQ(std::ranges::count_if(sightsAt(street), isAnimated), 1);
  EXPECT_TRUE(camera.IsPresenting()) << "no lesson may begin";
  EXPECT_GT(camera.ExtraZoomTarget(), 0) << "they would be too small to see";
  city.run([&] { return isDone; });
  city.stage.frames(2);
  EXPECT_FLOAT_EQ(camera.Pitch.Value(), steep);
  // The tilt must be restored in itself, with no extra pitch left over that would shift later
  // camera moves.
  EXPECT_EQ(camera.ExtraPitch.Value(), 0);
}

TEST_F(NewSights, AHouseThatIsInspectedMeanwhileStaysClose) {
  bool isDone = false;
  ShowNewSights(*city.root, *city.root->ProtoDB->GetDataByTypeAndId<ProtoProject>("ProjectMarketDay"),
                [&](bool) { isDone = true; });
  city.stage.frames(100);
  const TileCoordinates home(*city.root->GameboardModel->GetTilesByType(ZoneType::HOME).begin());
  // Inspecting a house during the presentation sets a zoom of its own, which now belongs to the
  // inspection.
  city.root->GameboardInputSystem->Inspect(home);
  city.stage.frames(30);
  const float extraZoom = camera.ExtraZoomTarget();
  // Without an extra zoom here, the comparison at the end would prove nothing.
  ASSERT_GT(extraZoom, 0);
  city.run([&] { return isDone; });
  // When the presentation ends, it must not reset a zoom that something else has taken over
  // meanwhile.
  EXPECT_EQ(camera.ExtraZoomTarget(), extraZoom);
}

}  // namespace
}  // namespace game
