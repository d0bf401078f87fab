/*
 * Decides by id whether pieces are shown, and slides them in and out. The static calls change one
 * shared record and raise `changed`; each placed piece listens, works out `shouldBeShown` anew and
 * slides if that differs from `isShown_`. A piece takes part only after `place`, which runs once,
 * takes the position after the layout as the shown place and then subscribes.
 */
#include "game/play/hud/hud_tween.h"

#include <unordered_map>
#include <unordered_set>

#include "base/data/per_run.h"
#include "engine/scene/safely.h"
#include "engine/ui/rect.h"

namespace game {

namespace {
// A held `heldHidden` beats `heldShown`, which beats `hidden`. Only `place` reads `shown`, so that
// a piece that starts off screen respects an earlier `Show`.
struct Visibility {
  std::unordered_set<std::string> shown;  // requested, or shown from the start
  std::unordered_set<std::string> hidden;
  std::unordered_map<std::string, base::HoldCounter> heldHidden, heldShown;
  base::Event<> changed;

  static bool isHeld(const std::unordered_map<std::string, base::HoldCounter>& counters, const std::string& id) {
    const auto found = counters.find(id);
    return found != counters.end() && found->second.held();
  }
};
Visibility& visibility() {
  static base::PerRun<Visibility> visibility;
  return *visibility;
}
}  // namespace

// `Show` and `Hide` also override all earlier holds on this piece.
void HUDTween::Show(const std::string& id) {
  visibility().shown.insert(id);
  // With `||` instead of `+`, the second erasure would be skipped after a successful first one,
  // and the hold would stay.
  const bool comes = visibility().hidden.erase(id) + visibility().heldHidden.erase(id) > 0;
  if (comes) visibility().changed.raise();
}

void HUDTween::Hide(const std::string& id) {
  visibility().shown.erase(id);
  const bool goes = visibility().heldShown.erase(id) + visibility().hidden.insert(id).second > 0;
  if (goes) visibility().changed.raise();
}

bool HUDTween::Showing(const std::string& id) {
  return !Visibility::isHeld(visibility().heldHidden, id) &&
         (Visibility::isHeld(visibility().heldShown, id) || !visibility().hidden.count(id));
}

static base::Hold take(std::unordered_map<std::string, base::HoldCounter>& counters, const std::string& id) {
  return counters.try_emplace(id, [](bool) { visibility().changed.raise(); }).first->second.take();
}
base::Hold HUDTween::HoldHidden(const std::string& id) { return take(visibility().heldHidden, id); }
base::Hold HUDTween::HoldShown(const std::string& id) { return take(visibility().heldShown, id); }

glm::vec3 HUDTween::hiddenPlace() const {
  return onScreen_ + OffScreenDelta * glm::vec3(engine::readingDirection(), 1, 1);
}

// Inactive objects get no updates, so their root places them.
void HUDTween::onCreated() {
  if (!object().active()) object().root().start(placeLater(this));
}

engine::Routine HUDTween::placeLater(engine::Ref<HUDTween> self) {
  co_yield engine::NextFrame{};
  // The routine runs on the root, so the piece may be gone by now.
  if (self) self->place();
}

void HUDTween::onLateUpdate() {
  setUpdates(Updates::Update);
  place();
}

void HUDTween::place() {
  // Both `onLateUpdate` and `placeLater` can arrive here. A second run could take the hidden place
  // for the shown one.
  if (std::exchange(isPlaced_, true)) return;
  onScreen_ = LocalOrAnchoredPosition(object());
  if (StartOffscreen && !visibility().shown.count(id) && visibility().hidden.insert(id).second)
    visibility().changed.raise();
  // A piece with the same id that comes later and starts off screen then does not hide this one.
  if (!StartOffscreen && Showing(id)) visibility().shown.insert(id);
  if (StartOffscreen || !shouldBeShown()) {
    isShown_ = false;
    SetLocalOrAnchoredPosition(object(), hiddenPlace());
  }
  visibilitySubscription_ = visibility().changed.on(engine::safely([this] { setShown(shouldBeShown()); }));
  // A piece with `StartOffscreen` that should already be shown was put at its hidden place above,
  // and slides in from there.
  if (isShown_ != shouldBeShown()) return setShown(shouldBeShown());
  if (!IsVisibleWhileOffscreen) object().setActive(isShown_);
}

void HUDTween::slide(const glm::vec3& to, float seconds, Ease ease, std::function<void()> end) {
  // A slide that turns back midway takes less time: 400 of 1000 units at 0.5 seconds take 0.2.
  // Without an offset it takes 0, which avoids a division by zero.
  const float fullDistance = glm::length(OffScreenDelta), way = glm::length(LocalOrAnchoredPosition(object()) - to);
  slide_.Reset();
  slide_.LocalMoveTo(object(), to, fullDistance > 0 ? way / fullDistance * seconds : 0, ease, 0, std::move(end));
}

void HUDTween::setShown(bool isShown) {
  if (isShown == isShown_) return;
  isShown_ = isShown;
  if (isShown) {
    if (!IsVisibleWhileOffscreen) object().setActive(true);  // otherwise its owner controls this
    return slide(onScreen_, InSeconds, EaseInType, {});
  }
  slide(hiddenPlace(), OutSeconds, EaseOutType, [this] {
    if (!IsVisibleWhileOffscreen) object().setActive(false);
  });
}

}  // namespace game
