// A handle that is dragged along a track. It moves as far as the finger does, wherever on the track the touch began.
#pragma once

#include "engine/ui/pointer/pointer_handlers.h"
#include "engine/ui/rect.h"
#include "game/data/observable/observable.h"
#include "game/shell/bindable.h"

namespace game {

class BasicSlider final : public engine::Component,
                          public engine::IDragStartHandler,
                          public engine::IDragMoveHandler,
                          public engine::IDragStopHandler,
                          public engine::RectFollower {
 public:
  enum class Direction : int32_t { L_TO_R, R_TO_L, T_TO_B, B_TO_T };
  engine::Ref<engine::Rect> handle;
  float extraHandlePadding = 0;  // makes it overlap each end by this much less
  Direction dir = Direction::L_TO_R;
  Observable<float> Value{0.0f};  // 0 to 1

  // Converts a value to the position of the handle's centre along the track, in local space, and back.
  float ValueToPosition() const;
  float PositionToValue(float position) const;

  void OnDragStarted(engine::PointerEvent& event) override;
  void OnDragMoved(engine::PointerEvent& event) override;
  void OnDragStopped(engine::PointerEvent&) override {}
  void onStarted() override;
  void onResized() override { place(); }

 private:
  struct Track {  // in local space, for the centre of the handle
    int axis;
    float from, to;
  };
  Track track() const;
  void place();
  float startPosition_ = 0;
  glm::vec2 touchStart_{0};
};

}  // namespace game

template <>
struct base::Names<game::BasicSlider::Direction> {
  using E = game::BasicSlider::Direction;
  static constexpr EnumName list[] = {
      {"L_TO_R", E::L_TO_R}, {"R_TO_L", E::R_TO_L}, {"T_TO_B", E::T_TO_B}, {"B_TO_T", E::B_TO_T}};
};
AUTHORED(BasicSlider, handle, extraHandlePadding, dir);
