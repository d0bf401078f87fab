/*
 * Plays short entry and exit animations on the parts of an object, staggered over a given time.
 * The spawner sorts the parts by priority and gives each a delay; the part saves its pose, and a
 * routine waits, applies the curves frame by frame and restores the pose. The curves work from
 * this saved pose, not from the last frame, so errors don't add up.
 */
#include "game/view/animation/accents.h"

#include <algorithm>

#include "base/data/random.h"
#include "engine/motion/particles.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"

namespace game {

using engine::Ref;

AccentAnimCurve::Pose AccentAnimCurve::Evaluate(float time, const Pose& initial) const {
  Pose pose = initial;
  if (Curve.empty()) return pose;
  // A duration of 0 would divide by zero, hence the lower limit. Before the start the value is 0
  // and goes to the scale whatever the axis, so the part is invisible.
  const float value = time < 0 ? 0 : Curve.at(time / std::max(Duration, 0.001f));
  if (time < 0 || TransformAxis == TransformAndAxis::ScaleAll)
    pose.scale *= value;
  else
    pose.position.y += value;
  return pose;
}

float AccentData::Duration() const {
  float longest = 0;
  for (const auto& curve : AnimationCurves) {
    if (curve) longest = std::max(longest, curve->Duration);
  }
  return longest;
}

void AccentPiece::ScheduleAnimateInOut(const Ref<AccentData>& data, const Schedule& schedule) {
  if (!data) return;
  // A call during a running animation doesn't start another: it ends the old one, puts back the
  // pose and jumps to the state the new schedule would end in.
  if (animationRoutine_.running()) {
    std::exchange(animationRoutine_, {}).stop();
    restoreInitialPose();
    return object().setActive(schedule.isActiveAfter);
  }
  // Read only when no animation runs, or a pose halfway through would become the resting one.
  initial_ = {transform().localPosition(), transform().localRotation(), transform().localScale()};
  object().setActive(schedule.isActiveBefore);
  // Shows the first pose during the delay, so that nothing jumps when the animation begins.
  if (schedule.isActiveBefore) apply(*data, 0);
  // Run it on the root, as the part itself is inactive while it waits, and its model may be, too.
  animationRoutine_ = object().root().start(animate(this, data, schedule));
}

void AccentPiece::show(const AccentAnimCurve::Pose& pose) {
  transform().setLocalPosition(pose.position);
  transform().setLocalRotation(pose.rotation);
  transform().setLocalScale(pose.scale);
}

void AccentPiece::restoreInitialPose() { show(initial_); }

// Each curve changes the position or the scale; they are combined.
void AccentPiece::apply(const AccentData& data, float time) {
  AccentAnimCurve::Pose pose = initial_;
  // Each curve starts from the result of the one before: scale values of 0.5 and 0.8 give 0.4,
  // while heights are added.
  for (const auto& curve : data.AnimationCurves) {
    if (curve) pose = curve->Evaluate(time, pose);
  }
  show(pose);
}

// Removes an effect when its last particle has ended, in case its template sets no duration.
static engine::Routine endWithLastParticle(Ref<engine::SceneObject> effect) {
  const Ref<engine::ParticleSystem> particles(effect->below<engine::ParticleSystem>(engine::Search::All));
  if (!particles) co_return;
  // The first check comes a frame later, so an effect that has emitted nothing yet isn't removed
  // at once.
  do co_yield engine::NextFrame{};
  while (particles && particles->alive());
  engine::destroy(effect);
}

engine::Routine AccentPiece::animate(Ref<AccentPiece> self, Ref<AccentData> data, Schedule schedule) {
  if (schedule.delaySeconds > 0) co_yield engine::Seconds{schedule.delaySeconds};
  // The part or its data may have been destroyed during the wait, so both are checked again after
  // each one.
  if (!self || !data) co_return;
  if (!schedule.isActiveBefore) self->object().setActive(true);
  if (data->VFXPrefab && self->active()) {
    engine::SceneObject& effect = engine::copy(*data->VFXPrefab);
    effect.transform().setPosition(self->transform().position());
    effect.start(endWithLastParticle(Ref<engine::SceneObject>(&effect)));
  }
  const float durationSeconds = data->Duration();
  for (float time = 0; time < durationSeconds; time += engine::frameSeconds()) {
    self->apply(*data, time);
    co_yield engine::NextFrame{};
    if (!self || !data) co_return;
  }
  self->restoreInitialPose();
  if (!schedule.isActiveAfter) self->object().setActive(false);
}

// Sorts by the order that `rankOf` gives each priority, and shuffles parts of equal order.
template <class F>
static std::vector<AccentPiece*> sortPieces(const AccentSpawner::Pieces& pieces, F&& rankOf) {
  std::vector<std::pair<int32_t, AccentPiece*>> order;
  for (AccentPiece* piece : pieces) {
    if (piece) order.emplace_back(rankOf(std::clamp(piece->Priority, 0, AccentPiece::kLastPriority)), piece);
  }
  for (size_t i = order.size(); i > 1; --i) std::swap(order[i - 1], order[base::random().index(i)]);
  // Stable, so that parts of equal order keep their shuffled places.
  std::ranges::stable_sort(order, {}, &std::pair<int32_t, AccentPiece*>::first);
  std::vector<AccentPiece*> found;
  for (const auto& [rank, piece] : order) found.push_back(piece);
  return found;
}

void AccentSpawner::SpawnAccents(const Pieces& pieces, float durationSeconds, const AccentPiece::Schedule& first) {
  const Pieces order = sortPieces(pieces, [](int32_t priority) { return priority; });
  for (size_t i = 0; i < order.size(); ++i) {
    AccentPiece::Schedule schedule = first;
    // Four parts over 2 seconds start after 0, 0.5, 1 and 1.5 seconds, plus the first delay.
    schedule.delaySeconds += durationSeconds * static_cast<float>(i) / static_cast<float>(order.size());
    order[i]->ScheduleAnimateInOut(order[i]->SpawnData, schedule);
  }
}

void AccentSpawner::DespawnAccents(const Pieces& pieces, float durationSeconds, const AccentPiece::Schedule& first) {
  const Pieces order = sortPieces(pieces, [](int32_t priority) { return -priority; });
  // Parts of the last priority stay. The negated order puts them in front, so skipping this many
  // leaves the rest; `>=` matches the clamping in `sortPieces`.
  const auto stayingCount = static_cast<size_t>(std::ranges::count_if(
      order, [](const AccentPiece* piece) { return piece->Priority >= AccentPiece::kLastPriority; }));
  for (size_t i = stayingCount; i < order.size(); ++i) {
    AccentPiece::Schedule schedule = first;
    schedule.delaySeconds += durationSeconds * static_cast<float>(i - stayingCount) / static_cast<float>(order.size());
    order[i]->ScheduleAnimateInOut(order[i]->DespawnData, schedule);
  }
}

void AccentSpawner::HideAccents() {
  for (AccentPiece* piece : pieces()) piece->object().setActive(false);
}

void AccentSpawner::SpawnAccents(float durationSeconds, bool staysActive) {
  HideAccents();
  SpawnAccents(pieces(), durationSeconds,
               {.delaySeconds = InitialDelay, .isActiveBefore = staysActive, .isActiveAfter = true});
}

void AccentSpawner::DespawnAccents(float durationSeconds) {
  DespawnAccents(pieces(), durationSeconds, {.delaySeconds = InitialDelay, .isActiveBefore = true});
}

}  // namespace game
