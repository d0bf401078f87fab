/*
 * Turns the queue of posted events into a state that stays the same for one frame. `nextFrame`
 * first clears what lasts a single frame, then hands events to `take` in their order until one is
 * refused. That event and all behind it wait for the next frame, so a press and release that
 * arrive together are seen in two frames. Held keys, held buttons and unfinished touches carry
 * over.
 */
#include "engine/device/input.h"

#include <algorithm>

#include "engine/device/facts.h"

namespace engine {

using Kind = InputEvent::Kind;

Input& input() {
  static Input instance;
  return instance;
}

static bool hasEnded(const Touch& touch) {
  return touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Cancelled;
}

bool Input::isTouched() const { return mouse_.down[0] || !std::ranges::all_of(touches_, hasEnded); }

void Input::nextFrame() {
  // Ended touches stayed listed for one frame so that it could see them. They must go before new
  // events are taken, because `takeTouch` refuses a new touch while an ended one has the same
  // number.
  std::erase_if(touches_, hasEnded);
  for (Touch& touch : touches_) touch.phase = TouchPhase::Still;
  std::fill(std::begin(mouse_.wentDown), std::end(mouse_.wentDown), false);
  std::fill(std::begin(mouse_.wentUp), std::end(mouse_.wentUp), false);
  mouse_.wheel = 0;
  mouse_.cancelled = false;
  std::fill(std::begin(wentDown_), std::end(wentDown_), false);
  typing_.clear();
  while (!posted_.empty() && take(posted_.front())) posted_.pop_front();
}

// The input used last decides: some laptops have both.
void Input::noteMouseUse() const {
  // A touch that ended in this frame is still listed and also prevents the switch.
  if (touches_.empty()) deviceFacts().touchScreen = false;
}

// On non-Latin keyboards Ctrl+A also sends a letter, which would replace the selected text.
static bool isShortcut(const InputEvent& before) {
  return before.kind == Kind::KeyDown && before.key != Key::Control && before.control && !before.alt;
}

// If down, move and up of one finger arrive together, the first frame shows Began where it went
// down, and the move is refused. The next frame takes both the move and the up, and shows Ended at
// the last position.
bool Input::takeTouch(const InputEvent& event) {
  const auto touch =
      std::find_if(touches_.begin(), touches_.end(), [&](const Touch& t) { return t.finger == event.number; });
  const bool isKnown = touch != touches_.end();
  if (event.kind == Kind::TouchDown) {
    if (isKnown) return !hasEnded(*touch);  // the same number again: wait until the old touch has ended
    touches_.push_back({event.number, TouchPhase::Began, event.position});
    deviceFacts().touchScreen = true;
    return true;
  }
  // Events of an unknown or ended finger are dropped but count as taken; refusing them could block
  // the queue.
  if (!isKnown || hasEnded(*touch)) return true;
  if (touch->phase == TouchPhase::Began) return false;  // a tap counts where the finger went down
  touch->position = event.position;
  touch->phase = event.kind == Kind::TouchMove ? TouchPhase::Moved
                 : event.kind == Kind::TouchUp ? TouchPhase::Ended
                                               : TouchPhase::Cancelled;
  return true;
}

bool Input::take(const InputEvent& event) {
  // Computed for all kinds, though only mouse buttons use it. The clamp keeps the array index
  // valid.
  const size_t button = static_cast<size_t>(std::clamp(event.number, 0, 2));
  switch (event.kind) {
    case Kind::TouchDown:
    case Kind::TouchMove:
    case Kind::TouchUp:
    case Kind::TouchCancel:
      return takeTouch(event);
    case Kind::MouseMove:
      if (mouse_.wentDown[0] || mouse_.wentUp[0]) return false;  // a click counts where the button went down and up
      mouse_.position = event.position;
      return true;
    case Kind::MouseDown:
      // A button changes at most once per frame: two fast clicks in one batch take four frames,
      // down, up, down, up.
      if (mouse_.wentUp[button]) return false;
      noteMouseUse();
      mouse_.position = event.position;
      mouse_.down[button] = mouse_.wentDown[button] = true;
      return true;
    case Kind::MouseUp:
      if (mouse_.wentDown[button]) return false;
      mouse_.position = event.position;
      // A release counts only if the button was down, so the one that follows a cancel isn't
      // reported again.
      mouse_.wentUp[button] = mouse_.down[button];
      mouse_.down[button] = false;
      return true;
    case Kind::MouseCancel:
      if (!mouse_.down[button]) return true;
      if (mouse_.wentDown[button]) return false;
      // A cancel also sets `wentUp`, so code that looks for clicks must check `cancelled` too.
      mouse_.cancelled = mouse_.wentUp[button] = true;
      mouse_.down[button] = false;
      return true;
    case Kind::Wheel:
      noteMouseUse();
      mouse_.wheel += event.wheel;
      return true;
    case Kind::KeyDown:
      // Combined with |=, so that a repeat in the same frame doesn't erase the first press. Keys
      // don't wait for the next frame: after a quick tap `wentDown` is true while `isDown` is
      // already false.
      wentDown_[static_cast<size_t>(event.key)] |= !event.repeated;
      down_[static_cast<size_t>(event.key)] = true;
      typing_.push_back(event);
      // Taken at this point of the queue, so a Shift released later in the same frame still counts
      // for this key.
      typing_.back().shift = isDown(Key::Shift);
      typing_.back().control = isDown(Key::Control);
      typing_.back().alt = isDown(Key::Alt);
      return true;
    case Kind::KeyUp:
      down_[static_cast<size_t>(event.key)] = false;
      return true;
    case Kind::Text:
      if (typing_.empty() || !isShortcut(typing_.back())) typing_.push_back(event);
      return true;
    case Kind::Compose:
      typing_.push_back(event);
      return true;
  }
  return true;
}

}  // namespace engine
