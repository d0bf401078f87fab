// How an animal lives: it does one thing at a time, and when that is done its brain chooses the next. Kinds of critters
// and of actions derive from these; an action keeps nothing of a single critter, since one serves them all.
#pragma once

#include <deque>
#include <glm/gtc/quaternion.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <vector>

#include "engine/scene/asset.h"
#include "engine/scene/component.h"

namespace engine {
class Transform;
}

namespace game {

class CritterSystem;
class ICritterView;
class ParkOffset;
struct ProtoCritter;
struct CritterState;

class ICritterAction {
 public:
  virtual ~ICritterAction() = default;
  virtual bool CanPerform(const CritterState& state) const = 0;
  virtual bool IsComplete(const CritterState& state) const = 0;
  virtual void OnInit(CritterState& state, engine::Transform& transform) const = 0;
  virtual void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const = 0;
  virtual void OnComplete(CritterState& state, engine::Transform& transform) const = 0;
};

struct CritterState {
  CritterState(const ProtoCritter& data, CritterSystem* system) : Data(data), System(system) {}

  const ProtoCritter& Data;
  CritterSystem* const System;    // of its city; none: it lives in no city
  ICritterView* View() const;     // whoever shows that city's critters
  glm::vec3 Start{0}, Target{0};  // of the action
  glm::quat Rotation{1, 0, 0, 0};
  float Elapsed = 0, Duration = 0;  // seconds
  bool IsGrounded = false, IsInPark = false;
  float StateFloat = 0;                           // for the action
  bool EarlyOut = false;                          // it ends before its time
  std::deque<const ICritterAction*> ActionQueue;  // before anything that the brain would choose
  int32_t ParkRotation = 0;
  const ParkOffset* ParkOffsets = nullptr;

  bool CanFly() const;
  float NormalizedTime() const { return Duration == 0 ? 0 : Elapsed / Duration; }
  bool DurationComplete() const { return Elapsed >= Duration; }
};

// Written by designers, as an asset with its tuning.
class CritterAction : public engine::Asset, public ICritterAction {
 public:
  bool CanPerform(const CritterState&) const override { return true; }
  bool IsComplete(const CritterState& state) const override { return state.DurationComplete(); }
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnComplete(CritterState&, engine::Transform&) const override {}
};

// Lets time pass.
class DoNothingAction final : public ICritterAction {
 public:
  static const DoNothingAction Default;
  bool CanPerform(const CritterState&) const override { return true; }
  bool IsComplete(const CritterState& state) const override { return state.DurationComplete(); }
  void OnInit(CritterState&, engine::Transform&) const override {}
  void OnUpdate(CritterState& state, engine::Transform&, float seconds) const override { state.Elapsed += seconds; }
  void OnComplete(CritterState&, engine::Transform&) const override {}
};

struct CritterGoal {
  std::vector<engine::Ref<CritterAction>> Actions;
};

class CritterBrain final : public engine::Asset {
 public:
  std::vector<CritterGoal> Goals;
  engine::Ref<CritterAction> Zoop;  // the flight into a park

  // What is queued, else anything that it can do now for any of its goals.
  const ICritterAction& ChooseAction(CritterState& state) const;
};

class Critter : public engine::Component {
 public:
  engine::Ref<CritterBrain> Brain;

  virtual void Init(const ProtoCritter& protoData, CritterSystem* system);
  virtual void OnPointerClicked() = 0;
  void OnUpdate(float seconds);  // each frame, by whoever holds it
  const ProtoCritter& ProtoData() const { return state_->Data; }
  CritterState& State() { return *state_; }

 protected:
  void begin(const ICritterAction& action);  // leaves the present one where it is
  const ICritterAction& current() const { return *currentAction_; }

 private:
  std::unique_ptr<CritterState> state_;
  const ICritterAction* currentAction_ = &DoNothingAction::Default;
};

}  // namespace game

template <>
struct base::Fields<game::CritterGoal> {
  static constexpr Entry list[] = {field<&game::CritterGoal::Actions>("Actions")};
};
template <>
struct base::Fields<game::CritterBrain> {
  static constexpr Entry list[] = {field<&game::CritterBrain::Goals>("Goals"),
                                   field<&game::CritterBrain::Zoop>("Zoop")};
};
template <>
struct base::Fields<game::Critter> {
  static constexpr Entry list[] = {field<&game::Critter::Brain>("Brain")};
};
