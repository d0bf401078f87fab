/*
 * Lets animator states trigger props, sounds, events and parameter changes. TimedBehaviour decides
 * when: it receives the state's enter, update and exit calls and passes control to act() in the
 * derived class, which only does the work. RandomSpeedBehavior handles enter and exit itself,
 * because it has a speed to restore, and DestroyOnAnimState is a component that polls the
 * animator.
 */
#include "game/view/animation/state_behaviours.h"

#include "base/data/random.h"
#include "engine/scene/world.h"
#include "game/shell/engine_notices.h"
#include "game/view/animation/event_helper.h"
#include "game/view/audio/looping_sounds.h"

namespace game {

using engine::Animator;
using engine::AnimatorState;
using engine::SceneObject;

void TimedBehaviour::onStateEntered(Animator& animator, const AnimatorState& state, int) {
  if (When != TransitionType::OnEnter) return;  // an object that was hidden enters its state again, without an exit
  hasActed_ = true;
  act(animator, state);
}

void TimedBehaviour::onStateUpdated(Animator& animator, const AnimatorState& state, int) {
  // The flag limits this to one action while the state goes on. A delay of zero acts in the first
  // update, not on entry.
  if (hasActed_ || When != TransitionType::AfterDelay || Delay > state.seconds()) return;
  hasActed_ = true;
  act(animator, state);
}

// Clearing the flag lets the next stay act again. If the state is left before the delay has
// passed, the delayed action does not happen.
void TimedBehaviour::onStateExited(Animator& animator, const AnimatorState& state, int) {
  if (When == TransitionType::OnExit) act(animator, state);
  hasActed_ = false;
}

void AttachPropBehavior::act(Animator& animator, const AnimatorState&) {
  SceneObject& host = animator.object();
  auto* props = host.get<AnimationEventHelper>();
  SceneObject* bone = PropBone.empty() ? &host : host.find(PropBone);
  if (!props || !Prefab || !bone) return;
  // The prop starts under the bone so that the offsets below are measured from the bone, even if
  // it is then moved to the host's parent.
  SceneObject& prop = engine::copy(*Prefab, bone);
  props->AddProp(PropName, prop);
  prop.transform().setLocalPosition(PositionOffset);
  prop.transform().setLocalEuler(RotationOffset);
  if (PropParent == PropAttachParent::Parent && host.parent()) prop.setParent(host.parent(), engine::Keep::World);
  // Comes last, because keeping the world pose in a change of parent can alter the local scale.
  prop.transform().setLocalScale(glm::vec3(1));
}

void RemovePropBehavior::act(Animator& animator, const AnimatorState&) {
  auto* props = animator.object().get<AnimationEventHelper>();
  if (props && !PropName.empty()) props->RemoveProp(PropName, true);
}

void ChangeMixerSnapshotBehavior::act(Animator& animator, const AnimatorState&) {
  // With a flag named, the default ConditionIsTrue of false acts only while that flag is off.
  if (!ConditionFlag.empty() && animator.getBool(ConditionFlag) != ConditionIsTrue) return;
  if (SnapshotName.empty()) return;
  RaiseAdvancedAudio({.eventType = AdvancedAudioEventType::ChangeMixerSnapshot,
                      .fadeTime = transitionTimeSeconds,
                      .snapshotName = SnapshotName});
}

void PlaySoundBehavior::act(Animator& animator, const AnimatorState& state) {
  if (SoundId.empty()) return;
  // A sound that is not 3D has no position and starts without a fade.
  JXEngineNotifications::RaiseAudio({.id = SoundId,
                                     .fadeSeconds = is3D ? fadeInTime : 0,
                                     .pitch = matchAnimSpeed ? state.speed : 1,
                                     .position = is3D ? &animator.object() : nullptr});
}

// Leaving the state sends no stop request; this one goes out when the behaviour ends, whether or
// not the sound was ever started.
void PlaySoundBehavior::onEnded() {
  if (!SoundId.empty()) JXEngineNotifications::RaiseAudio({.id = SoundId, .stop = true, .fadeSeconds = fadeOutTime});
}

void SendAnimationEventBehavior::act(Animator& animator, const AnimatorState&) {
  // Unpacks by position, so the names must follow the order of the fields in
  // BehaviorAnimationEventParams.
  const auto& [function, text, integer, number] = messageParams;
  engine::sendEvent(animator.object(), {function, text, integer, number});
}

void SetIntegerBehavior::act(Animator& animator, const AnimatorState&) { animator.setInteger(ParameterName, Value); }

void RandomIntegerAnimationBehavior::act(Animator& animator, const AnimatorState&) {
  // The defaults of 0 and 100 give 0 to 99.
  animator.setInteger(ParameterName, base::random().between(InclusiveMin, ExclusiveMax));
}

void RandomSpeedBehavior::onStateEntered(Animator& animator, const AnimatorState&, int) {
  // Must be saved before the speed is overwritten, as the exit restores it.
  oldSpeed_ = animator.speed;
  // The first draw is kept for later entries unless RerollEveryTime is set, so the pace stays the
  // same.
  if (!speed_ || RerollEveryTime) speed_ = base::random().between(MinSpeed, MaxSpeed);
  animator.speed = *speed_;
}

void RandomSpeedBehavior::onStateExited(Animator& animator, const AnimatorState&, int) {
  if (!DoNotReset) animator.speed = oldSpeed_;
}

void DestroyOnAnimState::onUpdate() {
  const auto* animator = object().get<Animator>();
  if (!animator) return;
  const std::string state = animator->state().name;
  if (std::find(animStateNames.begin(), animStateNames.end(), state) != animStateNames.end())
    engine::destroy(engine::Ref<SceneObject>(object()));
}

}  // namespace game
