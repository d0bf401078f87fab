// Binders that react when the text of a value changes: "Locked", "True", the name of an enumeration's member.
#pragma once

#include "engine/motion/animator.h"
#include "game/ui/binding/binder.h"

namespace game {

class UIStateBinderBase : public UIBinderBase {
 public:
  UIStateBinderBase() { bindEvents = BindEvents::Start; }
  BoundProperty stateProperty;
  bool bindOnNoStateChange = false;

 protected:
  void OnBind() override;
  virtual void OnStateChanged(const std::string& state) = 0;

 private:
  std::string lastState_;
};

struct StateObjectArrayPair {
  std::string state;
  std::vector<engine::Ref<engine::SceneObject>> gameObjects;
};

// Shows the objects of the present state and hides those of the others.
class UIStateSwitchBinder final : public UIStateBinderBase {
 public:
  std::vector<StateObjectArrayPair> array;
  std::string defaultState;      // for states that are not listed
  int32_t defaultStateInt = -1;  // the same by index; without both, other states hide everything

 protected:
  void OnStateChanged(const std::string& state) override;
};

// An animator parameter to set; ignored if the animator lacks it.
struct AnimatorData {
  enum class TriggerType : int32_t { String, Int, Float, Bool };
  engine::Ref<engine::Animator> Animator;
  TriggerType Type = TriggerType::String;
  float TriggerValue = 0;
  std::string ParameterName;
  void Apply() const;
};
struct StateAnimatorArrayPair {
  std::string state;
  std::vector<AnimatorData> data;
};

class UIAnimatorStateSwitchBinder final : public UIStateBinderBase {
 public:
  std::vector<StateAnimatorArrayPair> array;
  int32_t defaultStateInt = -1;  // index of the entry for other states

 protected:
  void OnStateChanged(const std::string& state) override;
};

// Sets the key of a localised label on the same object by state. One entry may name several states: "Locked,Hidden".
struct LocKeyObjectPair {
  std::string state, locKeyString;
};
class UILocLabelBinder;
class UILocKeySwitchBinder final : public UIStateBinderBase {
 public:
  engine::Ref<UILocLabelBinder> target;
  std::vector<LocKeyObjectPair> locKeys;

 protected:
  void OnStateChanged(const std::string& state) override;
};

}  // namespace game

template <>
struct base::Names<game::AnimatorData::TriggerType> {
  using E = game::AnimatorData::TriggerType;
  static constexpr EnumName list[] = {{"String", E::String}, {"Int", E::Int}, {"Float", E::Float}, {"Bool", E::Bool}};
};
BINDABLE(UIStateBinderBase, UIBinderBase, stateProperty, bindOnNoStateChange);
AUTHORED(StateObjectArrayPair, state, gameObjects);
BINDABLE(UIStateSwitchBinder, UIStateBinderBase, array, defaultState, defaultStateInt);
AUTHORED(AnimatorData, Animator, Type, TriggerValue, ParameterName);
AUTHORED(StateAnimatorArrayPair, state, data);
BINDABLE(UIAnimatorStateSwitchBinder, UIStateBinderBase, array, defaultStateInt);
AUTHORED(LocKeyObjectPair, state, locKeyString);
BINDABLE(UILocKeySwitchBinder, UIStateBinderBase, target, locKeys);
