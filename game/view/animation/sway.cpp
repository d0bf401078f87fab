#include "game/view/animation/sway.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"

namespace game {

void Sway::Touch(const glm::vec3& ahead) {
  if (elapsedSeconds_ < 0) {
    restRotation_ = transform().rotation();
    restPosition_ = transform().localPosition();
  }
  ahead_ = ahead;
  elapsedSeconds_ = 0;
  setUpdates(Updates::Update);
}

void Sway::onUpdate() {
  elapsedSeconds_ += engine::frameSeconds();
  if (hop > 0) {
    leap();
  } else {
    sway();
  }
  if (elapsedSeconds_ >= 0) return;
  transform().setRotation(restRotation_);
  transform().setLocalPosition(restPosition_);
  setUpdates(Updates::None);
}

void Sway::sway() {
  constexpr float kSeconds = 0.7f, kSwings = 1.5f, kMaxRadians = 15 * 0.01745329f;
  const float share = elapsedSeconds_ / kSeconds;
  // The factor 1.2 makes the first swing reach the full angle.
  const float lean = kMaxRadians * (1 - share) * std::sin(share * kSwings * 6.2832f) * 1.2f;
  transform().setRotation(glm::angleAxis(lean, ahead_) * restRotation_);
  if (share >= 1) elapsedSeconds_ = -1;
}

// Looks at the player for a while after landing.
void Sway::leap() {
  constexpr float kLeapSeconds = 0.35f, kTurnSeconds = 0.15f, kSeconds = 1.2f;
  const float flown = std::min(elapsedSeconds_ / kLeapSeconds, 1.0f);
  transform().setLocalPosition(restPosition_ + glm::vec3(0, hop * 4 * flown * (1 - flown), 0));
  if (turns) {
    const glm::quat toPlayer = glm::angleAxis(std::atan2(-ahead_.x, -ahead_.z), glm::vec3(0, 1, 0));
    const float turnShare =
        std::clamp(std::min(elapsedSeconds_, kSeconds - elapsedSeconds_) / kTurnSeconds, 0.0f, 1.0f);
    transform().setRotation(glm::slerp(restRotation_, toPlayer, turnShare));
  }
  if (elapsedSeconds_ >= kSeconds) elapsedSeconds_ = -1;
}

}  // namespace game
