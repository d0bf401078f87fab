// Decides how much the game asks of the device, and sets the engine's frame rate, resolution, antialiasing, shadows and
// particles. There are two modes. With tiers, rules assign the device to a class, and the game then switches to a
// coarser tier when frames are late, and to a finer one when there is capacity. Without tiers, the table of known
// devices gives a fixed level.
//
// "Level" always means how much the device can do. A level of the game is called a "rack" here.
//
// performance_system.cpp starts it, calibration.cpp keeps the frame rate, device_table.cpp looks the device up,
// reporting.cpp sends the results.
#pragma once

#include "engine/motion/particles.h"
#include "game/data/records/device.h"
#include "game/performance/frame_rate.h"
#include "game/performance/tiers.h"
#include "game/shell/graveyard.h"

namespace game {

class LoadingScreenSystem;
class SceneTransitionHelper;
class ToDoList;

class PerformanceSystem {
 public:
  enum class MainStateEnum : int32_t { MainMenu, Game };

  PerformanceSystem(const IProtoDatabase& db, FrameRateSystem& frames);

  void Initialize();  // call when the content is loaded, and when the settings have changed
  void Update(float seconds);
  void LateTick();
  void OnApplicationPause(bool isPausing);
  bool IsInitialized() const { return settings_.has_value(); }
  void Dispose() {  // follows nothing any more
    subscriptions_.end();
    settings_.reset();
  }

  // ---- results for other systems ----
  DevicePerformanceLevel CurrentDevicePerfLevel = DevicePerformanceLevel::DPL_High;
  ProtoQualityLevel CurrentQualityLevel = ProtoQualityLevel::QUALITY_HIGH;  // for devices listed in the definitions
  DevicePerformanceLevel GetDefaultDpl() const;
  DevicePerformanceLevel GetDefaultOrCurrentDpl(bool useDefault) const {
    return useDefault ? GetDefaultDpl() : CurrentDevicePerfLevel;
  }
  base::Event<> OnDevicePerformanceLevelChanged;
  engine::ParticleBudget GetParticleOptimizationInfo() const;
  float GetTargetFrameRate() const { return 1 / static_cast<float>(targetFrameRate_); }  // seconds per frame
  bool ShouldUseLowResImpactText() const { return device_.LowResImpactText; }
  bool ShouldUseShadow() const { return device_.ShadowsAllowed; }
  bool UseReducedAudio() const { return device_.ReducedAudio; }
  const Tier* CurrentTier() const { return currentTier_ ? &*currentTier_ : nullptr; }
  const DeviceClass& Class() const { return device_; }
  const std::string& DetectedDeviceID() const { return detectedId_; }

  // All arguments must outlive this. The open screen tells what the player is doing.
  void Follow(LoadingScreenSystem& cover, SceneTransitionHelper& scenes);
  void Follow(ToDoList& screens);
  // ---- loading screens ----
  void OnLoadingTransitionStartingToShow();
  void OnLoadingTransitionShown();
  void OnLoadingTransitionStartingToFinish();
  void OnLoadingTransitionFinished();

  // ---- modes of play, measured separately ----
  void OnMainMenuState();
  void OnRackPreInitialize();
  void OnGameRackState();
  void OnRackTransitionInCompleted() { resetMaxima(); }
  void StartFpsTrackingMode(const std::string& mode);
  void StopFpsTrackingMode(const std::string& mode);
  bool FramesPerSecondTrackingEnabled = false, GameIsInteractive = false;

  // ---- statistics about the device ----
  static void TrackStat(std::string kingdom, base::OptText phylum, float value, base::OptText milestone = {});
  // Passes the figures of a mode to `handler`, each with its unit.
  using StatHandler =
      std::function<void(const std::string& kingdom, const base::OptText& phylum, float value, const char* unit)>;
  void ProcessInLevelStats(float fps, const std::string& mode, const StatHandler& handler) const;
  void ProcessFactoryStats(const std::string& mode, const StatHandler& handler) const;
  void OnStateChangedTrackStat();  // reports the current mode, unless it was reported since its last frame
  void TrackInLevelStats(float fps) const;
  void TrackOutOfLevelStats() const;
  static std::string GetSupportedTexFormatsAsString();  // each followed by a space
  static bool HasAutoDetectedNotch();

  // ---- for developers ----
  const Tier* GetPerfTierFromIndex(int32_t index) const;  // the nearest existing tier; null without tiers
  void ApplyPerfTierSettings(const Tier& tier);
  void AdjustPerfTier(int32_t indexAdjustment);  // positive: coarser
  // Below the first rate the level is lowered; above the second it may be raised.
  static float GetDesiredMinimumFPS(DevicePerformanceLevel level);
  static float GetFPSPromotionThreshold(DevicePerformanceLevel level);
  void SetFrameSkippingState(bool forceFrameSkipping);
  void ResetFrameSkippingState();
  void InitQualitySettings() const;  // antialiasing and shadows for the current level; tiers do not change them
  void SetDebugDplOverride(DevicePerformanceLevel level);
  DevicePerformanceLevel DebugDplOverride() const { return debugLevel_; }
  void SetDevicePerformanceLevel(DevicePerformanceLevel level, bool reportStats = false);  // ignored if there are tiers
  void DebugSetDevicePerformanceLevel(DevicePerformanceLevel level,
                                      bool reportStats = false);         // with tiers, applies the current tier again
  bool EnableDPLStatsLogging = false;                                    // sends the reports requested by `reportStats`
  bool allowDPLStepUp = false;                                           // a lowered level may be raised again
  std::optional<float> DebugMaxParticleScaler, DebugEmissionRateScaler;  // override the device's values
  bool DebugDisableAllParticles = false;
  void DebugOptimizeParticles() const;  // applies the overrides

  game::Graveyard Graveyard;

 private:
  struct Settings {
    bool isEnabled = false;
    base::OptText classification, overrides, dpiMode, calibrationMode;
    friend bool operator==(const Settings&, const Settings&) = default;
  };
  Settings readSettings() const;
  void resetMaxima();
  void onScreenChanged(const ToDoList& screens);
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
  const ProtoDevicePerformance* scanDatabaseForDevice(std::string_view deviceName);

  // reporting.cpp
  bool isInRack() const { return mode_.find("level") != std::string::npos; }
  void startMeasuring(const std::string& mode);
  void processStats(const std::string& mode, const base::OptText& phylum, const StatHandler& handler) const;
  void reportLevel() const;

  const IProtoDatabase& db_;
  FrameRateSystem& frames_;
  base::Subscriptions subscriptions_;
  std::optional<Settings> settings_;  // null before the first start

  glm::ivec2 fullResolution_{0};
  float initialDpi_, currentDpi_, wantedDpi_ = 320;
  glm::ivec2 desiredResolution_{0};
  bool hasResolutionChanged_ = false;

  eFrameSkippingMode frameSkipping_ = eFrameSkippingMode::NA;
  int32_t targetFrameRate_ = 60;
  float maxFrameSeconds_ = 1.0f / 60;
  DevicePerformanceLevel debugLevel_ = DevicePerformanceLevel::DPL_UnAssigned,
                         tableLevel_ = DevicePerformanceLevel::DPL_High;
  std::string detectedId_ = "NotFound";
  bool isLevelLocked_ = false;  // the level stays fixed even if frames are late

  DeviceClass device_;
  std::vector<Tier> tiers_;
  std::optional<Tier> defaultTier_, currentTier_;
  float defaultDpi_ = 0, historicalDpi_ = 0;
  MainStateEnum state_ = MainStateEnum::MainMenu;
  struct TierHistory {
    std::optional<int32_t> startTier, endTier;  // tier index
  };
  TierHistory tierHistories_[2];
  bool isTrendingDown_ = false;
  int32_t trend_ = 0, stepsUp_ = 0, stepsDown_ = 0;

  std::string mode_;
  int32_t reportedFrames_ = 0;
  float secondsUntilMaximaReset_ = 0;
};

}  // namespace game
