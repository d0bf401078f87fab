#include "game/play/quests/card_slide.h"

#include <utility>

#include "engine/scene/frame_time.h"

namespace game {

void CardSlide::Advance(bool isIn, bool isVisible, const Motion& motion) {
  constexpr float kHideSeconds = 0.2f;  // until the last of the card is out of sight
  const auto frameSeconds = static_cast<float>(engine::frameTime().delta);
  if (std::exchange(isIn_, isIn) != isIn) {
    seconds_ = 0;
    start_ = offset_;
  }
  seconds_ += frameSeconds;
  hiddenSeconds_ = isVisible ? 0 : hiddenSeconds_ + frameSeconds;
  const float target = isIn ? 0 : outside_;
  if (seconds_ < motion.seconds && hiddenSeconds_ <= kHideSeconds) {
    offset_ = start_ + (target - start_) * motion.curve.at(seconds_ / motion.seconds);
  } else {
    offset_ = start_ = target;
  }
}

}  // namespace game
