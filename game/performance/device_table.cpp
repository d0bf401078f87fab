// Devices that the definitions list by name, each with its performance level.
#include "engine/device/preferences.h"
#include "engine/scene/app.h"
#include "game/performance/performance_system.h"
#include "game/shell/player_prefs.h"

namespace game {

using enum DevicePerformanceLevel;

// Makes names comparable: " Pad 2\n" becomes "pad 2", and a text of nothing but white space
// becomes empty.
static std::string trimmedLower(std::string_view text) {
  const size_t first = text.find_first_not_of(" \t\r\n"), last = text.find_last_not_of(" \t\r\n");
  std::string out(first == std::string_view::npos ? "" : text.substr(first, last - first + 1));
  // The parameter is unsigned because `std::tolower` is undefined for negative values, which a
  // plain char can hold for bytes outside ASCII.
  std::ranges::transform(out, out.begin(), [](unsigned char c) { return std::tolower(c); });
  return out;
}

// Takes the first record that fits, so the order of the records matters. Without a match, the
// device settings and `tableLevel_` keep their values.
const ProtoDevicePerformance* PerformanceSystem::scanDatabaseForDevice(std::string_view deviceName) {
  const std::string name = trimmedLower(deviceName);
  if (name.empty()) return nullptr;
  for (const ProtoDevicePerformance& record : db_.GetDataByType<ProtoDevicePerformance>()) {
    const std::string id = trimmedLower(record.id), model = trimmedLower(record.model);
    // An id must equal the whole name, while a model has to occur somewhere in it: the model "pad
    // 2" fits the name "pad 2 pro". An empty model is ruled out first, since it would be found in
    // any name.
    if (id != name && (model.empty() || name.find(model) == std::string::npos)) continue;
    device_.RTEnabled = record.renderToTexture;
    // The record holds a percentage: 75 becomes 0.75.
    device_.RTScaleOverride = static_cast<float>(record.resolutionScaleOverride) / 100;
    device_.LowResImpactText = record.useLowResImpactText;
    device_.ReducedAudio = record.useReducedAudio;
    device_.HasNotch = record.hasNotch;
    isLevelLocked_ = record.lockDPL;
    CurrentQualityLevel = record.qualityLevel;
    wantedDpi_ = static_cast<float>(record.DPICap);
    tableLevel_ = DevicePerformanceLevel(record.devicePerformanceLevel);
    detectedId_ = id == name ? id : model;
    return &record;
  }
  detectedId_ = "Nettle-" + name;
  return nullptr;
}

// A debug level wins over the default tier, and that over the table. `Initialize` clears the tier
// when tiers are off, which lets the table's level through.
DevicePerformanceLevel PerformanceSystem::GetDefaultDpl() const {
  return debugLevel_ != DPL_UnAssigned ? debugLevel_ : defaultTier_ ? defaultTier_->DPL : tableLevel_;
}

// `GetDefaultDpl` returns the new level at once, but the current level stays until
// `SetDevicePerformanceLevel` is called.
void PerformanceSystem::SetDebugDplOverride(DevicePerformanceLevel level) {
  debugLevel_ = level;
  engine::preferences().set("DPLOverride", static_cast<int32_t>(level));
  PlayerPrefsUtils::Save("DPLOverride");
}

void PerformanceSystem::DebugSetDevicePerformanceLevel(DevicePerformanceLevel level, bool reportStats) {
  if (!currentTier_) return SetDevicePerformanceLevel(level, reportStats);
  ApplyPerfTierSettings(*currentTier_);  // the tier decides the level
}

// Has no effect while tiers are enabled. The level is stored before the quality and particle steps
// because they read it, and the event comes last, so subscribers find the new state in place.
void PerformanceSystem::SetDevicePerformanceLevel(DevicePerformanceLevel level, bool reportStats) {
  if (debugLevel_ != DPL_UnAssigned) {
    if (debugLevel_ == CurrentDevicePerfLevel) return;
    level = debugLevel_;
  }
  if (settings_ && settings_->isEnabled) return;
  const bool hasChanged = std::exchange(CurrentDevicePerfLevel, level) != level;
  const bool isSlow = level == DPL_Lowest || level == DPL_Low;
  // 25 frames per second allow 0.04 seconds for a frame, 60 about 0.017. `ResetFrameSkippingState`
  // reads this limit and the mode, so both are set before it is called.
  targetFrameRate_ = isSlow ? 25 : 60;
  maxFrameSeconds_ = 1 / static_cast<float>(targetFrameRate_);
  frameSkipping_ = level == DPL_Lowest ? eFrameSkippingMode::FrameSkippingOnly : eFrameSkippingMode::BogOnly;
  engine::App::current().time().targetRate = targetFrameRate_;
  ResetFrameSkippingState();
  InitQualitySettings();
  if (reportStats && EnableDPLStatsLogging) reportLevel();
  if (hasChanged && device_.RTEnabled) setResolutionScale(1);
  DebugOptimizeParticles();
  OnDevicePerformanceLevelChanged.raise();
}

}  // namespace game
