/*
 * Moves opacity, rotation, sliders and animators towards bound values. The first three remember
 * their last target and ignore a bind that does not change it, so a running motion is not
 * restarted. A new target first resets the old motion and then starts from what is shown at that
 * moment. The animator binder remembers the state's text instead and passes the value on as a
 * parameter.
 */
#include "game/ui/binding/tween_binders.h"

#include "base/data/per_run.h"
#include "game/ui/binding/text_binders.h"

namespace game {

using base::Any;

// ---- opacity -------------------------------------------------------------------------------------------------------

float UIAlphaBinder::alphaNow() const {
  // Prefers the canvas, as show does, so a fade starts from the same value that it then changes.
  return _targetCanvas ? _targetCanvas->alpha : _targetGraphic ? _targetGraphic->alpha() : 1;
}

void UIAlphaBinder::show(float alpha) {
  if (_targetCanvas) {
    _targetCanvas->alpha = alpha;
  } else if (_targetGraphic) {
    _targetGraphic->setAlpha(alpha);
  }
}

void UIAlphaBinder::OnBind() {
  if (!_targetGraphic && !_targetCanvas) {
    widget(_targetGraphic);
    widget(_targetCanvas);
  }
  const auto given = value<float>(bindProperty);
  if (!given || (!_targetGraphic && !_targetCanvas)) return;
  // With an offset of 1 and a scale of -1 the value is inverted: 0.25 gives 0.75. Results outside
  // 0 to 1 are cut off.
  const float alpha = std::clamp(offset + scale * *given, 0.0f, 1.0f);
  if (alpha == lastAlpha_) return;
  lastAlpha_ = alpha;
  const bool isHidden = disableWhenTransparent && !object().activeSelf();
  // Runs once the alpha is reached, so an object that fades out stays active until the end. Up to
  // 0.001 counts as transparent.
  const auto complete = [this, alpha] {
    if (disableWhenTransparent && object().activeSelf() != (alpha > 0.001f)) object().setActive(alpha > 0.001f);
  };
  fade_.Reset();
  if (duration <= 0 || (isHidden && snapOn)) {
    show(alpha);
    // show changes only the canvas if there are both, so the graphic is set here.
    if (_targetCanvas && _targetGraphic) _targetGraphic->setAlpha(alpha);
    return complete();
  }
  // An inactive object would not be seen fading in; `complete` deactivates it again if the target
  // is transparent.
  object().setActive(true);
  fade_.Number(
      object(), alphaNow(), alpha, duration, Ease::Linear, [this](float now) { show(now); }, 0, complete);
}

// ---- rotation ------------------------------------------------------------------------------------------------------

void UIRotationBinder::OnBind() {
  glm::vec3 angles = transform().localEuler();
  // The first bind compares with the present angles, so an object that already stands right does
  // not turn.
  if (!target_) target_ = angles;
  const BoundProperty* const axes[] = {&bindXRotation, &bindYRotation, &bindZRotation};
  for (int axis = 0; axis < 3; ++axis) {
    const Any angle = value(*axes[axis]);
    // Other types, and missing values, leave the axis at its present angle.
    if (angle.as<float>() || angle.as<int32_t>()) angles[axis] = static_cast<float>(*NumberIn(angle));
  }
  const glm::vec3 difference = angles - *target_;
  // Squared degrees over all axes: a change of 0.03 gives 0.0009 and is ignored, one of 0.04 gives
  // 0.0016 and turns.
  if (glm::dot(difference, difference) < 0.001f) return;
  target_ = angles;
  turn_.Reset();
  turn_.LocalRotateTo(object(), angles, duration, easeType);
}

// ---- sliders and bars ----------------------------------------------------------------------------------------------

base::Event<UISliderBinder&, const UISliderBinder::UISliderBinderEventArgs&>& UISliderBinder::OnSlideComplete() {
  static base::PerRun<base::Event<UISliderBinder&, const UISliderBinderEventArgs&>> complete;
  return *complete;
}

void UISliderBinder::reportSlideComplete() { OnSlideComplete().raise(*this, {bindProperty.name, target_}); }

float UISliderBinder::boundValue() const {
  // A single property takes precedence over part and total. Otherwise 30 of 120 gives 0.25, and
  // more than the total gives more than 1.
  if (!bindProperty.name.empty()) return static_cast<float>(NumberIn(value(bindProperty)).value_or(0));
  const auto part = NumberIn(value(valueProperty)), total = NumberIn(value(totalProperty));
  if (!part || !total) return 0;
  if (*total == 0) return *part > 0 ? 1.0f : 0.0f;  // any amount of a total of 0 counts as full
  return static_cast<float>(*part / *total);
}

float UISliderBinder::scaled(float value) const {
  // Interpolates between neighbouring pairs, starting at 0 and 0; `preScaleValues` must ascend.
  // With 0.5, 1 mapped to 0.2, 1, a value of 0.75 gives 0.2 + 0.5 * 0.8 = 0.6. A negative entry
  // ends the table, and values beyond it are returned unchanged.
  float lastFrom = 0, lastTo = 0;
  for (size_t i = 0; i < std::min(preScaleValues.size(), scaleToValues.size()); ++i) {
    const float from = preScaleValues[i], to = scaleToValues[i];
    if (from < 0 || to < 0) break;
    // The first test avoids a division by zero when the table starts at 0, which lets an empty bar
    // show a small amount.
    if (value <= from) return from == lastFrom ? to : lastTo + (value - lastFrom) / (from - lastFrom) * (to - lastTo);
    lastFrom = from;
    lastTo = to;
  }
  return value;
}

void UISliderBinder::OnBind() {
  engine::Slider* slider = widget(_target);
  const engine::Ref<engine::Picture> bar(slider ? nullptr : object().get<engine::Picture>());
  // Set before the early return, so a first bind that changes nothing still uses up
  // `ignoreEaseOnFirstBind`.
  const bool isFirst = !std::exchange(wasBound_, true);
  const float to = scaled(boundValue());
  if ((!slider && !bar) || to == target_) return;
  const float old = std::exchange(target_, to);
  const auto show = [this, bar](float now) {
    if (_target) _target->set(now);
    if (bar) bar->setAmount(now);
  };
  const bool isEased =
      ease && !(isFirst && ignoreEaseOnFirstBind) &&
      (easeDirection == EaseDirection::Both || (easeDirection == EaseDirection::Positive) == (to > old));
  if (!isEased) {
    slide_.Reset();
    show(to);
    return reportSlideComplete();
  }
  slide_.Reset();
  const float from = slider ? slider->value() : bar->amount();
  // Progress runs from 0 to 1 and is mapped to the distance: interrupted at 0.4 with a new target
  // of 0.2, the bar shows 0.3 at half progress.
  slide_.Number(
      object(), 0, 1, duration, easeType,
      [this, show, from](float progress) { show(from + (target_ - from) * progress); }, 0,
      [this] { reportSlideComplete(); });
}

// ---- animators -----------------------------------------------------------------------------------------------------

engine::Routine UIAnimatorBinder::rest(engine::Ref<engine::Animator> animator, float seconds) {
  co_yield engine::Seconds{seconds};
  if (animator) animator->setEnabled(false);
}

void UIAnimatorBinder::OnBind() {
  engine::Animator* target = widget(animator);
  if (!target || !target->object().active()) return;
  const std::string id = IdProperty.name.empty() ? Id : text(IdProperty);
  if (AnimatorEnabledDuration > 0) {
    target->setEnabled(true);
    // The earlier pause would otherwise switch the animator off too soon. This comes before the
    // check for repeats, so a repeated state also prolongs the time.
    restRoutine_.stop();
    restRoutine_ = start(rest(target, AnimatorEnabledDuration));
  }
  const Any boundValue = value(BindProperty);
  if (!boundValue) {
    // Without a value the id names a trigger; with one it names the parameter that receives it.
    if (!id.empty()) target->setTrigger(id);
    return;
  }
  const std::string state = boundValue.text();
  if (!BindOnNoStateChange && !lastState_.empty() && state == lastState_) return;
  lastState_ = state;
  if (const bool* on = boundValue.as<bool>()) target->setBool(id, *on);
  if (const int32_t* number = boundValue.as<int32_t>()) target->setInteger(id, *number);
  if (const float* number = boundValue.as<float>()) target->setFloat(id, *number);
}

void UIAnimatorBinder::onDisabled() {
  // Cleared before the bind below, which would otherwise drop the same state as a repeat.
  if (ClearStateOnDisable) lastState_.clear();
  if (bindEvents & BindEvents::Visible && mayBind()) bind();
}

}  // namespace game
