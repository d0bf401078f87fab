/*
 * Turns the text of a bound value into a reaction: objects shown or hidden, animator parameters
 * set, or a label given another key. The shared OnBind reads the value, drops missing ones and
 * normally repeats, and passes the text to OnStateChanged of the concrete binder. Objects and
 * animators need an entry with exactly that text, or fall back to a default.
 */
#include "game/ui/binding/state_binders.h"

#include "game/ui/binding/show_animation.h"
#include "game/ui/binding/text_binders.h"

namespace game {

void UIStateBinderBase::OnBind() {
  const base::Any boundValue = value(stateProperty);
  if (!boundValue) return;
  std::string state = boundValue.text();
  if (!bindOnNoStateChange && !lastState_.empty() && state == lastState_) return;
  // Stored before the call, so a bind caused by the reaction finds the new state. A missing value
  // does not clear it: "Locked", null, "Locked" reacts once unless `bindOnNoStateChange` is set.
  lastState_ = state;
  OnStateChanged(state);
}

template <class P>
static const P* pairOf(const std::vector<P>& pairs, const std::string& state) {
  const auto found = std::find_if(pairs.begin(), pairs.end(), [&](const P& pair) { return pair.state == state; });
  return found == pairs.end() ? nullptr : &*found;
}

template <class P>
static const P* pairAt(const std::vector<P>& pairs, int32_t index) {
  return index >= 0 && std::cmp_less(index, pairs.size()) ? &pairs[static_cast<size_t>(index)] : nullptr;
}

void UIStateSwitchBinder::OnStateChanged(const std::string& state) {
  const StateObjectArrayPair* shownPair = pairOf(array, state);
  // Searched from the end: of several entries named `defaultState` the last one wins, while pairOf
  // takes the first match.
  for (size_t i = array.size(); !shownPair && i-- > 0;) {
    if (array[i].state == defaultState) shownPair = &array[i];
  }
  if (!shownPair) shownPair = pairAt(array, defaultStateInt);
  // Asks the chosen entry, not the one being visited, so an object listed under two states stays
  // visible when the loop reaches the other one.
  const auto isShown = [&](const engine::Ref<engine::SceneObject>& object) {
    return shownPair && std::find(shownPair->gameObjects.begin(), shownPair->gameObjects.end(), object) !=
                            shownPair->gameObjects.end();
  };
  for (const StateObjectArrayPair& pair : array) {
    for (const auto& object : pair.gameObjects) {
      if (object) ShowAnimated(*object, isShown(object));
    }
  }
}

void AnimatorData::Apply() const {
  if (!Animator || !Animator->hasParameter(ParameterName)) return;
  switch (Type) {
    case TriggerType::String:
      return Animator->setTrigger(ParameterName);
    case TriggerType::Int:
      return Animator->setInteger(ParameterName, base::saturated<int32_t>(TriggerValue));
    case TriggerType::Float:
      return Animator->setFloat(ParameterName, TriggerValue);
    case TriggerType::Bool:
      return Animator->setBool(ParameterName, TriggerValue != 0);
  }
}

void UIAnimatorStateSwitchBinder::OnStateChanged(const std::string& state) {
  const StateAnimatorArrayPair* pair = pairOf(array, state);
  if (!pair) pair = pairAt(array, defaultStateInt);
  if (!pair) return;
  for (const AnimatorData& animator : pair->data) animator.Apply();
}

void UILocKeySwitchBinder::OnStateChanged(const std::string& state) {
  UILocLabelBinder* label = widget(target);
  if (!label) return;
  // No stop at the first match: if several entries contain the state, the last one's key remains.
  // Without a match the label keeps its key.
  for (const LocKeyObjectPair& pair : locKeys) {
    if (pair.locKeyString.empty() || pair.state.find(state) == std::string::npos) continue;
    label->locKey = pair.locKeyString;
    label->ForceBind();
  }
}

}  // namespace game
