/*
 * Decides how much quality and resolution the device gets, and keeps the clock, the graphics
 * settings and the frame measurement in line with that. `Initialize` takes one of two routes,
 * performance tiers or the device table; until its first call, content and screen changes are
 * ignored. From then on events drive the work: measured rates lead to `calibrate`, screens select
 * the counter, and the loading cover pauses the measurement. `chooseResolution` just notes the
 * size it wants, and `LateTick` sets it.
 */
#include "game/performance/performance_system.h"

#include "engine/device/platform.h"
#include "engine/device/screen.h"
#include "engine/draw/quality.h"
#include "engine/scene/app.h"
#include "engine/scene/safely.h"
#include "game/debug/debug_menu.h"
#include "game/performance/device_log.h"
#include "game/shell/engine_notices.h"
#include "game/ui/screens/loading_transitions.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/screen_metrics.h"
#include "sdk/core/device_info.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<PerformanceSystem>;

static constexpr const char* kMainMenuMode = "play_panel";
static constexpr float kMaxCatchUpSeconds = 0.1f;  // of game time, in one frame

PerformanceSystem::PerformanceSystem(const IProtoDatabase& db, FrameRateSystem& frames)
    : db_(db),
      frames_(frames),
      fullResolution_(engine::screen().native()),
      initialDpi_(GetScreenDPI()),
      currentDpi_(initialDpi_) {
  const auto reinitialize = [this] {  // experiments and new content may change the settings
    // The first `Initialize` has to come from outside. A change that arrives while the database is
    // still loading is skipped here and picked up when `IsLoaded` changes.
    if (!settings_ || !db_.IsLoaded().Value()) return;
    Log::Info("PerformanceSystem.OnProtoDbChanged");
    Initialize();
  };
  subscriptions_ += db.Changed.on(engine::safely(reinitialize));
  subscriptions_ += db.IsLoaded().Changed.on(engine::safely(reinitialize));
  // The rate takes a detour through the shared notification, so one raised elsewhere reaches
  // `calibrate` the same way.
  subscriptions_ += frames.CalibrationRefreshed.on(
      engine::safely([](float fps) { JXEngineNotifications::RaiseCalibrationRefreshed(fps, true); }));
  subscriptions_ += JXEngineNotifications::CalibrationRefreshed().on(engine::safely([this](float fps, bool) {
    // An open debug menu blocks calibration.
    const DebugMenu* menu = DebugMenu::Instance();
    if (!menu || !menu->IsOpen()) calibrate(fps);
  }));
  subscriptions_ +=
      UIGameNotifications::OrientationChanged().on(engine::safely([this] { hasResolutionChanged_ = true; }));
}

// The handlers keep references to both arguments, so these have to outlive the subscriptions.
// `TargetRatio` tells where the cover is heading, `Showing` whether it is there; together they
// give the four loading steps.
void PerformanceSystem::Follow(LoadingScreenSystem& cover, SceneTransitionHelper& scenes) {
  subscriptions_ += cover.TargetRatio.Changed.on(engine::safely([this, &cover] {
    if (cover.TargetRatio.Value() > 0.5f) return OnLoadingTransitionStartingToShow();
    OnLoadingTransitionStartingToFinish();
  }));
  subscriptions_ += cover.Showing.Changed.on(engine::safely([this, &cover] {
    if (cover.Showing.Value()) return OnLoadingTransitionShown();
    OnLoadingTransitionFinished();
  }));
  subscriptions_ += scenes.AnyScene.Changed.on(engine::safely([this, &scenes] {
    if (!scenes.AnyScene.Value()) OnMainMenuState();
  }));
}

// Activities that last are measured separately; questions and close-ups count towards the current one.
void PerformanceSystem::Follow(ToDoList& screens) {
  subscriptions_ += screens.OnControllerChanged.on(engine::safely([this, &screens] { onScreenChanged(screens); }));
}

void PerformanceSystem::onScreenChanged(const ToDoList& screens) {
  if (!settings_) return;
  const GameController* top = screens.Controller();
  const std::string before = mode_, name = top ? top->Name() : "";
  // The priority is tested before the names. A screen that fits no case yields the old mode, so a
  // question on top of a visit leaves "visit" running.
  const std::string now = !top                                             ? kMainMenuMode
                          : top->GetPriority() == GameController::MINIGAME ? "minigame"
                          : name == screens::kVisit                        ? "visit"
                          : name == screens::kBooks                        ? "projects"
                                                                           : before;
  if (now == before) return;
  StartFpsTrackingMode(now);
  if (before == "visit" && !top) OnMainMenuState();  // a visit ended
}

PerformanceSystem::Settings PerformanceSystem::readSettings() const {
  return {db_.SettingAsBool("performance_tiers_enabled"), db_.SettingAsText("performance_tiers_classification_rules"),
          db_.SettingAsText("performance_tiers_override_rules"), db_.SettingAsText("performance_tiers_dpi_mode"),
          db_.SettingAsText("performance_tiers_calibration_mode")};
}

// May be called repeatedly. Equal settings end the call at the comparison, while the first call
// gets past it because `settings_` is still empty.
void PerformanceSystem::Initialize() {
  Settings settings = readSettings();
  if (settings_ == settings) return;
  // Must be read before the next line fills `settings_`.
  const bool isFirstCall = !settings_;
  settings_ = std::move(settings);
  const ProtoDevicePerformance* record = nullptr;
  if (settings_->isEnabled) {  // the device table is not used with tiers
    detectedId_ = "NotFound";
    initPerformanceTiers(*settings_);
    // `chooseResolution` reads this value, further down or on the return from a pause.
    wantedDpi_ = dpiFor(MainStateEnum::Game);
    // `ApplyPerfTierSettings` changes the history. Restore it, so that the game continues from the last run.
    const TierHistory last = tierHistories_[static_cast<size_t>(state_)];
    if (const Tier* tier = tierFor(MainStateEnum::Game)) ApplyPerfTierSettings(*tier);
    if (isFirstCall) tierHistories_[static_cast<size_t>(state_)] = last;
    // Later calls do not choose a resolution here; in the "at_resume" mode this happens after the
    // next pause.
    if (isFirstCall) chooseResolution();
  } else {
    // The tiers must be gone before the level is set, or the particle budget would still come from
    // the old tier. The scan has to come before it too, since it fills in `tableLevel_`.
    defaultTier_ = currentTier_ = std::nullopt;
    record = scanDatabaseForDevice(sdk::DeviceInfo::DeviceModel());
    SetDevicePerformanceLevel(tableLevel_);
  }
  InitQualitySettings();
  LogDevice(db_, record, fullResolution_);
  if (!isFirstCall) return;
  OnMainMenuState();
  resetMaxima();
}

// Clears the maxima now and, through the countdown in `Update`, once more after three seconds.
void PerformanceSystem::resetMaxima() {
  frames_.ResetMaxValues();
  secondsUntilMaximaReset_ = 3;  // the first frames in the city are slow ones
}

void PerformanceSystem::Update(float seconds) {
  // Once a mode is set, both flags are rewritten on each call, so a value set elsewhere does not
  // last beyond the next one.
  if (!mode_.empty()) {
    FramesPerSecondTrackingEnabled = !isInRack();
    GameIsInteractive = false;
  }
  frames_.Update(FramesPerSecondTrackingEnabled, GameIsInteractive);
  // When the countdown has passed 0 the first test fails, so the reset is not repeated.
  if (secondsUntilMaximaReset_ > 0 && (secondsUntilMaximaReset_ -= seconds) <= 0) frames_.ResetMaxValues();
  Graveyard.Update(seconds);
}

void PerformanceSystem::chooseResolution() {
  // Measured against the initial DPI, not the current one, so repeated calls do not shrink the
  // picture further. With 400 initially and 300 wanted, the scale is 0.75 and 2400 by 1080 becomes
  // 1800 by 810. The cap of 1 prevents enlarging.
  const float scale = std::min(clampDPI(wantedDpi_) / initialDpi_, 1.0f);
  currentDpi_ = initialDpi_ * scale;
  desiredResolution_ = glm::ivec2(glm::vec2(fullResolution_) * scale);
  hasResolutionChanged_ = true;
}

// Adapts the resolution after the device was rotated or the window resized.
void PerformanceSystem::LateTick() {
  if (desiredResolution_.x < 1 || desiredResolution_.y < 1) return;
  // A rotation swaps the native sides, so the wanted size is worked out anew and set in the same
  // call.
  if (const glm::ivec2 native = engine::screen().native(); native != fullResolution_) {
    fullResolution_ = native;
    chooseResolution();
  }
  if (!std::exchange(hasResolutionChanged_, false)) return;
  // The native size is passed on as 0 by 0.
  SetResolution(desiredResolution_ == fullResolution_ ? glm::ivec2(0) : desiredResolution_);
}

// The game may never return from a pause, so the measurements are saved and reported.
void PerformanceSystem::OnApplicationPause(bool isPausing) {
  // Needed when pausing and when resuming: the frame that spans the pause would count as an
  // extremely slow one.
  frames_.IgnoreThisFrame();
  if (!settings_) return;
  if (isPausing) {
    OnStateChangedTrackStat();
    if (settings_->isEnabled) saveHistory();
    return;
  }
  if (settings_->isEnabled && settings_->dpiMode == "at_resume") chooseResolution();
  if (mode_ == kMainMenuMode) OnMainMenuState();
}

// When frames are late, game time either catches up in steps of a tenth of a second, or falls behind the clock.
void PerformanceSystem::SetFrameSkippingState(bool forceFrameSkipping) {
  using enum eFrameSkippingMode;
  if (frameSkipping_ == NA) return;
  // `FrameSkippingAndBog` catches up when the caller forces it, `BogOnly` never does.
  const bool catchesUp =
      frameSkipping_ == FrameSkippingOnly || (forceFrameSkipping && frameSkipping_ == FrameSkippingAndBog);
  // With a limit of 0.04 seconds, a frame that took 0.2 advances the game by 0.04, or by 0.1 when
  // catching up.
  const float step = catchesUp || maxFrameSeconds_ == 0 ? kMaxCatchUpSeconds : maxFrameSeconds_;
  engine::FrameTime& time = engine::App::current().time();
  // Keeps the fixed step no longer than the largest advance. It can shrink here but is not raised
  // again.
  time.fixedStep = std::min<double>(time.fixedStep, step);
  time.maxAdvance = step;
}

void PerformanceSystem::ResetFrameSkippingState() {
  SetFrameSkippingState(frameSkipping_ == eFrameSkippingMode::FrameSkippingOnly);
}

// Levels are compared by their order, so a new one has to be placed by strength. Those between low
// and high get 2 samples and the smaller shadows.
void PerformanceSystem::InitQualitySettings() const {
  using enum DevicePerformanceLevel;
  engine::GraphicsQuality& quality = engine::graphicsQuality();
  const bool isLow = CurrentDevicePerfLevel <= DPL_LowMediumHybrid, isHigh = CurrentDevicePerfLevel == DPL_High;
  quality.samples = isLow ? 1 : isHigh ? 4 : 2;
  quality.shadows = !isLow;
  quality.shadowSize = isHigh ? 2048 : 1024;
  quality.simpleBelow = isLow ? 0.2f : 0.05f;
  quality.waitsForDisplay = !engine::platform().isPhone();  // phones avoid torn pictures by themselves
}

// A tier's scales win over the shares by level. The debug values win over both, each on its own:
// with tier scales of 0.6 and 0.8, a debug count of 0.5 gives 0.6 and 0.5.
engine::ParticleBudget PerformanceSystem::GetParticleOptimizationInfo() const {
  using enum DevicePerformanceLevel;
  const auto withOverrides = [this](float emission, float count) -> engine::ParticleBudget {
    return {DebugEmissionRateScaler.value_or(emission), DebugMaxParticleScaler.value_or(count)};
  };
  if (currentTier_) return withOverrides(currentTier_->PFXEmissionScale, currentTier_->PFXCountScale);
  const float share = CurrentDevicePerfLevel == DPL_Lowest            ? 0.33f
                      : CurrentDevicePerfLevel <= DPL_LowMediumHybrid ? 0.5f
                      : CurrentDevicePerfLevel == DPL_Medium          ? 0.77f
                                                                      : 1.0f;
  return withOverrides(share, share);
}

void PerformanceSystem::DebugOptimizeParticles() const {
  engine::particleBudget() = GetParticleOptimizationInfo();
  // Has to follow the assignment above, which replaces the whole budget.
  engine::particleBudget().none = DebugDisableAllParticles;
}

// Measuring stops as soon as the cover starts to appear, not when it is complete.
void PerformanceSystem::OnLoadingTransitionStartingToShow() {
  SetFrameSkippingState(false);
  frames_.EnableCollection = false;
}

void PerformanceSystem::OnLoadingTransitionShown() {
  // Behind the cover, game time may advance by up to a second per frame, so long loading frames
  // hold it back less. With a frame skipping mode set, the usual limit returns when the cover
  // starts to leave.
  engine::App::current().time().maxAdvance = 1;
  FramesPerSecondTrackingEnabled = false;
  OnStateChangedTrackStat();
  if (isInRack()) Graveyard.Dump();
  setResolutionScale(1);
}

// Restores the full quality before the city becomes visible again.
void PerformanceSystem::OnLoadingTransitionStartingToFinish() {
  scaleWorld();
  SetFrameSkippingState(false);
}

// Measuring resumes only now, so frames drawn while the cover was leaving do not count.
void PerformanceSystem::OnLoadingTransitionFinished() {
  ResetFrameSkippingState();
  frames_.EnableCollection = true;
}

}  // namespace game
