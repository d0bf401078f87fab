// Passes each frame's touches, or the mouse, the wheel and the zoom keys, to the input system: whichever the player is
// using.
#pragma once

#include <glm/vec2.hpp>

namespace game {

class InputSystem;

class InputModule {
 public:
  static void Install(InputSystem& system);  // for the current run of the game
  void Process();                            // once a frame

  // For developers without a touch screen: holding space pins a second touch at the mouse position, used with the next
  // click.
  static inline bool PinsWithSpace = false;

 private:
  explicit InputModule(InputSystem& system) : system_(system) {}
  void processTouches();
  void processMouse();
  void cancelTouches();

  InputSystem& system_;
  bool hadTouchScreen_ = false, pinsFinger_ = false;
  glm::vec2 pinnedFinger_{0};
};

}  // namespace game
