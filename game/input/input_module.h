// Brings the fingers of each frame to the input system, or the mouse, the wheel and the zoom keys: whichever the player
// uses now.
#pragma once

#include <glm/vec2.hpp>

namespace game {

class InputModule {
 public:
  static void Install();  // for this run
  void Process();         // once a frame

  // For developers without a touch screen: while space is down, a click has a second finger where the mouse was then.
  static inline bool PinsWithSpace = false;

 private:
  void processTouches();
  void processMouse();
  static void letGo();

  bool byTouch_ = false, pins_ = false;
  glm::vec2 pinned_{0};
};

}  // namespace game
