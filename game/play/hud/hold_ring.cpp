#include "game/play/hud/hold_ring.h"

#include <algorithm>

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "game/ui/context/ui_context.h"

namespace game {

// As long as `GameboardInputSystem::kHoldTime`; the ring begins to fill after half of that.
static constexpr float kHoldSeconds = 0.2f, kHiddenSeconds = 0.1f;

HoldRing* HoldRing::Instance() { return engine::singleton<HoldRing>.get(); }
void HoldRing::onCreated() { engine::singleton<HoldRing> = this; }

void HoldRing::Show(float percent, glm::vec2 screenPoint) {
  percent_ = percent;
  if (percent > 0)
    fill_ = std::clamp((kHoldSeconds * percent - kHiddenSeconds) / (kHoldSeconds - kHiddenSeconds), 0.0f, 1.0f);
  if (percent > 0 && percent < 1) alpha_ = std::min(2 * fill_, 1.0f);
  if (const auto& camera = UIContext::Instance().UICamera)
    place_ = glm::vec2(camera->screenToWorld(glm::vec3(screenPoint, 0)));
  Changed.raise();
}

void HoldRing::onUpdate() {
  constexpr float kFadeSeconds = 0.12f;
  if (alpha_ <= 0 || (percent_ > 0 && percent_ < 1)) return;
  alpha_ = std::max(0.0f, alpha_ - static_cast<float>(engine::frameTime().delta) / kFadeSeconds);
  Changed.raise();
}

}  // namespace game
