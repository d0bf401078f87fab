/*
 * Runs a state machine per animated object and shows the clips of its states. Each move advances
 * the playing times, ends a finished fade, looks for a due transition, calls the behaviours and
 * then writes the poses. At most two states play at once: the current one and, during a fade, the
 * next. Everything derived from the controller is built by prepare, which must run before states
 * or values are used by index.
 */
#include "engine/motion/animator.h"

#include <algorithm>

#include "base/error/error.h"
#include "engine/scene/faults.h"

namespace engine {

using Controller = AnimatorController;

ParameterId::ParameterId(std::string_view name) {
  uint32_t value = 2166136261u;
  // This is the 32-bit FNV-1a hash. The cast keeps bytes above 127 from being sign-extended, so
  // the id does not depend on whether char is signed.
  for (const char c : name) value = (value ^ static_cast<uint8_t>(c)) * 16777619u;
  hash = static_cast<int32_t>(value);
}

int Controller::find(std::string_view state) const {
  const auto found = std::find_if(states.begin(), states.end(), [&](const State& s) { return s.name == state; });
  return found == states.end() ? -1 : static_cast<int>(found - states.begin());
}

// Checking here lets startTransition use the result of find as an index without testing for -1.
void Controller::onLoaded() {
  const auto check = [&](const std::vector<Transition>& transitions) {
    for (const Transition& transition : transitions) {
      if (find(transition.to) < 0) throw base::BadFormat(path() + ": there is no state \"" + transition.to + "\"");
      for (const Condition& condition : transition.when) {
        const auto matches = [&](const Parameter& parameter) { return parameter.name == condition.parameter; };
        if (std::none_of(parameters.begin(), parameters.end(), matches)) {
          throw base::BadFormat(path() + ": there is no parameter \"" + condition.parameter + "\"");
        }
      }
    }
  };
  check(anywhere);
  for (const State& state : states) check(state.transitions);
}

// ---- parameters ---------------------------------------------------------------------------------------------------

void Animator::prepare() {
  // Only a different controller causes a rebuild, which also drops all values and the playing
  // state. The entries of hashes_, values_ and stateData_ follow the order of the controller's
  // parameters and states.
  if (prepared_ == controller.get()) return;
  prepared_ = controller.get();
  hashes_.clear();
  stateData_.clear();
  if (prepared_) {
    for (const Controller::Parameter& parameter : prepared_->parameters)
      hashes_.push_back(ParameterId(parameter.name).hash);
    for (const Controller::State& state : prepared_->states) {
      StateData& data = stateData_.emplace_back();
      if (state.clip) data.pose = ClipPose(state.clip, object());
      for (const Ref<StateBehaviour>& behaviour : state.behaviours) {
        if (!behaviour) continue;
        // The controller is shared, so each animator clones the behaviours to keep their values
        // apart.
        data.behaviours.emplace_back(static_cast<StateBehaviour*>(cloneData(*behaviour).release()));
      }
    }
  }
  reset();
}

void Animator::reset() {
  values_.clear();
  if (prepared_) {
    for (const Controller::Parameter& parameter : prepared_->parameters) values_.push_back(parameter.value);
  }
  // State -1 makes the next move begin with the first state. No exit hooks are called here.
  current_ = next_ = {};
}

std::span<const Controller::Parameter> Animator::parameters() const {
  return controller ? std::span<const Controller::Parameter>(controller->parameters)
                    : std::span<const Controller::Parameter>();
}

bool Animator::hasParameter(ParameterId id) const {
  const auto available = parameters();
  return std::any_of(available.begin(), available.end(),
                     [&](const auto& parameter) { return ParameterId(parameter.name).hash == id.hash; });
}

void Animator::set(ParameterId id, Controller::Kind kind, float value) {
  if (!object().active()) return;
  // This has to come before the loop, since a rebuild would overwrite the new value with the
  // default.
  prepare();
  for (size_t i = 0; i < hashes_.size(); ++i) {
    // A value of the wrong kind is ignored: setFloat does not change an Int parameter.
    if (hashes_[i] == id.hash && prepared_->parameters[i].kind == kind) values_[i] = value;
  }
}

float Animator::get(ParameterId id) const {
  for (size_t i = 0; i < hashes_.size() && i < values_.size(); ++i) {
    if (hashes_[i] == id.hash) return values_[i];
  }
  // Before the first prepare there are no values yet, so the authored default is reported; an
  // unknown parameter gives 0.
  for (const Controller::Parameter& parameter : parameters()) {
    if (ParameterId(parameter.name).hash == id.hash) return parameter.value;
  }
  return 0;
}

// ---- states -------------------------------------------------------------------------------------------------------

float Animator::length(int state) const {
  const Ref<Clip>& clip = prepared_->states[static_cast<size_t>(state)].clip;
  const float duration = clip ? clip->duration() : 0;
  // The fallback of 1 second avoids a division by zero in describe and gives states without a clip
  // a loop length for `after`.
  return duration > 0 ? duration : 1;
}

AnimatorState Animator::describe(const Playing& playing) const {
  // An index from an earlier controller would mean nothing in the new one, so the result is empty
  // until prepare has run.
  if (playing.state < 0 || !prepared_ || prepared_ != controller.get()) return {};
  const Controller::State& state = prepared_->states[static_cast<size_t>(playing.state)];
  return {state.name, static_cast<float>(playing.time / length(playing.state)), length(playing.state),
          state.speed * speed, state.clip && state.clip->loop};
}

AnimatorState Animator::state() const { return describe(current_); }

std::vector<StateBehaviour*> Animator::behaviours(std::string_view name) {
  prepare();
  std::vector<StateBehaviour*> result;
  const int state = prepared_ ? prepared_->find(name) : -1;
  if (state < 0) return result;
  // The animator keeps ownership; the pointers are valid until prepare rebuilds stateData_.
  for (const auto& behaviour : stateData_[static_cast<size_t>(state)].behaviours) result.push_back(behaviour.get());
  return result;
}

void Animator::callBehaviours(const Playing& playing, BehaviourHook hook) {
  if (playing.state < 0) return;
  const AnimatorState state = describe(playing);
  for (const auto& behaviour : stateData_[static_cast<size_t>(playing.state)].behaviours) {
    // Each call is guarded on its own, so one failing behaviour does not keep the others from
    // running.
    guarded(behaviour->type()->name, [&] { ((*behaviour).*hook)(*this, state, 0); });
  }
}

void Animator::play(std::string_view name, float normalizedTime) {
  prepare();
  const int state = prepared_ ? prepared_->find(name) : -1;
  if (state < 0) return;
  // The list holds copies, so a behaviour that changes the playing states does not disturb this
  // loop.
  for (const Playing& left : {current_, next_}) callBehaviours(left, &StateBehaviour::onStateExited);
  const double time = normalizedTime * length(state);
  // Events are called after the last value and up to the time. From the start that is -1, so an
  // event at 0 is still called; with 0.5 of a 2 second clip both are 1, and an event at 1 is not.
  current_ = {state, time, time - (normalizedTime > 0 ? 0 : 1)};
  next_ = {};
  callBehaviours(current_, &StateBehaviour::onStateEntered);
}

bool Animator::isDue(const Transition& transition, const Playing& from) const {
  // `after` counts loops: 1.5 with a clip of 2 seconds means from second 3 on. Without conditions,
  // this time alone decides.
  if (from.time < transition.after * length(from.state)) return false;
  return std::all_of(transition.when.begin(), transition.when.end(), [&](const Controller::Condition& condition) {
    const float value = get(condition.parameter);
    switch (condition.is) {
      case Controller::Is::Set:
        return value != 0;
      case Controller::Is::Unset:
        return value == 0;
      case Controller::Is::Equal:
        return value == condition.value;
      case Controller::Is::NotEqual:
        return value != condition.value;
      case Controller::Is::Greater:
        return value > condition.value;
      case Controller::Is::Less:
        return value < condition.value;
    }
    return false;
  });
}

const Animator::Transition* Animator::findTransition() const {
  for (const Transition& transition : prepared_->anywhere) {
    // Without the test for the current state, a condition that stays true would restart the same
    // state again and again. A state's own transitions may lead back to it.
    if (prepared_->find(transition.to) != current_.state && isDue(transition, current_)) return &transition;
  }
  for (const Transition& transition : prepared_->states[static_cast<size_t>(current_.state)].transitions) {
    if (isDue(transition, current_)) return &transition;
  }
  return nullptr;
}

void Animator::startTransition(const Transition& transition) {
  // Triggers are used up before any hook runs, so one that a behaviour sets again while entering
  // the state is kept.
  for (const Controller::Condition& condition : transition.when) {
    const int32_t hash = ParameterId(condition.parameter).hash;
    for (size_t i = 0; i < hashes_.size(); ++i) {
      if (hashes_[i] == hash && prepared_->parameters[i].kind == Controller::Kind::Trigger) values_[i] = 0;
    }
  }
  // This also guarantees that fadeSeconds_ is above 0 where move divides by it.
  if (transition.seconds <= 0) return play(transition.to);
  next_ = {prepared_->find(transition.to)};
  fadedSeconds_ = 0;
  fadeSeconds_ = transition.seconds;
  callBehaviours(next_, &StateBehaviour::onStateEntered);
}

void Animator::applyPose(Playing& playing, float weight) {
  if (playing.state < 0) return;
  const ClipPose& pose = stateData_[static_cast<size_t>(playing.state)].pose;
  if (!pose.clip()) return;
  const float duration = pose.clip()->duration();
  const bool wraps = pose.clip()->loop && duration > 0;
  // The playing time runs on over loops and is wrapped just for display: second 5 of a 2 second
  // loop shows second 1.
  pose.show(static_cast<float>(wraps ? std::fmod(playing.time, duration) : playing.time), weight);
  // The mark is moved before the events are called, so that a function which calls play can set
  // its own.
  const double from = std::exchange(playing.eventsCalledUntil, playing.time);
  pose.callEvents(object(), from, playing.time);
}

void Animator::move(float seconds) {
  prepare();
  if (!prepared_ || prepared_->states.empty()) return;
  const bool begins = current_.state < 0;
  if (begins) play(prepared_->states[0].name);
  const auto advance = [&](Playing& playing) {
    if (playing.state >= 0)
      playing.time += seconds * speed * prepared_->states[static_cast<size_t>(playing.state)].speed;
  };
  // A state that has just begun is not advanced, so its first frame shows the very start.
  if (!begins) advance(current_);
  advance(next_);
  // The fade counts plain seconds, regardless of speed. With a fade of 0.1 and steps of 0.04 it
  // ends in the third step, at 0.12, and the next state carries on from the time it has reached.
  if (next_.state >= 0 && (fadedSeconds_ += seconds) >= fadeSeconds_) {
    callBehaviours(current_, &StateBehaviour::onStateExited);
    current_ = std::exchange(next_, {});
  }
  if (current_.state < 0) return;  // a behaviour has switched us off
  // Remembered so that a state entered further down gets its first onStateUpdated in the next
  // frame, not in this one.
  const int before = current_.state, fadesIn = next_.state;
  // No transition is looked for during a fade.
  if (next_.state < 0) {
    if (const Transition* transition = findTransition()) startTransition(*transition);
  }
  if (!begins && current_.state == before) callBehaviours(current_, &StateBehaviour::onStateUpdated);
  if (next_.state == fadesIn) callBehaviours(next_, &StateBehaviour::onStateUpdated);
  applyPose(current_, 1);
  // The old state was written at full weight just before, so this mixes from it to the new one.
  // The state is tested again because an event of the first pose may have called play.
  if (next_.state >= 0) applyPose(next_, fadedSeconds_ / fadeSeconds_);
}

void Animator::onDisabled() {
  stopMoving();
  if (!object().active()) reset();  // a reactivated object starts from the beginning; a re-enabled component continues
}

void Animator::onDestroyed() {
  for (const StateData& data : stateData_) {
    // This covers the behaviours of all states, including those never entered.
    for (const auto& behaviour : data.behaviours) guarded(behaviour->type()->name, [&] { behaviour->onEnded(); });
  }
}

}  // namespace engine

CITY_TABLE_OF(engine, Animator, field<&T::controller>("controller"), field<&T::speed>("speed"));
