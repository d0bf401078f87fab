/*
 * Lays a frame around a target and fades it together with the city's loss of colour. Focus and
 * Hide only set the goal and switch the updates on; onUpdate does the work each frame, and once
 * the goal is reached it switches itself off and calls the callback. The frame therefore follows
 * its target only during a fade.
 */
#include "game/play/quests/tutorial/focus_rect.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "game/ui/screens/scrim.h"

namespace game {

FocusRect* FocusRect::Instance() { return engine::singleton<FocusRect>.get(); }

void FocusRect::onCreated() { engine::singleton<FocusRect> = this; }
void FocusRect::onDestroyed() {
  // If another instance has taken this one's place, the city's colour is now that one's concern.
  if (engine::singleton<FocusRect>.getUntilRemoved() != this) return;
  DesaturateCity(DesaturationReason::Lesson, 0);
}

void FocusRect::fadeTo(float alpha, std::function<void()> onDone) {
  // A callback still waiting is called now, although its fade was cut short, so its caller doesn't
  // wait forever.
  if (const auto before = std::exchange(fadeCallback_, std::move(onDone))) before();
  targetAlpha_ = alpha;
  setUpdates(Updates::Update);
}

void FocusRect::Focus(engine::Rect& target, float seconds, std::function<void()> shown) {
  fadeSeconds_ = seconds;
  target_ = engine::Ref<engine::Rect>(&target);
  fadeTo(1, std::move(shown));
}
void FocusRect::Hide(std::function<void()> hidden) { fadeTo(0, std::move(hidden)); }

void FocusRect::onUpdate() {
  auto& rect = object().need<engine::Rect>();
  if (target_ && rect.above()) {
    const auto corners = target_->corners();
    const engine::Transform& parent = rect.above()->transform();
    const auto edges = rect.above()->corners();  // a button's touch area may reach beyond the screen
    const auto inside = [&](const glm::vec3& corner) {
      constexpr float kRingWidth = 16;
      // Keeps the ring on the screen: if the parent reaches from 0 to 1000, corners stay within 16
      // and 984.
      return glm::clamp(glm::vec2(parent.toLocal(corner)), glm::vec2(parent.toLocal(edges[0])) + kRingWidth,
                        glm::vec2(parent.toLocal(edges[2])) - kRingWidth);
    };
    const glm::vec2 low = inside(corners[0]), high = inside(corners[2]);
    rect.setSizeDelta(high - low);
    // Places the pivot: from 100 to 300 with a pivot of 0.5, that is 200.
    rect.setAnchored(low + (high - low) * rect.pivot());
  }
  auto* group = object().get<engine::OpacityGroup>();
  // Without a group nothing is missing, so the code below that needs one isn't reached and the
  // fade ends at once.
  const float alpha = group ? group->alpha : targetAlpha_, missing = targetAlpha_ - alpha;
  if (std::abs(missing) > 0.0001f) {
    // The time is for a full change from 0 to 1: with 0.5 seconds, a frame of 0.02 seconds moves
    // it by 0.04.
    const float step = fadeSeconds_ > 0 ? std::min(engine::frameSeconds() / fadeSeconds_, 1.0f) : 1;
    group->alpha = alpha + std::clamp(missing, -step, step);
    DesaturateCity(DesaturationReason::Lesson, group->alpha);
    return;
  }
  if (group) group->alpha = targetAlpha_;
  DesaturateCity(DesaturationReason::Lesson, targetAlpha_);
  // Must come before the callback, which may start another fade and needs the updates to stay on.
  setUpdates(Updates::None);
  if (const auto callback = std::exchange(fadeCallback_, nullptr)) callback();
}

}  // namespace game
