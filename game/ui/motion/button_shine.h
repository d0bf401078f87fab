// Light that slides over a button now and then, to say that something waits there.
#pragma once

#include "engine/motion/curve.h"
#include "engine/ui/rect.h"
#include "game/shell/bindable.h"

namespace game {

// Put it on the light itself; the light crosses its parent's rectangle.
class ButtonShine final : public engine::Component {
 public:
  float XPosPadding = 50;  // beyond both ends
  float Duration = 1, MinDelaySeconds = 0.5f, MaxDelaySeconds = 2;
  engine::Curve Curve = engine::Curve::linear();

  void onEnabled() override;
  void onDisabled() override { slide_.stop(); }

 private:
  static engine::Routine slide(engine::Ref<ButtonShine> self);
  void place(float share);
  engine::RoutineRef slide_;
};

}  // namespace game

AUTHORED(ButtonShine, XPosPadding, Duration, MinDelaySeconds, MaxDelaySeconds, Curve);
