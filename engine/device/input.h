// Touches, mouse and keys as seen by one frame. Positions are pixels of the drawing buffer from its bottom-left corner.
// The window posts the events; those of rehearsals use the same path.
#pragma once

#include <deque>
#include <glm/vec2.hpp>
#include <span>
#include <string>
#include <vector>

#include "base/tasks/clock.h"

namespace engine {

enum class TouchPhase { Began, Moved, Still, Ended, Cancelled };

struct Touch {
  int finger = 0;
  TouchPhase phase = TouchPhase::Began;
  glm::vec2 position{0};
};

enum class Key {
  Back,
  Enter,
  Tab,
  Space,
  Plus,
  Minus,
  Left,
  Right,
  Up,
  Down,
  Home,
  End,
  PageUp,
  PageDown,
  Backspace,
  Delete,
  Shift,
  Control,
  Alt,
  RightBracket,
  A,
  C,
  V,
  X,
  Z,
  Other,
};

struct InputEvent {
  enum class Kind {
    TouchDown,
    TouchMove,
    TouchUp,
    TouchCancel,
    MouseMove,
    MouseDown,
    MouseUp,
    MouseCancel,
    Wheel,
    KeyDown,
    KeyUp,
    Text,
    Compose
  };
  Kind kind;
  int number = 0;  // finger; button: 0 left, 1 right, 2 middle; Compose: cursor position
  glm::vec2 position{0};
  float wheel = 0;  // positive is up
  Key key = Key::Other;
  bool repeated = false;                             // a key that is held down
  bool shift = false, control = false, alt = false;  // KeyDown: modifiers held with it, filled in by Input
  std::string text = {};                             // Text: typed or pasted; Compose: not final yet
};

struct Mouse {
  glm::vec2 position{0};
  bool down[3] = {}, wentDown[3] = {}, wentUp[3] = {};
  bool cancelled = false;  // ended without being lifted: no click
  float wheel = 0;
};

class Input {
 public:
  void post(InputEvent event) {
    posted_.push_back(std::move(event));
    usedAt_ = base::steadyNow();
  }
  // Takes over the posted events. A touch that began and ended since the last frame ends in the next one.
  void nextFrame();
  void reset() { *this = {}; }

  std::span<const Touch> touches() const { return touches_; }  // in the order in which they went down
  const Mouse& mouse() const { return mouse_; }
  bool isTouched() const;                            // a finger or the left mouse button is down
  base::TimeSpan usedAt() const { return usedAt_; }  // when the last event was posted, else when the game began
  bool isDown(Key key) const { return down_[static_cast<size_t>(key)]; }
  bool wentDown(Key key) const { return wentDown_[static_cast<size_t>(key)]; }  // in this frame, ignoring key repeat
  std::span<const InputEvent> typing() const { return typing_; }  // keys, texts and compositions in their order
  void markHandled(Key key) { wentDown_[static_cast<size_t>(key)] = false; }  // handled: later code must ignore it

 private:
  bool take(const InputEvent& event);  // false: belongs to the next frame
  bool takeTouch(const InputEvent& event);
  void noteMouseUse() const;
  static constexpr size_t kKeys = static_cast<size_t>(Key::Other) + 1;

  std::deque<InputEvent> posted_;
  base::TimeSpan usedAt_ = base::steadyNow();
  std::vector<Touch> touches_;
  Mouse mouse_;
  bool down_[kKeys] = {}, wentDown_[kKeys] = {};
  std::vector<InputEvent> typing_;
};

Input& input();

}  // namespace engine
