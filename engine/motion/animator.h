// Moves an object through the states of its controller. Unknown parameters are ignored, and so are values set on an
// inactive object: it starts from the beginning when it is activated.
#pragma once

#include <memory>
#include <span>

#include "base/data/field_table.h"
#include "engine/motion/animator_controller.h"
#include "engine/motion/moving.h"

namespace engine {

// A parameter by name, or by the id of its name.
class ParameterId {
 public:
  ParameterId(std::string_view name);
  ParameterId(const std::string& name) : ParameterId(std::string_view(name)) {}
  ParameterId(const char* name) : ParameterId(std::string_view(name)) {}
  explicit ParameterId(int32_t hash) : hash(hash) {}
  int32_t hash;
};

class Animator : public Component, public Moving {
 public:
  Ref<AnimatorController> controller;
  float speed = 1;

  void setBool(ParameterId id, bool value) { set(id, AnimatorController::Kind::Bool, value); }
  void setInteger(ParameterId id, int value) { set(id, AnimatorController::Kind::Int, static_cast<float>(value)); }
  void setFloat(ParameterId id, float value) { set(id, AnimatorController::Kind::Float, value); }
  // Waits until a transition takes it.
  void setTrigger(ParameterId id) { set(id, AnimatorController::Kind::Trigger, 1); }
  bool getBool(ParameterId id) const { return get(id) != 0; }
  float getFloat(ParameterId id) const { return get(id); }
  bool hasParameter(ParameterId id) const;
  std::span<const AnimatorController::Parameter> parameters() const;

  AnimatorState state() const;                                  // of layer 0; during a fade, the old state
  void play(std::string_view state, float normalizedTime = 0);  // at once, without a transition

  // This animator's own behaviour of that type at a state, to listen to or change it. Null if there is none.
  template <class B>
  B* behaviour(std::string_view state) {
    for (StateBehaviour* candidate : behaviours(state)) {
      if (auto* found = dynamic_cast<B*>(candidate)) return found;
    }
    return nullptr;
  }

  void onDisabled() override;
  void onEnabled() override { startMoving(); }
  void onDestroyed() override;
  void move(float seconds) override;

 private:
  using Transition = AnimatorController::Transition;
  struct Playing {
    int state = -1;
    double time = 0, eventsCalledUntil = -1;  // seconds
  };
  struct StateData {  // this animator's data for one state
    ClipPose pose;
    std::vector<std::unique_ptr<StateBehaviour>> behaviours;
  };

  void set(ParameterId id, AnimatorController::Kind kind, float value);
  float get(ParameterId id) const;
  std::vector<StateBehaviour*> behaviours(std::string_view state);
  void prepare();
  void reset();
  bool isDue(const Transition& transition, const Playing& from) const;
  void startTransition(const Transition& transition);
  const Transition* findTransition() const;
  AnimatorState describe(const Playing& playing) const;
  float length(int state) const;
  using BehaviourHook = void (StateBehaviour::*)(Animator&, const AnimatorState&, int layer);
  void callBehaviours(const Playing& playing, BehaviourHook hook);
  void applyPose(Playing& playing, float weight);

  const AnimatorController* prepared_ = nullptr;
  std::vector<float> values_;
  std::vector<int32_t> hashes_;
  std::vector<StateData> stateData_;
  Playing current_, next_;
  float fadedSeconds_ = 0, fadeSeconds_ = 0;
};

}  // namespace engine

CITY_FIELDS_OF(engine, Animator);
