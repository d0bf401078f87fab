/*
 * Drives a short scale animation from a table of keyed sizes. Begin and Welcome fetch or add the
 * component and set its clock to zero; onUpdate then advances the clock, samples the curve and
 * hands the size to CombinedScale under the Touch cause. A negative clock means idle.
 */
#include "game/view/life/bounce.h"

#include <span>

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "game/view/animation/reactions.h"
#include "game/view/buildings/combined_scale.h"

namespace game {

namespace {
struct Key {
  float time, size;
};
constexpr Key kTouchCurve[] = {{0, 1}, {0.07f, 0.9f}, {0.17f, 1.08f}, {0.34f, 1}};
constexpr Key kWelcomeCurve[] = {{0, 1.25f}, {0.15f, 1}};

float sizeAt(std::span<const Key> keys, float time) {
  for (size_t i = 1; i < keys.size(); ++i) {
    const Key &from = keys[i - 1], &to = keys[i];
    if (time >= to.time) continue;
    const float share = (time - from.time) / (to.time - from.time);
    // Smoothstep easing, flat at both keys: 0.035 s into the touch curve the share is 0.5, which
    // gives 0.95.
    return from.size + (to.size - from.size) * share * share * (3 - 2 * share);
  }
  // Past the last key. Both curves end at 1, so there is no jump.
  return 1;
}
}  // namespace

void Bounce::Begin(engine::SceneObject& object) {
  auto& bounce = object.getOrAdd<Bounce>();
  // A touch during a touch bounce does restart it from zero.
  if (bounce.elapsedSeconds_ >= 0 && bounce.isWelcome_) return;  // the running animation is answer enough
  bounce.elapsedSeconds_ = 0;
  bounce.isWelcome_ = false;
}

void Bounce::Welcome(engine::SceneObject& object) {
  auto& bounce = object.getOrAdd<Bounce>();
  bounce.elapsedSeconds_ = 0;
  bounce.isWelcome_ = true;
  // Applied at once, so the object needn't wait for the next update to take its first size.
  CombinedScale::Set(object, CombinedScale::Cause::Touch, glm::vec3(kWelcomeCurve[0].size));
  object.start(FlashReact(&object, std::rbegin(kWelcomeCurve)->time));
}

void Bounce::onUpdate() {
  if (elapsedSeconds_ < 0) return;
  elapsedSeconds_ += engine::frameSeconds();
  const std::span<const Key> keys = isWelcome_ ? std::span<const Key>(kWelcomeCurve) : kTouchCurve;
  CombinedScale::Set(object(), CombinedScale::Cause::Touch, glm::vec3(sizeAt(keys, elapsedSeconds_)));
  // Checked after the scale is set, so the last update still writes exactly 1.
  if (elapsedSeconds_ >= keys.back().time) elapsedSeconds_ = -1;
}

}  // namespace game
