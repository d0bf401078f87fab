// Keeps the frame rate: switches to a coarser tier after several slow intervals in a row, and to a finer one after
// several fast ones. The number of steps is limited until the player changes between the city and a level, so that
// the picture does not keep changing; the next time starts closer to where this one ended.
#include <limits>

#include "engine/device/preferences.h"
#include "engine/device/screen.h"
#include "engine/draw/quality.h"
#include "engine/scene/app.h"
#include "game/performance/performance_system.h"
#include "game/shell/player_prefs.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using enum DevicePerformanceLevel;
using State = PerformanceSystem::MainStateEnum;

// The names are endings of preference keys, as in "StartingTierGame"; after a rename the stored
// history would not be found.
static constexpr std::pair<State, const char*> kStates[] = {{State::Game, "Game"}, {State::MainMenu, "MainMenu"}};
// The trend must exceed this, so the level changes at the fourth interval in a row.
static constexpr int32_t kLevelTrend = 3;

void PerformanceSystem::initPerformanceTiers(const Settings& settings) {
  const rules::Values inputs = DeviceInputs();
  Classify(device_, inputs, settings.classification);
  tiers_ = MakeTiers(inputs, settings.overrides);
  struct Choice {
    float dpi, factor;
    int32_t tier;
  };
  // The order must match the values of PerfLevel, which is the index. Tier 0 is the finest; the
  // lookup clamps, so that with three tiers the 4 becomes 2, the coarsest.
  const Choice choices[] = {{device_.MinDPI, device_.MinDPIFactor, 4},
                            {device_.MedDPI, device_.MedDPIFactor, 2},
                            {device_.MaxDPI, device_.MaxDPIFactor, 0}};
  const Choice& choice = choices[static_cast<size_t>(device_.PerfLevel)];
  defaultTier_ = currentTier_ = *GetPerfTierFromIndex(choice.tier);
  // A factor of 0 selects the fixed value. Otherwise, with a MaxDPI of 400, a screen of 500 and a
  // factor of 0.5, the result is 400 * 0.5 = 200.
  defaultDpi_ = choice.factor != 0 ? std::min(device_.MaxDPI, initialDpi_) * choice.factor : choice.dpi;
  stepsUp_ = stepsDown_ = 0;
  loadHistory();
}

// Indices beyond either end give the nearest tier, so callers may step without checking. The
// result is null only if there are no tiers.
const Tier* PerformanceSystem::GetPerfTierFromIndex(int32_t index) const {
  if (tiers_.empty()) return nullptr;
  return &tiers_[static_cast<size_t>(std::clamp(index, 0, static_cast<int32_t>(tiers_.size()) - 1))];
}

// Unlike std::clamp, this is also defined if low exceeds high: a value below low gives low, any
// other at most high.
static float clampedTo(float value, float low, float high) { return value < low ? low : std::min(value, high); }

// Keeps the picture's short side within its limits, and the resolution at most the screen's.
float PerformanceSystem::clampDPI(float dpi) const {
  const auto side = static_cast<float>(std::min(fullResolution_.x, fullResolution_.y));
  dpi = clampedTo(dpi, device_.MinDPI, device_.MaxDPI);
  // The short side shrinks in proportion to the DPI. On a 1080 pixel side at 400 DPI, a minimum of
  // 720 pixels means 400 * 720 / 1080 = 267 DPI.
  dpi = clampedTo(dpi, initialDpi_ * static_cast<float>(device_.ScreenMinHeight) / side,
                  initialDpi_ * static_cast<float>(device_.ScreenMaxHeight) / side);
  // Comes last, because a minimum height above the screen's own would ask for more than the screen
  // has: 1440 on that screen gives 533, which is cut to 400.
  return std::min(dpi, initialDpi_);
}

const Tier* PerformanceSystem::tierFor(State state) const {
  const TierHistory& last = tierHistories_[static_cast<size_t>(state)];
  if (!device_.AllowStep || !last.startTier || !last.endTier) return defaultTier_ ? &*defaultTier_ : nullptr;
  // Moves at most one tier from the last start towards the last end: a visit that started at 2 and
  // ended at 5 is followed by a start at 3.
  return GetPerfTierFromIndex(*last.startTier + std::clamp(*last.endTier - *last.startTier, -1, 1));
}

float PerformanceSystem::dpiFor(State state) const {
  const TierHistory& last = tierHistories_[static_cast<size_t>(state)];
  float dpi = defaultDpi_;
  if (historicalDpi_ > 0 && last.startTier && last.endTier && settings_->dpiMode != "fixed") {
    const int32_t a = GetPerfTierFromIndex(*last.startTier)->DPIAdjust,
                  b = GetPerfTierFromIndex(*last.endTier)->DPIAdjust;
    // Raising takes a positive adjustment in both tiers, while one negative is enough to lower.
    // Adjustments 1 and 1 add a step, -1 and 1 subtract one, and 1 and 0 leave the default, not
    // the last value.
    if (a > 0 && b > 0) {
      dpi = historicalDpi_ + device_.DPIStep;
    } else if (a < 0 || b < 0) {
      dpi = historicalDpi_ - device_.DPIStep;
    }
  }
  return dpi;
}

void PerformanceSystem::OnMainMenuState() {
  state_ = State::MainMenu;
  startMeasuring("play_panel");
  if (settings_ && settings_->isEnabled) enterState(state_);
}

// A new rack begins with the device's default level. With tiers, it continues from the last time instead.
void PerformanceSystem::OnRackPreInitialize() {
  state_ = State::Game;
  SetDevicePerformanceLevel(tableLevel_);
  if (!settings_ || !settings_->isEnabled) return;
  // Must precede enterState, which replaces both the last DPI and the tier history that dpiFor
  // reads.
  wantedDpi_ = dpiFor(state_);
  enterState(state_);
}

void PerformanceSystem::OnGameRackState() {
  state_ = State::Game;
  startMeasuring("level");
}

// Expects state_ to equal the given state already, because ApplyPerfTierSettings records the tier
// under state_.
void PerformanceSystem::enterState(State state) {
  saveHistory();
  const Tier* tier = tierFor(state);
  if (!tier) return;
  ApplyPerfTierSettings(*tier);
  // Start and end are the same on entry; later steps move only the end. The difference tells
  // tierFor next time which way the visit went.
  tierHistories_[static_cast<size_t>(state)] = {tier->tierIndex, tier->tierIndex};
  stepsUp_ = stepsDown_ = 0;
}

void PerformanceSystem::loadHistory() {
  const auto tier = [](const char* key, const char* state) -> std::optional<int32_t> {
    const int32_t storedTier = engine::preferences().getInt(std::string(key) + state).value_or(-1);
    return storedTier < 0 ? std::nullopt : std::optional(storedTier);
  };
  for (const auto& [state, name] : kStates) {
    TierHistory stored{tier("StartingTier", name), tier("EndingTier", name)};
    // Half a pair says nothing about a direction, so it is dropped and the state starts with the
    // default tier.
    tierHistories_[static_cast<size_t>(state)] = stored.startTier && stored.endTier ? stored : TierHistory{};
  }
  historicalDpi_ = engine::preferences().getFloat("LastDPI").value_or(0);
}

void PerformanceSystem::saveHistory() {
  for (const auto& [state, name] : kStates) {
    const TierHistory& history = tierHistories_[static_cast<size_t>(state)];
    if (!history.startTier || !history.endTier) continue;
    engine::preferences().set(std::string("StartingTier") + name, *history.startTier);
    engine::preferences().set(std::string("EndingTier") + name, *history.endTier);
  }
  // The DPI is shared by both states, unlike the tiers. The assignment also makes the current
  // value the one that dpiFor starts from.
  engine::preferences().set("LastDPI", historicalDpi_ = currentDpi_);
  PlayerPrefsUtils::Save("PerfTiers");
}

void PerformanceSystem::ApplyPerfTierSettings(const Tier& tier) {
  // A level set for debugging takes precedence over the tier's; the other settings still come from
  // the tier.
  CurrentDevicePerfLevel = debugLevel_ != DPL_UnAssigned ? debugLevel_ : tier.DPL;
  targetFrameRate_ = tier.RackFPS;
  frameSkipping_ = tier.frameSkipMode;
  // At 60 frames per second this is 1/60 s, used both as the longest frame and as the fixed step.
  maxFrameSeconds_ = 1 / static_cast<float>(tier.RackFPS);
  engine::FrameTime& time = engine::App::current().time();
  time.targetRate = tier.RackFPS;
  time.fixedStep = maxFrameSeconds_;
  ResetFrameSkippingState();
  tierHistories_[static_cast<size_t>(state_)].endTier = tier.tierIndex;
  // Must be set before scaleWorld, which takes the scale and the limits from it.
  currentTier_ = tier;
  scaleWorld();
  sdk::Log<PerformanceSystem>::Info("{0}", tier.ToString());
  DebugOptimizeParticles();
}

void PerformanceSystem::setResolutionScale(float scale) const {
  engine::GraphicsQuality& quality = engine::graphicsQuality();
  quality.minWorldSide = currentTier_ ? device_.RTMinHeight : 0;
  quality.maxWorldSide = currentTier_ ? device_.RTMaxHeight : 0;
  // Full scale is always accepted, so the world can return to it. Any other scale needs the
  // setting; without it the previous scale stays.
  if (scale == 1 || db_.SettingAsText("performance_manager_allow_rt") == "1") quality.worldScale = scale;
}

// Without tiers, the game uses the full resolution.
void PerformanceSystem::scaleWorld() const {
  const float scaleOverride = device_.RTScaleOverride;
  // An override of 0 means that there is none.
  setResolutionScale(!currentTier_ ? 1 : scaleOverride != 0 ? scaleOverride : currentTier_->RTScale);
}

void PerformanceSystem::AdjustPerfTier(int32_t indexAdjustment) {
  if (!currentTier_) return;
  const Tier* next = GetPerfTierFromIndex(currentTier_->tierIndex + indexAdjustment);
  // At either end the clamped lookup returns the current tier, and applying it again would
  // needlessly reset the frame skipping.
  if (next->tierIndex != currentTier_->tierIndex) ApplyPerfTierSettings(*next);
}

void PerformanceSystem::calibrate(float fps) {
  if (!settings_) return;
  // A display slower than the target is no reason for a coarser picture: judge how many of its frames were in time.
  const int displayRate = engine::graphicsQuality().waitsForDisplay ? engine::screen().refreshRate() : 0;
  if (displayRate > 0 && displayRate < targetFrameRate_)
    fps *= static_cast<float>(targetFrameRate_) / static_cast<float>(displayRate);
  if (settings_->isEnabled) {
    calibrateTier(fps);
  } else {
    calibrateLevel(fps);
  }
}

void PerformanceSystem::calibrateTier(float fps) {
  if (debugLevel_ != DPL_UnAssigned || !currentTier_ || !device_.AllowStep) return;
  const auto target = static_cast<float>(targetFrameRate_);
  const bool isPoor = fps < device_.PoorFPSScale * target, isGood = !isPoor && fps > device_.GoodFPSScale * target;
  // An interval that is neither poor nor good ends the trend, and a change of direction starts a
  // new one at 1. With a TierChangeLen of 3, the fourth interval in a row causes a step.
  trend_ = !isPoor && !isGood ? 0 : isTrendingDown_ == isPoor ? trend_ + 1 : 1;
  isTrendingDown_ = isPoor;
  if (trend_ <= device_.TierChangeLen) return;
  trend_ = 0;
  int32_t& steps = isPoor ? stepsDown_ : stepsUp_;
  // The counts start anew in enterState, so the limits apply to one stay in a state. Steps up and
  // down are counted separately.
  if (steps >= (isPoor ? device_.MaxStepDowns : device_.MaxStepUps)) return;
  ++steps;
  AdjustPerfTier(isPoor ? 1 : -1);
}

float PerformanceSystem::GetDesiredMinimumFPS(DevicePerformanceLevel level) {
  // The lowest level has no minimum, since there is nothing below it to switch to.
  return level == DPL_Lowest || level == DPL_UnAssigned ? 0 : level == DPL_Low ? 22.5f : 54;
}
float PerformanceSystem::GetFPSPromotionThreshold(DevicePerformanceLevel level) {
  // No frame rate exceeds infinity, so the highest level is never raised.
  if (level == DPL_High) return std::numeric_limits<float>::infinity();
  return level == DPL_LowMediumHybrid || level == DPL_Medium ? 54 : 22.5f;
}

// Changes the device's level, but only in a rack. Raises it again only if that is allowed.
void PerformanceSystem::calibrateLevel(float fps) {
  if (state_ != State::Game || isLevelLocked_) return;
  const bool isPoor = fps < GetDesiredMinimumFPS(CurrentDevicePerfLevel);
  if (!isPoor && fps <= GetFPSPromotionThreshold(CurrentDevicePerfLevel)) {
    trend_ = 0;
    isTrendingDown_ = false;
    return;
  }
  trend_ = isTrendingDown_ == isPoor ? trend_ + 1 : 1;
  isTrendingDown_ = isPoor;
  if (trend_ <= kLevelTrend) return;
  trend_ = 0;
  // If raising is not allowed, a fast trend gives step 0, so the level stays and only the trend
  // starts over.
  const int32_t step = isPoor ? -1 : allowDPLStepUp ? 1 : 0;
  const auto next =
      DevicePerformanceLevel(std::clamp<int32_t>(static_cast<int32_t>(CurrentDevicePerfLevel) + step, 0, 4));
  if (next != CurrentDevicePerfLevel) SetDevicePerformanceLevel(next, true);
}

}  // namespace game
