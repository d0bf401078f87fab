// What the animal of a park does while the player looks at its park: it hops to a visible place and faces the camera
// until the player looks elsewhere.
#pragma once

#include "game/play/critters/actions.h"

namespace game {

class PreInspectAction final : public ICritterAction {
 public:
  static const PreInspectAction Default;
  explicit PreInspectAction(float speed = 1) : speed_(speed) {}
  bool CanPerform(const CritterState&) const override { return true; }
  bool IsComplete(const CritterState& state) const override { return state.DurationComplete(); }
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override;
  void OnComplete(CritterState& state, engine::Transform& transform) const override { EndHop(state, transform); }

 private:
  const float speed_;  // tiles per second, horizontally
};

class InspectAction final : public ICritterAction {
 public:
  static const InspectAction Default;
  float RotationSpeedMultiplier = 1;
  bool CanPerform(const CritterState&) const override { return true; }
  bool IsComplete(const CritterState& state) const override { return state.EarlyOut; }
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override;
  void OnComplete(CritterState& state, engine::Transform& transform) const override;
};

}  // namespace game
