// The states of something that moves, as authored:
//
//   {"type": "AnimatorController", "parameters": [{"name": "state", "kind": "Int", "value": 1}],
//    "states": [{"name": "Idle", "clip": {"asset": "motion/bob"},
//                "transitions": [{"to": "Popped", "when": [{"parameter": "state", "is": "Equal", "value": 2}],
//                "seconds": 0.1}]},
//               {"name": "Popped", "clip": {"asset": "motion/pop"}, "behaviours": [{"type": "PlaySoundBehavior",
//               ...}]}]}
#pragma once

#include <string>
#include <vector>

#include "base/data/field_table.h"
#include "engine/motion/clip.h"

namespace engine {

class Animator;

// The state that an animator is in.
struct AnimatorState {
  std::string name;
  float normalizedTime = 0;  // 2.5: in the middle of the third round
  float length = 0, speed = 1;
  bool loop = false;
  bool is(std::string_view other) const { return name == other; }
  float seconds() const { return normalizedTime * length; }
};

// Code that runs with a state. Every animator has its own instances; they live as long as it does and keep their
// values.
class StateBehaviour : public Asset {
 public:
  virtual void onStateEntered(Animator&, const AnimatorState&, int /*layer*/) {}
  virtual void onStateUpdated(Animator&, const AnimatorState&, int /*layer*/) {}  // each frame in between
  virtual void onStateExited(Animator&, const AnimatorState&, int /*layer*/) {}
  virtual void onEnded() {}  // the animator is destroyed
};

class AnimatorController final : public Asset {
 public:
  enum class Kind : uint8_t { Bool, Int, Float, Trigger };
  enum class Is : uint8_t { Set, Unset, Equal, NotEqual, Greater, Less };

  struct Parameter {
    std::string name;
    Kind kind = Kind::Trigger;
    float value = 0;
  };
  struct Condition {
    std::string parameter;
    Is is = Is::Set;  // Set and Unset: for triggers and bools
    float value = 0;
  };
  struct Transition {
    std::string to;
    std::vector<Condition> when;  // all must hold
    float after = 0;              // not before this many loops
    float seconds = 0;            // duration of the fade to the next state
  };
  struct State {
    std::string name;
    Ref<Clip> clip;
    float speed = 1;
    std::vector<Ref<StateBehaviour>> behaviours;
    std::vector<Transition> transitions;
  };

  std::vector<Parameter> parameters;
  std::vector<State> states;         // starts in the first
  std::vector<Transition> anywhere;  // from every state except their target

  int find(std::string_view state) const;  // -1: none
  void onLoaded() override;                // rejects transitions to missing states
};

}  // namespace engine

template <>
struct base::Names<engine::AnimatorController::Kind> {
  using E = engine::AnimatorController::Kind;
  static constexpr EnumName list[] = {{"Bool", E::Bool}, {"Int", E::Int}, {"Float", E::Float}, {"Trigger", E::Trigger}};
};
template <>
struct base::Names<engine::AnimatorController::Is> {
  using E = engine::AnimatorController::Is;
  static constexpr EnumName list[] = {{"Set", E::Set},           {"Unset", E::Unset},     {"Equal", E::Equal},
                                      {"NotEqual", E::NotEqual}, {"Greater", E::Greater}, {"Less", E::Less}};
};
CITY_FIELDS_OF(engine, AnimatorController::Parameter);
CITY_FIELDS_OF(engine, AnimatorController::Condition);
CITY_FIELDS_OF(engine, AnimatorController::Transition);
CITY_FIELDS_OF(engine, AnimatorController::State);
CITY_FIELDS_OF(engine, AnimatorController);
