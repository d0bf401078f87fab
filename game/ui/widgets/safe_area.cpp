#include "game/ui/widgets/safe_area.h"

#include "engine/device/screen.h"
#include "engine/scene/object.h"
#include "engine/scene/safely.h"
#include "engine/ui/canvas.h"

namespace game {

glm::vec4 unsafeMargins(const engine::SceneObject& object) {
  const auto* canvas = object.above<engine::Canvas>();
  const glm::vec2 size = engine::screen().size();
  if (!canvas || size.x < 1 || size.y < 1) return glm::vec4(0);
  const glm::vec4 safe = engine::screen().safeArea();
  return canvas->unitsPerPixel() * glm::vec4(safe.x, safe.y, size.x - safe.x - safe.z, size.y - safe.y - safe.w);
}

void FitsScreen::onStarted() {
  changed_ = engine::screen().changed().on(engine::safely([this] { refit(); }));
  refit();
}

void FitsScreen::onResized() {
  if (started()) refit();
}

void FitsScreen::refit() {
  auto* rect = object().get<engine::Rect>();
  if (!rect || std::exchange(fitting_, true)) return;
  fit(*rect);
  fitting_ = false;
}

void UISafeArea::fit(engine::Rect& rect) {
  const glm::vec4 margins = unsafeMargins(object()) * share;
  rect.setAnchorMin({0, 0});
  rect.setAnchorMax({1, 1});
  rect.setInset(margins);
}

void SafeAreaToHudBackgroundRect::fit(engine::Rect& rect) {
  const glm::vec4 margins = unsafeMargins(object());
  rect.setSizeDelta({rect.sizeDelta().x, height + (whichZone == WhichZone::TOP ? margins.w : margins.y)});
}

}  // namespace game
