// Lets a clip control more than its own animator: other animators, objects in a character's hands, its own removal.
// Clips call these functions by name.
#pragma once

#include "engine/motion/animator.h"
#include "game/shell/bindable.h"

namespace game {

class AnimationEventHelper final : public engine::Component {
 public:
  using Event = engine::AnimationEvent;
  struct PropData {
    std::string PropName;
    engine::Ref<engine::SceneObject> PropInstance;
  };
  std::vector<engine::Ref<engine::Animator>> TargetAnimators;
  std::vector<PropData> Props;  // in the order of their registration; templates may list some

  // If several props have the same name, the oldest is used.
  void AddProp(const std::string& name, engine::SceneObject& prop);
  engine::SceneObject* GetProp(std::string_view name) const;
  void RemoveProp(std::string_view name, bool destroys);
  void DestroyAllProps();
  void ClearPropReferences() { Props.clear(); }

  // To all targets, then to the animators on this object and its children.
  void SendAnimationSetTrigger(const Event& event);
  void SendAnimationSetBool(const Event& event);
  void SendAnimationSetInt(const Event& event);
  void SendAnimationSetFloat(const Event& event);
  void MatchAnimatorBoolParameter(const Event& event);  // copies the first target's value
  void AnimationHelperEnableAllTargets();
  void AnimationHelperDisableSelf();
  void AnimationHelperDestroySelf();

 private:
  template <class F>
  void each(F&& apply);
};

// Plays a long intro only the first time; later ones jump to its end.
class AnimatorPlayOnceThenHold final : public engine::Component {
 public:
  engine::Ref<engine::Animator> MasterAnimator;
  std::string HoldTrigger;
  void onEnabled() override;
  static void SetEnabled(bool wasShown);
};

// Lets clips fade a label.
class AnimatedAlpha final : public engine::Component {
 public:
  float alpha = 1;
  void onEnabled() override { onLateUpdate(); }
  void onLateUpdate() override;
};

}  // namespace game

AUTHORED(AnimationEventHelper::PropData, PropName, PropInstance);
AUTHORED(AnimationEventHelper, TargetAnimators, Props, SendAnimationSetTrigger, SendAnimationSetBool,
         SendAnimationSetInt, SendAnimationSetFloat, MatchAnimatorBoolParameter, AnimationHelperEnableAllTargets,
         AnimationHelperDisableSelf, AnimationHelperDestroySelf);
AUTHORED(AnimatorPlayOnceThenHold, MasterAnimator, HoldTrigger);
AUTHORED(AnimatedAlpha, alpha);
