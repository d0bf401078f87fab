/*
 * Slides a light across its parent in an endless routine: a random pause, then one pass along the
 * curve. Enabling starts the routine and disabling stops it.
 */
#include "game/ui/motion/button_shine.h"

#include "base/data/random.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"

namespace game {

// By its anchors: the button may get its width only later, and the light must wait outside.
void ButtonShine::place(float share) {
  auto* rect = object().get<engine::Rect>();
  if (!rect) return;
  const float height = rect->anchored().y;
  rect->setAnchorMin({share, rect->anchorMin().y});
  rect->setAnchorMax({share, rect->anchorMax().y});
  // With a padding of 50 the offset is -50 at share 0, none in the middle and 50 at share 1.
  rect->setAnchored(glm::vec2(XPosPadding * (2 * share - 1), height));
}

void ButtonShine::onEnabled() {
  slide_.stop();
  slide_ = start(slide(this));
}

engine::Routine ButtonShine::slide(engine::Ref<ButtonShine> self) {
  self->place(0);
  // The component may vanish during a pause, so the reference is tested again after each one.
  while (self) {
    co_yield engine::Seconds{base::random().between(self->MinDelaySeconds, self->MaxDelaySeconds)};
    for (float time = 0; self && time < self->Duration; time += engine::frameSeconds()) {
      self->place(self->Curve.at(time / self->Duration));
      co_yield engine::NextFrame{};
    }
  }
}

}  // namespace game
