/*
 * Plays touch reactions as routines that advance one step per frame and finish by writing the
 * exact end state. The object is tested again after each wait, because it may have been destroyed
 * in the meantime.
 */
#include "game/view/animation/reactions.h"

#include "engine/draw/models_below.h"
#include "engine/scene/frame_time.h"

namespace game {

using engine::SceneObject;

// The vector's last component is the strength.
static void flash(SceneObject& object, float strength) {
  setValue(object, "_FlashProperties", glm::vec4(1, 1, 1, strength));
}

engine::Routine FlashReact(engine::Ref<SceneObject> object, float duration, float strength) {
  if (!object) co_return;
  flash(*object, strength);
  co_yield engine::NextFrame{};
  // A duration of zero skips the loop, and with it the division by the duration.
  for (float elapsedSeconds = 0; object && elapsedSeconds < duration;) {
    elapsedSeconds += engine::frameSeconds();
    flash(*object, strength * std::max(1 - elapsedSeconds / duration, 0.0f));
    co_yield engine::NextFrame{};
  }
  if (object) flash(*object, 0);
}

engine::Routine ScaleAndFlashReact(engine::Ref<SceneObject> object, float duration, float scaleMult) {
  if (!object) co_return;
  // The scale found at the start is the one returned to. A scale of 2 with a factor of 1.25 jumps
  // to 2.5, and is 2.25 halfway through.
  const glm::vec3 from = object->transform().localScale() * scaleMult, to = object->transform().localScale();
  object->transform().setLocalScale(from);
  flash(*object, 1);
  co_yield engine::NextFrame{};
  for (float elapsedSeconds = 0; object && elapsedSeconds < duration;) {
    elapsedSeconds += engine::frameSeconds();
    const float share = std::min(elapsedSeconds / duration, 1.0f);
    flash(*object, 1 - share);
    object->transform().setLocalScale(from + (to - from) * share);
    co_yield engine::NextFrame{};
  }
  if (!object) co_return;
  flash(*object, 0);
  object->transform().setLocalScale(to);
}

}  // namespace game
