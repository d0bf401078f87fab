/*
 * Animates the scale of objects that appear or disappear.
 */
#include "game/view/grow.h"

#include "engine/scene/world.h"
#include "game/view/tween/tween.h"

namespace game {

void GrowIn(engine::SceneObject& thing) {
  constexpr float kSmall = 0.2f, kSeconds = 0.15f;
  // The present scale is the goal, so set it before the call. Calling again during the growth
  // would make the smaller size final.
  const glm::vec3 size = thing.transform().localScale();
  thing.transform().setLocalScale(size * kSmall);
  QTween::Instance().ScaleTo(engine::Ref<engine::SceneObject>(&thing), size, kSeconds, Ease::EaseOutBack);
}

void ShrinkAway(const engine::Ref<engine::SceneObject>& thing) {
  constexpr float kSeconds = 0.1f;
  if (!thing) return;
  QTween::Instance().ScaleTo(thing, glm::vec3(0.01f), kSeconds, Ease::EaseInQuad);
  engine::destroyLater(thing, kSeconds);
}

}  // namespace game
