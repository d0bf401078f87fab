/*
 * Turns the progress of a hold into the fill, opacity and place of a ring. `Show` sets them; once
 * the progress is 0 or 1, `onUpdate` fades the ring frame by frame.
 */
#include "game/play/hud/hold_ring.h"

#include <algorithm>

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "game/ui/context/ui_context.h"

namespace game {

static constexpr float kHiddenShare = 0.5f;  // of the time for which the player has to hold

HoldRing* HoldRing::Instance() { return engine::singleton<HoldRing>.get(); }
void HoldRing::onCreated() { engine::singleton<HoldRing> = this; }

void HoldRing::Show(float percent, glm::vec2 screenPoint) {
  percent_ = percent;
  // At 0.6 the ring is 0.2 full with an opacity of 0.4. At 0 the old fill stays for the fade.
  if (percent > 0) fill_ = std::clamp((percent - kHiddenShare) / (1 - kHiddenShare), 0.0f, 1.0f);
  if (percent > 0 && percent < 1) alpha_ = std::min(2 * fill_, 1.0f);
  if (const auto& camera = UIContext::Instance().UICamera)
    place_ = glm::vec2(camera->screenToWorld(glm::vec3(screenPoint, 0)));
  Changed.raise();
}

void HoldRing::onUpdate() {
  constexpr float kFadeSeconds = 0.12f;
  if (alpha_ <= 0 || (percent_ > 0 && percent_ < 1)) return;
  alpha_ = std::max(0.0f, alpha_ - engine::frameSeconds() / kFadeSeconds);
  Changed.raise();
}

}  // namespace game
