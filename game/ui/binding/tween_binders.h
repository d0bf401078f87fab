// Binders that take their widget to a value instead of setting it. A new value begins from wherever it is by then.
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
  bool snapOn = false;                  // what was hidden appears at once
  bool disableWhenTransparent = false;  // hides its object when nothing is left to see

 protected:
  void OnBind() override;

 private:
  float alphaNow() const;
  void show(float alpha);  // a fade; where both are there, it is the group's
  Sequence fade_;
  float lastAlpha_ = -1;
};

// Turns its object to angles, each from a property of its own.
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

// Fills a slider or a bar: to a share, or to a value of a total.
class UISliderBinder final : public UIBinderBase, public IAsynchronousBinder {
 public:
  enum class EaseDirection : int32_t { Positive, Negative, Both };  // in which it goes softly; else it jumps
  UISliderBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::Slider> _target;
  BoundProperty bindProperty;
  BoundProperty valueProperty, totalProperty;  // without the first
  bool ease = false, ignoreEaseOnFirstBind = false;
  Ease easeType = Ease::Linear;
  EaseDirection easeDirection = EaseDirection::Both;
  float duration = 1;
  // Another measure: where the value is `preScaleValues[i]`, the bar stands at `scaleToValues[i]`.
  std::vector<float> preScaleValues, scaleToValues;
  bool IsBindComplete() const override { return !slide_.IsRunning(); }

  // It has got there: the value, and the name that it follows. One event for all of them.
  struct UISliderBinderEventArgs {
    std::string bindProperty;
    float _targetValue = 0;
  };
  static base::Event<UISliderBinder&, const UISliderBinderEventArgs&>& OnSlideComplete();

 protected:
  void OnBind() override;

 private:
  void arrived();
  float wanted() const;
  float scaled(float value) const;
  Sequence slide_;
  float target_ = -1;
  bool bound_ = false;
};

// Sets a parameter of an animator to a value, or pulls a trigger where there is none.
class UIAnimatorBinder final : public UIBinderBase {
 public:
  UIAnimatorBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::Animator> animator;
  BoundProperty IdProperty;  // names the parameter, instead of `Id`
  std::string Id;
  BoundProperty BindProperty;
  bool BindOnNoStateChange = false, ClearStateOnDisable = true;
  float AnimatorEnabledDuration = 0;  // it only runs so long after each change; 0: always

  void onDisabled() override;

 protected:
  void OnBind() override;

 private:
  static engine::Routine rest(engine::Ref<engine::Animator> animator, float seconds);
  engine::RoutineRef resting_;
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
