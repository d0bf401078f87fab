#include "game/input/input_module.h"

#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "game/input/input_system.h"

namespace game {

using engine::Key;
using engine::TouchPhase;

void InputModule::Install() {
  engine::EventSystem::current().setInputModule([module = InputModule()]() mutable { module.Process(); });
}

void InputModule::Process() {
  if (engine::deviceFacts().touchScreen) {
    processTouches();
  } else {
    processMouse();
  }
  InputSystem::Instance().UpdateSelected();
}

void InputModule::processTouches() {
  InputSystem& system = InputSystem::Instance();
  const auto touches = engine::input().touches();
  for (const engine::Touch& touch : touches) {
    if (touch.phase == TouchPhase::Began) system.CreateTouch(touch.finger, touch.position);
  }
  system.PreprocessTouches();
  for (const engine::Touch& touch : touches) {
    // The device took the finger away, for a call or a gesture of its own: the player has not tapped.
    const bool cancelled = touch.phase == TouchPhase::Cancelled;
    if (cancelled) system.CancelPotentialClick(touch.finger);
    system.ProcessTouch(touch.finger, touch.position, cancelled || touch.phase == TouchPhase::Ended);
  }
  system.ReleaseTouches();
}

void InputModule::processMouse() {
  InputSystem& system = InputSystem::Instance();
  const engine::Input& input = engine::input();
  const engine::Mouse& mouse = input.mouse();
  if (input.wentDown(Key::Space)) {
    fakeTouch_ = (fakeTouch_ + 1) % 3;
    if (fakeTouch_ == 1) prevPosition_ = mouse.position + offsetPosition_;
    if (fakeTouch_ == 2) system.CreateTouch(1, mouse.position);
    if (fakeTouch_ == 0) offsetPosition_ = prevPosition_ - mouse.position;
  }
  if (input.wentDown(Key::Plus)) system.ProcessMouseWheel(0.5f);
  if (input.wentDown(Key::Minus)) system.ProcessMouseWheel(-0.5f);
  if (input.isDown(Key::Space) || fakeTouch_ == 1) return;

  system.ProcessMouseWheel(mouse.wheel);
  if (!mouse.down[0] && !mouse.wentUp[0]) return;
  if (mouse.wentDown[0]) {
    offsetPosition_ = {0, 0};
    system.CreateTouch(0, mouse.position);
  }
  system.PreprocessTouches();
  if (fakeTouch_ == 2) {
    system.ProcessTouch(0, prevPosition_ + offsetPosition_, false);
    system.ProcessTouch(1, mouse.position, false);
  } else {
    system.ProcessTouch(0, mouse.position + offsetPosition_, mouse.wentUp[0]);
  }
  system.ReleaseTouches();
}

}  // namespace game
