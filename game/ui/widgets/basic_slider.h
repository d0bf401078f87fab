// A handle that is pulled along a track. It goes with the finger from where it is, however far from it the finger
// began.
#pragma once

#include "engine/ui/pointer/roles.h"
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
  float extraHandlePadding = 0;  // its own size counts for so much less at each end
  Direction dir = Direction::L_TO_R;
  Observable<float> Value{0.0f};  // 0 to 1

  // Where the middle of the handle belongs along the track, in its own space, and the way back.
  float ValueToPosition() const;
  float PositionToValue(float position) const;

  void OnDragStarted(engine::PointerEvent& event) override;
  void OnDragMoved(engine::PointerEvent& event) override;
  void OnDragStopped(engine::PointerEvent&) override {}
  void onStarted() override;
  void onResized() override { place(); }

 private:
  struct Track {  // in its own space, for the middle of the handle
    int axis;
    float from, to;
  };
  Track track() const;
  void place();
  float original_ = 0;
  glm::vec2 start_{0};
};

}  // namespace game

template <>
struct base::Names<game::BasicSlider::Direction> {
  using E = game::BasicSlider::Direction;
  static constexpr EnumName list[] = {
      {"L_TO_R", E::L_TO_R}, {"R_TO_L", E::R_TO_L}, {"T_TO_B", E::T_TO_B}, {"B_TO_T", E::B_TO_T}};
};
AUTHORED(BasicSlider, handle, extraHandlePadding, dir);
