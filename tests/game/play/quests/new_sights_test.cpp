/*
 * Plays the arrival of a project's sight on a street it shares with another project. All books are
 * set to finished, so that the board holds every sight; then one project is presented, and the
 * test checks which pieces spring up and that the camera ends as it began.
 */
#include "game/play/quests/new_sights.h"

#include <gtest/gtest.h>

#include "game/data/definitions/proto_database.h"
#include "game/shell/local_player_info.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/shown_board.h"
#include "game/view/springs_up.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

// On either pavement of a street stands what another project has brought.
TEST(NewSights, OnlyItsOwnComeUpAndTheEyeKeepsItsTilt) {
  kit::PlayedCity city;
  PlayerBlob& save = city.root->LocalPlayerInfo->Blob;
  for (const ProtoProjectSchedule& book : city.root->ProtoDB->GetDataByType<ProtoProjectSchedule>())
    save.ProjectScheduleProgress.Set(book.id, static_cast<int32_t>(book.ProjectChoices.size()));
  city.HearOut();
  city.stage.frames(3);
  const ShownBoard& board = *city.root->ShownBoard;
  const auto sightsAt = [&](TileCoordinates tile) {
    std::vector<engine::SceneObject*> found;
    std::ranges::copy_if(board.city.GetBuilding(tile)->children(), std::back_inserter(found),
                         [](const engine::SceneObject* piece) { return piece->name() == GameboardView::kSight; });
    return found;
  };
  const ProtoProject* shared = nullptr;
  TileCoordinates street;
  for (const ProtoProject& project : city.root->ProtoDB->GetDataByType<ProtoProject>()) {
    for (const TileCoordinates tile : board.sights.Of(project.id)) {
      // Looks for a tile with exactly two sights, one of them this project's. With a single sight,
      // the count below could not tell whether the neighbour stays still.
      if (board.sights.SideOf(project.id) && sightsAt(tile).size() == 2) shared = &project, street = tile;
    }
  }
  ASSERT_TRUE(shared);

  GameboardCameraSystem& eye = *city.root->GameboardCameraSystem;
  // The tilt is changed before the presentation, so that a return to some default would be
  // noticed.
  eye.SetPitch(0);
  city.stage.frames(2);
  const float steep = eye.Pitch.Value();
  bool done = false;
  ShowNewSights(*city.root, *shared, [&](bool) { done = true; });
  city.stage.frames(2);
  const auto comes = [](const engine::SceneObject* piece) { return piece->get<SpringsUp>() != nullptr; };
  // Two sights stand here, but only the new one may spring up.
  EXPECT_EQ(std::ranges::count_if(sightsAt(street), comes), 1);
  city.run([&] { return done; });
  city.stage.frames(2);
  EXPECT_FLOAT_EQ(eye.Pitch.Value(), steep);
  EXPECT_EQ(eye.ExtraPitch.Value(), 0);
}

}  // namespace
}  // namespace game
