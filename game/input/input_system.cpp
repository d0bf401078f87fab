/*
 * Turns touch positions into presses, clicks, drags and two-finger gestures on scene objects.
 * CreateTouch chooses the handlers for a finger; each later frame must run PreprocessTouches,
 * ProcessTouch and ReleaseTouches in that order, as a touch not processed in between counts as
 * lifted. Touch handlers are called through callHandlers, where the limits can stop them. A
 * handler may cancel input during its call, so state is cleared or marked before calling and
 * checked again afterwards. A released record stays in touches_ for reuse.
 */
#include "game/input/input_system.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <numbers>

#include "base/data/per_run.h"
#include "engine/device/input.h"
#include "engine/scene/frame_time.h"
#include "game/input/lets_clicks_pass.h"
#include "game/input/locks.h"

namespace game {

using engine::SceneObject;

static base::PerRun<InputSystem> currentSystem;
InputSystem& InputSystem::Instance() { return *currentSystem; }

InputSystem::InputSystem() = default;
InputSystem::~InputSystem() = default;

// ---- what can be touched ------------------------------------------------------------------------------------------

static bool isBelowAny(const InputLimits::Roots& roots, const SceneObject& object) {
  // Roots that no longer exist are skipped. An empty list matches nothing and so blocks every
  // object, whereas a null list restricts nothing.
  return std::any_of(roots.begin(), roots.end(), [&](const auto& root) { return root && object.isBelow(*root); });
}

bool InputSystem::CheckEnabledUI(const SceneObject* object) const {
  if (!object) return false;
  // The bypass comes first and overrides both lists. Otherwise an object must pass the hint list
  // and the screen list, where they are set.
  if (object->get<BypassForcedInputFlows>()) return true;
  const InputLimits::Roots* hinted = Limits.HintObjects();
  if (hinted && !isBelowAny(*hinted, *object)) return false;
  const InputLimits::Roots* onScreen = Limits.ScreenObjects();
  return !onScreen || isBelowAny(*onScreen, *object);
}

// Press is the fallback for any handler type without its own entry below, so a new type needs an
// entry or the filter is asked about the wrong role.
template <class Role>
constexpr InputRole kRole = InputRole::Press;
template <>
constexpr InputRole kRole<engine::IReleaseHandler> = InputRole::Release;
template <>
constexpr InputRole kRole<engine::IClickHandler> = InputRole::Click;
template <>
constexpr InputRole kRole<engine::IAntiClickHandler> = InputRole::AntiClick;
template <>
constexpr InputRole kRole<engine::IHoldHandler> = InputRole::Hold;
template <>
constexpr InputRole kRole<engine::IDragStartHandler> = InputRole::DragStart;
template <>
constexpr InputRole kRole<engine::IDragMoveHandler> = InputRole::DragMove;
template <>
constexpr InputRole kRole<engine::IDragStopHandler> = InputRole::DragStop;
template <>
constexpr InputRole kRole<engine::ITwistPinchHandler> = InputRole::TwistPinch;
template <>
constexpr InputRole kRole<engine::ITiltPeekHandler> = InputRole::TiltPeek;

// `target` by value, as the handler may change the variable it came from.
template <class Role>
static void callHandlers(const InputLimits& limits, const InputSystem::Object target, void (Role::*call)(PointerEvent&),
                         PointerEvent& event, const base::Event<PointerEvent&>* any = nullptr) {
  if (!target) return;
  if (limits.Filter && !target->get<BypassForcedInputFlows>() && !limits.Filter(kRole<Role>, *target)) return;
  engine::eachWithRole<Role>(*target, [&](Role& handler) {
    (handler.*call)(event);
    // Raised once for each handler on the object, after that handler has run; nothing is raised if
    // the filter refuses.
    if (any) any->raise(event);
  });
}

InputSystem::TouchData* InputSystem::find(int touchId) const {
  const auto found =
      std::find_if(touches_.begin(), touches_.end(), [touchId](const auto& t) { return t->id == touchId; });
  return found == touches_.end() ? nullptr : found->get();
}

// ---- a single touch -----------------------------------------------------------------------------------------------

constexpr double kReactionSeconds = 0.5;

void InputSystem::NoteScreenChange(bool hasOpenedByItself) {
  ForgetClick();
  // Minus infinity means that there is no wait. A screen that opened by itself at 10.0 seconds
  // blocks new touches until 10.5, so a tap meant for the old screen does not hit the new one.
  surprisedAt_ = hasOpenedByItself ? engine::frameTime().now : -INFINITY;
}

bool InputSystem::TakesTouches() const {
  return !InputDisablerSystem::IsDisabled() && engine::frameTime().now >= surprisedAt_ + kReactionSeconds;
}

void InputSystem::CreateTouch(int touchId, glm::vec2 position) {
  if (!TakesTouches()) return;
  TouchData* touch = find(touchId);
  // A known finger reuses its record. The list holds pointers, so records keep their addresses
  // when it grows, which the links between paired fingers depend on.
  if (!touch) touch = touches_.emplace_back(new TouchData{touchId}).get();
  touch->eventData.position = touch->eventData.pressPosition = position;
  touch->eventData.delta = {0, 0};
  touch->isIgnored = false;
  // A touch within half a second of the last click counts as repeated, which mayClick and the
  // handlers can use.
  touch->eventData.isRepeated = engine::frameTime().now < clickedAt_ + kReactionSeconds;
  AnyTouch.raise(touch->eventData);

  hits_.clear();
  engine::EventSystem::current().findHits(position, hits_);
  // Tries the objects in the order findHits gave them until createGesture reports that the search
  // can stop.
  for (size_t i = 0; i < hits_.size(); ++i) {
    touch->eventData.currentRaycast = hits_[i];
    if (createGesture(*touch, hits_[i].object)) return;
  }
  // The catch-all object is tried only if nothing has taken the drag. The touch is refused if that
  // fails too, unless a handler has cancelled it meanwhile.
  if (!touch->dragHandler && !createGesture(*touch, CatchAllObject) && !touch->isIgnored)
    Refused.raise(touch->eventData);
}

bool InputSystem::mayClick(const TouchData& touch, const Object& button) const {
  // Measures from the last click to this touch by the same rule that separates clicks from drags.
  // A quick second tap near the first may only click the same button, not one that has just
  // appeared there.
  const PointerEvent slip{.position = touch.eventData.position, .pressPosition = clickedPosition_};
  return !touch.eventData.isRepeated || !engine::isClick(slip) || button == clicked_;
}

// Returns true when the search through the hits should stop, which does not always mean that this
// object took the touch. A touch can take its drag handler and its button from different objects.
bool InputSystem::createGesture(TouchData& touch, Object object) {
  if (touch.isIgnored || !CheckEnabledUI(object.get())) return false;
  if (!touch.dragHandler && object->get<engine::IDragMoveHandler>()) {
    touch.dragHandler = object;
    for (const auto& other : touches_) {
      // Looks for another finger already dragging this object. The first such finger without a
      // partner forms a pair with this one; a third finger joins no gesture. Either way the new
      // finger gets no button and no drag start of its own.
      if (other.get() == &touch || other->dragHandler != object) continue;
      if (!other->otherFinger) createTwistPinch(*other, touch);
      return true;
    }
    callHandlers(Limits, object, &engine::IDragStartHandler::OnDragStarted, touch.eventData);
    // The handler may have cancelled the touch, which ends the search, or destroyed the object, in
    // which case the next hit is tried.
    if (touch.isIgnored || !object) return touch.isIgnored;
  }
  const auto* click = object->get<engine::IClickHandler>();
  if (click && !touch.buttonHandler && mayClick(touch, object)) {
    const bool letsDragPass = dynamic_cast<const engine::IAllowsDragInput*>(click);
    touch.buttonHandler = object;
    callHandlers(Limits, object, &engine::IPressHandler::OnPointerPressed, touch.eventData);
    // The press handler may have cancelled the button, so it is checked again. A button that
    // allows dragging lets the search go on to find a drag handler below it.
    if (touch.buttonHandler && !letsDragPass) return true;
  }
  // With a drag handler but no button, the search continues only if that handler lets clicks pass
  // to the objects below.
  return touch.dragHandler && (touch.buttonHandler || !touch.dragHandler->get<LetsClicksPass>());
}

void InputSystem::PreprocessTouches() {
  // Assumes that every finger has lifted; ProcessTouch then corrects this for those still down.
  for (const auto& touch : touches_) touch->released = true;
}

void InputSystem::ProcessTouch(int touchId, glm::vec2 position, bool released) {
  TouchData* touch = find(touchId);
  if (!touch) return;
  PointerEvent& event = touch->eventData;
  // An ignored touch does nothing until it begins anew, unless ContinueDrag has left it an object
  // to drag.
  if (touch->isIgnored) {
    Object& next = touch->pendingDragHandler;
    const bool isTaken = std::any_of(touches_.begin(), touches_.end(), [&](const auto& other) {
      return !other->isIgnored && other->dragHandler == next;
    });
    // The waiting object is dropped if the finger lifts or another active touch already drags it.
    if (released || isTaken) next = nullptr;
    if (!next) return;
    touch->dragHandler = std::exchange(next, nullptr);
    // The new drag starts from the current position, so movement made before the handover is not
    // counted.
    event.pressPosition = event.position = position;
    event.delta = {0, 0};
    touch->isIgnored = false;
    callHandlers(Limits, touch->dragHandler, &engine::IDragStartHandler::OnDragStarted, event);
  }
  AnyTouch.raise(event);
  event.delta = position - event.position;
  event.position = position;
  if (touch->otherFinger) {
    // Both fingers share one gesture, kept by the one with the larger id, so it is updated once a
    // frame and not twice.
    if (touch->id > touch->otherFinger->id) updateTwistPinch(*touch);
  } else {
    callHandlers(Limits, touch->dragHandler, &engine::IDragMoveHandler::OnDragMoved, event, &AnyDrag);
  }
  // The button is held while the finger stays within click distance. Once it moves too far the
  // button gets an anti-click, and moving back does not restore it.
  if (engine::isClick(event)) {
    callHandlers(Limits, touch->buttonHandler, &engine::IHoldHandler::OnPointerHeld, event);
  } else {
    releaseButton(*touch, ButtonEnd::AntiClick);
  }
  touch->released = released;
}

void InputSystem::releaseButton(TouchData& touch, ButtonEnd end) {
  // Cleared first, so that a handler that cancels input is not called twice.
  const Object button = std::exchange(touch.buttonHandler, nullptr);
  if (!button) return;
  if (end == ButtonEnd::Click) {
    const base::Hold answer = answers_.take();
    // Stays repeated only if the same button is clicked again. The click is recorded before its
    // handlers run, so changes they make to this record are not overwritten.
    touch.eventData.isRepeated &= button == clicked_;
    clicked_ = button;
    clickedPosition_ = touch.eventData.position;
    clickedAt_ = engine::frameTime().now;
    callHandlers(Limits, button, &engine::IClickHandler::OnPointerClicked, touch.eventData, &AnyClick);
  } else {
    callHandlers(Limits, button, &engine::IAntiClickHandler::OnAntiClick, touch.eventData);
  }
  // Follows both a click and an anti-click, so a handler can undo its pressed state here in either
  // case.
  callHandlers(Limits, button, &engine::IReleaseHandler::OnPointerReleased, touch.eventData);
}

void InputSystem::ReleaseTouch(TouchData& touch, bool ignoreUntilLifted) {
  if (touch.isIgnored || !touch.released) return;
  // Set before any handler is called, so a handler that cancels input cannot release this touch a
  // second time.
  if (ignoreUntilLifted) touch.isIgnored = true;
  // A button that may not be clicked still gets its anti-click and release.
  releaseButton(touch, mayClick(touch, touch.buttonHandler) ? ButtonEnd::Click : ButtonEnd::AntiClick);
  const Object dragged = std::exchange(touch.dragHandler, nullptr);
  if (TouchData* other = std::exchange(touch.otherFinger, nullptr)) {
    // Both links are cleared before the handlers run. The finger that stays goes back to a plain
    // drag, so the object gets no drag stop here.
    other->otherFinger = nullptr;
    releaseTwistPinch(touch, *other);
  } else {
    callHandlers(Limits, dragged, &engine::IDragStopHandler::OnDragStopped, touch.eventData);
  }
}

void InputSystem::ReleaseTouch(const PointerEvent* eventData, bool ignoreUntilLifted) {
  // Null selects every touch. Counting by index stays valid if a handler adds a touch, which could
  // invalidate iterators.
  for (size_t i = 0; i < touches_.size(); ++i) {
    if (!eventData || &touches_[i]->eventData == eventData) ReleaseTouch(*touches_[i], ignoreUntilLifted);
  }
}

void InputSystem::ReleaseTouches() { ReleaseTouch(nullptr, true); }

// ---- two touches --------------------------------------------------------------------------------------------------

static glm::vec2 angleAndDistance(const glm::vec2& from, const glm::vec2& to) {
  const glm::vec2 difference = to - from;
  // Packs the angle into x and the distance into y. The angle is measured from the vertical axis,
  // as x is passed first: a difference of (3, 4) gives about 0.64 radians and a distance of 5.
  return {std::atan2(difference.x, difference.y), glm::length(difference)};
}

void InputSystem::createTwistPinch(TouchData& first, TouchData& second) {
  first.otherFinger = &second;
  second.otherFinger = &first;
  // The finger with the larger id keeps the data of the shared gesture, whichever finger came
  // first.
  TouchData& larger = first.id > second.id ? first : second;
  TouchData& smaller = *larger.otherFinger;
  const auto begin = [](PointerEvent& event, const glm::vec2& position) {
    event.position = event.pressPosition = position;
    event.delta = {0, 0};
  };
  larger.isTwistPinching = true;
  begin(larger.twistPinch, angleAndDistance(smaller.eventData.position, larger.eventData.position));
  begin(larger.middle, (larger.eventData.position + smaller.eventData.position) * 0.5f);
  // The first finger's drag ends before the shared gesture begins, and its button can no longer be
  // clicked. The second finger has not started a drag, so it has none to stop.
  callHandlers(Limits, first.dragHandler, &engine::IDragStopHandler::OnDragStopped, first.eventData);
  callHandlers(Limits, first.dragHandler, &engine::ITiltPeekHandler::OnBeginTiltPeek, larger.middle, &AnyTiltPeek);
  releaseButton(first, ButtonEnd::AntiClick);
}

void InputSystem::updateTwistPinch(TouchData& larger) {
  if (!larger.isTwistPinching) return;
  constexpr float kPi = std::numbers::pi_v<float>;
  const auto move = [](PointerEvent& event, const glm::vec2& position) {
    // The change is the old position minus the new one, the opposite of the sign in ProcessTouch.
    event.delta = event.position - position;
    event.position = position;
  };
  const TouchData& smaller = *larger.otherFinger;
  const glm::vec2 middle = (larger.eventData.position + smaller.eventData.position) * 0.5f;
  // The raw angle jumps by a full turn at pi. If the last angle was 3.1 and the raw one is -3.1,
  // round(6.2 / 6.28) adds one turn and gives about 3.18, a small step.
  glm::vec2 twist = angleAndDistance(smaller.eventData.position, larger.eventData.position);
  // Keep the angle continuous over several turns.
  twist.x += 2 * kPi * std::round((larger.twistPinch.position.x - twist.x) / (2 * kPi));
  move(larger.twistPinch, twist);
  callHandlers(Limits, larger.dragHandler, &engine::ITwistPinchHandler::OnTwistPinch, larger.twistPinch,
               &AnyTwistPinch);
  if (!larger.isTwistPinching) return;  // the handler has ended the gesture
  move(larger.middle, middle);
  callHandlers(Limits, larger.dragHandler, &engine::ITiltPeekHandler::OnTiltPeek, larger.middle);
}

void InputSystem::releaseTwistPinch(TouchData& lifted, TouchData& staying) {
  TouchData& larger = lifted.id > staying.id ? lifted : staying;
  // Clears the flag as it reads it, so the end is reported once even if a handler cancels input.
  if (!std::exchange(larger.isTwistPinching, false)) return;
  // The remaining finger starts a new drag where it is now, so its movement during the gesture
  // does not count.
  staying.eventData.pressPosition = staying.eventData.position;
  staying.eventData.delta = {0, 0};
  callHandlers(Limits, staying.dragHandler, &engine::ITiltPeekHandler::OnEndTiltPeek, larger.middle);
  callHandlers(Limits, staying.dragHandler, &engine::IDragStartHandler::OnDragStarted, staying.eventData);
}

// ---- wheel and keys -----------------------------------------------------------------------------------------------

void InputSystem::ProcessMouseWheel(float mouseWheel) {
  const float amount = mouseWheel * 100;
  // Written as a negation so that NaN is also rejected, as any comparison with it is false.
  if (!(std::abs(amount) > 0.0001f)) return;
  const glm::vec2 position = engine::input().mouse().position;
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(position, hits);
  engine::IScrollHandler* handler = nullptr;
  for (const engine::Hit& hit : hits) {
    if (!hit.object) continue;
    // A blocked object also hides what lies under it, so the search ends and only the catch-all
    // object remains.
    if (!CheckEnabledUI(hit.object.get())) break;
    if ((handler = hit.object->get<engine::IScrollHandler>())) break;
  }
  // CheckEnabledUI is false for null, so the object is only used if there is one.
  if (!handler && CheckEnabledUI(CatchAllObject.get())) handler = CatchAllObject->get<engine::IScrollHandler>();
  if (handler) handler->OnScroll(position, amount);
}

void InputSystem::UpdateSelected() {
  SceneObject* selected = engine::EventSystem::current().selected();
  if (!CheckEnabledUI(selected)) return;
  engine::eachWithRole<engine::ISelectedHandler>(*selected,
                                                 [](engine::ISelectedHandler& role) { role.OnUpdateSelected(); });
}

// ---- for handlers -------------------------------------------------------------------------------------------------

void InputSystem::CancelInput() {
  // Marks all touches as lifted so that the release below applies to those still held. A pressed
  // button may be clicked by this; call CancelPotentialClicks first to prevent it.
  PreprocessTouches();
  ReleaseTouches();
}

void InputSystem::CancelPotentialClicks() {
  for (size_t i = 0; i < touches_.size(); ++i) releaseButton(*touches_[i], ButtonEnd::AntiClick);
}

void InputSystem::CancelPotentialClick(int touchId) {
  if (TouchData* touch = find(touchId)) releaseButton(*touch, ButtonEnd::AntiClick);
}

void InputSystem::ContinueDrag(const Object& object) {
  for (const auto& touch : touches_) {
    // Skips touches that drag nothing, as both handlers are then null. The object waits until its
    // touch has been released while the finger is still down; ProcessTouch then starts the new
    // drag. Only the first suitable touch is used.
    if (touch->isIgnored || touch->dragHandler == touch->pendingDragHandler) continue;
    touch->pendingDragHandler = object;
    return;
  }
}

}  // namespace game
