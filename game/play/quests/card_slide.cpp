/*
 * Moves the card's offset a step per frame from where it last turned towards its target, and sets
 * it there when time is up.
 */
#include "game/play/quests/card_slide.h"

#include <utility>

#include "engine/scene/frame_time.h"

namespace game {

void CardSlide::Advance(bool isIn, bool isVisible, const Motion& motion) {
  constexpr float kHideSeconds = 0.2f;  // until the last of the card is out of sight
  const auto frameSeconds = engine::frameSeconds();
  if (std::exchange(isIn_, isIn) != isIn) {
    elapsedSeconds_ = 0;
    // A card turned halfway starts from where it is: at 40 of 100, it goes back from 40.
    startOffset_ = offset_;
  }
  elapsedSeconds_ += frameSeconds;
  hiddenSeconds_ = isVisible ? 0 : hiddenSeconds_ + frameSeconds;
  const float target = isIn ? 0 : outsideOffset_;
  if (elapsedSeconds_ < motion.seconds && hiddenSeconds_ <= kHideSeconds) {
    offset_ = startOffset_ + (target - startOffset_) * motion.curve.at(elapsedSeconds_ / motion.seconds);
  } else {
    offset_ = startOffset_ = target;
  }
}

}  // namespace game
