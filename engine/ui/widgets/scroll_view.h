#pragma once

#include "base/data/event.h"
#include "base/data/field_table.h"
#include "engine/scene/component.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "engine/ui/rect.h"

namespace engine {

// Moves its content with the finger, lets it glide on, and brings it back from beyond its ends. The movement is an
// offset from the place that the content's anchors give it.
class ScrollView : public Component,
                   public IDragStartHandler,
                   public IDragMoveHandler,
                   public IDragStopHandler,
                   public IScrollHandler {
 public:
  enum class Movement : uint8_t { Unrestricted, Elastic, Clamped };
  Ref<Rect> content, viewport;  // without a viewport, its own rectangle is used
  bool horizontal = false, vertical = true;
  Movement movement = Movement::Elastic;
  bool startsBelow = false;  // content that fits is at the bottom, as in a chat
  float slowing = 0.135f;    // how much of its speed is left after a second; 0: no gliding
  float wheelStep = 0.6f;    // units per scroll step of the mouse wheel
  base::Event<> moved;

  // 0 to 1 from the left and from below; 0 when everything fits.
  glm::vec2 position() const;
  void setPosition(const glm::vec2& position);
  void setPosition(int axis, float position);
  void centreOn(const SceneObject& target);  // something in its content, as far as its ends allow
  void stop() { speed_ = {0, 0}; }

  void OnDragStarted(PointerEvent& event) override;
  void OnDragMoved(PointerEvent& event) override;
  void OnDragStopped(PointerEvent& event) override;
  void OnScroll(glm::vec2 position, float scrollAmount) override;
  void onLateUpdate() override;
  void onDisabled() override;

 private:
  const Rect& window() const;
  Box contentBox() const;        // in the space of the window
  glm::vec2 overscroll() const;  // how far it would have to move back
  void move(const glm::vec2& offset);
  glm::vec2 grip_{0}, dragStart_{0}, speed_{0}, lastOffset_{0};
  bool isDragging_ = false;
};

}  // namespace engine

template <>
struct base::Names<engine::ScrollView::Movement> {
  using M = engine::ScrollView::Movement;
  static constexpr EnumName list[] = {
      {"Unrestricted", M::Unrestricted}, {"Elastic", M::Elastic}, {"Clamped", M::Clamped}};
};
CITY_FIELDS_OF(engine, ScrollView);
