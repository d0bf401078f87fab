// Promised access to the performance system: a component on a long-lived object, found through `JXGlobals`, and further
// questions about the device.
#pragma once

#include "engine/device/console.h"
#include "engine/scene/component.h"
#include "game/performance/performance_system.h"

namespace game {

class JXPerformanceManager : public engine::Component {
 public:
  // Filled in by `onCreated`. The methods below go straight through this pointer, so call them
  // only while it is set.
  game::PerformanceSystem* PerformanceSystem = nullptr;  // the session's, or null
  void onCreated() override;

  DevicePerformanceLevel CurrentDevicePerfLevel() const { return PerformanceSystem->CurrentDevicePerfLevel; }
  // The same value as `CurrentDevicePerfLevel`, under a second name for callers that use it.
  DevicePerformanceLevel GetDevicePerformanceLevel() const { return PerformanceSystem->CurrentDevicePerfLevel; }
  bool ShouldUseLowResImpactText() const { return PerformanceSystem->ShouldUseLowResImpactText(); }
  void CreateGraveyardObject() { PerformanceSystem->Graveyard.Create(); }
  void DumpGraveyard() { PerformanceSystem->Graveyard.Dump(); }
  // Hands the object to the graveyard with the delay rather than destroying it here.
  void KillObject(engine::SceneObject& object, float delay = 0);
  void KillObject(engine::Component& script, float delay = 0);  // destroys its object; does not count towards the limit
};

// Inherits `onCreated` and with it the pointer to the performance system, so the same condition
// holds: the methods that ask the system need it to be set.
class PerformanceManager final : public JXPerformanceManager {
 public:
  bool RackParticlesEnabled = true;
  float CurrentRenderingScale = 1;
  float GetTargetFrameRate() const { return PerformanceSystem->GetTargetFrameRate(); }
  engine::ParticleBudget GetParticleOptimizationInfo() const {
    return PerformanceSystem->GetParticleOptimizationInfo();
  }
  // One switch for the whole program, not one for each component. It is only stored here; code
  // that reads meshes has to look at it.
  static inline bool AllowMeshAccess = true;
  static void SetMeshAccess(bool permitted) { AllowMeshAccess = permitted; }
  void TrackActionManagerLockup(int32_t) {}
};

namespace forms {

using PerformanceSystemBase = game::PerformanceSystem;
using DeviceQualityLevel = ProtoQualityLevel;

// The definitions' settings for device performance.
struct PerformanceSettings {
  // Keeps a reference, so the database must outlive this object. Each method looks its setting up
  // again on every call, so a changed value takes effect without a new object.
  explicit PerformanceSettings(const IProtoDatabase& db) : db(db) {}
  float LockupStateDurationThreshold() const { return number("performance_manager_lockup_duration"); }
  float LockupStateIgnoredThreshold() const { return number("performance_manager_lockup_ignored_duration"); }
  float LockupStateHeroThreshold() const { return number("performance_manager_lockup_hero_duration"); }
  // Numeric switches are on for any value above 0; 0 and negative values are off.
  bool SplunkLogLockupActions() const { return db.SettingAsInt("performance_manager_splunk_log_lockup") > 0; }
  bool SplunkLogIgnoredActions() const { return db.SettingAsInt("performance_manager_splunk_log_ignored") > 0; }
  bool ForceCompleteIgnoredActions() const { return on("performance_manager_force_complete_ignored_enabled"); }
  bool ForceCompleteHeroActions() const { return on("performance_manager_force_complete_hero_enabled"); }
  // Compared as text, so only exactly "1" switches it on. Other spellings such as "true" or "01"
  // leave it off.
  bool ShouldAllowRenderTexture() const { return db.SettingAsText("performance_manager_allow_rt") == "1"; }
  bool IsDeviceQualityManagerEnabled() const { return db.SettingAsText("DeviceQualityManagerEnabled") == "1"; }
  bool ShouldApplyDeviceOverrides() const { return db.SettingAsText("DeviceQualityOverridesEnabled") == "1"; }
  int32_t TierSplunkSampleRate() const { return db.SettingAsInt("performance_tiers_splunk_sample_rate"); }
  bool PerformanceTiersEnabled() const { return db.SettingAsBool("performance_tiers_enabled"); }
  base::OptText ClassificationRulesJSON() const { return db.SettingAsText("performance_tiers_classification_rules"); }
  base::OptText TierOverrideRulesJSON() const { return db.SettingAsText("performance_tiers_override_rules"); }
  base::OptText TierCalibrationMode() const { return db.SettingAsText("performance_tiers_calibration_mode"); }
  base::OptText TierDPIMode() const { return db.SettingAsText("performance_tiers_dpi_mode"); }
  // This and `TierDPIChangeAtResume` cannot both be true. With no mode, or with one that neither
  // of them names, both are false.
  bool TierDPIChangeFixed() const { return TierDPIMode() == "fixed"; }
  bool TierDPIChangeAtResume() const { return TierDPIMode() == "at_resume"; }
  const IProtoDatabase& db;

 private:
  float number(std::string_view key) const;
  // For numeric switches. Those that are stored as text are compared in their own methods and do
  // not come through here.
  bool on(std::string_view key) const { return db.SettingAsInt(key) > 0; }
};

struct DeviceFlags {
  static bool CheckHWShadowAbility();  // whether the graphics chip can draw shadows
  // A result of 0 or more is the tier's own index, so test for -1 before using it to look
  // something up.
  static int32_t GetCurrentPerfTierIndex(const PerformanceSystem& system);  // -1 without tiers
  static constexpr bool IsUsingRTTCamera = false, WaitingOnResolutionChange = false;
  static constexpr float GetLoadTime = 0;
  static inline bool DebugOutputMemoryStats = false;
  // Tiers count downwards in quality: a lower index means a better tier, hence -1 here and 1 for
  // the step down.
  static void BumpToHigherQualityTier(PerformanceSystem& system) { system.AdjustPerfTier(-1); }
  static void BumpToLowerQualityTier(PerformanceSystem& system) { system.AdjustPerfTier(1); }
  // Remembers only this object's own toggles. A level that was set elsewhere does not change it,
  // so the next toggle may choose the level that is already active.
  bool useMid = false;
  void ToggleMidHighDPL(PerformanceSystem& system);
};

// Lines on the engine's console.
struct PerformanceLog {
  // Production and development lines both go out as errors; only `Log` writes an ordinary line.
  static void ProductionLogging(std::string_view text) { LogError(text); }
  static void DevelopmentLogging(std::string_view text) { LogError(text); }
  static void LogError(std::string_view text) { write(engine::ConsoleKind::Error, text); }
  static void Log(std::string_view text) { write(engine::ConsoleKind::Log, text); }

 private:
  // Every line passes through here, so all of them carry the same tag and can be filtered by it.
  static void write(engine::ConsoleKind kind, std::string_view text) {
    engine::writeConsole(kind, text, "PerformanceSystem");
  }
};

// Made for games that load levels. This game does not, so all of it does nothing.
struct LevelAssets {
  float PlayButtonHitTime = 0;
  // Null at compile time, so callers must test it before asking for a frame rate.
  static constexpr const FrameRateSystem* FpsLabel = nullptr;
  int64_t LoadedTextureSize = 0;
  void CalculateTextureSizes() { LoadedTextureSize = 0; }
  void CalculateLoadTimes() {}
  void PreloadLevelAssets() {}
  void GetGameModeMemoryBudgets() {}
};

// Facts about the device; "NA" if unknown.
struct DeviceNames {
  static std::string GetDeviceModel();
  static std::string GetClientOS();
  static std::string GetGameVersion();
};

// Frame rates by mode name; without a name, those of the current mode.
struct FrameRates {
  // A reference, so the system must outlive this object. Figures are read from it at the time of
  // each call.
  const FrameRateSystem& system;
  float getFps(const base::OptText& mode = {}) const;
  int32_t getFrameCount(const base::OptText& mode = {}) const;
  float getDroppedFramePercentage(const base::OptText& mode = {}) const;
  // The filter may match anywhere in the name and is case-sensitive: "level" takes in "level_2"
  // and "sublevel", but not "Level". Check the result for NaN before comparing it, since
  // comparisons such as less-than are false for NaN.
  float GetAverageFPS(std::string_view filter) const;  // of all modes whose name contains `filter`, else NaN
  float GetLevelAverageFPS() const { return GetAverageFPS("level"); }
  float GetMapAverageFPS() const { return GetAverageFPS("map"); }
  float GetFactoryAverageFPS() const { return GetAverageFPS("factory"); }

 private:
  const FrameRateCounter* of(const base::OptText& mode) const;
};

// The frame rate as text, drawn each frame.
struct FrameRateLabel {
  using Draw = std::function<void(const std::string& text, glm::vec2 place, engine::Color color)>;
  explicit FrameRateLabel(glm::ivec2 screen);
  // Marks a position that is still to be computed. A label placed at exactly this point would be
  // moved to the default position on the next draw.
  static constexpr glm::vec2 UNINITIALIZED_POSITION{-1, -1};
  // `width` and `height` must stay declared before `ScreenRight` and `ScreenBottom`, which are
  // computed from them: members are initialised in order of declaration, not in the order of the
  // constructor's list.
  float width;
  int32_t height;  // also the text size
  float ScreenLeft = 0, ScreenTop = 0, ScreenRight, ScreenBottom;
  glm::vec2 Position = UNINITIALIZED_POSITION;
  // Leaves exactly the label's width to the right edge. A screen of 1000 by 670 has a label 200
  // wide, which gives x = 800 at the top.
  glm::vec2 GetDefaultPosition() const { return {ScreenRight, 0}; }
  // Does no drawing itself; the text is drawn by `GUILabel`, which has to be given a place.
  void OnDrawFrameRate();                                                            // computes its position
  static void GUILabel(const Draw& draw, glm::vec2 place, const std::string& text);  // white with a grey outline
};

}  // namespace forms
}  // namespace game

AUTHORED(JXPerformanceManager);
// Names the base class and two fields, which must match the declarations above. `AllowMeshAccess`
// is static and is not listed.
BINDABLE(PerformanceManager, JXPerformanceManager, RackParticlesEnabled, CurrentRenderingScale);
