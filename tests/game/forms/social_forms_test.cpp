/*
 * Checks that the older entry points for pictures, visits and contests give a quiet answer when
 * there is nothing to find. Each test stands alone and builds what it needs.
 */
#include "game/forms/social_forms.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "tests/kit/district/district.h"

namespace game {

TEST(OldPictures, LoadWithinARoutine) {
  EXPECT_EQ(ToUri("/tmp/a.png"), "file:///tmp/a.png");
  EXPECT_EQ(ToUri("https://h/a.png"), "https://h/a.png");

  kit::Stage stage;
  const base::TempFolder folder;
  JXSocialPictureCache pictures(folder.path(), std::make_shared<sdk::WebClientNoOp>());
  const auto picture = pictures.GetHandle("/nobody", 64);
  // The routine must end although no picture can be had; otherwise whoever waits for it would
  // hang.
  const engine::RoutineRef loading = engine::makeObject("host").start(LoadTexture(picture));
  stage.frames(3, 0.02);
  EXPECT_FALSE(loading.running());
  EXPECT_FALSE(picture->Texture);
}

TEST(OldVisits, KnowWhatIsABuilding) {
  kit::District city({"H#.P"});
  const auto building = [&](int32_t x) { return forms::VisitController::IsBuilding(city.board, {x, 0}); };
  // Column 2 is the empty cell, and column 60 lies beyond the four columns, which must give false
  // and not fail.
  EXPECT_EQ((std::vector{building(0), building(1), building(2), building(3), building(60)}),
            (std::vector{true, false, false, true, false}));
}

TEST(OldContests, HaveNoResultsBetweenTwoSessions) {
  EXPECT_FALSE(forms::ContestResultsDialogController::AnyCompletedContests());
  EXPECT_NO_THROW(forms::ContestResultsDialogController::Show());
}

}  // namespace game
