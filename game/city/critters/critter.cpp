/*
 * Moves a critter through a chain of actions: each frame advances the current one, and once it is
 * complete, the brain picks the next. Queued actions come first, then a random valid one from a
 * random goal.
 */
#include "game/city/critters/critter.h"

#include "base/data/random.h"
#include "engine/scene/transform.h"
#include "game/city/critters/critter_system.h"
#include "game/data/records/agents.h"

namespace game {

const DoNothingAction DoNothingAction::Default;

bool CritterState::CanFly() const { return Data.HasAbility(CritterAbility::CanFly); }
ICritterView* CritterState::View() const { return System ? System->View() : nullptr; }

void CritterAction::OnInit(CritterState& state, engine::Transform& transform) const {
  state.Elapsed = 0;
  state.Start = transform.position();
}

const ICritterAction& CritterBrain::ChooseAction(CritterState& state) const {
  if (!state.ActionQueue.empty()) {
    // Queued actions skip the CanPerform check.
    const ICritterAction* next = state.ActionQueue.front();
    state.ActionQueue.pop_front();
    return *next;
  }
  if (Goals.empty()) return DoNothingAction::Default;
  std::vector<const ICritterAction*> valid;
  // Only one goal is drawn. If none of its actions is possible, the critter does nothing this
  // time, even if another goal had one.
  for (const auto& action : Goals[base::random().index(Goals.size())].Actions) {
    if (action && action->CanPerform(state)) valid.push_back(&*action);
  }
  return valid.empty() ? DoNothingAction::Default : *valid[base::random().index(valid.size())];
}

void Critter::Init(const ProtoCritter& protoData, CritterSystem* system) {
  state_ = std::make_unique<CritterState>(protoData, system);
  state_->Start = transform().position();
  currentAction_ = &DoNothingAction::Default;
}

void Critter::begin(const ICritterAction& action) {
  // Only the address is kept, so the action must outlive its use here.
  currentAction_ = &action;
  action.OnInit(*state_, transform());
}

void Critter::OnUpdate(float seconds) {
  // Without Init there is no state, and the critter stays idle.
  if (!state_) return;
  currentAction_->OnUpdate(*state_, transform(), seconds);
  if (!currentAction_->IsComplete(*state_)) return;
  currentAction_->OnComplete(*state_, transform());
  begin(Brain ? Brain->ChooseAction(*state_) : DoNothingAction::Default);
}

}  // namespace game
