#include "game/ui/motion/button_shine.h"

#include "base/data/random.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"

namespace game {

void ButtonShine::place(float share) {
  auto* rect = object().get<engine::Rect>();
  if (!rect) return;
  const engine::Rect* button = rect->above();
  const float end = (button ? button->size().x / 2 : 0) + XPosPadding;
  rect->setAnchored(glm::vec2(end * (2 * share - 1), rect->anchored().y));
}

void ButtonShine::onEnabled() {
  slide_.stop();
  slide_ = start(slide(this));
}

engine::Routine ButtonShine::slide(engine::Ref<ButtonShine> self) {
  self->place(0);
  while (self) {
    co_yield engine::Seconds{base::chance().between(self->MinDelaySeconds, self->MaxDelaySeconds)};
    for (float time = 0; self && time < self->Duration; time += static_cast<float>(engine::frameTime().delta)) {
      self->place(self->Curve.at(time / self->Duration));
      co_yield engine::NextFrame{};
    }
  }
}

}  // namespace game
