/*
 * Turns a pointer's position into a number between `least` and `most` and shows it through
 * `filled` and `handle`. Presses, drag starts and drag moves all go through `slideTo`. Being
 * enabled, resized or given a changed field all lead to `updateHandle`, so there is one way in for
 * the pointer and one way to refresh the drawn parts.
 */
#pragma once

#include "base/data/event.h"
#include "base/data/field_table.h"
#include "engine/scene/watched.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/listener.h"

namespace engine {

// A value between two ends, drawn as a part that is filled and a handle. Tells only about real changes.
class Slider : public Component,
               public IPressHandler,
               public IClickHandler,
               public IDragStartHandler,
               public IDragMoveHandler,
               public RectFollower {
 public:
  enum class Direction : uint8_t { LeftToRight, RightToLeft, BottomToTop, TopToBottom };
  Watched<float> least{this}, most{this, 1};
  Watched<bool> whole{this};  // whole numbers only
  Ref<Rect> filled, handle;
  Listeners changed;  // with the value
  base::Event<float> moved;

  float value() const { return value_; }
  void set(float value);
  float share() const;  // 0 to 1
  bool backwards() const;
  Direction direction() const { return direction_; }
  void setDirection(Direction direction);

  void OnPointerPressed(PointerEvent& event) override { slideTo(event); }
  // Empty on purpose: the press has already moved the handle, so the click has nothing to add.
  void OnPointerClicked(PointerEvent&) override {}
  void OnDragStarted(PointerEvent& event) override { slideTo(event); }
  void OnDragMoved(PointerEvent& event) override { slideTo(event); }
  void onEnabled() override { updateHandle(); }
  void onResized() override { updateHandle(); }
  void onFieldChanged() override { updateHandle(); }

 private:
  // The field table needs this to reach private members such as `value_` and `direction_`.
  friend struct base::Fields<Slider>;
  void slideTo(const PointerEvent& event);
  void updateHandle();
  float value_ = 0;
  Direction direction_ = Direction::LeftToRight;
};

}  // namespace engine

// Pairs each direction with its text name. A new enumerator needs a row here too.
template <>
struct base::Names<engine::Slider::Direction> {
  using D = engine::Slider::Direction;
  static constexpr EnumName list[] = {{"LeftToRight", D::LeftToRight},
                                      {"RightToLeft", D::RightToLeft},
                                      {"BottomToTop", D::BottomToTop},
                                      {"TopToBottom", D::TopToBottom}};
};
CITY_FIELDS_OF(engine, Slider);
