// When the screen is rotated without the device, its resolution is chosen again.
#include <gtest/gtest.h>

#include "engine/device/screen.h"
#include "game/data/records/setting.h"
#include "game/performance/performance_system.h"
#include "game/shell/engine_notices.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

// Checks that a request for another size lasts until the orientation notice comes, after which the
// next LateTick brings back the size the performance system chose first. The setting stub gives
// both systems one enabled setting and answers null or an empty list for anything else.
struct OneSetting final : IProtoDatabase {
  OneSetting() { tiers.id = "performance_tiers_enabled", tiers.stringValue = "true"; }
  const ProtoSetting* GetSetting(std::string_view key) const override { return key == tiers.id ? &tiers : nullptr; }
  const IObservable<bool>& IsLoaded() const override { return loaded; }
  void ApplyOverrides(const base::Value&) override {}
  void RestoreOriginalOverrideValues() override {}
  const ProtoData* find(std::string_view) const override { return nullptr; }
  std::shared_ptr<const std::vector<const ProtoData*>> listOf(const base::Type&) const override {
    return std::make_shared<std::vector<const ProtoData*>>();
  }
  ProtoSetting tiers;
  Observable<bool> loaded{true};
};

TEST(RotatedScreen, GetsANewResolution) {
  kit::Stage stage;
  engine::screen().setNative({1080, 1920}, 440);
  const OneSetting db;
  FrameRateSystem frames(db);
  PerformanceSystem system(db, frames);
  system.Initialize();
  system.LateTick();
  const glm::ivec2 chosen = engine::screen().size();

  engine::screen().request({540, 960});
  // This tick runs before the notice to show that ticking alone leaves 540 x 960 in place, so a
  // later change must come from the notice.
  system.LateTick();
  ASSERT_EQ(engine::screen().size(), glm::ivec2(540, 960)) << "the requested size must be kept";
  UIGameNotifications::OrientationChanged().raise();
  system.LateTick();
  EXPECT_EQ(engine::screen().size(), chosen);
  // Were the first choice 540 x 960 too, the check before this one would pass without any change.
  EXPECT_NE(chosen, glm::ivec2(540, 960));
  engine::screen().request({0, 0});
}

}  // namespace
}  // namespace game
