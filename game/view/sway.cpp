/*
 * Touch starts a swing that fades out, and onUpdate turns the object each frame until it is over;
 * ticking is on only meanwhile.
 */
#include "game/view/sway.h"

#include <cmath>

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"

namespace game {

void Sway::Touch(const glm::vec3& ahead) {
  // A touch in mid-swing keeps the old rest; otherwise the leaning pose would become the new one.
  if (time_ < 0) rest_ = transform().rotation();
  ahead_ = ahead;
  time_ = 0;
  tick(true, false);
}

void Sway::onUpdate() {
  constexpr float kSeconds = 0.4f, kRadians = 8 * 0.01745329f;
  time_ += static_cast<float>(engine::frameTime().delta);
  const float share = std::min(1.0f, time_ / kSeconds);
  // After 0.1 seconds the share is 0.25 and the sine 1, so it leans 0.75 * 1.3 * 8, about 7.8
  // degrees.
  const float lean = kRadians * (1 - share) * std::sin(share * 6.2832f) * 1.3f;  // scaled so that the first swing
                                                                                 // reaches the full angle
  transform().setRotation(glm::angleAxis(lean, ahead_) * rest_);
  if (share < 1) return;
  transform().setRotation(rest_);
  time_ = -1;
  tick(false, false);
}

}  // namespace game
