#include "game/play/hud/hold_ring.h"

#include "engine/draw/camera.h"
#include "game/ui/context/ui_context.h"

namespace game {

static constexpr float kHoldTime = 0.2f, kHoldHidden = 0.1f;  // the ring begins to fill after half of the time

HoldRing* HoldRing::Instance() { return engine::theOne<HoldRing>.get(); }
void HoldRing::onCreated() { engine::theOne<HoldRing> = this; }

void HoldRing::Show(float percent, glm::vec2 screenPoint) {
  percent_ = percent;
  if (const auto& camera = UIContext::Instance().UICamera)
    place_ = glm::vec2(camera->screenToWorld(glm::vec3(screenPoint, 0)));
  Changed.raise();
}

float HoldRing::Fill() const {
  return std::max(0.0f, (kHoldTime * percent_ - kHoldHidden) / (kHoldTime - kHoldHidden));
}

float HoldRing::Alpha() const { return Fill() >= 1 ? 0 : std::clamp(2 * Fill(), 0.0f, 1.0f); }

}  // namespace game
