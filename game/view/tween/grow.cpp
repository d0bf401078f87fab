/*
 * Makes scene objects appear and vanish by a short change of scale or alpha. Each motion goes to
 * QTween::Instance(), and the functions that remove an object also schedule its destruction after
 * the same number of seconds.
 */
#include "game/view/tween/grow.h"

#include "engine/draw/models_below.h"
#include "engine/scene/world.h"
#include "game/view/tween/tween.h"

namespace game {

void GrowIn(engine::SceneObject& object) {
  constexpr float kFirstScale = 0.2f, kSeconds = 0.15f;
  // Read before the scale is changed: this is the size to end at, so the object must have its full
  // size when this is called.
  const glm::vec3 size = object.transform().localScale();
  object.transform().setLocalScale(size * kFirstScale);
  QTween::Instance().ScaleTo(engine::Ref<engine::SceneObject>(&object), size, kSeconds, Ease::EaseOutBack);
}

void ShrinkAway(const engine::Ref<engine::SceneObject>& object) {
  constexpr float kSeconds = 0.1f;
  if (!object) return;
  QTween::Instance().ScaleTo(object, glm::vec3(0.01f), kSeconds, Ease::EaseInQuad);
  engine::destroyLater(object, kSeconds);
}

static constexpr float kFadeSeconds = 0.15f;

static void fade(const engine::Ref<engine::SceneObject>& colours, float from, float to) {
  const auto show = [colours](float now) { engine::setValue(*colours, "_Color", glm::vec4(1, 1, 1, now)); };
  // The motion shows its first value in a later frame; until then the old alpha would be seen.
  show(from);
  QTween::Instance().Number(colours, from, to, kFadeSeconds, Ease::Linear, show);
}

void FadeIn(engine::SceneObject& colours) { fade(engine::Ref<engine::SceneObject>(&colours), 0, 1); }

void FadeOut(const engine::Ref<engine::SceneObject>& colours) {
  if (!colours) return;
  fade(colours, 1, 0);
  engine::destroyLater(colours, kFadeSeconds);
}

}  // namespace game
