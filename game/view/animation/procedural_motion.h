// Components that move objects by a formula instead of a clip: they bob, sway, spin and shake.
#pragma once

#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

enum class ControllerType : int32_t { TRANSLATION, ROTATION, SCALE, NONE };  // NONE: only provides a value to others

// A sine wave on selected axes. Waves can be added and multiplied by reference.
class SineController final : public engine::Component {
 public:
  engine::Ref<SineController> AddReference, MulReference;
  ControllerType controllerType = ControllerType::NONE;
  glm::vec2 MinMaxValues{0}, MinMaxFrequencyHz{0}, MinMaxTimeOffsetSeconds{0};
  bool AxisX = false, AxisY = false, AxisZ = false;

  glm::vec3 Value();
  void onEnabled() override;
  void onUpdate() override;
  void onLateUpdate() override;

 private:
  glm::vec3 frequencyLerp_{0}, waveSeconds_{0}, value_{0};
  bool isOutdated_ = true;
};

// Moves between two values, repeatedly.
class CycleController : public engine::Component {
 public:
  ControllerType controllerType = ControllerType::ROTATION;
  glm::vec3 StartValue{0}, StopValue{0};
  float MinSpeedSeconds = 0, MaxSpeedSeconds = 0;  // duration of a cycle
  float MinStartPercent = 0, MaxStartPercent = 0;  // start position in the first cycle
  void onStarted() override;
  void onUpdate() override;

 protected:
  virtual float positionAt(float share) const = 0;

 private:
  float cycleShare_ = 0, cycleSeconds_ = 1;
};
class BounceController final : public CycleController {  // there and back, like a ball
  float positionAt(float share) const override { return 4 * share * (1 - share); }
};
class LinearController final : public CycleController {  // there, then jumps back
  float positionAt(float share) const override { return share; }
};

// Spins a coin around one axis, two axes, or none.
class CoinRotator final : public engine::Component {
 public:
  float _rotationSpeed = 0;  // maximum, in degrees per frame
  void onStarted() override;
  void onUpdate() override;

 private:
  glm::vec2 spin_{0};
};

// Wiggles to attract attention.
class ItemShake final : public engine::Component {
 public:
  float IntroSpeed = 7, CurveRadians = 10, WiggleDegrees = 12.5f;
  void Reset(bool isShaking);
  void onCreated() override;
  void onUpdate() override;

 private:
  float introShare_ = 0, shakeSeconds_ = 0, phase_ = 0;
  bool isShaking_ = false;
};

// Destroys its object after a time, or as soon as it is disabled.
class SelfDestruct final : public engine::Component {
 public:
  float seconds = 1;
  void onStarted() override;
  void onDisabled() override;
};

}  // namespace game

template <>
struct base::Names<game::ControllerType> {
  using E = game::ControllerType;
  static constexpr EnumName list[] = {
      {"TRANSLATION", E::TRANSLATION}, {"ROTATION", E::ROTATION}, {"SCALE", E::SCALE}, {"NONE", E::NONE}};
};
AUTHORED(SineController, AddReference, MulReference, controllerType, MinMaxValues, MinMaxFrequencyHz,
         MinMaxTimeOffsetSeconds, AxisX, AxisY, AxisZ);
AUTHORED(CycleController, controllerType, StartValue, StopValue, MinSpeedSeconds, MaxSpeedSeconds, MinStartPercent,
         MaxStartPercent);
BINDABLE(BounceController, CycleController);
BINDABLE(LinearController, CycleController);
AUTHORED(CoinRotator, _rotationSpeed);
AUTHORED(ItemShake, IntroSpeed, CurveRadians, WiggleDegrees, Reset);
AUTHORED(SelfDestruct, seconds);
