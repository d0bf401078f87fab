// Components that remove or reduce parts of templates on weak devices. The authored values are applied when the object
// is created.
#pragma once

#include "engine/motion/particles.h"
#include "game/performance/performance_system.h"

namespace game {

class PerformanceControllerBase : public engine::Component {
 public:
  bool UseDefaultDpl = true;  // use the level at the start, not the current one

 protected:
  std::optional<DevicePerformanceLevel> GetDpl() const;  // null without a session
};

// Each includes the levels below it.
enum class ParticlePerfLevel : int32_t { NA, LowDevice, MediumDevice, HighDevice };

class ParticlePerformanceController final : public PerformanceControllerBase {
 public:
  bool _doNotOptimize = false;
  ParticlePerfLevel _disableOn = ParticlePerfLevel::NA, _optimizeOn = ParticlePerfLevel::NA;
  float _emissionRateScalerOverride = 0, _maxParticlesScalerOverride = 0;  // 0: the device's default
  void UpdateSettings(engine::ParticleSystem& particles, const engine::ParticleBudget& allowed);
  void onCreated() override;
  void onUpdate() override;

 private:
  bool isDisabled_ = false;
};

class ComponentPerformanceController final : public PerformanceControllerBase {
 public:
  DevicePerformanceLevel MinDpl = DevicePerformanceLevel::DPL_Lowest, MaxDpl = DevicePerformanceLevel::DPL_High;
  std::vector<engine::Ref<engine::Component>> components;
  void onStarted() override;
};

class SceneObjectPerformanceController final : public PerformanceControllerBase {
 public:
  DevicePerformanceLevel MinDpl = DevicePerformanceLevel::DPL_Lowest, MaxDpl = DevicePerformanceLevel::DPL_High;
  std::vector<engine::Ref<engine::SceneObject>> Targets;  // empty: its own object
  void onStarted() override;
};

// Deactivates its object on certain platforms.
class SceneObjectPlatformController final : public engine::Component {
 public:
  enum class PlatformType : int32_t { iOS, Android, Web, Mobile, AndroidNotKindle };
  PlatformType PlatformToDisableOn = PlatformType::iOS;
  void onEnabled() override;
};

// Stops animators that are out of sight.
void AnimationStop();

}  // namespace game

template <>
struct base::Names<game::SceneObjectPlatformController::PlatformType> {
  using E = game::SceneObjectPlatformController::PlatformType;
  static constexpr EnumName list[] = {{"iOS", E::iOS},
                                      {"Android", E::Android},
                                      {"Web", E::Web},
                                      {"Mobile", E::Mobile},
                                      {"AndroidNotKindle", E::AndroidNotKindle}};
};
template <>
struct base::Names<game::ParticlePerfLevel> {
  using enum game::ParticlePerfLevel;
  static constexpr EnumName list[] = {
      {"NA", NA}, {"LowDevice", LowDevice}, {"MediumDevice", MediumDevice}, {"HighDevice", HighDevice}};
};
AUTHORED(PerformanceControllerBase, UseDefaultDpl);
BINDABLE(ParticlePerformanceController, PerformanceControllerBase, _doNotOptimize, _disableOn, _optimizeOn,
         _emissionRateScalerOverride, _maxParticlesScalerOverride);
BINDABLE(ComponentPerformanceController, PerformanceControllerBase, MinDpl, MaxDpl, components);
BINDABLE(SceneObjectPerformanceController, PerformanceControllerBase, MinDpl, MaxDpl, Targets);
AUTHORED(SceneObjectPlatformController, PlatformToDisableOn);
