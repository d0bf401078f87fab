/*
 * Rewinds and stops a clip at its end, waits, then starts it again and hides its object; a second
 * component hides the children of a disabled object.
 */
#include "game/ui/widgets/hiding.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"

namespace game {

void SelfDisableOnComplete::onUpdate() {
  if (!ReferenceAnim) return;
  const double now = engine::frameTime().now;
  if (ReferenceAnim->normalizedTime() >= 0.999f) {
    ReferenceAnim->setNormalizedTime(0);
    ReferenceAnim->stop();
    endedAt_ = now;
  }
  // Even a wait of 0 lasts until a later update, as `now` equals `endedAt_` at first.
  if (endedAt_ < 0 || now <= endedAt_ + WaitforSec) return;
  endedAt_ = -1;
  ReferenceAnim->play(AnimName);
  object().setActive(false);
}

void DisableChildrenWhenDisabled::onDisabled() {
  for (size_t i = 0; i < object().children().size(); ++i) object().children()[i]->setActive(false);
}

}  // namespace game
