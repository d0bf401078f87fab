/*
 * Answers a touch with a short sway, or with a hop if a hop height is set, and then restores the
 * resting pose. Touch() starts the clock and turns updates on; onUpdate() turns them off when the
 * animation function returns false.
 */
#include "game/view/animation/sway.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"

namespace game {

void Sway::Touch(const glm::vec3& cameraDirection) {
  // A touch during the motion restarts it but keeps the stored pose; otherwise a leaning pose
  // would become the resting one.
  if (!touchedSeconds_) {
    restRotation_ = transform().rotation();
    restPosition_ = transform().localPosition();
  }
  cameraDirection_ = cameraDirection;
  touchedSeconds_ = 0;
  setUpdates(Updates::Update);
}

void Sway::onUpdate() {
  if (!touchedSeconds_) return;
  *touchedSeconds_ += engine::frameSeconds();
  if (hop > 0 ? animateHop(*touchedSeconds_) : animateSway(*touchedSeconds_)) return;
  touchedSeconds_.reset();
  transform().setRotation(restRotation_);
  transform().setLocalPosition(restPosition_);
  setUpdates(Updates::None);
}

bool Sway::animateSway(float seconds) {
  constexpr float kSeconds = 0.7f, kSwings = 1.5f, kMaxRadians = glm::radians(15.0f);
  // The sine first peaks at a share of 1/6, where the lean is 15 * 5/6 * 1.2 = 15 degrees.
  const float share = seconds / kSeconds;
  // The factor 1.2 makes the first swing reach the full angle.
  const float lean = kMaxRadians * (1 - share) * std::sin(share * kSwings * glm::two_pi<float>()) * 1.2f;
  transform().setRotation(glm::angleAxis(lean, cameraDirection_) * restRotation_);
  return share < 1;
}

// Looks at the player for a while after landing.
bool Sway::animateHop(float seconds) {
  constexpr float kHopSeconds = 0.35f, kTurnSeconds = 0.15f, kSeconds = 1.2f;
  const float flown = std::min(seconds / kHopSeconds, 1.0f);
  // A parabola that reaches the full hop height halfway, after 0.175 seconds, and stays at zero
  // after landing.
  transform().setLocalPosition(restPosition_ + glm::vec3(0, hop * 4 * flown * (1 - flown), 0));
  if (turns) {
    const glm::quat toPlayer = glm::angleAxis(std::atan2(-cameraDirection_.x, -cameraDirection_.z), glm::vec3(0, 1, 0));
    // Turns in during the first 0.15 seconds and back during the last: at 1.125 seconds the share
    // is 0.5.
    const float turnShare = std::clamp(std::min(seconds, kSeconds - seconds) / kTurnSeconds, 0.0f, 1.0f);
    transform().setRotation(glm::slerp(restRotation_, toPlayer, turnShare));
  }
  return seconds < kSeconds;
}

}  // namespace game
