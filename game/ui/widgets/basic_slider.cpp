/*
 * Turns a drag into a value from 0 to 1, and the value into a place for the handle. A drag only
 * sets `Value`; its `Changed` event leads to `place()`, so changes from other code move the handle
 * the same way. Both conversions work out `track()` anew and so follow a resize.
 */
#include "game/ui/widgets/basic_slider.h"

#include <algorithm>

#include "engine/scene/object.h"

namespace game {

// The handle may overlap each end by half its size.
BasicSlider::Track BasicSlider::track() const {
  const engine::Box box = object().need<engine::Rect>().box();
  // The comparison needs the two vertical directions to stay last in the enum.
  const int axis = dir >= Direction::T_TO_B ? 1 : 0;
  const float half = (handle ? handle->size()[axis] / 2 : 0) - extraHandlePadding;
  const Track forwards{axis, box.low[axis] - half, box.high[axis] + half};
  const bool isBackwards = dir == Direction::R_TO_L || dir == Direction::T_TO_B;
  return isBackwards ? Track{axis, forwards.to, forwards.from} : forwards;
}

float BasicSlider::ValueToPosition() const {
  const Track range = track();
  return range.from + (range.to - range.from) * std::clamp(Value.Value(), 0.0f, 1.0f);
}

float BasicSlider::PositionToValue(float position) const {
  const Track range = track();
  // A backwards track needs no special case: from 100 to 0, position 75 gives -25 / -100 = 0.25. A
  // track without length would divide by zero, so it gives 0.
  return range.to == range.from ? 0 : std::clamp((position - range.from) / (range.to - range.from), 0.0f, 1.0f);
}

void BasicSlider::place() {
  if (!handle || !started()) return;
  const engine::Box box = object().need<engine::Rect>().box();
  glm::vec2 middle = (box.low + box.high) * 0.5f;
  middle[track().axis] = ValueToPosition();
  handle->transform().setPosition(transform().toWorld(glm::vec3(middle, 0)));
}

void BasicSlider::onStarted() {
  listen(Value.Changed, [this] { place(); });
  place();
}

void BasicSlider::OnDragStarted(engine::PointerEvent& event) {
  touchStart_ = engine::screenToRect(object().need<engine::Rect>(), event.pressPosition).value_or(glm::vec2(0));
  startPosition_ = ValueToPosition();
}

void BasicSlider::OnDragMoved(engine::PointerEvent& event) {
  const auto now = engine::screenToRect(object().need<engine::Rect>(), event.position);
  // Measured from the start of the drag, not from the last move, so a finger that overshoots an
  // end must come back before the handle moves again.
  if (now) Value.SetValue(PositionToValue(startPosition_ + (*now - touchStart_)[track().axis]));
}

}  // namespace game
