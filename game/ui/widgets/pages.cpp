/*
 * Moves a content so that one of its pages comes to rest in the middle. The places of the pages
 * are measured in the first late update in which the content has a size; until then no page can be
 * chosen. A released drag, a wheel step or FocusOnPoint sets target_, and onLateUpdate glides
 * there, while a drag moves the content directly. CurrentFocus is -1 from the start of a glide to
 * another page until its arrival is announced.
 */
#include "game/ui/widgets/pages.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/ui/layout_groups.h"

namespace game {

using Direction = CustomScrollRect::FocusDirection;

// The further the pull, the less of it gets through, and the result stays below viewSize. In a
// view of 1000, a pull of 100 gives about 52 and one of 1000 about 355.
float CustomScrollRect::RubberDelta(float overStretching, float viewSize) {
  return (1 - 1 / (std::abs(overStretching) * 0.55f / viewSize + 1)) * viewSize * std::copysign(1.0f, overStretching);
}

// Needs the size of the content.
bool CustomScrollRect::findPages() {
  // Places are not measured again, so the pages, their active state and the cell size must be
  // final by then.
  if (!pagePositions_.empty()) return true;
  if (!m_Content || m_Content->size() == glm::vec2(0)) return false;
  const auto* grid = m_Content->object().get<engine::GridLayout>();
  const glm::vec2 cell = grid ? grid->cellSize : glm::vec2(0), size = m_Content->size();
  for (const engine::SceneObject* page : m_Content->object().children()) {
    if (!page->activeSelf() || !page->get<engine::Rect>()) continue;
    // Counts the pages taken so far, so an inactive one leaves no gap. Three cells of 200 in a
    // content 600 wide give 200, 0 and -200 with a readingDirection of 1.
    const float middle = static_cast<float>(pagePositions_.size()) + 0.5f;
    pagePositions_.push_back(m_Horizontal ? glm::vec2(engine::readingDirection() * (size.x / 2 - middle * cell.x), 0)
                                          : glm::vec2(0, size.y / 2 - middle * cell.y));
    pageOpacity_.emplace_back(page->get<engine::OpacityGroup>());
    if (SnapWhenReady < 0 && SnapToChild && SnapToChild(*page))
      SnapWhenReady = static_cast<int>(pagePositions_.size()) - 1;
  }
  SnapToFocusPoint(SnapWhenReady);
  return !pagePositions_.empty();
}

int CustomScrollRect::GetNearestFocus(const glm::vec2& contentPlace) const {
  size_t nearest = 0;
  for (size_t i = 1; i < pagePositions_.size(); ++i) {
    const auto squaredDistance = [&](size_t index) {
      return glm::dot(pagePositions_[index] - contentPlace, pagePositions_[index] - contentPlace);
    };
    if (squaredDistance(i) < squaredDistance(nearest)) nearest = i;
  }
  return static_cast<int>(nearest);
}

void CustomScrollRect::fade() const {
  constexpr float kOpaqueShare = 0.7f;  // the outermost visible page stays opaque for this share of the way to the next
  const float distance = pagePositions_.size() > 1 ? glm::distance(pagePositions_[0], pagePositions_[1]) : 0;
  const float spacing = distance > 0 ? distance : 1;  // without a grid, all pages are in the same place
  for (size_t i = 0; i < pageOpacity_.size(); ++i) {
    if (!pageOpacity_[i]) continue;
    const float away = glm::distance(pagePositions_[i], glm::vec2(m_Content->anchored())) / spacing;
    // With one visible neighbour, a page 1.7 spacings away is still opaque, (2 - 1.7) / 0.3 = 1;
    // at 1.85 it is half faded, at 2 gone.
    pageOpacity_[i]->alpha =
        std::clamp((1 + static_cast<float>(visibleNeighbours) - away) / (1 - kOpaqueShare), 0.0f, 1.0f);
    pageOpacity_[i]->takesTouches = pageOpacity_[i]->alpha > 0;
  }
}

void CustomScrollRect::SnapToFocusPoint(int page) {
  if (page < 0 || page >= static_cast<int>(pagePositions_.size())) return;
  isFocusing_ = false;
  place(pagePositions_[static_cast<size_t>(page)]);
  CurrentFocus = page;
  OnFocusTargetVisible.raise(page, Direction::Enter);
}

void CustomScrollRect::FocusOnPoint(int page) {
  if (page < 0 || page >= static_cast<int>(pagePositions_.size())) return;
  OnFocusTargetVisible.raise(CurrentFocus, Direction::Exit);
  CurrentFocus = -1;
  target_ = pagePositions_[static_cast<size_t>(page)];
  isFocusing_ = true;
}

void CustomScrollRect::place(glm::vec2 position) {
  const glm::vec2 now = m_Content->anchored();
  if (!m_Horizontal) position.x = now.x;
  if (!m_Vertical) position.y = now.y;
  if (position != now) m_Content->setAnchored(position);
  // Runs even if nothing has moved, so that a first snap to the present place still sets the
  // opacities.
  fade();
}

glm::vec2 CustomScrollRect::overshootCorrection(const glm::vec2& by) const {
  if (m_MovementRestriction == MovementRestriction::Unrestricted) return {0, 0};
  const engine::Rect& window = view();
  const engine::Box room = window.box();
  const auto corners = m_Content->corners();
  glm::vec2 low = glm::vec2(window.transform().toLocal(corners[0])),
            high = glm::vec2(window.transform().toLocal(corners[2]));
  glm::vec2 correction(0);
  for (int axis = 0; axis < 2; ++axis) {
    const float excess = room.size()[axis] - (high[axis] - low[axis]);
    if (excess > 0) {  // a small content counts as filling the view, placed by its pivot
      low[axis] -= excess * m_Content->pivot()[axis];
      high[axis] += excess * (1 - m_Content->pivot()[axis]);
    }
    // A correction is due once an edge of the content would come inside the view. With a view from
    // 0 to 100 and content from -50 to 150, a move of 70 puts the low edge at 20, so the
    // correction is -20.
    const float before = room.low[axis] - low[axis] - by[axis], after = room.high[axis] - high[axis] - by[axis];
    if (before < -0.001f) correction[axis] = before;
    if (after > 0.001f && (axis == 1 || correction[axis] == 0)) correction[axis] = after;
  }
  return correction;
}

void CustomScrollRect::OnDragStarted(engine::PointerEvent& event) {
  const auto position = engine::screenToRect(view(), event.position);
  if (event.button != engine::PointerEvent::Button::Primary || !active() || !m_Content || !position) return;
  isFocusing_ = false;
  pressPosition_ = *position;
  contentStart_ = m_Content->anchored();
  dragStartedAt_ = engine::frameTime().realNow;
  isDragging_ = true;
  OnFocusTargetVisible.raise(CurrentFocus, Direction::Exit);
}

void CustomScrollRect::OnDragMoved(engine::PointerEvent& event) {
  const auto position = engine::screenToRect(view(), event.position);
  if (!isDragging_ || !position) return;
  // Counts from the start of the drag and not from the last event, so corrections do not add up.
  glm::vec2 to = contentStart_ + *position - pressPosition_;
  const glm::vec2 correction = overshootCorrection(to - glm::vec2(m_Content->anchored()));
  to += correction;
  for (int axis = 0; axis < 2 && m_MovementRestriction == MovementRestriction::Elastic; ++axis) {
    // The place is at the edge by now and the correction points back inside, so subtracting lets a
    // part out again: 100 too far in a view of 1000 ends about 52 beyond the edge.
    if (correction[axis] != 0) to[axis] -= RubberDelta(correction[axis], view().size()[axis]);
  }
  place(to);
}

void CustomScrollRect::OnDragStopped(engine::PointerEvent& event) {
  if (event.button != engine::PointerEvent::Button::Primary || !std::exchange(isDragging_, false) ||
      pagePositions_.empty())
    return;
  const glm::vec2 now = m_Content->anchored();
  const float movement =
      m_Horizontal ? engine::readingDirection() * (contentStart_.x - now.x) : now.y - contentStart_.y;
  // A swipe counts from the page where the drag began and turns one page. With the defaults, 40
  // units in 0.2 s are a swipe; 40 in 0.5 s are a slow drag.
  const bool isSwipe =
      engine::frameTime().realNow - dragStartedAt_ <= m_SwipeToNextTime && std::abs(movement) > m_SwipeToNextDistance;
  const int page = isSwipe ? std::clamp(GetNearestFocus(contentStart_) + (movement > 0 ? 1 : -1), 0,
                                        static_cast<int>(pagePositions_.size()) - 1)
                           : GetNearestFocus(now);
  // Back to the same page: CurrentFocus stays set, so onLateUpdate glides without announcing an
  // arrival.
  if (page == CurrentFocus) {
    OnFocusTargetVisible.raise(page, Direction::Cancel);
  } else {
    CurrentFocus = -1;
  }
  target_ = pagePositions_[static_cast<size_t>(page)];
  isFocusing_ = true;
}

void CustomScrollRect::OnScroll(glm::vec2, float scrollAmount) {
  constexpr float kWheelStep = 100;
  if (!active() || isDragging_ || pagePositions_.empty()) return;
  // Parts of a step add up across calls: three of -40 make 1.2, which turns one page and keeps
  // 0.2.
  wheelSteps_ -= scrollAmount / kWheelStep;
  const float wholeSteps = std::trunc(wheelSteps_);
  wheelSteps_ -= wholeSteps;
  // During a glide, steps count from its target, so two quick ones go two pages on.
  const int before = GetNearestFocus(isFocusing_ ? target_ : glm::vec2(m_Content->anchored()));
  const int page = std::clamp(before + static_cast<int>(wholeSteps), 0, static_cast<int>(pagePositions_.size()) - 1);
  if (page != before) FocusOnPoint(page);
}

// A touch may continue unnoticed; it must not leave the pages half turned.
void CustomScrollRect::onDisabled() {
  if (!std::exchange(isDragging_, false) || pagePositions_.empty() || !m_Content) return;
  CurrentFocus = -1;
  target_ = pagePositions_[static_cast<size_t>(GetNearestFocus(m_Content->anchored()))];
  isFocusing_ = true;
}

void CustomScrollRect::onLateUpdate() {
  if (!findPages() || isDragging_ || !isFocusing_) return;
  const glm::vec2 from = m_Content->anchored();
  // Capped at 1 so that a long frame does not overshoot: at speed 10, 0.05 s covers half of the
  // way and 0.2 s all of it.
  glm::vec2 to = glm::mix(from, target_, std::min(m_FocusSpeed * engine::frameSeconds(), 1.0f));
  const float left = glm::length(to - target_);
  if (CurrentFocus < 0 && left < view().size().x) {
    CurrentFocus = GetNearestFocus(target_);
    OnFocusTargetVisible.raise(CurrentFocus, m_Horizontal
                                                 ? (to.x < target_.x ? Direction::FromLeft : Direction::FromRight)
                                             : to.y < target_.y ? Direction::FromBelow
                                                                : Direction::FromAbove);
  }
  // Shares of the rest would never quite arrive, so the last half unit is jumped.
  if (left < 0.5f) {
    to = target_;
    isFocusing_ = false;
  }
  place(to);
}

}  // namespace game
