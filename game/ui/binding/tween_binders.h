// Binders that animate their widget to a value instead of setting it. A new value starts from the current state.
#pragma once

#include "engine/ui/opacity_group.h"
#include "engine/ui/picture.h"
#include "engine/ui/widgets/slider.h"
#include "game/ui/binding/asynchronous_binder.h"
#include "game/ui/binding/state_binders.h"
#include "game/view/tween/tween.h"

namespace game {

// Fades a graphic, or everything below an `OpacityGroup`, to offset + scale * value.
class UIAlphaBinder final : public UIBinderBase {
 public:
  UIAlphaBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::Graphic> _targetGraphic;
  engine::Ref<engine::OpacityGroup> _targetCanvas;
  BoundProperty bindProperty;
  float scale = 1, offset = 0;
  float duration = 0;
  bool snapOn = false;                  // appears at once instead of fading in
  bool disableWhenTransparent = false;  // deactivates its object at an opacity of 0

 protected:
  void OnBind() override;

 private:
  float alphaNow() const;
  void show(float alpha);  // sets the group's opacity, or else the graphic's
  Sequence fade_;
  float lastAlpha_ = -1;
};

// Rotates its object; each angle has a property of its own.
class UIRotationBinder final : public UIBinderBase {
 public:
  UIRotationBinder() { bindEvents = BindEvents::Start; }
  BoundProperty bindXRotation, bindYRotation, bindZRotation;
  Ease easeType = Ease::EaseInOutQuad;
  float duration = 0.25f;

 protected:
  void OnBind() override;

 private:
  Sequence turn_;
  std::optional<glm::vec3> target_;
};

// Fills a slider or a bar to a fraction, or to a value out of a total.
class UISliderBinder final : public UIBinderBase, public IAsynchronousBinder {
 public:
  enum class EaseDirection : int32_t { Positive, Negative, Both };  // direction that is animated; the other jumps
  UISliderBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::Slider> _target;
  BoundProperty bindProperty;
  BoundProperty valueProperty, totalProperty;  // used without `bindProperty`
  bool ease = false, ignoreEaseOnFirstBind = false;
  Ease easeType = Ease::Linear;
  EaseDirection easeDirection = EaseDirection::Both;
  float duration = 1;
  // Maps values: at `preScaleValues[i]`, the bar is filled to `scaleToValues[i]`.
  std::vector<float> preScaleValues, scaleToValues;
  bool IsBindComplete() const override { return !slide_.IsRunning(); }

  // Raised for all sliders when one has reached its value: the value and its property.
  struct UISliderBinderEventArgs {
    std::string bindProperty;
    float _targetValue = 0;
  };
  static base::Event<UISliderBinder&, const UISliderBinderEventArgs&>& OnSlideComplete();

 protected:
  void OnBind() override;

 private:
  void reportSlideComplete();
  float boundValue() const;
  float scaled(float value) const;
  Sequence slide_;
  float target_ = -1;
  bool wasBound_ = false;
};

// Sets an animator parameter to a value, or sets a trigger if there is no value.
class UIAnimatorBinder final : public UIBinderBase {
 public:
  UIAnimatorBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::Animator> animator;
  BoundProperty IdProperty;  // overrides `Id`
  std::string Id;
  BoundProperty BindProperty;
  bool BindOnNoStateChange = false, ClearStateOnDisable = true;
  float AnimatorEnabledDuration = 0;  // seconds to run after each change; 0: always

  void onDisabled() override;

 protected:
  void OnBind() override;

 private:
  static engine::Routine rest(engine::Ref<engine::Animator> animator, float seconds);
  engine::RoutineRef restRoutine_;
  std::string lastState_;
};

}  // namespace game

template <>
struct base::Names<game::UISliderBinder::EaseDirection> {
  using E = game::UISliderBinder::EaseDirection;
  static constexpr EnumName list[] = {{"Positive", E::Positive}, {"Negative", E::Negative}, {"Both", E::Both}};
};
BINDABLE(UIAlphaBinder, UIBinderBase, _targetGraphic, _targetCanvas, bindProperty, scale, offset, duration, snapOn,
         disableWhenTransparent);
BINDABLE(UIRotationBinder, UIBinderBase, bindXRotation, bindYRotation, bindZRotation, easeType, duration);
BINDABLE(UISliderBinder, UIBinderBase, _target, bindProperty, valueProperty, totalProperty, ease, ignoreEaseOnFirstBind,
         easeType, easeDirection, duration, preScaleValues, scaleToValues);
BINDABLE(UIAnimatorBinder, UIBinderBase, animator, IdProperty, Id, BindProperty, BindOnNoStateChange,
         ClearStateOnDisable, AnimatorEnabledDuration);
