/*
 * Carries out what animation clips ask for through their events. Parameters are passed on to other
 * animators, with the name in the event's string and the value in its number. Props are kept in a
 * list that is searched by name from the front. Two smaller components skip an intro that was
 * already shown and copy an animated opacity to a label.
 */
#include "game/view/animation/event_helper.h"

#include "engine/scene/world.h"
#include "engine/ui/label.h"

namespace game {

using engine::Animator;
using engine::SceneObject;

void AnimationEventHelper::AddProp(const std::string& name, SceneObject& prop) {
  // A prop without a name is not registered, and so is not destroyed by DestroyAllProps() either.
  if (!name.empty()) Props.push_back({name, prop});
}

SceneObject* AnimationEventHelper::GetProp(std::string_view name) const {
  const auto found = std::ranges::find(Props, name, &PropData::PropName);
  return found == Props.end() ? nullptr : found->PropInstance.get();
}

void AnimationEventHelper::RemoveProp(std::string_view name, bool destroys) {
  const auto found = std::ranges::find(Props, name, &PropData::PropName);
  if (found == Props.end()) return;
  if (destroys) engine::destroy(found->PropInstance);
  // Only the oldest entry of that name goes. If "cup" was added twice, GetProp("cup") returns the
  // second one afterwards.
  Props.erase(found);
}

void AnimationEventHelper::DestroyAllProps() {
  for (const PropData& prop : Props) engine::destroy(prop.PropInstance);
  Props.clear();
}

template <class F>
void AnimationEventHelper::each(F&& apply) {
  // Empty entries in the list are skipped.
  for (const auto& target : TargetAnimators) {
    if (target) apply(*target);
  }
  object().each<Animator>(apply);
}

void AnimationEventHelper::SendAnimationSetTrigger(const Event& event) {
  each([&](Animator& animator) { animator.setTrigger(event.stringParameter); });
}
void AnimationEventHelper::SendAnimationSetBool(const Event& event) {
  // Events carry the value as an integer: 0 means false, any other number true.
  each([&](Animator& animator) { animator.setBool(event.stringParameter, event.intParameter != 0); });
}
void AnimationEventHelper::SendAnimationSetInt(const Event& event) {
  each([&](Animator& animator) { animator.setInteger(event.stringParameter, event.intParameter); });
}
void AnimationEventHelper::SendAnimationSetFloat(const Event& event) {
  each([&](Animator& animator) { animator.setFloat(event.stringParameter, event.floatParameter); });
}

void AnimationEventHelper::MatchAnimatorBoolParameter(const Event& event) {
  auto* animator = object().get<Animator>();
  // Nothing changes if this object's own animator lacks the parameter or the first target is
  // empty.
  if (!animator || !animator->hasParameter(event.stringParameter) || TargetAnimators.empty() ||
      !TargetAnimators.front())
    return;
  animator->setBool(event.stringParameter, TargetAnimators.front()->getBool(event.stringParameter));
}

void AnimationEventHelper::AnimationHelperEnableAllTargets() {
  for (const auto& target : TargetAnimators) {
    // Only targets are activated here, not the animators below this object.
    if (target) target->object().setActive(true);
  }
}

void AnimationEventHelper::AnimationHelperDisableSelf() { object().setActive(false); }

void AnimationEventHelper::AnimationHelperDestroySelf() {
  auto* animator = object().get<Animator>();
  if (!animator) return;
  for (const auto& target : std::vector(TargetAnimators)) {  // a copy, as the loop may change this list
    auto* other = target ? target->object().get<AnimationEventHelper>() : nullptr;
    // Targets may have this animator in their own lists. Those entries are removed before the
    // object is destroyed, so that later events are not sent to it.
    if (other) std::erase(other->TargetAnimators, engine::Ref<Animator>(animator));
  }
  engine::destroy(engine::Ref<SceneObject>(object()));
}

// ---- play once -----------------------------------------------------------------------------------------------------

static bool wasShownOnce = false;

// The flag is shared by all instances. Passing false lets the next intro play in full again.
void AnimatorPlayOnceThenHold::SetEnabled(bool wasShown) { wasShownOnce = wasShown; }

void AnimatorPlayOnceThenHold::onEnabled() {
  // The first time the flag is still false, so no trigger is set and the intro runs. From then on,
  // enabling any instance sets its HoldTrigger, as the flag outlives the objects.
  if (MasterAnimator && wasShownOnce) MasterAnimator->setTrigger(HoldTrigger);
  wasShownOnce = true;
}

void AnimatedAlpha::onLateUpdate() {
  // The label is only touched when its opacity differs from the animated value.
  if (auto* label = object().get<engine::Label>(); label && label->alpha() != alpha) label->setAlpha(alpha);
}

}  // namespace game
