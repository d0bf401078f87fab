// Pages side by side. A quick swipe turns one, a slow drag goes to the nearest. At rest only the one in the middle is
// seen, however wide the screen is; the next one comes out while the finger moves.
#pragma once

#include "base/data/event.h"
#include "engine/scene/object.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/pointer/roles.h"
#include "engine/ui/rect.h"
#include "game/shell/bindable.h"

namespace game {

class CustomScrollRect final : public engine::Component,
                               public engine::IDragStartHandler,
                               public engine::IDragMoveHandler,
                               public engine::IDragStopHandler {
 public:
  enum class FocusDirection : int32_t { Enter, Exit, Cancel, FromLeft, FromRight, FromBelow, FromAbove };
  enum class MovementRestriction : int32_t { Unrestricted, Elastic, Clamped };

  engine::Ref<engine::Rect> m_Content, m_Viewport;  // no viewport: its own rectangle
  bool m_Horizontal = true, m_Vertical = true;      // pages lie side by side, unless only the second holds
  MovementRestriction m_MovementRestriction = MovementRestriction::Clamped;
  float m_SwipeToNextDistance = 30, m_SwipeToNextTime = 0.3f;
  float m_FocusSpeed = 10;  // which part of the way it glides in a second

  int CurrentFocus = -1;                                             // -1: on the way
  int SnapWhenReady = -1;                                            // where it begins
  std::function<bool(const engine::SceneObject& page)> SnapToChild;  // or that says yes
  base::Event<int, FocusDirection> OnFocusTargetVisible;

  void SnapToFocusPoint(int page);
  void FocusOnPoint(int page);
  int GetNearestFocus(const glm::vec2& contentPlace) const;
  static float RubberDelta(float overStretching, float viewSize);

  void OnDragStarted(engine::PointerEvent& event) override;
  void OnDragMoved(engine::PointerEvent& event) override;
  void OnDragStopped(engine::PointerEvent& event) override;
  void onLateUpdate() override;
  void onDisabled() override;

 private:
  bool findPages();
  const engine::Rect& view() const { return m_Viewport ? *m_Viewport : *object().get<engine::Rect>(); }
  glm::vec2 beyond(const glm::vec2& by) const;  // how far it would have to come back
  void place(glm::vec2 place);
  void fade() const;

  std::vector<glm::vec2> points_;  // where the content is when a page is in the middle
  std::vector<engine::Ref<engine::OpacityGroup>> groups_;
  glm::vec2 grip_{0}, start_{0}, target_{0};
  double dragStart_ = 0;
  bool dragging_ = false, focusing_ = false;
};

}  // namespace game

template <>
struct base::Names<game::CustomScrollRect::MovementRestriction> {
  using E = game::CustomScrollRect::MovementRestriction;
  static constexpr EnumName list[] = {
      {"Unrestricted", E::Unrestricted}, {"Elastic", E::Elastic}, {"Clamped", E::Clamped}};
};
AUTHORED(CustomScrollRect, m_Content, m_Viewport, m_Horizontal, m_Vertical, m_MovementRestriction,
         m_SwipeToNextDistance, m_SwipeToNextTime, m_FocusSpeed);
