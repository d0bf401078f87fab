// What animals do. Designers write these as assets with their tuning; all animals share one instance.
#pragma once

#include "engine/motion/curve.h"
#include "game/city/critters/critter.h"
#include "game/shell/bindable.h"

namespace game {

void LookAlong(engine::Transform& transform, const glm::vec3& way);  // unless `way` is 0
void EndHop(CritterState& state, engine::Transform& transform);      // at its target, upright

// The tuning fields are all an action holds, and its methods are const: one instance serves many
// animals at once, so anything that changes during a hop belongs in CritterState.
class HopAction final : public CritterAction {
 public:
  // Speed is measured over the ground and has to be above 0, as it divides the distance. Since it
  // fixes the duration, floatiness only shapes the arc: a level hop of half a second peaks at
  // about 0.16 with 1 and at 0.31 with 2.
  float speed = 1, distance = 0.5f, floatiness = 1;
  bool CanPerform(const CritterState& state) const override;
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override;
  void OnComplete(CritterState& state, engine::Transform& transform) const override { EndHop(state, transform); }
};

class MoveAction final : public CritterAction {
 public:
  float speed = 1, distance = 0.5f;
  bool CanPerform(const CritterState& state) const override;
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override;
  void OnComplete(CritterState& state, engine::Transform& transform) const override;
};

class LookAction final : public CritterAction {
 public:
  // At 0.5, a turn of 90 degrees takes one second.
  float lookSpeed = 1;  // half turns a second
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override;
  void OnComplete(CritterState& state, engine::Transform& transform) const override;
};

class IdleAction final : public CritterAction {
 public:
  // The length of the pause is drawn between these anew at each start, so animals sharing the
  // instance fall out of step.
  float minTime = 0.5f, maxTime = 2;
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnUpdate(CritterState& state, engine::Transform&, float seconds) const override { state.Elapsed += seconds; }
};

// The flight of a tapped animal to its park; the camera follows.
class ZoopAction final : public CritterAction {
 public:
  float duration = 1;
  // Read in a chain: the first turns the share of time into progress, and the second is read at
  // that progress, so changing the first also shifts when the heights are reached.
  engine::Curve lerpCurve, heightCurve;  // progress over time; height over progress
  std::string soundId;
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override;
  void OnComplete(CritterState& state, engine::Transform& transform) const override;
};

}  // namespace game

// Fields are listed by name, so renaming one above means renaming it here.
AUTHORED(HopAction, speed, distance, floatiness);
AUTHORED(MoveAction, speed, distance);
AUTHORED(LookAction, lookSpeed);
AUTHORED(IdleAction, minTime, maxTime);
AUTHORED(ZoopAction, duration, lerpCurve, heightCurve, soundId);
