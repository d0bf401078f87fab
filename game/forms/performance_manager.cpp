/*
 * Connects callers to the session's performance system and derives figures and a screen label from
 * it. The component takes the system from the current model root when it is created and hands
 * objects to its graveyard for destruction. The helpers in `forms` keep little state: they read
 * the system, the settings or the device on each call.
 */
#include "game/forms/performance_manager.h"

#include "engine/device/facts.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "sdk/core/device_info.h"

namespace game {

void JXPerformanceManager::onCreated() {
  const ModelRoot* root = ModelRoot::Current();
  PerformanceSystem = root ? root->PerformanceSystem : nullptr;
}

void JXPerformanceManager::KillObject(engine::SceneObject& object, float delay) {
  PerformanceSystem->Graveyard.Kill(engine::Ref<engine::SceneObject>(&object), delay);
}
void JXPerformanceManager::KillObject(engine::Component& script, float delay) {
  PerformanceSystem->Graveyard.Kill(engine::Ref<engine::SceneObject>(script.object()), delay, false);
}

namespace forms {

float PerformanceSettings::number(std::string_view key) const { return db.SettingAsFloat(key); }

bool DeviceFlags::CheckHWShadowAbility() { return engine::deviceFacts().shaderLevel > 34; }
int32_t DeviceFlags::GetCurrentPerfTierIndex(const PerformanceSystem& system) {
  return system.CurrentTier() ? system.CurrentTier()->tierIndex : -1;
}
void DeviceFlags::ToggleMidHighDPL(PerformanceSystem& system) {
  // Flipped before use, so the first call on a new object chooses medium, the second high, and so
  // on.
  useMid = !useMid;
  system.SetDevicePerformanceLevel(useMid ? DevicePerformanceLevel::DPL_Medium : DevicePerformanceLevel::DPL_High);
}

std::string DeviceNames::GetDeviceModel() { return KnownOrNA(sdk::DeviceInfo::DeviceModel()); }
std::string DeviceNames::GetClientOS() { return KnownOrNA(sdk::DeviceInfo::OperatingSystem()); }
std::string DeviceNames::GetGameVersion() { return KnownOrNA(engine::deviceFacts().appVersion); }

// May return null, which the three getters below turn into 0.
const FrameRateCounter* FrameRates::of(const base::OptText& mode) const {
  return mode ? system.FrameCounter(*mode) : system.Current();
}
float FrameRates::getFps(const base::OptText& mode) const { return of(mode) ? of(mode)->GetFPS() : 0; }
int32_t FrameRates::getFrameCount(const base::OptText& mode) const { return of(mode) ? of(mode)->FrameCount() : 0; }
float FrameRates::getDroppedFramePercentage(const base::OptText& mode) const {
  return of(mode) ? of(mode)->GetDroppedFramePercentage() : 0;
}
float FrameRates::GetAverageFPS(std::string_view filter) const {
  float sum = 0, count = 0;
  for (const auto& [mode, counter] : system.Counters()) {
    // Modes without a positive rate are left out, since they would pull the average down.
    if (mode.find(filter) == std::string::npos || counter.GetFPS() <= 0) continue;
    sum += counter.GetFPS();
    ++count;
  }
  // Each mode weighs the same, however many frames it had: 60 and 30 give 45. If no mode matched,
  // 0 / 0 in floats gives NaN.
  return sum / count;
}

// Sizes scale with the screen's height: 670 gives 200 by 20, and 1340 gives 400 by 40. The height
// uses whole numbers and rounds down, so 1000 gives 29.
FrameRateLabel::FrameRateLabel(glm::ivec2 screen)
    : width(200 * static_cast<float>(screen.y) / 670),
      height(20 * screen.y / 670),
      ScreenRight(static_cast<float>(screen.x) - width),
      ScreenBottom(static_cast<float>(screen.y - height)) {}

void FrameRateLabel::OnDrawFrameRate() {
  // Computed once; a position that has been set otherwise is kept.
  if (Position == UNINITIALIZED_POSITION) Position = GetDefaultPosition();
}

void FrameRateLabel::GUILabel(const Draw& draw, glm::vec2 place, const std::string& text) {
  // The four grey copies must be drawn before the white text, or they would cover it.
  for (const glm::vec2 aside : {glm::vec2{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
    draw(text, place + aside, {0.5f, 0.5f, 0.5f, 1});
  draw(text, place, {1, 1, 1, 1});
}

}  // namespace forms
}  // namespace game
