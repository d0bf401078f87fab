/*
 * Scrolls by changing the anchored position of the content, in the space of the window. Drags, the
 * wheel and code all go through move(), and overscroll() tells how far the content has to go back
 * to respect its ends. While a drag lasts, onLateUpdate measures the speed; afterwards it uses
 * that speed to glide, or pulls the content back. The private helpers expect content to exist, so
 * their callers check it first.
 */
#include "engine/ui/widgets/scroll_view.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/app.h"

namespace engine {

const Rect& ScrollView::window() const { return viewport ? *viewport : object().getOrAdd<Rect>(); }

// Two opposite corners are enough; min and max put them in order even if the content is flipped.
Box ScrollView::contentBox() const {
  const Transform& space = window().transform();
  const auto corners = content->corners();
  const glm::vec3 a = space.toLocal(corners[0]), b = space.toLocal(corners[2]);
  return {glm::min(a, b), glm::max(a, b)};
}

// The result is the offset to add. With a window from 0 to 100, content from 10 to 150 leaves a
// gap at the low end and gives -10; content from 0 to 60 fits and gives 40 vertically, which puts
// it on top.
glm::vec2 ScrollView::overscroll() const {
  const Box view = window().box(), inner = contentBox();
  glm::vec2 out{0};
  for (int axis = 0; axis < 2; ++axis) {
    const float room = view.size()[axis] - inner.size()[axis];
    // What fits stays at the beginning: on top, or where lines begin.
    if (room >= 0 && axis && startsBelow)
      out[axis] = view.low[axis] - inner.low[axis];
    else if (room >= 0)
      out[axis] = axis || interfaceMirrored() ? view.high[axis] - inner.high[axis] : view.low.x - inner.low.x;
    else if (inner.low[axis] > view.low[axis])
      out[axis] = view.low[axis] - inner.low[axis];
    else if (inner.high[axis] < view.high[axis])
      out[axis] = view.high[axis] - inner.high[axis];
  }
  if (!horizontal) out.x = 0;
  if (!vertical) out.y = 0;
  return out;
}

// Drops the part along a locked axis, and raises `moved` only if something is left.
void ScrollView::move(const glm::vec2& offset) {
  const glm::vec2 allowed{horizontal ? offset.x : 0, vertical ? offset.y : 0};
  if (allowed == glm::vec2(0)) return;
  content->setAnchored(glm::vec2(content->anchored()) + allowed);
  moved.raise();
}

glm::vec2 ScrollView::position() const {
  if (!content) return {0, 0};
  const Box view = window().box(), inner = contentBox();
  // What does not fit in the window. With a window from 0 to 100 and content from -50 to 150, 100
  // units are hidden and 50 of them lie below, so the position is 0.5.
  const glm::vec2 hidden = glm::max(inner.size() - view.size(), glm::vec2(0));
  const glm::vec2 below = view.low - inner.low;
  return {hidden.x > 0 ? below.x / hidden.x : 0, hidden.y > 0 ? below.y / hidden.y : 0};
}

void ScrollView::setPosition(const glm::vec2& position) {
  if (!content) return;
  const Box view = window().box(), inner = contentBox();
  const glm::vec2 hidden = glm::max(inner.size() - view.size(), glm::vec2(0));
  stop();
  // The reverse of position(): in the same example, 0 moves the content by 50 to its lower end,
  // and 1 by 50 - 100 = -50 to its upper end.
  move(view.low - inner.low - hidden * position);
  // Content that fits was just aligned with the lower edge; this puts it where startsBelow wants
  // it.
  if (hidden.y <= 0) move({0, overscroll().y});
}

void ScrollView::setPosition(int axis, float position) {
  glm::vec2 now = this->position();
  now[axis] = position;
  setPosition(now);
}

void ScrollView::centreOn(const SceneObject& target) {
  if (!content) return;
  const Box view = window().box();
  stop();
  move((view.low + view.high) * 0.5f - glm::vec2(window().transform().toLocal(target.transform().position())));
  if (movement != Movement::Unrestricted) move(overscroll());
}

void ScrollView::OnDragStarted(PointerEvent& event) {
  const auto point = content ? screenToRect(window(), event.position) : std::nullopt;
  if (!point || !active()) return;
  isDragging_ = true;
  grip_ = *point;
  dragStart_ = lastOffset_ = content->anchored();
  stop();
}

void ScrollView::OnDragMoved(PointerEvent& event) {
  const auto point = isDragging_ && content ? screenToRect(window(), event.position) : std::nullopt;
  if (!point) return;
  // Measured from the start of the drag and not from the last event, so the correction made below
  // for the last event does not add up.
  move(dragStart_ + *point - grip_ - glm::vec2(content->anchored()));
  if (movement == Movement::Unrestricted) return;
  const glm::vec2 overshoot = overscroll(), view = window().size();
  glm::vec2 correction = overshoot;
  if (movement == Movement::Elastic) {
    // Beyond the ends, it follows the finger less and less.
    for (int axis = 0; axis < 2; ++axis) {
      // Pulled 100 units beyond the end of a 400 unit window, the content stays (1 - 1 / 1.1375) *
      // 400, about 48 units, beyond it. However far the finger goes, this stays below the window's
      // size.
      const float pulled = std::abs(overshoot[axis]), room = std::max(view[axis], 1.0f);
      correction[axis] -=
          std::copysign((1 - 1 / (pulled * 0.55f / room + 1)) * room, overshoot[axis]) * (pulled > 0 ? 1.0f : 0.0f);
    }
  }
  move(correction);
}

// The speed is kept, and onLateUpdate glides on with it.
void ScrollView::OnDragStopped(PointerEvent&) { isDragging_ = false; }

void ScrollView::OnScroll(glm::vec2, float scrollAmount) {
  if (!content || !active()) return;
  stop();
  const float step = -scrollAmount * wheelStep;
  // The wheel moves the content vertically where that is allowed, and sideways only in lists that
  // are not vertical.
  move(vertical ? glm::vec2(0, step) : glm::vec2(-step, 0));
  if (movement != Movement::Unrestricted) move(overscroll());
}

void ScrollView::onLateUpdate() {
  const auto seconds = static_cast<float>(frameTime().realDelta);
  if (!content || seconds <= 0) return;
  if (isDragging_) {
    // The speed it will glide on with: smoothed, so a finger that rests before it lifts stops the list.
    const glm::vec2 now = content->anchored(), speed = (now - lastOffset_) / seconds;
    // At 60 frames a second, a quarter of the difference is taken over per frame. The limit of 1
    // keeps long frames from overshooting.
    speed_ += (speed - speed_) * std::min(1.0f, seconds * 15);
    lastOffset_ = now;
    return;
  }
  const glm::vec2 overshoot = movement == Movement::Unrestricted ? glm::vec2(0) : overscroll();
  for (int axis = 0; axis < 2; ++axis) {
    glm::vec2 step{0};
    if (std::abs(overshoot[axis]) > 0.01f) {
      speed_[axis] = 0;
      // At 60 frames a second, about 18% of the way back per frame; the exponential keeps the pace
      // the same at other rates. The last half unit is done at once, as the curve alone would
      // never arrive.
      step[axis] = std::abs(overshoot[axis]) < 0.5f ? overshoot[axis] : overshoot[axis] * (1 - std::exp(-seconds * 12));
    } else if (speed_[axis] != 0) {
      // The power makes the slowing independent of the frame rate: with 0.135, about 37% is left
      // after half a second. Below 4 units a second the glide ends.
      speed_[axis] *= std::pow(slowing, seconds);
      if (std::abs(speed_[axis]) < 4 || slowing <= 0) speed_[axis] = 0;
      step[axis] = speed_[axis] * seconds;
    }
    move(step);
    if (movement == Movement::Clamped) move(overscroll());
  }
}

// A drag cut off here neither continues nor glides on when the view is enabled again.
void ScrollView::onDisabled() {
  isDragging_ = false;
  stop();
}

}  // namespace engine

CITY_TABLE_OF(engine, ScrollView, field<&T::content>("content"), field<&T::viewport>("viewport"),
              field<&T::horizontal>("horizontal"), field<&T::vertical>("vertical"),
              field<&T::startsBelow>("startsBelow"), field<&T::movement>("movement"), field<&T::slowing>("slowing"),
              field<&T::wheelStep>("wheelStep"));
