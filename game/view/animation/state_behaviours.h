// Behaviours of animator states. Each belongs to a state of a controller, and acts when that state is entered, when it
// is left, or after some time.
#pragma once

#include "base/data/event.h"
#include "engine/motion/animator.h"
#include "game/shell/bindable.h"

namespace game {

enum class TransitionType : int32_t { OnEnter, OnExit, AfterDelay };

// Acts once per stay in the state, even if it loops.
class TimedBehaviour : public engine::StateBehaviour {
 public:
  TransitionType When = TransitionType::OnEnter;
  float Delay = 0;  // seconds into the state

  void onStateEntered(engine::Animator& animator, const engine::AnimatorState& state, int) override;
  void onStateUpdated(engine::Animator& animator, const engine::AnimatorState& state, int) override;
  void onStateExited(engine::Animator& animator, const engine::AnimatorState& state, int) override;

 protected:
  virtual void act(engine::Animator& animator, const engine::AnimatorState& state) = 0;

 private:
  bool hasActed_ = false;
};

// Puts an object into a character's hand. `AnimationEventHelper` can find it again by name.
class AttachPropBehavior final : public TimedBehaviour {
 public:
  enum class PropAttachParent : int32_t { Bone, Parent };
  AttachPropBehavior() { When = TransitionType::AfterDelay; }
  std::string PropName;
  engine::Ref<engine::SceneObject> Prefab;
  PropAttachParent PropParent = PropAttachParent::Bone;
  std::string PropBone = "gameRoot";  // empty: the animated object itself
  glm::vec3 PositionOffset{0}, RotationOffset{0};

 protected:
  void act(engine::Animator& animator, const engine::AnimatorState& state) override;
};

class RemovePropBehavior final : public TimedBehaviour {
 public:
  RemovePropBehavior() { When = TransitionType::OnExit; }
  std::string PropName;

 protected:
  void act(engine::Animator& animator, const engine::AnimatorState& state) override;
};

class ChangeMixerSnapshotBehavior final : public TimedBehaviour {
 public:
  std::string SnapshotName;
  std::string ConditionFlag;  // an animator parameter that must equal `ConditionIsTrue`
  bool ConditionIsTrue = false;
  float transitionTimeSeconds = 0;

 protected:
  void act(engine::Animator& animator, const engine::AnimatorState& state) override;
};

// Requests a sound, and stops it when the animator is removed. See `JXEngineNotifications::AudioRequested`.
class PlaySoundBehavior final : public TimedBehaviour {
 public:
  std::string SoundId;
  bool is3D = false;  // played from the animated object, fading in
  float fadeInTime = 0, fadeOutTime = 0;
  bool matchAnimSpeed = false;  // raises the pitch if the state plays faster
  void onEnded() override;

 protected:
  void act(engine::Animator& animator, const engine::AnimatorState& state) override;
};

struct BehaviorAnimationEventParams {
  std::string functionName, stringParameter;
  int32_t intParameter = 0;
  float floatParameter = 0;
};

// Calls a function of the components on the animated object.
class SendAnimationEventBehavior final : public TimedBehaviour {
 public:
  BehaviorAnimationEventParams messageParams;

 protected:
  void act(engine::Animator& animator, const engine::AnimatorState& state) override;
};

class SetIntegerBehavior final : public TimedBehaviour {
 public:
  std::string ParameterName;
  int32_t Value = 0;

 protected:
  void act(engine::Animator& animator, const engine::AnimatorState& state) override;
};

class RandomIntegerAnimationBehavior final : public TimedBehaviour {
 public:
  std::string ParameterName;
  int32_t InclusiveMin = 0, ExclusiveMax = 100;

 protected:
  void act(engine::Animator& animator, const engine::AnimatorState& state) override;
};

// Varies the animation speed, so that characters do not walk in step.
class RandomSpeedBehavior final : public engine::StateBehaviour {
 public:
  float MinSpeed = 0.9f, MaxSpeed = 1.1f;
  bool RerollEveryTime = false, DoNotReset = false;
  void onStateEntered(engine::Animator& animator, const engine::AnimatorState&, int) override;
  void onStateExited(engine::Animator& animator, const engine::AnimatorState&, int) override;

 private:
  std::optional<float> speed_;
  float oldSpeed_ = 1;
};

// Raises events for a state: `animator.behaviour<StateTransitionMonitor>("Landed")->StateEntered.on(...)`.
class StateTransitionMonitor final : public engine::StateBehaviour {
 public:
  // animator, state, layer
  base::Event<engine::Animator&, const engine::AnimatorState&, int> StateEntered, StateExited;
  void onStateEntered(engine::Animator& animator, const engine::AnimatorState& state, int layer) override {
    StateEntered.raise(animator, state, layer);
  }
  void onStateExited(engine::Animator& animator, const engine::AnimatorState& state, int layer) override {
    StateExited.raise(animator, state, layer);
  }
};

// Destroys its object when its animator reaches one of these states.
class DestroyOnAnimState final : public engine::Component {
 public:
  std::vector<std::string> animStateNames;
  void onUpdate() override;
};

}  // namespace game

template <>
struct base::Names<game::TransitionType> {
  using E = game::TransitionType;
  static constexpr EnumName list[] = {{"OnEnter", E::OnEnter}, {"OnExit", E::OnExit}, {"AfterDelay", E::AfterDelay}};
};
template <>
struct base::Names<game::AttachPropBehavior::PropAttachParent> {
  using E = game::AttachPropBehavior::PropAttachParent;
  static constexpr EnumName list[] = {{"Bone", E::Bone}, {"Parent", E::Parent}};
};
template <>
struct base::Fields<game::TimedBehaviour> {
  using T = game::TimedBehaviour;
  static constexpr Entry list[] = {field<&T::When>("When"), field<&T::Delay>("Delay"),
                                   // alternative names in templates
                                   field<&T::Delay>("AttachDelay"), field<&T::Delay>("transitionDelay"),
                                   field<&T::Delay>("PlayDelay"), field<&T::Delay>("SendDelay")};
};
BINDABLE(AttachPropBehavior, TimedBehaviour, PropName, Prefab, PropParent, PropBone, PositionOffset, RotationOffset);
BINDABLE(RemovePropBehavior, TimedBehaviour, PropName);
BINDABLE(ChangeMixerSnapshotBehavior, TimedBehaviour, SnapshotName, ConditionFlag, ConditionIsTrue,
         transitionTimeSeconds);
BINDABLE(PlaySoundBehavior, TimedBehaviour, SoundId, is3D, fadeInTime, fadeOutTime, matchAnimSpeed);
AUTHORED(BehaviorAnimationEventParams, functionName, stringParameter, intParameter, floatParameter);
BINDABLE(SendAnimationEventBehavior, TimedBehaviour, messageParams);
BINDABLE(SetIntegerBehavior, TimedBehaviour, ParameterName, Value);
BINDABLE(RandomIntegerAnimationBehavior, TimedBehaviour, ParameterName, InclusiveMin, ExclusiveMax);
AUTHORED(RandomSpeedBehavior, MinSpeed, MaxSpeed, RerollEveryTime, DoNotReset);
AUTHORED(StateTransitionMonitor);
AUTHORED(DestroyOnAnimState, animStateNames);
