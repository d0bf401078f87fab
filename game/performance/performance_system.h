// Decides how hard the game drives the device, and tells the engine: frame rate, resolution, edges, shadows, particles.
// It knows two ways. With tiers the device is sorted into a class by rules, and while the game runs it steps to a
// coarser tier when frames come late and to a finer one when there is room. Without them the table of known devices
// gives a level that stays.
//
// performance_system.cpp starts it, calibration.cpp keeps the frame rate, device_table.cpp looks the device up,
// reporting.cpp tells what came of it.
#pragma once

#include "engine/motion/particles.h"
#include "game/data/records/device.h"
#include "game/performance/frame_rate.h"
#include "game/performance/tiers.h"
#include "game/reports/debug_log.h"
#include "game/shell/graveyard.h"

namespace game {

class LoadingScreenSystem;
class SceneTransitionHelper;
class ToDoList;

class PerformanceSystem {
 public:
  enum class MainStateEnum : int32_t { MainMenu, Game };

  PerformanceSystem(const IProtoDatabase& db, FrameRateSystem& frames);

  void Initialize();  // the content is there; again whenever the settings have changed
  void Update(float seconds);
  void LateTick();
  void OnApplicationPause(bool isPausing);

  // ---- what others adapt to ----
  DevicePerformanceLevel CurrentDevicePerfLevel = DevicePerformanceLevel::DPL_High;
  ProtoQualityLevel CurrentQualityLevel = ProtoQualityLevel::QUALITY_HIGH;  // of a device that the definitions know
  DevicePerformanceLevel GetDefaultDpl() const;
  DevicePerformanceLevel GetDefaultOrCurrentDpl(bool useDefault) const {
    return useDefault ? GetDefaultDpl() : CurrentDevicePerfLevel;
  }
  base::Event<> OnDevicePerformanceLevelChanged;
  engine::ParticleBudget GetParticleOptimizationInfo() const;
  float GetTargetFrameRate() const { return 1 / static_cast<float>(targetFrameRate_); }  // seconds of a frame
  bool ShouldUseLowResImpactText() const { return device_.LowResImpactText; }
  bool ShouldUseShadow() const { return device_.ShadowsAllowed; }
  bool UseReducedAudio() const { return device_.ReducedAudio; }
  const Tier* CurrentTier() const { return current_ ? &*current_ : nullptr; }
  const DeviceClass& Class() const { return device_; }
  const std::string& DetectedDeviceID() const { return detectedId_; }

  // All of them outlive this. What the player does is known by the screen that he has open.
  void Follow(LoadingScreenSystem& cover, SceneTransitionHelper& scenes);
  void Follow(ToDoList& screens);
  // ---- a loading screen comes and goes ----
  void OnLoadingTransitionStartingToShow();
  void OnLoadingTransitionShown();
  void OnLoadingTransitionStartingToFinish();
  void OnLoadingTransitionFinished();

  // ---- modes of play, each measured by itself ----
  void OnMainMenuState();  // a new visit begins
  void OnRackPreInitialize();
  void OnGameRackState();
  void OnRackTransitionInCompleted() { forgetMaxima(); }
  void StartFpsTrackingMode(const std::string& mode);
  void StopFpsTrackingMode(const std::string& mode);
  bool FramesPerSecondTrackingEnabled = false, GameIsInteractive = false;

  // ---- what is told of the device ----
  static void TrackStat(std::string kingdom, base::OptText phylum, float value, base::OptText milestone = {});
  static std::string GetSupportedTexFormatsAsString();  // each with a blank behind it
  static bool HasAutoDetectedNotch();

  // ---- for developers ----
  const Tier* GetPerfTierFromIndex(int32_t index) const;  // the nearest there is; none without tiers
  void ApplyPerfTierSettings(const Tier& tier);
  void AdjustPerfTier(int32_t indexAdjustment);  // by so many: a coarser one
  // Below the first a level is too fine; above the second a finer one may be tried.
  static float GetDesiredMinimumFPS(DevicePerformanceLevel level);
  static float GetFPSPromotionThreshold(DevicePerformanceLevel level);
  void SetFrameSkippingState(bool forceFrameSkipping);
  void ResetFrameSkippingState();
  void InitQualitySettings() const;  // edges and shadows, by the present level; they stay while tiers change
  void SetDebugDplOverride(DevicePerformanceLevel level);
  DevicePerformanceLevel DebugDplOverride() const { return debugLevel_; }
  void SetDevicePerformanceLevel(DevicePerformanceLevel level, bool reportStats = false);  // not where there are tiers
  void DebugSetDevicePerformanceLevel(DevicePerformanceLevel level,
                                      bool reportStats = false);         // with tiers: that again
  bool EnableDPLStatsLogging = false;                                    // then those reports are sent
  bool allowDPLStepUp = false;                                           // a level that has gone down may rise again
  std::optional<float> DebugMaxParticleScaler, DebugEmissionRateScaler;  // in place of what the device is given
  bool DebugDisableAllParticles = false;
  void DebugOptimizeParticles() const;  // heeds them

  game::Graveyard Graveyard;

 private:
  struct Settings {
    bool enabled = false;
    base::OptText classification, overrides, dpiMode, calibrationMode;
    friend bool operator==(const Settings&, const Settings&) = default;
  };
  Settings readSettings() const;
  void forgetMaxima();
  void screenChanged(const ToDoList& screens);
  void chooseResolution();

  // calibration.cpp
  void initPerformanceTiers(const Settings& settings);
  float clampDPI(float dpi) const;
  float dpiFor(MainStateEnum state) const;
  const Tier* tierFor(MainStateEnum state) const;
  void enterState(MainStateEnum state);
  void loadHistory();
  void saveHistory();
  void setResolutionScale(float scale) const;
  void scaleWorld() const;
  void calibrate(float fps);
  void calibrateTier(float fps);
  void calibrateLevel(float fps);

  // device_table.cpp
  const ProtoDevicePerformance* ScanDatabaseForDevice(std::string_view deviceName);

  // reporting.cpp
  bool inLevel() const { return mode_.find("level") != std::string::npos; }
  void track(const std::string& mode);
  void report();
  void reportMode(const FrameRateCounter& counter) const;
  void reportLevel() const;
  void logDevice() const;
  JXDebugLog::Fields deviceFields() const;

  const IProtoDatabase& db_;
  FrameRateSystem& frames_;
  base::Subscriptions following_;
  std::optional<Settings> settings_;  // none before the first start

  glm::ivec2 screen_{0};  // as the device has it
  float initialDpi_, currentDpi_, wantedDpi_ = 320;
  glm::ivec2 desired_{0};
  bool resolutionChanged_ = false;

  eFrameSkippingMode frameSkipping_ = eFrameSkippingMode::NA;
  int32_t targetFrameRate_ = 60;
  float maxDeltaTime_ = 1.0f / 60;
  DevicePerformanceLevel debugLevel_ = DevicePerformanceLevel::DPL_UnAssigned,
                         tableLevel_ = DevicePerformanceLevel::DPL_High;
  std::string detectedId_ = "NotFound";
  const ProtoDevicePerformance* matched_ = nullptr;
  bool holdsLevel_ = false;  // this device keeps its level, however late its frames come

  DeviceClass device_;
  std::vector<Tier> tiers_;
  std::optional<Tier> default_, current_;
  float defaultDpi_ = 0, historicalDpi_ = 0;
  MainStateEnum state_ = MainStateEnum::MainMenu;
  struct Visit {
    std::optional<int32_t> started, ended;  // in this tier
  };
  Visit visits_[2];
  bool trendingDown_ = false;
  int32_t trend_ = 0, stepsUp_ = 0, stepsDown_ = 0;

  std::string mode_;
  int32_t reportedFrames_ = 0;
  float untilFreshMaxima_ = 0;  // seconds
};

void registerPerformanceTypes();

}  // namespace game
