#include "game/play/hud/hud_tween.h"

#include <unordered_set>

#include "base/data/per_run.h"
#include "engine/scene/safely.h"
#include "engine/ui/rect.h"

namespace game {

namespace {
struct Sets {
  std::unordered_set<std::string> shown;  // by somebody's wish, or seen so
  std::unordered_set<std::string> hidden;
  base::Event<> changed;
};
Sets& sets() {
  static base::PerRun<Sets> sets;
  return *sets;
}
}  // namespace

void HUDTween::Show(const std::string& id) {
  sets().shown.insert(id);
  if (sets().hidden.erase(id)) sets().changed.raise();
}

void HUDTween::Hide(const std::string& id) {
  sets().shown.erase(id);
  if (sets().hidden.insert(id).second) sets().changed.raise();
}

bool HUDTween::Showing(const std::string& id) { return !sets().hidden.count(id); }

static glm::vec3 placeOf(const engine::SceneObject& object) {
  const auto* rect = object.get<engine::Rect>();
  return rect ? rect->anchored() : object.transform().localPosition();
}

glm::vec3 HUDTween::outside() const { return onScreen_ + OffScreenDelta * glm::vec3(engine::ahead(), 1, 1); }

// Pieces of a hidden panel have no frames of their own, and go and come all the same.
void HUDTween::onCreated() {
  if (!object().active()) object().root().start(placeLater(this));
}

engine::Routine HUDTween::placeLater(engine::Ref<HUDTween> self) {
  co_yield engine::NextFrame{};
  if (self) self->place();
}

void HUDTween::onLateUpdate() {
  tick(true, false);
  place();
}

void HUDTween::place() {
  if (std::exchange(placed_, true)) return;
  onScreen_ = placeOf(object());
  if (StartOffscreen && !sets().shown.count(id)) Hide(id);
  if (!StartOffscreen && Showing(id)) sets().shown.insert(id);
  if (StartOffscreen || !wanted()) {
    shown_ = false;
    const glm::vec3 away = outside();
    if (auto* rect = object().get<engine::Rect>()) {
      rect->setAnchored(away);
    } else {
      transform().setLocalPosition(away);
    }
  }
  changed_ = sets().changed.on(engine::safely([this] { setShown(wanted()); }));
  if (shown_ != wanted()) return setShown(wanted());
  if (!IsVisibleWhileOffscreen) object().setActive(shown_);
}

void HUDTween::slide(const glm::vec3& to, float seconds, Ease ease, std::function<void()> end) {
  const float whole = glm::length(OffScreenDelta), way = glm::length(placeOf(object()) - to);
  slide_.Reset();
  slide_.LocalMoveTo(object(), to, whole > 0 ? way / whole * seconds : 0, ease, 0, std::move(end));
}

void HUDTween::setShown(bool shown) {
  if (shown == shown_) return;
  shown_ = shown;
  if (shown) {
    if (!IsVisibleWhileOffscreen) object().setActive(true);  // others switch those on and off
    return slide(onScreen_, InSeconds, EaseInType, {});
  }
  slide(outside(), OutSeconds, EaseOutType, [this] {
    if (!IsVisibleWhileOffscreen) object().setActive(false);
  });
}

}  // namespace game
