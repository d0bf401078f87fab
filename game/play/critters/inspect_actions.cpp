/*
 * Takes a park animal to its resting place in one hop and then turns it to the camera. Both
 * actions keep what belongs to one animal in CritterState, so a shared const Default can serve
 * several animals. PreInspectAction::OnInit works out start, target, duration and upward speed,
 * and its OnUpdate reads them back, so OnInit has to run first. InspectAction doesn't end by time
 * but waits for EarlyOut.
 */
#include "game/play/critters/inspect_actions.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <limits>

#include "engine/draw/camera.h"
#include "engine/scene/transform.h"
#include "game/play/critters/park_offset.h"
#include "game/ui/context/ui_context.h"

namespace game {

const PreInspectAction PreInspectAction::Default;
const InspectAction InspectAction::Default;

static constexpr float kFallAcceleration = -5;  // tiles per second squared
static constexpr float kTurnPerFrame = 0.1f;    // share of the remaining angle per frame

// ---- on its way

void PreInspectAction::OnInit(CritterState& state, engine::Transform& transform) const {
  state.Elapsed = 0;
  state.Start = transform.position();
  state.Target = {std::floor(state.Start.x) + 0.5f, 0, std::floor(state.Start.z) + 0.5f};
  if (state.ParkOffsets) state.Target += state.ParkOffsets->GetInspectOffset(state.CanFly(), state.ParkRotation);
  const glm::vec3 toTarget = state.Target - state.Start;
  const float flat = std::hypot(toTarget.x, toTarget.z);
  // A distance of 0 counts as half a tile, which also keeps the division in the next line away
  // from zero.
  state.Duration = (flat == 0 ? 0.5f : flat) / speed_;  // it hops even if it is there already
  // Upward speed that reaches the target height exactly at the end of the duration. For a level
  // hop of 1 s it is 2.5, with the top 0.625 tiles up after half the time.
  state.StateFloat = (toTarget.y - 0.5f * kFallAcceleration * state.Duration * state.Duration) / state.Duration;
  LookAlong(transform, toTarget);
}

void PreInspectAction::OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const {
  state.Elapsed += seconds;
  const float t = state.Elapsed;
  glm::vec3 to = glm::mix(state.Start, state.Target, std::clamp(state.NormalizedTime(), 0.0f, 1.0f));
  to.y = state.Start.y + state.StateFloat * t + 0.5f * kFallAcceleration * t * t;
  // Has to come before setPosition: the step from the old place gives the direction.
  LookAlong(transform, to - transform.position());
  transform.setPosition(to);
}

// ---- there

void InspectAction::OnInit(CritterState& state, engine::Transform&) const {
  state.Duration = std::numeric_limits<float>::max();
  state.Elapsed = 0;
}

void InspectAction::OnUpdate(CritterState& state, engine::Transform& transform, float) const {
  const auto& camera = UIContext::Instance().CityCamera;
  if (!camera) return;
  const glm::vec3 toCamera = camera->transform().position() - transform.position();
  if (glm::dot(toCamera, toCamera) < 1e-12f) return;
  state.Rotation = engine::lookRotation(toCamera);
  // With a multiplier of 1 and a resting camera, 90 degrees left become 81 after one frame and
  // 72.9 after two.
  transform.setRotation(glm::slerp(transform.rotation(), state.Rotation, kTurnPerFrame * RotationSpeedMultiplier));
}

void InspectAction::OnComplete(CritterState& state, engine::Transform& transform) const {
  // Facing the camera may have tilted the animal; just its heading is kept.
  transform.setLocalEuler({0, transform.localEuler().y, 0});
  state.EarlyOut = false;
}

}  // namespace game
