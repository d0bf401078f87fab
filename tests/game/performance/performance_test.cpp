// A phone with 1080 x 1920 pixels at 440 dots an inch, and what becomes of its picture.
#include "game/performance/performance_system.h"

#include <gtest/gtest.h>

#include "engine/device/facts.h"
#include "engine/device/preferences.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/draw/quality.h"
#include "engine/scene/world.h"
#include "game/data/records/setting.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

// Settings, and the devices that are known.
class Definitions final : public IProtoDatabase {
 public:
  std::map<std::string, ProtoSetting, std::less<>> settings;
  std::vector<ProtoDevicePerformance> devices;

  const ProtoSetting* GetSetting(std::string_view key) const override {
    const auto found = settings.find(key);
    return found == settings.end() ? nullptr : &found->second;
  }
  const IObservable<bool>& IsLoaded() const override { return loaded_; }
  void ApplyOverrides(const base::Value&) override {}
  void RestoreOriginalOverrideValues() override {}

 protected:
  const ProtoData* find(std::string_view) const override { return nullptr; }
  std::shared_ptr<const std::vector<const ProtoData*>> listOf(const base::Type&) const override {
    auto list = std::make_shared<std::vector<const ProtoData*>>();
    for (const ProtoDevicePerformance& device : devices) list->push_back(&device);
    return list;
  }

 private:
  Observable<bool> loaded_{true};
};

struct Performance : testing::Test {
  Performance() {
    engine::preferences().removeAll();
    engine::screen().setNative({1080, 1920}, 440);
    engine::setScreenSize({1080, 1920});
    set("performance_tiers_enabled", "true");
    set("performance_manager_allow_rt", "1");
  }
  ~Performance() override {
    engine::screen().request({0, 0});
    engine::graphicsQuality() = {};
    engine::particleBudget() = {};
  }
  void set(const std::string& key, const std::string& value) {
    ProtoSetting& setting = db.settings[key];
    setting.id = key;
    setting.stringValue = value;
  }
  void run(float fps, int intervals = 4) {
    for (int i = 0; i < intervals; ++i) frames->CalibrationRefreshed.raise(fps);
  }
  PerformanceSystem& start() {
    frames.emplace(db);
    system.emplace(db, *frames);
    system->Initialize();
    return *system;
  }

  kit::Stage stage;
  Definitions db;
  std::optional<FrameRateSystem> frames;
  std::optional<PerformanceSystem> system;
};

TEST_F(Performance, GivesWayInTwoStepsAndBeginsNearerTheNextTime) {
  PerformanceSystem& phone = start();
  EXPECT_EQ(phone.Class().PerfLevel, PerfLevelEnum::Medium);
  ASSERT_EQ(phone.CurrentTier()->tierIndex, 2);
  phone.LateTick();
  EXPECT_EQ(engine::screen().size(), glm::ivec2(720, 1280));

  run(50, 3);
  run(55);  // neither good nor bad: it begins anew
  run(50, 3);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 2);
  run(50, 1);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 3);
  EXPECT_FLOAT_EQ(engine::graphicsQuality().worldScale, 0.7f);
  EXPECT_FLOAT_EQ(engine::particleBudget().count, 0.7f);
  run(50);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 4);
  run(50);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 4) << "two steps in a visit";
  phone.OnMainMenuState();
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 3);
}

TEST_F(Performance, RulesSortDevicesAndChangeTiers) {
  engine::deviceFacts().memoryMb = 1500;
  set("performance_tiers_classification_rules",
      R"({"config":[{"name":"small","rules":[{"input":"SysMemMB","comparison":"LESS_THAN","reference":"2048"}],"overrides":{"PerfLevel":"Low"}}]})");
  set("performance_tiers_override_rules",
      R"({"config":[{"name":"slow","rules":[{"input":"TierIndex","comparison":"EQUAL","reference":"5"}],"overrides":{"RackFPS":"25"}}]})");
  PerformanceSystem& phone = start();
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 4);
  EXPECT_FALSE(engine::graphicsQuality().shadows);
  EXPECT_EQ(phone.GetPerfTierFromIndex(5)->RackFPS, 25);
  EXPECT_EQ(phone.GetPerfTierFromIndex(99)->RackFPS, 30);

  set("performance_tiers_classification_rules", "{}");  // an experiment says otherwise
  db.Changed.raise();
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 2);
}

TEST_F(Performance, WithoutTiersTheTableDecides) {
  set("performance_tiers_enabled", "false");
  db.devices.resize(2);
  db.devices[0].id = "other";
  db.devices[1].id = "galaxy";
  db.devices[1].model = "UnK";  // nobody knows the model of a test
  db.devices[1].devicePerformanceLevel = ProtoDevicePerformanceLevel::DPL_Low;
  PerformanceSystem& phone = start();
  EXPECT_EQ(phone.DetectedDeviceID(), "unk");
  EXPECT_EQ(phone.GetDefaultDpl(), DevicePerformanceLevel::DPL_Low);
  EXPECT_EQ(engine::frameTime().targetRate, 25);
}

TEST_F(Performance, ARunOfLateFramesCountsOnce) {
  FrameRateCounter counter(5, 40);
  std::optional<float> rate;
  for (int i = 0; i < 301 && !rate; ++i) rate = counter.Update(1.0f / 60, false);
  EXPECT_NEAR(rate.value_or(0), 60, 0.1f);
  for (int i = 0; i < 5; ++i) counter.Update(i < 3 ? 0.03f : 0.02f, false);
  EXPECT_EQ(counter.DroppedFrameSetCount, 1);
  EXPECT_EQ(counter.HighestConsecutiveDroppedFrameCount, 2);
}

TEST_F(Performance, TheHundredthParkedObjectTakesAllAway) {
  Graveyard yard;
  std::vector<engine::Ref<engine::SceneObject>> parked;
  for (int i = 0; i < 100; ++i) yard.Kill(parked.emplace_back(&engine::makeObject("Thing")), i ? 0 : 0.5f);
  yard.Update(0.5f);
  stage.frame();
  EXPECT_TRUE(parked[0]) << "a moment is left";
  EXPECT_FALSE(parked[1]->active());
  yard.Update(0.1f);
  stage.frame();
  EXPECT_FALSE(parked[0]);
  EXPECT_FALSE(parked[1]);
}

}  // namespace
}  // namespace game
