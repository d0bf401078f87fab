/*
 * Reads the device once a frame and reports it to the input system as numbered touches, with the
 * mouse standing in for a finger when there is no touch screen. Both paths keep the same order:
 * create new touches, mark all as lifted, process those that are reported, then release the rest.
 */
#include "game/input/input_module.h"

#include <span>
#include <utility>

#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/widgets/text_field.h"
#include "game/input/input_system.h"

namespace game {

using engine::Key;
using engine::TouchPhase;

void InputModule::Install(InputSystem& system) {
  // The function owns the module and is mutable because Process changes its fields. The module
  // only refers to the system, which must outlive it.
  engine::EventSystem::current().setInputModule([module = InputModule(system)]() mutable { module.Process(); });
}

void InputModule::Process() {
  if (engine::input().isTouched()) system_.TouchedAt = engine::frameTime().now;
  const bool hasTouchScreen = engine::deviceFacts().touchScreen;
  // Compares with the last frame and stores the new state in one step. Touches from the previous
  // device would get no further reports, so they are cancelled.
  if (std::exchange(hadTouchScreen_, hasTouchScreen) != hasTouchScreen) cancelTouches();
  if (hasTouchScreen) {
    processTouches();
  } else {
    processMouse();
  }
  system_.UpdateSelected();
}

// Cancels all touches, so that nothing pressed is clicked.
void InputModule::cancelTouches() {
  // Must come first: CancelInput alone releases a pressed button as a click when one is allowed.
  system_.CancelPotentialClicks();
  system_.CancelInput();
}

void InputModule::processTouches() {
  const auto touches = engine::input().touches();
  // All new touches are created before any is processed, so two fingers that land in the same
  // frame can already form a pair.
  for (const engine::Touch& touch : touches) {
    if (touch.phase == TouchPhase::Began) system_.CreateTouch(touch.finger, touch.position);
  }
  system_.PreprocessTouches();
  for (const engine::Touch& touch : touches) {
    // The device has cancelled the touch, for a call or a gesture of its own, so it is not a tap.
    const bool wasCancelled = touch.phase == TouchPhase::Cancelled;
    if (wasCancelled) system_.CancelPotentialClick(touch.finger);
    system_.ProcessTouch(touch.finger, touch.position, wasCancelled || touch.phase == TouchPhase::Ended);
  }
  system_.ReleaseTouches();
}

void InputModule::processMouse() {
  const engine::Input& input = engine::input();
  const engine::Mouse& mouse = input.mouse();
  const bool isTyping = engine::wantsKeyboard();  // the keys are needed for typing
  if (!isTyping && input.wentDown(Key::Plus)) system_.ProcessMouseWheel(0.5f);
  if (!isTyping && input.wentDown(Key::Minus)) system_.ProcessMouseWheel(-0.5f);
  // Unlike the zoom keys, the wheel also works while the player is typing.
  system_.ProcessMouseWheel(mouse.wheel);

  const bool pinsFinger = PinsWithSpace && !isTyping && input.isDown(Key::Space);
  // Pressing or letting go of space changes which finger follows the mouse, so current touches end
  // instead of jumping.
  if (std::exchange(pinsFinger_, pinsFinger) != pinsFinger) {
    cancelTouches();
    pinnedFinger_ = mouse.position;
  }
  if (!mouse.down[0] && !mouse.wentUp[0]) return;
  // While space is held, finger 0 stays at the pin and finger 1 follows the mouse; otherwise
  // finger 0 follows it and finger 1 is unused.
  const std::pair<int, glm::vec2> fingers[] = {{0, pinsFinger ? pinnedFinger_ : mouse.position}, {1, mouse.position}};
  const std::span used(fingers, pinsFinger ? 2 : 1);
  if (mouse.wentDown[0]) {
    for (const auto& [finger, position] : used) system_.CreateTouch(finger, position);
  }
  if (mouse.cancelled) system_.CancelPotentialClicks();
  system_.PreprocessTouches();
  // Both fingers lift together when the button goes up.
  for (const auto& [finger, position] : used) system_.ProcessTouch(finger, position, mouse.wentUp[0]);
  system_.ReleaseTouches();
}

}  // namespace game
