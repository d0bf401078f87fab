// Small helpers for external screens and loaders.
#include <gtest/gtest.h>

#include "engine/draw/camera.h"
#include "game/forms/level_helper.h"
#include "game/forms/multi_tap.h"
#include "sdk/content/manifest_json.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

TEST(Taps, ManyInOneCornerAreRecognised) {
  kit::Screens shown;
  MultiTapHelper corner;
  const glm::vec2 screen(engine::screenSize());
  // The corner reaches from 0 to 0.2 across and from 0.8 to 1 up, as shares of the screen, so a
  // tap at 0.1 is inside and one at 0.5 is outside.
  const auto tap = [&](float x) {
    return corner.TestPosition(screen * glm::vec2(x, 0.95f), 0, 0.2f, 0.8f, 1, &shown.db);
  };
  const int32_t presses = shown.db.SettingAsInt("taptoggle_debug_numpresses");
  ASSERT_GT(presses, 2);
  for (int32_t i = 1; i < presses; ++i) EXPECT_FALSE(tap(0.1f)) << i;
  EXPECT_TRUE(tap(0.1f));
  // The count starts again after a success. This loop stops one tap short, so without the reset by
  // the tap at 0.5 the last tap would be recognised.
  for (int32_t i = 1; i < presses; ++i) EXPECT_FALSE(tap(0.1f)) << i;
  EXPECT_FALSE(tap(0.5f)) << "a tap elsewhere resets the count";
  EXPECT_FALSE(tap(0.1f));
}

TEST(ContentLevels, FollowEachOther) {
  const auto manifest = sdk::content::ManifestDeserializer::Deserialize(
      R"({"groups":[{"name":"ProtoDB","meta":{"progressionPaths":{"p":[{"id":"a","levels":["1","2"]},)"
      R"({"id":"b","levels":["3"]},{"id":"c","levels":[]}]}}}]})",
      false);
  // The second value is the level that follows the current one. No current level gives the first,
  // 2 crosses into region b, and 3 stays because region c has no levels. An unknown level gives
  // neither a level nor a region.
  const struct {
    base::OptText current, level, region;
  } cases[] = {{{}, "1", "a"}, {"1", "2", "a"}, {"2", "3", "b"}, {"3", "3", "b"}, {"9", {}, {}}};
  for (const auto& one : cases) {
    EXPECT_EQ(DLCLevelHelper::GetCurrentLevelFromManifest(*manifest, "p", one.current), one.level);
    EXPECT_EQ(DLCLevelHelper::GetCurrentLevelRegionFromManifest(*manifest, "p", one.current), one.region);
  }
}

}  // namespace
}  // namespace game
