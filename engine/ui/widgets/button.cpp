/*
 * Turns pointer events into calls for buttons, a press animation and on/off switches. Button and
 * Toggle change their own state first and then tell their listeners, which may destroy the widget;
 * a reference to itself shows whether it still exists. Springy only notes the phase, time and
 * scale when the pointer goes down or up, and onUpdate derives the size from them.
 */
#include "engine/ui/widgets/button.h"

#include <algorithm>
#include <cmath>

#include "base/data/per_run.h"
#include "engine/scene/app.h"

namespace engine {

base::Event<>& Button::anyClicked() {
  static base::PerRun<base::Event<>> event;
  return *event;
}

void Button::OnPointerClicked(PointerEvent&) {
  // If a call destroys the button, this reference becomes empty and the member `clicked` is not
  // touched. anyClicked is static, so it is raised either way.
  const Ref<Button> self(this);
  callAll(tapped);
  if (self) clicked.raise();
  anyClicked().raise();
}

// ---- springy ------------------------------------------------------------------------------------------------------

SceneObject* Springy::scaledObject() const {
  if (face) return face.get();
  return object().children().empty() ? nullptr : object().children()[0];
}

void Springy::scale(float size) {
  currentScale_ = size;
  if (SceneObject* object = scaledObject()) object->transform().setLocalScale({size, size, 1});
}

void Springy::OnPointerPressed(PointerEvent&) {
  scalePhase_ = ScalePhase::Down;
  startedAt_ = frameTime().realNow;
  // Starts from the scale shown now, so a press in the middle of the spring back does not jump.
  startScale_ = currentScale_;
}

void Springy::OnPointerReleased(PointerEvent&) {
  scalePhase_ = ScalePhase::Back;
  startedAt_ = frameTime().realNow;
  startScale_ = currentScale_;
}

void Springy::onUpdate() {
  if (scalePhase_ == ScalePhase::Still) return;
  const auto elapsedSeconds = static_cast<float>(frameTime().realNow - startedAt_);
  // The lower limit of a millisecond avoids a division by zero when a duration is 0.
  const float share = std::clamp(
      elapsedSeconds / std::max(scalePhase_ == ScalePhase::Down ? pressSeconds : releaseSeconds, 1e-3f), 0.0f, 1.0f);
  if (scalePhase_ == ScalePhase::Down) {
    scale(startScale_ + (pressed - startScale_) * share);
    return;  // stays down until released
  }
  // Grows beyond its size in the first half, then returns to it.
  const float half = share * 2, ease = std::sin((half > 1 ? half - 1 : half) * static_cast<float>(M_PI) / 2);
  // Each half follows a quarter sine, fast at first and slow at its end. Released at 0.94 with a
  // peak of 1.06, a share of 0.25 gives 0.94 + 0.12 * 0.71 = 1.025, and 0.75 gives 1.06 - 0.06 *
  // 0.71 = 1.018.
  scale(half < 1 ? startScale_ + (over - startScale_) * ease : over + (1 - over) * ease);
  if (share >= 1) scalePhase_ = ScalePhase::Still;
}

// Restores the full size at once, or a widget disabled while pressed would stay small.
void Springy::onDisabled() {
  scalePhase_ = ScalePhase::Still;
  scale(1);
}

// ---- toggle -------------------------------------------------------------------------------------------------------

void Toggle::updateMarks() {
  if (mark) mark->setActive(isOn_);
  if (blank) blank->setActive(!isOn_);
}

void Toggle::set(bool on) {
  // Also ends the recursion when a listener sets the same state again.
  if (on == isOn_) return;
  isOn_ = on;
  updateMarks();
  const Ref<Toggle> self(this);
  switched.raise(on);
  if (self) callAll(changed, on);
}

}  // namespace engine

CITY_TABLE_OF(engine, Button, field<&T::tapped>("tapped"));
CITY_TABLE_OF(engine, DraggableButton);
CITY_TABLE_OF(engine, Springy, field<&T::face>("face"), field<&T::pressed>("pressed"), field<&T::over>("over"),
              field<&T::pressSeconds>("pressSeconds"), field<&T::releaseSeconds>("releaseSeconds"));
// `on` is tied to the field and not to set(), so the marks catch up in onEnabled.
CITY_TABLE_OF(engine, Toggle, field<&T::isOn_>("on"), field<&T::mark>("mark"), field<&T::blank>("blank"),
              field<&T::changed>("changed"));
