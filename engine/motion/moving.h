// Anything that is updated in the motion phase of a frame: animators, clips, particles.
#pragma once

#include "engine/scene/active.h"

namespace engine {

class Moving {
 public:
  Moving() = default;
  Moving(const Moving&) = delete;
  virtual ~Moving() { stopMoving(); }
  virtual void move(float seconds) = 0;  // game time

 protected:
  void startMoving();  // call in `onEnabled`
  void stopMoving();   // call in `onDisabled`

 private:
  friend ActiveList<Moving>;
  int activeIndex_ = -1;
};

void moveAll(float seconds);  // each guarded, in the order in which they began

}  // namespace engine
