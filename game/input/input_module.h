// Passes each frame's touches, or the mouse, the wheel and the zoom keys, to the input system: whichever the player is
// using.
#pragma once

#include <glm/vec2.hpp>

namespace game {

class InputModule {
 public:
  static void Install();  // for the current run of the game
  void Process();         // once a frame

  // For developers without a touch screen: holding space pins a second touch at the mouse position, used with the next
  // click.
  static inline bool PinsWithSpace = false;

 private:
  void processTouches();
  void processMouse();
  static void cancelTouches();

  bool hadTouchScreen_ = false, pinsFinger_ = false;
  glm::vec2 pinnedFinger_{0};
};

}  // namespace game
