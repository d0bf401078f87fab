// Pages side by side. A quick swipe or a step of the mouse wheel turns one page, a slow drag goes to the nearest. At
// rest the middle page and its neighbours are visible, however wide the screen is; further ones appear during a drag.
#pragma once

#include "base/data/event.h"
#include "engine/scene/object.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "engine/ui/rect.h"
#include "game/shell/bindable.h"

namespace game {

class CustomScrollRect final : public engine::Component,
                               public engine::IDragStartHandler,
                               public engine::IDragMoveHandler,
                               public engine::IDragStopHandler,
                               public engine::IScrollHandler {
 public:
  enum class FocusDirection : int32_t { Enter, Exit, Cancel, FromLeft, FromRight, FromBelow, FromAbove };
  enum class MovementRestriction : int32_t { Unrestricted, Elastic, Clamped };

  engine::Ref<engine::Rect> m_Content, m_Viewport;  // m_Viewport null: its own rectangle
  bool m_Horizontal = true, m_Vertical = true;      // pages are side by side unless only the second is set
  MovementRestriction m_MovementRestriction = MovementRestriction::Clamped;
  float m_SwipeToNextDistance = 30, m_SwipeToNextTime = 0.3f;
  float m_FocusSpeed = 10;    // share of the remaining way per second
  int visibleNeighbours = 1;  // on each side of the middle page

  int CurrentFocus = -1;                                             // -1: moving
  int SnapWhenReady = -1;                                            // the first page to show
  std::function<bool(const engine::SceneObject& page)> SnapToChild;  // or the first page for which this is true
  base::Event<int, FocusDirection> OnFocusTargetVisible;

  void SnapToFocusPoint(int page);
  void FocusOnPoint(int page);
  int GetNearestFocus(const glm::vec2& contentPlace) const;
  static float RubberDelta(float overStretching, float viewSize);

  void OnDragStarted(engine::PointerEvent& event) override;
  void OnDragMoved(engine::PointerEvent& event) override;
  void OnDragStopped(engine::PointerEvent& event) override;
  void OnScroll(glm::vec2 position, float scrollAmount) override;
  void onLateUpdate() override;
  void onDisabled() override;

 private:
  bool findPages();
  const engine::Rect& view() const { return m_Viewport ? *m_Viewport : *object().get<engine::Rect>(); }
  glm::vec2 overshootCorrection(const glm::vec2& by) const;  // the correction needed after moving `by`
  void place(glm::vec2 position);
  void fade() const;

  std::vector<glm::vec2> pagePositions_;  // the content's place for each page in the middle
  std::vector<engine::Ref<engine::OpacityGroup>> pageOpacity_;
  glm::vec2 pressPosition_{0}, contentStart_{0}, target_{0};
  double dragStartedAt_ = 0;
  float wheelSteps_ = 0;  // a touchpad sends parts of a step
  bool isDragging_ = false, isFocusing_ = false;
};

}  // namespace game

template <>
struct base::Names<game::CustomScrollRect::MovementRestriction> {
  using E = game::CustomScrollRect::MovementRestriction;
  static constexpr EnumName list[] = {
      {"Unrestricted", E::Unrestricted}, {"Elastic", E::Elastic}, {"Clamped", E::Clamped}};
};
AUTHORED(CustomScrollRect, m_Content, m_Viewport, m_Horizontal, m_Vertical, m_MovementRestriction,
         m_SwipeToNextDistance, m_SwipeToNextTime, m_FocusSpeed, visibleNeighbours);
