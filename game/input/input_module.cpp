#include "game/input/input_module.h"

#include <span>
#include <utility>

#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/ui/widgets/text_field.h"
#include "game/input/input_system.h"

namespace game {

using engine::Key;
using engine::TouchPhase;

void InputModule::Install() {
  engine::EventSystem::current().setInputModule([module = InputModule()]() mutable { module.Process(); });
}

void InputModule::Process() {
  const bool hasTouchScreen = engine::deviceFacts().touchScreen;
  if (std::exchange(hadTouchScreen_, hasTouchScreen) != hasTouchScreen) cancelTouches();
  if (hasTouchScreen) {
    processTouches();
  } else {
    processMouse();
  }
  InputSystem::Instance().UpdateSelected();
}

// Cancels all touches, so that nothing pressed is clicked.
void InputModule::cancelTouches() {
  InputSystem::Instance().CancelPotentialClicks();
  InputSystem::Instance().CancelInput();
}

void InputModule::processTouches() {
  InputSystem& system = InputSystem::Instance();
  const auto touches = engine::input().touches();
  for (const engine::Touch& touch : touches) {
    if (touch.phase == TouchPhase::Began) system.CreateTouch(touch.finger, touch.position);
  }
  system.PreprocessTouches();
  for (const engine::Touch& touch : touches) {
    // The device has cancelled the touch, for a call or a gesture of its own, so it is not a tap.
    const bool wasCancelled = touch.phase == TouchPhase::Cancelled;
    if (wasCancelled) system.CancelPotentialClick(touch.finger);
    system.ProcessTouch(touch.finger, touch.position, wasCancelled || touch.phase == TouchPhase::Ended);
  }
  system.ReleaseTouches();
}

void InputModule::processMouse() {
  InputSystem& system = InputSystem::Instance();
  const engine::Input& input = engine::input();
  const engine::Mouse& mouse = input.mouse();
  const bool isTyping = engine::wantsKeyboard();  // the keys are needed for typing
  if (!isTyping && input.wentDown(Key::Plus)) system.ProcessMouseWheel(0.5f);
  if (!isTyping && input.wentDown(Key::Minus)) system.ProcessMouseWheel(-0.5f);
  system.ProcessMouseWheel(mouse.wheel);

  const bool pinsFinger = PinsWithSpace && !isTyping && input.isDown(Key::Space);
  if (std::exchange(pinsFinger_, pinsFinger) != pinsFinger) {
    cancelTouches();
    pinnedFinger_ = mouse.position;
  }
  if (!mouse.down[0] && !mouse.wentUp[0]) return;
  const std::pair<int, glm::vec2> fingers[] = {{0, pinsFinger ? pinnedFinger_ : mouse.position}, {1, mouse.position}};
  const std::span used(fingers, pinsFinger ? 2 : 1);
  if (mouse.wentDown[0]) {
    for (const auto& [finger, position] : used) system.CreateTouch(finger, position);
  }
  if (mouse.cancelled) system.CancelPotentialClicks();
  system.PreprocessTouches();
  for (const auto& [finger, position] : used) system.ProcessTouch(finger, position, mouse.wentUp[0]);
  system.ReleaseTouches();
}

}  // namespace game
