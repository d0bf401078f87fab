/*
 * Moves animals by hopping, walking, turning, idling or flying to a park. OnInit sets up a
 * duration and, where needed, a target; OnUpdate adds the frame's seconds to Elapsed and poses the
 * animal from it; OnComplete puts it on its exact end. Progress lives in CritterState, whose
 * StateFloat changes meaning with the action: the take-off speed of a hop, or one part of the
 * starting rotation of a look.
 */
#include "game/play/critters/actions.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "base/data/random.h"
#include "engine/scene/object.h"
#include "engine/scene/transform.h"
#include "game/city/critters/critter_system.h"
#include "game/play/critters/park_offset.h"
#include "game/shell/sound.h"

namespace game {

namespace {

constexpr float kHalfGravity = 2.5f;
constexpr int kPathTries = 4;

glm::vec3 randomDirection(float height) {
  const float angle = base::random().between(0.0f, glm::two_pi<float>());
  return {std::cos(angle), height, std::sin(angle)};
}

// Finds a target on open land, `distance` away, where nothing is built.
bool findOpenLand(CritterState& state, float distance) {
  // Gives up after four random directions, or at once without a system. Target is then left as it
  // was, and the caller has to call stay.
  for (int i = 0; state.System && i < kPathTries; ++i) {
    const glm::vec3 to = state.Start + randomDirection(state.Start.y) * distance;
    const TileCoordinates tile = TileCoordinates::At(to.x, to.z);
    if (!state.System->IsEmptyTile(tile) || (state.StaysInland && !state.System->IsInland(tile))) continue;
    state.Target = to;
    return true;
  }
  return false;
}

// Stays where it is; the action ends at once.
void stay(CritterState& state) {
  state.Target = state.Start;
  state.Duration = 0;
}

float flatDistance(const glm::vec3& from, const glm::vec3& to) { return std::hypot(to.x - from.x, to.z - from.z); }

glm::vec3 currentPosition(const CritterState& state) {
  // The clamp keeps a last frame that runs past Duration from overshooting the target.
  return glm::mix(state.Start, state.Target, std::clamp(state.NormalizedTime(), 0.0f, 1.0f));
}

}  // namespace

void LookAlong(engine::Transform& transform, const glm::vec3& way) {
  // A vector of no length has no direction to look in, so the present rotation stays.
  if (glm::dot(way, way) > 1e-12f) transform.setRotation(engine::lookRotation(way));
}

void EndHop(CritterState& state, engine::Transform& transform) {
  // Keeps only the turn about y, dropping the pitch that following the arc gave it.
  state.Rotation = engine::fromEuler({0, transform.localEuler().y, 0});
  transform.setPosition(state.Target);
  transform.setRotation(state.Rotation);
  // A hop that ends on something raised leaves the animal off the ground, and MoveAction then
  // refuses to run until a later hop lands at height 0.
  state.IsGrounded = transform.position().y == 0;
}

bool HopAction::CanPerform(const CritterState& state) const { return !state.IsInPark || state.ParkOffsets; }

void HopAction::OnInit(CritterState& state, engine::Transform& transform) const {
  CritterAction::OnInit(state, transform);
  if (!(state.IsInPark ? state.ParkOffsets && state.ParkOffsets->GetValidHopTarget(state)
                       : findOpenLand(state, distance)))
    return stay(state);
  // A hop straight up has no flat length; 0.5 stands in for it so that Duration, a divisor below,
  // is not 0.
  const float flat = flatDistance(state.Start, state.Target), length = flat == 0 ? 0.5f : flat;
  const float rise = state.Target.y - state.Start.y;
  state.Duration = length / speed;
  if (rise > length && state.Duration < 0.2f) state.Duration = rise / speed;  // a steep climb takes its time
  // Take-off speed that makes the arc in OnUpdate reach the target's height exactly at Duration.
  // With speed and floatiness 1, a level hop of 0.5 lasts 0.5 s and starts at 0.625 / 0.5 = 1.25,
  // peaking at about 0.16 halfway.
  state.StateFloat = (rise + kHalfGravity * floatiness * state.Duration * state.Duration) / state.Duration;
  LookAlong(transform, state.Target - state.Start);
}

void HopAction::OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const {
  state.Elapsed += seconds;
  glm::vec3 to = currentPosition(state);
  const float t = state.Elapsed;
  to.y = state.Start.y + state.StateFloat * t - kHalfGravity * floatiness * t * t;
  // Has to come before the move: the direction is the step from the old position to the new one,
  // so the animal noses up and then down along the arc.
  LookAlong(transform, to - transform.position());
  transform.setPosition(to);
}

bool MoveAction::CanPerform(const CritterState& state) const {
  return state.IsGrounded && (!state.IsInPark || state.ParkOffsets);
}

void MoveAction::OnInit(CritterState& state, engine::Transform& transform) const {
  CritterAction::OnInit(state, transform);
  if (!(state.IsInPark ? state.ParkOffsets && state.ParkOffsets->GetValidWalkTarget(state)
                       : findOpenLand(state, distance)))
    return stay(state);
  state.Duration = flatDistance(state.Start, state.Target) / speed;
  LookAlong(transform, state.Target - state.Start);
}

void MoveAction::OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const {
  state.Elapsed += seconds;
  transform.setPosition(currentPosition(state));
}

void MoveAction::OnComplete(CritterState& state, engine::Transform& transform) const {
  transform.setPosition(state.Target);
}

// The rotation it starts from is kept in Target and StateFloat.
void LookAction::OnInit(CritterState& state, engine::Transform& transform) const {
  CritterAction::OnInit(state, transform);
  state.Rotation = engine::lookRotation(glm::normalize(randomDirection(state.Start.y)));
  const glm::quat from = transform.rotation();
  state.Target = {from.x, from.y, from.z};
  state.StateFloat = from.w;
  // A rotation and its negation turn an object alike, so abs picks the shorter way; min keeps
  // rounding above 1 out of acos. A quarter turn has a dot of about 0.707, giving 90 degrees and,
  // at lookSpeed 1, half a second.
  const float angle = glm::degrees(2 * std::acos(std::min(std::abs(glm::dot(from, state.Rotation)), 1.0f)));
  state.Duration = angle / (lookSpeed * 180);
}

void LookAction::OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const {
  state.Elapsed += seconds;
  // The constructor takes w first, which is why StateFloat leads.
  const glm::quat from(state.StateFloat, state.Target.x, state.Target.y, state.Target.z);
  transform.setRotation(glm::slerp(from, state.Rotation, std::clamp(state.NormalizedTime(), 0.0f, 1.0f)));
}

void LookAction::OnComplete(CritterState& state, engine::Transform& transform) const {
  transform.setRotation(state.Rotation);
}

void IdleAction::OnInit(CritterState& state, engine::Transform& transform) const {
  CritterAction::OnInit(state, transform);
  state.Duration = base::random().between(minTime, maxTime);
}

void ZoopAction::OnInit(CritterState& state, engine::Transform& transform) const {
  CritterAction::OnInit(state, transform);
  // Target is not chosen here: Animal::flyToPark has already stored the park in it.
  if (ICritterView* view = state.View()) view->OnZoopStart(state.Target, duration);
  state.Duration = duration;
  if (!soundId.empty()) RaiseAudio(soundId);
}

void ZoopAction::OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const {
  state.Elapsed += seconds;
  const float share = lerpCurve.at(state.NormalizedTime());
  glm::vec3 to = glm::mix(state.Start, state.Target, std::clamp(share, 0.0f, 1.0f));
  // The curve gives the height itself, not an offset from Start or Target.
  to.y = heightCurve.at(share);
  transform.setPosition(to);
}

void ZoopAction::OnComplete(CritterState& state, engine::Transform& transform) const {
  transform.setPosition(state.Target);
  state.ActionQueue.push_back(&DoNothingAction::Default);  // until the park takes it over
  ICritterView* view = state.View();
  auto* critter = transform.object().get<Critter>();
  if (view && critter) view->OnZoopComplete(*critter);
}

}  // namespace game
