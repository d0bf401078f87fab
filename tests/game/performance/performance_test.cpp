// A phone with 1080 x 1920 pixels at 440 dots an inch, and how its picture changes.
#include "game/performance/performance_system.h"

#include <gtest/gtest.h>

#include "engine/device/facts.h"
#include "engine/device/platform.h"
#include "engine/device/preferences.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/draw/quality.h"
#include "engine/scene/world.h"
#include "game/data/records/setting.h"
#include "game/performance/controllers.h"
#include "game/shell/crash_reporting.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/ui/screens/to_do_list.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

// Settings, and the known devices.
class Definitions final : public IProtoDatabase {
 public:
  // Entries of a map stay where they are, so a pointer from GetSetting remains valid when a test
  // adds further settings.
  std::map<std::string, ProtoSetting, std::less<>> settings;
  // listOf hands out pointers into this vector, so it is filled before the system starts and not
  // resized later.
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
  // Returns the devices whatever type is asked for.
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
    engine::screen().setNative({1080, 1920}, 440);
    engine::setScreenSize({1080, 1920});
    addSetting("performance_tiers_enabled", "true");
    addSetting("performance_manager_allow_rt", "1");
  }
  // These belong to the engine and outlive the fixture, so without this the next test would begin
  // with the quality of the last one.
  ~Performance() override {
    engine::screen().request({0, 0});
    engine::screen().setRefreshRate(0);
    engine::graphicsQuality() = {};
    engine::particleBudget() = {};
  }
  // Replaces the value if the key exists. A system that already runs learns of it through
  // db.Changed.raise().
  void addSetting(const std::string& key, const std::string& value) {
    ProtoSetting& setting = db.settings[key];
    setting.id = key;
    setting.stringValue = value;
  }
  // Skips the measuring and reports finished intervals directly. Four equal ones in a row move the
  // tier by one step, hence the default. startSystem must come first, as it creates `frames`.
  void reportFrameRate(float fps, int intervals = 4) {
    for (int i = 0; i < intervals; ++i) frames->CalibrationRefreshed.raise(fps);
  }
  // Each call acts as a new start of the game: both systems are made anew, but the engine's
  // preferences stay, and with them what the last run has stored.
  PerformanceSystem& startSystem() {
    frames.emplace(db);
    system.emplace(db, *frames);
    system->Initialize();
    return *system;
  }

  kit::Stage stage;
  Definitions db;
  // The system is built on `frames`, and both on `db`. Declared in this order, they are destroyed
  // in the reverse one.
  std::optional<FrameRateSystem> frames;
  std::optional<PerformanceSystem> system;
};

// A higher tier index means less detail, so a step down in quality raises the number.
TEST_F(Performance, ReducesQualityInTwoStepsAndRemembersItForTheNextStart) {
  PerformanceSystem& phone = startSystem();
  EXPECT_EQ(phone.Class().PerfLevel, PerfLevelEnum::Medium);
  ASSERT_EQ(phone.CurrentTier()->tierIndex, 2);
  // After LateTick the picture has two thirds of the native size in both directions: 1080 becomes
  // 720 and 1920 becomes 1280.
  phone.LateTick();
  EXPECT_EQ(engine::screen().size(), glm::ivec2(720, 1280));

  // Six slow intervals with a 55 in their middle change nothing, since neither half reaches four.
  // The single one after them is the fourth in a row and moves the tier from 2 to 3.
  reportFrameRate(50, 3);
  reportFrameRate(55);  // neither good nor bad: the count restarts
  reportFrameRate(50, 3);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 2);
  reportFrameRate(50, 1);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 3);
  EXPECT_FLOAT_EQ(engine::graphicsQuality().worldScale, 0.7f);
  EXPECT_FLOAT_EQ(engine::particleBudget().count, 0.7f);
  reportFrameRate(50);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 4);
  reportFrameRate(50);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 4) << "at most two steps per visit";
  // The main menu gives back one of the two steps, from 4 to 3.
  phone.OnMainMenuState();
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 3);

  phone.OnLoadingTransitionShown();
  phone.OnLoadingTransitionStartingToFinish();
  EXPECT_FLOAT_EQ(engine::graphicsQuality().worldScale, 0.7f) << "the hidden scene is still as hard to draw as before";
  reportFrameRate(50);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 4) << "a new visit may take steps again";
}

// Otherwise a slow phone would start with too much detail each time.
TEST_F(Performance, TheNextStartBeginsNearerToWhereTheLastOneEnded) {
  PerformanceSystem& phone = startSystem();
  ASSERT_EQ(phone.CurrentTier()->tierIndex, 2);
  reportFrameRate(50), reportFrameRate(50);
  // The first run starts at 2 and ends at 4, and the next one begins between them, at 3. Four slow
  // intervals bring that run to 4, where the third one begins.
  for (const int32_t begins : {3, 4}) {
    phone.OnApplicationPause(true);  // and never comes back
    system.reset();
    EXPECT_EQ(startSystem().CurrentTier()->tierIndex, begins);
    reportFrameRate(50);
  }
  system->OnApplicationPause(false);
  EXPECT_EQ(system->CurrentTier()->tierIndex, 5) << "returning to the game starts a new visit";
}

TEST_F(Performance, TheNextStartIsSharperIfTheLastLevelsWereSmooth) {
  startSystem().LateTick();
  const int width = engine::screen().size().x;
  // Each round is a level with four intervals at 60. The gain is looked for only after the next
  // start, whose width is compared with that of the first.
  for (int level = 0; level < 4; ++level) {
    system->OnRackPreInitialize();
    reportFrameRate(60);
  }
  system->OnApplicationPause(true);
  startSystem().LateTick();
  EXPECT_GT(engine::screen().size().x, width);
}

TEST_F(Performance, ADisplayThatShowsFewerFramesIsNoSlowDevice) {
  struct Row {
    int display;
    float fps;
    int32_t tier;
  };
  // Each row starts at tier 2, so 1 is a step up and 3 a step down. 30 frames are good on a
  // display of 30, while 40 are bad on one of 50. With an unknown rate, 0, the display is no
  // excuse for 50.
  for (const Row& row : {Row{60, 60, 1}, {50, 50, 1}, {30, 30, 1}, {50, 40, 3}, {144, 50, 3}, {0, 50, 3}}) {
    // Otherwise a row would begin near the tier where the one before it ended.
    engine::preferences().removeAll();
    engine::screen().setRefreshRate(row.display);
    startSystem();
    reportFrameRate(row.fps);
    EXPECT_EQ(system->CurrentTier()->tierIndex, row.tier) << row.fps << " frames on a display of " << row.display;
  }
}

// Otherwise they are fewer on purpose, and a covered window may get only one per second.
TEST_F(Performance, FramesOnlyCountWhileSomebodyLooks) {
  addSetting("performance_tiers_menu_recalibration_secs", "5");
  PerformanceSystem& phone = startSystem();
  const auto play = [&](int frames, double seconds) {
    for (int i = 0; i < frames; ++i) stage.frame(seconds), phone.Update(static_cast<float>(seconds));
  };
  play(4, 1);
  stage.app->time().isWatched = false;
  // If these frames counted, a minute at one frame per second would fill twelve intervals of 5
  // seconds and lower the quality.
  play(60, 1);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 2);
  stage.app->time().isWatched = true;
  play(1, 1);  // began in the background
  // 21 seconds hold four whole intervals of 5 seconds, enough for one step, with a second to
  // spare.
  play(60 * 21, 1.0 / 60);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 1);
  play(21, 1);
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 2);
}

TEST_F(Performance, EachSizeOfTheWindowGetsItsOwnResolution) {
  // Pairs of a native size and the expected picture. The sides keep their proportion: 2160 x 3840
  // becomes 1280 x 2275, a factor of about 0.59, and 900 x 1000 becomes 787 x 875, about 0.875.
  const std::pair<glm::ivec2, glm::ivec2> sizes[] = {{{2160, 3840}, {1280, 2275}}, {{900, 1000}, {787, 875}}};
  // Both orders are tried, because a resolution worked out for the size at the start must not be
  // kept for the other one.
  for (const bool isSmallFirst : {false, true}) {
    engine::screen().setNative(sizes[isSmallFirst].first, 163);
    startSystem();
    for (const bool isSmall : {isSmallFirst, !isSmallFirst}) {
      engine::screen().setNative(sizes[isSmall].first, 163);
      system->LateTick();
      const glm::ivec2 size = engine::screen().size(), wanted = sizes[isSmall].second;
      // One pixel of tolerance leaves room for rounding.
      EXPECT_NEAR(size.x, wanted.x, 1) << isSmallFirst << isSmall;
      EXPECT_NEAR(size.y, wanted.y, 1) << isSmallFirst << isSmall;
    }
  }
}

TEST_F(Performance, EachActivityIsMeasuredAndReportedByItself) {
  struct Screen final : GameController {
    explicit Screen(std::string name) : name(std::move(name)) {}
    std::string Name() const override { return name; }
    int32_t GetPriority() const override { return name == "Pachinko" ? MINIGAME : MID; }
    void Enter() override {}
    const std::string name;
  };
  struct TrailRecorder final : CrashReporter {
    void Notify(const CrashReport&, const Trail&) override {}
    void Follow(const Trail& trail) override {
      if (!trail.Breadcrumbs.empty()) last = trail.Breadcrumbs.back();
    }
    std::string last;
  };
  const auto trail = std::make_shared<TrailRecorder>();
  // Kept in a variable for the whole test, because a temporary would be gone at the end of this
  // statement.
  const base::Hold reported = JXCrashReportingManager::InitCrashReporter(trail);
  PerformanceSystem& phone = startSystem();
  BackButtonStack backButtons;
  ToDoList screens(engine::makeObject("host"), backButtons);
  screens.Enable();
  phone.Follow(screens);
  std::vector<std::string> stats;
  // Collects each rate as "kingdom value milestone" and leaves out the separate interactive and
  // non-interactive ones.
  const base::Subscription subscription = CountTracked().on([&](const CountStat& stat) {
    if (stat.kingdom->starts_with("fps_") && stat.kingdom->find("interactive") == std::string::npos)
      stats.push_back(*stat.kingdom + " " + std::to_string(stat.value) + " " + stat.milestone.value_or(""));
    if (stat.kingdom == "dropped_frames") {
      EXPECT_EQ(stat.phylum, std::nullopt);
    }
  });
  const auto play = [&](int frames, double seconds) {
    for (int i = 0; i < frames; ++i) stage.frame(seconds), phone.Update(static_cast<float>(seconds));
  };
  play(40, 1.0 / 50);
  for (const char* name : {"Visit", "Pachinko", "EnhancementDialog", "SettingsDialog"}) {
    const auto screen = std::make_shared<Screen>(name);
    screens.Add(screen);
    // The number of frames grows with the stats so far, so that the visits differ in length and a
    // rate can't be right just because all are equally long.
    play(41 + static_cast<int>(stats.size()), 1.0 / 40);
    screen->Exit();
    play(51 + static_cast<int>(stats.size()), 1.0 / 50);
  }
  // The first pause closes the current activity and reports it. The second finds no new frames and
  // must not add an eighth entry.
  for (int i = 0; i < 2; ++i) phone.OnApplicationPause(true);  // nothing happens between them
  // The rates show where the counting restarts: 50 in the city, 40 on a screen. The last one is
  // mixed because the settings count as part of play_panel: roughly 57 frames at 50, 47 at 40 and
  // 57 at 50 are 161 frames in about 3.46 seconds, or 47 a second.
  EXPECT_EQ(stats, (std::vector<std::string>{"fps_play_panel 50 60", "fps_visit 40 60", "fps_play_panel 50 60",
                                             "fps_minigame 40 60", "fps_play_panel 50 60", "fps_projects 40 60",
                                             "fps_play_panel 47 60"}))
      << "the settings screen is not measured separately";
  EXPECT_EQ(trail->last, " Leaving play_panel");

  // Twelve slow intervals are more than the steps of one visit can use, so the tier is as far down
  // as this visit allows.
  reportFrameRate(50, 12);
  const int32_t lowest = phone.CurrentTier()->tierIndex;
  const auto visit = std::make_shared<Screen>("Visit");
  screens.Add(visit);
  // One frame on the screen and one after it let the system notice both changes.
  play(1, 1.0 / 50);
  visit->Exit();
  play(1, 1.0 / 50);
  EXPECT_LT(phone.CurrentTier()->tierIndex, lowest) << "back in the city, the player may see more detail again";
}

TEST_F(Performance, WeakDevicesHidePiecesOfTemplates) {
  using enum DevicePerformanceLevel;
  // The "Hint" piece is hidden on mobile platforms only. The name is global, so it is set back at
  // the end.
  engine::platform().name = "Android";
  ModelRoot root;
  // The controllers find the current level through the root, so it must know the system before
  // objects with controllers are made.
  root.PerformanceSystem = &startSystem();
  engine::registerComponents<ParticlePerformanceController, ComponentPerformanceController,
                             SceneObjectPerformanceController>();
  struct Row {
    DevicePerformanceLevel level;
    bool hasSparks, isThinned, hasLamp, hasLight;
  };
  // The limits include their own level: Sparks, disabled on low devices, are gone at Low and
  // Lowest, and Rays are thinned from Medium downwards. Lamp needs at least High, and its
  // particles need at least Low.
  for (const Row& row : {Row{DPL_Lowest, false, true, false, false},
                         {DPL_Low, false, true, false, true},
                         {DPL_Medium, true, true, false, true},
                         {DPL_High, true, false, true, true}}) {
    SCOPED_TRACE(base::nameOf(row.level));
    // Sets the level directly, so that each row is independent of measured frames.
    system->SetDebugDplOverride(row.level);
    engine::SceneObject& original = engine::World::makeTemplate("Thing");
    const auto add = [&](const char* name) -> engine::SceneObject& {
      engine::SceneObject& child = engine::World::makeTemplate(name, &original);
      child.add<engine::ParticleSystem>();
      return child;
    };
    add("Sparks").add<ParticlePerformanceController>()._disableOn = ParticlePerfLevel::LowDevice;
    auto& thins = add("Rays").add<ParticlePerformanceController>();
    thins._optimizeOn = ParticlePerfLevel::MediumDevice;
    thins._maxParticlesScalerOverride = 0.25f;
    engine::SceneObject& shining = add("Lamp");
    auto& shines = original.add<SceneObjectPerformanceController>();
    shines.MinDpl = DPL_High;
    // Points to the lamp of the template, yet below it is the lamp of the copy that has to change,
    // so copying must redirect such references to the copy's own pieces.
    shines.Targets = {engine::Ref<engine::SceneObject>(&shining)};
    auto& parts = original.add<ComponentPerformanceController>();
    parts.MinDpl = DPL_Low;
    parts.components = {engine::Ref<engine::Component>(shining.get<engine::ParticleSystem>())};
    add("Hint").add<SceneObjectPlatformController>().PlatformToDisableOn =
        SceneObjectPlatformController::PlatformType::Mobile;

    engine::SceneObject& object = engine::copy(original);
    engine::SceneObject &sparks = *object.find("Sparks"), &lamp = *object.find("Lamp");
    stage.frames(2);
    // The controller has to keep watching: hiding the piece once at the start would not be enough,
    // since this call would bring it back.
    sparks.setActive(true);  // by code that doesn't know the limits
    stage.frames(2);
    EXPECT_EQ(sparks.activeSelf(), row.hasSparks);
    // Without a budget of its own the particle system counts as unthinned, with the default count
    // of 1.
    EXPECT_FLOAT_EQ(object.find("Rays")->get<engine::ParticleSystem>()->budget.value_or(engine::ParticleBudget()).count,
                    row.isThinned ? 0.25f : 1.0f);
    EXPECT_EQ(lamp.activeSelf(), row.hasLamp);
    EXPECT_EQ(lamp.get<engine::ParticleSystem>()->enabled(), row.hasLight);
    EXPECT_FALSE(object.find("Hint")->activeSelf());
    // The copy and its template both go, so the next row builds a new "Thing" for its own level.
    engine::destroy(engine::Ref<engine::SceneObject>(&object));
    engine::World::deleteTemplate(original);
  }
  engine::platform().name = engine::kPlatform;
}

// With the tiers switched off, the system works with performance levels instead, and these may
// change within a level of the game.
TEST_F(Performance, ALevelStartsWithTheQualityInTheTable) {
  addSetting("performance_tiers_enabled", "false");
  PerformanceSystem& phone = startSystem();
  phone.OnRackPreInitialize();
  phone.OnGameRackState();
  std::vector<std::string> kingdoms;
  const base::Subscription subscription =
      CountTracked().on([&](const CountStat& stat) { kingdoms.push_back(*stat.kingdom); });
  phone.EnableDPLStatsLogging = true;
  // Four reports, but each of the five stats is logged just once.
  reportFrameRate(40);
  EXPECT_EQ(phone.CurrentDevicePerfLevel, DevicePerformanceLevel::DPL_Medium);
  EXPECT_EQ(kingdoms, (std::vector<std::string>{"dpl", "reducedAudio", "dpiCap", "targetFps", "maxDeltaTimeInv"}));
  // Good frames alone don't raise the level. The same report does so once allowDPLStepUp is set,
  // from Medium to High.
  reportFrameRate(59);
  EXPECT_EQ(phone.CurrentDevicePerfLevel, DevicePerformanceLevel::DPL_Medium);
  phone.allowDPLStepUp = true;
  reportFrameRate(59);
  EXPECT_EQ(phone.CurrentDevicePerfLevel, DevicePerformanceLevel::DPL_High);
  reportFrameRate(40);
  // Whatever the slow intervals before it did to the level, the next level of the game begins at
  // High again.
  phone.OnRackPreInitialize();
  EXPECT_EQ(phone.CurrentDevicePerfLevel, DevicePerformanceLevel::DPL_High);
}

TEST_F(Performance, RulesSortDevicesAndChangeTiers) {
  // Less than the 2048 in the rule below, so the device is classed as Low and starts at tier 4
  // instead of 2.
  engine::deviceFacts().memoryMb = 1500;
  addSetting(
      "performance_tiers_classification_rules",
      R"({"config":[{"name":"small","rules":[{"input":"SysMemMB","comparison":"LESS_THAN","reference":"2048"}],"overrides":{"PerfLevel":"Low"}}]})");
  // Overrides are tested against each tier by itself: only the one with index 5 gets a RackFPS of
  // 25.
  addSetting(
      "performance_tiers_override_rules",
      R"({"config":[{"name":"slow","rules":[{"input":"TierIndex","comparison":"EQUAL","reference":"5"}],"overrides":{"RackFPS":"25"}}]})");
  PerformanceSystem& phone = startSystem();
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 4);
  EXPECT_FALSE(engine::graphicsQuality().shadows);
  EXPECT_EQ(phone.GetPerfTierFromIndex(5)->RackFPS, 25);
  // An index beyond the list still gives a tier, and not the changed one: its RackFPS is 30.
  EXPECT_EQ(phone.GetPerfTierFromIndex(99)->RackFPS, 30);

  addSetting("performance_tiers_classification_rules", "{}");  // an experiment changes the rules
  // Classification runs again on this signal, without a new start. No rule makes the device Low
  // any more, so it returns to tier 2.
  db.Changed.raise();
  EXPECT_EQ(phone.CurrentTier()->tierIndex, 2);
}

TEST_F(Performance, WithoutTiersTheTableDecides) {
  addSetting("performance_tiers_enabled", "false");
  db.devices.resize(2);
  db.devices[0].id = "other";
  // The first entry doesn't match, which shows that the search goes on past it.
  db.devices[1].id = "galaxy";
  // The detected name is "unk", so the comparison must ignore upper and lower case.
  db.devices[1].model = "UnK";  // the model of a test device is unknown
  db.devices[1].devicePerformanceLevel = ProtoDevicePerformanceLevel::DPL_Low;
  db.devices[1].lockDPL = true;
  PerformanceSystem& phone = startSystem();
  EXPECT_EQ(phone.DetectedDeviceID(), "unk");
  EXPECT_EQ(phone.GetDefaultDpl(), DevicePerformanceLevel::DPL_Low);
  EXPECT_EQ(engine::frameTime().targetRate, 25);
  phone.OnRackPreInitialize();
  // Stepping up is allowed and the frames are good, so only lockDPL can keep the level at Low.
  phone.allowDPLStepUp = true;
  reportFrameRate(60);
  EXPECT_EQ(phone.CurrentDevicePerfLevel, DevicePerformanceLevel::DPL_Low) << "the table fixes its level";

  addSetting("performance_tiers_enabled", "true");
  db.Changed.raise();
  EXPECT_EQ(phone.DetectedDeviceID(), "NotFound") << "rules are evaluated independently";
}

TEST_F(Performance, ARunOfLateFramesCountsOnce) {
  FrameRateCounter counter(5, 40);
  std::optional<float> rate;
  // 300 frames of 1/60 second make 5 seconds, and then a rate is returned. One more is allowed
  // because the sum of rounded fractions may fall just short.
  for (int i = 0; i < 301 && !rate; ++i) rate = counter.Update(1.0f / 60, false);
  EXPECT_NEAR(rate.value_or(0), 60, 0.1f);
  // Three frames of 0.03 seconds are late, the two of 0.02 are not. Only the last one is
  // interactive.
  for (int i = 0; i < 5; ++i) counter.Update(i < 3 ? 0.03f : 0.02f, i > 3);
  EXPECT_EQ(counter.DroppedFrameSetCount, 1);
  EXPECT_EQ(counter.GetDroppedFrameCount(), 3);
  EXPECT_EQ(counter.FrameCountInteractive(), 1);
  EXPECT_EQ(counter.FrameCountNonInteractive(), counter.FrameCount() - 1);
  EXPECT_FLOAT_EQ(counter.GetCurrentDelta(), 0.02f);
  // The total goes on after a rate was returned: 5 seconds, three times 0.03 and twice 0.02 make
  // 5.13. The tolerance covers one extra frame of 1/60.
  EXPECT_NEAR(counter.GetAccumulatedDelta(), 5.13f, 0.02f);
  // Three late frames in a row give 2 here, one less than the number of late frames.
  EXPECT_EQ(counter.HighestConsecutiveDroppedFrameCount, 2);
}

TEST_F(Performance, HiddenObjectsAreRemovedTogetherOnceThereAreAHundred) {
  Graveyard yard;
  std::vector<engine::Ref<engine::SceneObject>> parked;
  // The first object waits half a second and the other 99 don't, so the hundred isn't complete
  // until the first one's time is over.
  for (int i = 0; i < 100; ++i) yard.Kill(parked.emplace_back(&engine::makeObject("Thing")), i ? 0 : 0.5f);
  yard.Update(0.5f);
  stage.frame();
  EXPECT_TRUE(parked[0]) << "it stays for another moment";
  // Hidden but not destroyed: the reference can still be followed.
  EXPECT_FALSE(parked[1]->active());
  // After 0.6 seconds in all the last object joins the others, and the full hundred is destroyed
  // together.
  yard.Update(0.1f);
  stage.frame();
  EXPECT_FALSE(parked[0]);
  EXPECT_FALSE(parked[1]);

  // Whatever the yard keeps in the scene may go with it, so the next Kill must cope with that. It
  // also starts a new count, far from a hundred.
  engine::World::current().destroyAllButPersistent();  // as a new scene does
  stage.frame();
  const engine::Ref<engine::SceneObject> next(&engine::makeObject("Thing"));
  yard.Kill(next);
  stage.frame();
  EXPECT_TRUE(next) << "it is parked again, not destroyed";
}

}  // namespace
}  // namespace game
