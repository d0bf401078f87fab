// Slides the card of the current quest in from the edge of the screen, and out again.
#pragma once

#include "engine/motion/curve.h"

namespace game {

class CardSlide {
 public:
  struct Motion {
    const engine::Curve& curve;
    float seconds;
  };

  CardSlide() = default;  // stays in its place
  explicit CardSlide(float outside) : outsideOffset_(outside), startOffset_(outside), offset_(outside) {}

  // Call in each frame. `isVisible`: nothing else hides the card; while it is hidden, it moves at once.
  void Advance(bool isIn, bool isVisible, const Motion& motion);
  float Offset() const { return offset_; }  // from its place
  bool IsIn() const { return isIn_; }       // in its place, or sliding there
  bool HasArrived() const { return isIn_ && offset_ == 0; }

 private:
  float outsideOffset_ = 0, startOffset_ = 0, offset_ = 0;
  bool isIn_ = false;
  float elapsedSeconds_ = 0;  // since it began to slide
  float hiddenSeconds_ = 0;
};

}  // namespace game
