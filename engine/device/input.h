// Fingers, mouse and keys as one frame sees them. Positions are pixels of the drawing buffer from its bottom-left
// corner. The window posts what happens; replayed fingers take the same way.
#pragma once

#include <deque>
#include <glm/vec2.hpp>
#include <span>
#include <string>
#include <vector>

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
  int number = 0;  // finger; button: 0 left, 1 right, 2 middle; Compose: where its cursor stands
  glm::vec2 position{0};
  float wheel = 0;  // up is positive
  Key key = Key::Other;
  bool repeated = false;                             // a key that is held down
  bool shift = false, control = false, alt = false;  // KeyDown: held with it; the input fills them in
  std::string text = {};                             // Text: typed or pasted; Compose: not final yet
};

struct Mouse {
  glm::vec2 position{0};
  bool down[3] = {}, wentDown[3] = {}, wentUp[3] = {};
  bool cancelled = false;  // went up unseen: no click
  float wheel = 0;
};

class Input {
 public:
  void post(InputEvent event) { waiting_.push_back(std::move(event)); }
  // Takes what has happened. A finger that went down and up since the last frame goes up in the next one.
  void nextFrame();
  void reset() { *this = {}; }

  std::span<const Touch> touches() const { return touches_; }  // in the order in which they went down
  const Mouse& mouse() const { return mouse_; }
  bool isDown(Key key) const { return down_[static_cast<size_t>(key)]; }
  bool wentDown(Key key) const { return wentDown_[static_cast<size_t>(key)]; }  // in this frame, not by repeating
  std::span<const InputEvent> typing() const { return typing_; }  // keys, texts and compositions in their order
  void answered(Key key) { wentDown_[static_cast<size_t>(key)] = false; }  // it means nothing to those who come later

 private:
  bool take(const InputEvent& event);  // false: belongs to the next frame
  void useMouse() const;
  static constexpr size_t kKeys = static_cast<size_t>(Key::Other) + 1;

  std::deque<InputEvent> waiting_;
  std::vector<Touch> touches_;
  Mouse mouse_;
  bool down_[kKeys] = {}, wentDown_[kKeys] = {};
  std::vector<InputEvent> typing_;
};

Input& input();

}  // namespace engine
