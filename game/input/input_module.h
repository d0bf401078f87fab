// Brings the fingers of each frame to the input system; without a touch screen, the mouse, the wheel and the zoom keys.
// There, the space key plays a second finger: its first press pins one where the mouse is, the next adds another under
// the mouse, the third lifts it.
#pragma once

#include <glm/vec2.hpp>

namespace game {

class InputModule {
 public:
  static void Install();  // for this run
  void Process();         // once a frame

 private:
  void processTouches();
  void processMouse();

  int fakeTouch_ = 0;  // 0: one finger; 1: the first is pinned; 2: two
  glm::vec2 prevPosition_{0}, offsetPosition_{0};
};

}  // namespace game
