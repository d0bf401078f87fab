/*
 * Runs the performance classes against a bare stage and an empty definition database. The first
 * test registers an object with JXGlobals, finds the manager on it by type, and sends objects
 * through the manager to the system's graveyard. The second feeds frames of known length to a
 * FrameRateSystem and reads the rates back by mode name. Both build the systems by hand, so the
 * database has to outlive the systems made from it.
 */
#include "game/forms/performance_manager.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/device/facts.h"
#include "engine/scene/component_type.h"
#include "engine/scene/world.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/engine_notices.h"
#include "game/shell/model_root.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(PerformanceForms, ScenesReachThePerformanceSystemByItsOldName) {
  kit::Stage stage;
  engine::registerComponent<PerformanceManager>();
  const ProtoDatabase db;
  FrameRateSystem frames(db);
  PerformanceSystem system(db, frames);
  ModelRoot root;
  root.PerformanceSystem = &system;
  engine::SceneObject& house = engine::makeObject("Globals");
  JXGlobals::Register(house);
  house.add<PerformanceManager>();
  auto* manager = JXGlobals::GetManager<PerformanceManager>();
  ASSERT_TRUE(manager);
  EXPECT_EQ(manager->CurrentDevicePerfLevel(), DevicePerformanceLevel::DPL_High);
  EXPECT_FLOAT_EQ(manager->GetTargetFrameRate(), 1.0f / 60);
  EXPECT_EQ(manager->GetParticleOptimizationInfo().count, 1);

  engine::SceneObject &script = engine::makeObject("Script"), &thing = engine::makeObject("Thing");
  manager->KillObject(script.add<PerformanceManager>());
  EXPECT_FALSE(script.active());
  manager->KillObject(thing, 0.5f);
  EXPECT_TRUE(thing.active());
  // Taken while the object still exists, because the reference itself must report the loss after
  // destruction.
  const engine::Ref<engine::SceneObject> gone(&thing);
  manager->DumpGraveyard();
  // One second is longer than the 0.5 second delay given to KillObject, so the object is due by
  // now.
  system.Graveyard.Update(1);
  stage.frame();
  EXPECT_FALSE(gone) << "without a graveyard it is destroyed";
  JXGlobals::Reset();

  const forms::PerformanceSettings settings(db);
  EXPECT_EQ(settings.LockupStateDurationThreshold(), 0);
  EXPECT_FALSE(settings.ForceCompleteHeroActions() || settings.IsDeviceQualityManagerEnabled());
  forms::DeviceFlags flags;
  flags.ToggleMidHighDPL(system);
  EXPECT_EQ(system.CurrentDevicePerfLevel, DevicePerformanceLevel::DPL_Medium);
  flags.BumpToLowerQualityTier(system);
  EXPECT_EQ(flags.GetCurrentPerfTierIndex(system), -1);

  // The device facts are shared, so the old version is kept and put back before the test ends.
  const std::string version = std::exchange(engine::deviceFacts().appVersion, "");
  EXPECT_EQ(forms::DeviceNames::GetGameVersion(), "NA");
  engine::deviceFacts().appVersion = version;
  EXPECT_EQ(forms::DeviceNames::GetGameVersion(), version);
}

TEST(PerformanceForms, FrameRatesAreFoundByTheNamesOfTheirModes) {
  kit::Stage stage;
  const ProtoDatabase db;
  FrameRateSystem frames(db);
  for (const auto& [mode, seconds] : {std::pair("level_1", 0.02), {"level_2", 0.04}, {"map", 0.1}}) {
    frames.SetTrackingFPS(mode, 0);
    // The first argument is false for the first two frames, so 10 of the 12 frames count, which is
    // what getFrameCount returns below.
    for (int i = 0; i < 12; ++i) stage.frame(seconds), frames.Update(i > 1, false);
  }
  frames.SetTrackingFPS("map", 0, true);
  const forms::FrameRates rates{frames};
  EXPECT_NEAR(rates.getFps("level_1"), 50, 0.1f);
  EXPECT_EQ(rates.getFrameCount(), 10);
  // The levels run at 1 / 0.02 = 50 and 1 / 0.04 = 25, and the mean of those rates is 37.5.
  // Dividing 20 frames by their 0.6 seconds would give 33.3, and the 10 of "map" must stay out of
  // it.
  EXPECT_NEAR(rates.GetLevelAverageFPS(), 37.5f, 0.1f);
  EXPECT_TRUE(std::isnan(rates.GetFactoryAverageFPS()));

  forms::FrameRateLabel label({1080, 1920});
  label.OnDrawFrameRate();
  EXPECT_EQ(label.height, 57);
  EXPECT_EQ(label.Position, glm::vec2(1080 - label.width, 0));
  std::vector<glm::vec2> drawn;
  label.GUILabel([&](const std::string&, glm::vec2 place, engine::Color) { drawn.push_back(place); }, {5, 5}, "60");
  // Four copies shifted by one pixel come first and the text itself last, so that it lies on top
  // of its outline.
  EXPECT_EQ(drawn, (std::vector<glm::vec2>{{4, 5}, {6, 5}, {5, 4}, {5, 6}, {5, 5}}));
}

}  // namespace
}  // namespace game
