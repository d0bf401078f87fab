/*
 * Computes positions, rotations and scales from frame time or random speeds and writes them to the
 * component's own transform. A sine wave only advances its clock in the update; its value is
 * worked out on demand, by its own late update or by another wave that refers to it. Cycles and
 * shakes advance and write in the same update. Random choices are made at creation, start or
 * enabling, so that copies of one template differ.
 */
#include "game/view/animation/procedural_motion.h"

#include "base/data/random.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"

namespace game {

static float delta() { return engine::frameSeconds(); }

// Changes only the selected axes.
static void write(engine::Transform& transform, ControllerType type, const glm::vec3& value, const bool (&axes)[3]) {
  // Starts from the current value, so an axis that is not selected keeps what something else wrote
  // to it.
  const auto changed = [&](glm::vec3 now) {
    for (int axis = 0; axis < 3; ++axis) {
      if (axes[axis]) now[axis] = value[axis];
    }
    return now;
  };
  if (type == ControllerType::TRANSLATION) transform.setLocalPosition(changed(transform.localPosition()));
  if (type == ControllerType::ROTATION) transform.setLocalEuler(changed(transform.localEuler()));
  if (type == ControllerType::SCALE) transform.setLocalScale(changed(transform.localScale()));
}

// ---- waves ---------------------------------------------------------------------------------------------------------

void SineController::onEnabled() {
  for (int axis = 0; axis < 3; ++axis)
    waveSeconds_[axis] = base::random().between(MinMaxTimeOffsetSeconds.x, MinMaxTimeOffsetSeconds.y);
  for (int axis = 0; axis < 3; ++axis) frequencyLerp_[axis] = base::random().between(0.0f, 1.0f);
}

void SineController::onUpdate() {
  waveSeconds_ += delta();
  isOutdated_ = true;
}

// Computes at most once per update and otherwise returns the stored value. In a circle where A
// adds B and B adds A, asking A first gives B the bare sine of A, because that is stored before
// the references are followed.
glm::vec3 SineController::Value() {
  if (!std::exchange(isOutdated_, false)) return value_;  // also ends circular references
  // Limits of 2 and 6 give a middle of 4 and a height of 2.
  const float middle = (MinMaxValues.x + MinMaxValues.y) / 2, height = (MinMaxValues.y - MinMaxValues.x) / 2;
  for (int axis = 0; axis < 3; ++axis) {
    const float hertz = glm::mix(MinMaxFrequencyHz.x, MinMaxFrequencyHz.y, frequencyLerp_[axis]);
    // Dropping whole periods leaves the sine unchanged and keeps the time small enough for float
    // precision. At zero hertz there is no period to divide by, and the axis rests at the middle.
    if (hertz > 0) waveSeconds_[axis] = std::fmod(waveSeconds_[axis], 1 / hertz);
    value_[axis] = middle + height * std::sin(waveSeconds_[axis] * glm::two_pi<float>() * hertz);
  }
  // The order matters: the result is (own wave + added wave) * multiplied wave.
  if (AddReference) value_ += AddReference->Value();
  if (MulReference) value_ *= MulReference->Value();
  return value_;
}

void SineController::onLateUpdate() {
  if (controllerType != ControllerType::NONE) write(transform(), controllerType, Value(), {AxisX, AxisY, AxisZ});
}

// ---- cycles --------------------------------------------------------------------------------------------------------

void CycleController::onStarted() {
  cycleShare_ = base::random().between(MinStartPercent, MaxStartPercent);
  // The lower bound keeps the division in onUpdate() valid when both durations are left at zero.
  cycleSeconds_ = std::max(0.0001f, glm::mix(MinSpeedSeconds, MaxSpeedSeconds, base::random().between(0.0f, 1.0f)));
}

void CycleController::onUpdate() {
  cycleShare_ += delta() / cycleSeconds_;
  // Removes whole cycles even after a long frame: 2.3 becomes 0.3. An exact 2 becomes 1, the end
  // of a cycle, not 0.
  if (cycleShare_ > 1) cycleShare_ -= std::ceil(cycleShare_) - 1;
  const float progress = std::clamp(positionAt(cycleShare_), 0.0f, 1.0f);
  write(transform(), controllerType, StartValue + (StopValue - StartValue) * progress, {true, true, true});
}

// ---- coins, shaking, the end ---------------------------------------------------------------------------------------

void CoinRotator::onStarted() {
  // The upper bound is exclusive, so this draws 0, 1 or 2 axes.
  const int axes = base::random().between(0, 3);
  if (axes == 0) return setEnabled(false);
  const auto speed = [&] { return _rotationSpeed * base::random().between(-1.0f, 1.0f); };
  const bool spinsAroundX = base::random().between(0, 2) == 0;
  // Each axis draws its own speed, and a negative one spins it backwards.
  if (axes == 2 || spinsAroundX) spin_.x = speed();
  if (axes == 2 || !spinsAroundX) spin_.y = speed();
}

void CoinRotator::onUpdate() { transform().setLocalEuler(transform().localEuler() + glm::vec3(spin_, 0)); }

void ItemShake::onCreated() { phase_ = base::random().between(0.0f, 3.0f); }

void ItemShake::Reset(bool isShaking) {
  isShaking_ = isShaking;
  introShare_ = shakeSeconds_ = 0;
}

void ItemShake::onUpdate() {
  if (!isShaking_) return;
  // Fades the wiggle in: at the default speed of 7 it reaches full strength after 1/7 second.
  introShare_ = std::clamp(introShare_ + delta() * IntroSpeed, 0.0f, 1.0f);
  transform().setLocalEuler({0, 0, introShare_ * WiggleDegrees * std::sin(shakeSeconds_ * CurveRadians + phase_)});
  shakeSeconds_ += delta();
}

void SelfDestruct::onStarted() { engine::destroyLater(engine::Ref<engine::SceneObject>(object()), seconds); }
void SelfDestruct::onDisabled() {
  // Being disabled before the start does not destroy the object.
  if (started()) engine::destroy(engine::Ref<engine::SceneObject>(object()));
}

}  // namespace game
