/*
 * Adapts scene objects to the device: the controllers read the performance level or the platform
 * when their object is created, started or enabled, and then switch objects or components on or
 * off, or limit particles. Those that depend on the level change nothing if GetDpl has none to
 * give. AnimationStop works apart from them and turns animators on or off by their position in the
 * main camera's view.
 */
#include "game/performance/controllers.h"

#include "engine/device/platform.h"
#include "engine/draw/camera.h"
#include "engine/motion/animator.h"
#include "engine/scene/world.h"
#include "game/shell/model_root.h"

namespace game {

using enum DevicePerformanceLevel;

std::optional<DevicePerformanceLevel> PerformanceControllerBase::GetDpl() const {
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->PerformanceSystem) return std::nullopt;
  return root->PerformanceSystem->GetDefaultOrCurrentDpl(UseDefaultDpl);
}

static bool appliesTo(ParticlePerfLevel setting, DevicePerformanceLevel level) {
  // The settings include the weaker devices: HighDevice applies to every level, MediumDevice to
  // all below DPL_High, LowDevice up to DPL_Low.
  return setting == ParticlePerfLevel::HighDevice || (setting == ParticlePerfLevel::MediumDevice && level < DPL_High) ||
         (setting == ParticlePerfLevel::LowDevice && level <= DPL_Low);
}

void ParticlePerformanceController::onCreated() {
  auto* particles = object().get<engine::ParticleSystem>();
  // GetDpl has a value only if the root and its performance system exist, so the access below
  // relies on this check.
  if (particles && GetDpl())
    UpdateSettings(*particles, ModelRoot::Instance().PerformanceSystem->GetParticleOptimizationInfo());
}

void ParticlePerformanceController::UpdateSettings(engine::ParticleSystem& particles,
                                                   const engine::ParticleBudget& allowed) {
  const auto level = GetDpl();
  if (!level) return;
  isDisabled_ = appliesTo(_disableOn, *level);
  if (isDisabled_) return object().setActive(false);
  engine::ParticleBudget budget;
  if (!_doNotOptimize && appliesTo(_optimizeOn, *level)) {
    budget = allowed;
    if (_emissionRateScalerOverride != 0) budget.emission = _emissionRateScalerOverride;
    if (_maxParticlesScalerOverride != 0) budget.count = _maxParticlesScalerOverride;
  }
  // Assigned even without optimization, so that a default budget replaces limits from an earlier
  // call.
  particles.budget = budget;
}

void ParticlePerformanceController::onUpdate() {
  if (isDisabled_) object().setActive(false);  // in case other code has activated it again
}

void ComponentPerformanceController::onStarted() {
  const auto level = GetDpl();
  if (!level) return;
  for (const auto& component : components) {
    if (component) component->setEnabled(MinDpl <= *level && *level <= MaxDpl);
  }
}

void SceneObjectPerformanceController::onStarted() {
  const auto level = GetDpl();
  if (!level) return;
  const bool isOn = MinDpl <= *level && *level <= MaxDpl;
  // Without targets the controller switches its own object; otherwise that object is left alone
  // unless it is listed.
  if (Targets.empty()) object().setActive(isOn);
  for (const auto& target : Targets) {
    if (target) target->setActive(isOn);
  }
}

void SceneObjectPlatformController::onEnabled() {
  const engine::Platform& device = engine::platform();
  // Mobile covers every phone, whatever its platform; other values must equal the platform's name.
  const bool isPhone = PlatformToDisableOn == PlatformType::Mobile && device.isPhone();
  if (isPhone || base::nameOf(PlatformToDisableOn) == device.name) object().setActive(false);
}

void AnimationStop() {
  const engine::Camera* camera = engine::Camera::main();
  if (!camera) return;
  for (engine::Animator* animator : engine::World::current().all<engine::Animator>()) {
    const glm::vec3 point = camera->worldToViewport(animator->transform().position());
    // Only the animator's position counts, not its extent: an object whose origin is outside the
    // view stops even if part of it is visible. A point behind the camera has a z of 0 or less.
    const bool isVisible = point.z > 0 && point.x >= 0 && point.x < 1 && point.y > 0 && point.y < 1;
    if (animator->enabled() != isVisible) animator->setEnabled(isVisible);
  }
}

}  // namespace game
