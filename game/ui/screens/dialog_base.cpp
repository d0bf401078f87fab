/*
 * Opens and closes dialogs, either at once or by sliding. Closing goes through the bound
 * controller if there is one, else the dialog hides itself. Showing raises the static opening
 * event and activates the object before anything moves; hiding deactivates it only after the
 * motion, and then calls back. When the object is destroyed, its controller is told to finish.
 */
#include "game/ui/screens/dialog_base.h"

#include "base/data/per_run.h"
#include "engine/ui/rect.h"
#include "game/ui/motion/motions.h"
#include "game/ui/motion/unfolds.h"
#include "game/ui/screens/modal_controller.h"

namespace game {

void DialogBase::Close() {
  // The controller is held weakly, so a dialog may outlive its screen or never have had one; then
  // there is nobody to call back.
  if (const auto screen = controller_.lock()) return screen->Close();
  Hide({});
}

void DialogBase::onDestroyed() {
  if (const auto screen = controller_.lock()) screen->FinishDialog();
}

void DialogBase::Close(const engine::SceneObject& inside) {
  if (auto* dialog = inside.above<DialogBase>()) dialog->Close();
}

// `Tag` keeps events of the same dialog type apart: without it, `Opening` and `Closing` of
// `DialogTween` would share one static event.
template <class Tag, class Dialog>
static base::Event<Dialog&>& eventOfRun() {
  static base::PerRun<base::Event<Dialog&>> event;
  return *event;
}

// ---- at once -------------------------------------------------------------------------------------------------------

base::Event<DialogSimple&>& DialogSimple::Opening() { return eventOfRun<struct Opening, DialogSimple>(); }

void DialogSimple::HideImmediate() { object().setActive(false); }

void DialogSimple::Show(Callback visible) {
  Opening().raise(*this);
  object().setActive(true);
  if (visible) visible();
}

void DialogSimple::Hide(Callback hidden) {
  const auto end = [this, hidden = std::move(hidden)] {
    object().setActive(false);
    if (hidden) hidden();
  };
  // Without time to leave, or when already inactive, it ends at once, so the caller still gets its
  // callback.
  if (OutSeconds <= 0 || !object().active()) return end();
  object().each<Unfolds>([](Unfolds& unfolding) { unfolding.DropWaiting(); });
  PlayExits(object(), OutSeconds);
  hideSequence_.Reset();
  hideSequence_.WaitFor(object(), OutSeconds, end);
}

// ---- sliding -------------------------------------------------------------------------------------------------------

base::Event<DialogTween&>& DialogTween::Opening() { return eventOfRun<struct Opening, DialogTween>(); }
base::Event<DialogTween&>& DialogTween::Closing() { return eventOfRun<struct Closing, DialogTween>(); }

// The place lies opposite to the movement: a dialog that opens upwards waits 1200 below its
// resting place. The sideways places change sides with the sign of the reading direction.
glm::vec3 DialogTween::hiddenPlace() const {
  const float side = 1200 * engine::readingDirection();
  switch (TweenDirection) {
    case eTweenDirection::Up:
      return {0, -1200, 0};
    case eTweenDirection::Down:
      return {0, 1200, 0};
    case eTweenDirection::Left:
      return {side, 0, 0};
    case eTweenDirection::Right:
      return {-side, 0, 0};
  }
  return glm::vec3(0);
}

void DialogTween::HideImmediate() {
  SetLocalOrAnchoredPosition(object(), hiddenPlace());
  object().setActive(false);
}

// `seconds` is for the whole way; a shorter way takes less.
void DialogTween::slide(const glm::vec3& to, float seconds, Ease ease, Callback end) {
  // With 0.5 seconds for the whole 1200, a dialog stopped 600 from its target needs 0.25. A whole
  // way of 0 gives 0 seconds instead of a division by zero.
  const float whole = glm::length(hiddenPlace()), way = glm::length(glm::vec2(LocalOrAnchoredPosition(object()) - to));
  slide_.Reset();
  slide_.LocalMoveTo(object(), to, whole > 0 ? way / whole * seconds : 0, ease, 0, std::move(end));
}

void DialogTween::Show(Callback visible) {
  Opening().raise(*this);
  object().setActive(true);
  slide(glm::vec3(0), InSeconds, EaseInType, [this, visible = std::move(visible)] {
    Opened.raise();
    if (visible) visible();
  });
}

void DialogTween::Hide(Callback hidden) {
  // An inactive dialog calls back at once, without raising `Closing`.
  if (!object().active()) {
    if (hidden) hidden();
    return;
  }
  Closing().raise(*this);
  slide(hiddenPlace(), OutSeconds, EaseOutType, [this, hidden = std::move(hidden)] {
    object().setActive(false);
    if (hidden) hidden();
  });
}

}  // namespace game
