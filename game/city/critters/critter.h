// The behaviour of an animal: it performs one action at a time, and then its brain chooses the next. Kinds of critters
// and actions derive from these classes. An action must not store a critter's state, as one object serves all critters.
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
  CritterSystem* const System;    // null if it belongs to no city
  ICritterView* View() const;     // the view of that city's critters
  glm::vec3 Start{0}, Target{0};  // positions for the current action
  glm::quat Rotation{1, 0, 0, 0};
  float Elapsed = 0, Duration = 0;  // seconds
  bool IsGrounded = false, IsInPark = false;
  bool StaysInland = false;                       // does not walk to the edge of the city's land
  float StateFloat = 0;                           // free for use by the action
  bool EarlyOut = false;                          // set it to end the action early
  std::deque<const ICritterAction*> ActionQueue;  // performed before the brain chooses again
  int32_t ParkRotation = 0;
  const ParkOffset* ParkOffsets = nullptr;

  bool CanFly() const;
  float NormalizedTime() const { return Duration == 0 ? 0 : Elapsed / Duration; }
  bool DurationComplete() const { return Elapsed >= Duration; }
};

// An action authored as an asset, with its settings.
class CritterAction : public engine::Asset, public ICritterAction {
 public:
  bool CanPerform(const CritterState&) const override { return true; }
  bool IsComplete(const CritterState& state) const override { return state.DurationComplete(); }
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnComplete(CritterState&, engine::Transform&) const override {}
};

// Waits for the duration.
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

  // The next queued action, or else a random possible one from any of its goals.
  const ICritterAction& ChooseAction(CritterState& state) const;
};

class Critter : public engine::Component {
 public:
  engine::Ref<CritterBrain> Brain;

  virtual void Init(const ProtoCritter& protoData, CritterSystem* system);
  virtual void OnPointerClicked() = 0;
  void OnUpdate(float seconds);  // call each frame
  const ProtoCritter& ProtoData() const { return state_->Data; }
  CritterState& State() { return *state_; }

 protected:
  void begin(const ICritterAction& action);  // drops the current action without completing it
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
