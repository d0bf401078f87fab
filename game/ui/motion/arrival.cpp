/*
 * Plays the passage between two screens as a function of elapsed time. ChangeBehindClouds spawns
 * the clouds and calls Begin, which records where texts and clouds stand. Each update then
 * advances the clock and places every piece afresh from those records, so rounding never builds
 * up. Once the clouds cover everything the siblings are hidden and the callback runs; at the end
 * the object destroys itself.
 */
#include "game/ui/motion/arrival.h"

#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/scene/world.h"
#include "game/view/tween/ease.h"

namespace game {

namespace {

// When the texts have left, the clouds begin to rise, they cover everything, and they are gone.
constexpr float kLeftAtSeconds = 0.4f, kRisesAtSeconds = 0.15f, kHiddenAtSeconds = 0.7f, kGoneAtSeconds = 1.35f;
constexpr float kCloudsStartBelow = 2100, kCloudsPartBy = 1500, kTextsLeaveBy = 700;
constexpr float kCloudDrift = 90;  // how far the nearest clouds still rise while they cover everything

// Progress within one phase, held at 0 before it and at 1 after it. From 0.15 to 0.7, a time of
// 0.425 is halfway, before easing.
float easedPart(float time, float from, float to, Ease ease) {
  return Eased(ease, 0, 1, std::clamp((time - from) / (to - from), 0.0f, 1.0f));
}

}  // namespace

void Arrival::Begin(std::function<void()> hidden) {
  onHidden_ = std::move(hidden);
  hasBegun_ = true;
  for (const auto& rect : {Name, Road, Words}) {
    if (rect) leavingTexts_.push_back({rect, rect->anchored()});
  }
  // With no texts to wait for, the clock starts at the moment when the clouds begin to rise.
  if (leavingTexts_.empty()) elapsedSeconds_ = kRisesAtSeconds;
  if (!Clouds) return;
  Clouds->setActive(true);
  for (const engine::SceneObject* cloud : Clouds->children()) {
    if (auto* rect = cloud->get<engine::Rect>()) clouds_.push_back({engine::Ref<engine::Rect>(rect), rect->anchored()});
  }
  placePieces();  // this frame may be drawn before the next update
}

void Arrival::hideSiblings() {
  for (engine::SceneObject* other : Clouds ? Clouds->parent()->children() : std::span<engine::SceneObject* const>()) {
    if (Clouds != other) other->setActive(false);
  }
  // Called after the hiding, so that a sibling which the callback shows stays visible.
  if (onHidden_) onHidden_();
}

void Arrival::placePieces() {
  const float leave = easedPart(elapsedSeconds_, 0, kLeftAtSeconds, Ease::EaseInQuad),
              rise = easedPart(elapsedSeconds_, kRisesAtSeconds, kHiddenAtSeconds, Ease::EaseOutCubic);
  const float open = easedPart(elapsedSeconds_, kHiddenAtSeconds, kGoneAtSeconds, Ease::EaseInOutSine);
  for (const Place& text : leavingTexts_) {
    if (text.rect)
      text.rect->setAnchored(text.at + glm::vec2(0, leave * (text.rect == Name ? kTextsLeaveBy : -kTextsLeaveBy)));
  }
  const float up = easedPart(elapsedSeconds_, kRisesAtSeconds, kGoneAtSeconds, Ease::Linear);
  for (size_t i = 0; i < clouds_.size(); ++i) {
    const auto& [rect, position] = clouds_[i];
    // With four clouds this is 0.25, 0.5, 0.75 and 1, so the rearmost drifts 22.5 and the front
    // one 90, which gives depth.
    const float near = static_cast<float>(i + 1) / static_cast<float>(clouds_.size());  // the last is drawn in front
    // Clouds with a negative x leave to the left, the others to the right, and each moves half its
    // height further from the middle.
    const glm::vec2 aside(position.x < 0 ? -kCloudsPartBy : kCloudsPartBy, position.y * 0.5f);
    if (rect)
      rect->setAnchored(position + glm::vec2(0, kCloudDrift * up * near - kCloudsStartBelow * (1 - rise)) +
                        aside * open);
  }
}

void Arrival::onUpdate() {
  if (!hasBegun_) return;
  elapsedSeconds_ += static_cast<float>(std::min(engine::frameTime().delta, 1.0 / 30));  // the first frames are slow
  placePieces();
  // The flag is set before the call, so this happens once, and the callback already finds
  // CoversScreen false.
  if (elapsedSeconds_ >= kHiddenAtSeconds && !std::exchange(isRevealing_, true)) hideSiblings();
  if (elapsedSeconds_ >= kGoneAtSeconds) engine::destroy(object());
}

void ChangeBehindClouds(engine::SceneObject& root, std::function<void()> hidden) {
  static engine::Ref<Arrival> last;
  if (last && last->CoversScreen()) return;
  const engine::SceneObject* object = engine::spawn("ui/passage", &root);
  auto* clouds = object ? object->get<Arrival>() : nullptr;
  // Without clouds the change itself must still happen, so it is made at once.
  if (!clouds) return hidden();
  last = engine::Ref<Arrival>(clouds);
  clouds->Begin(std::move(hidden));
}

}  // namespace game
