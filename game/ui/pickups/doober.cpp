/*
 * Makes icons fly along a curved path to a target and reports each landing once. ControlDoober()
 * hands an object to Collect(), which sets the start and runs a Sequence: begin() builds the path,
 * move() places the icon on it, and arrive() reports, plays the sound and adds the reward. Path
 * and target are in the local space of the icon's parent. SpawnDoobers() copies icons in batches
 * and sends them the same way.
 */
#include "game/ui/pickups/doober.h"

#include <glm/common.hpp>
#include <glm/vector_relational.hpp>

#include "base/data/random.h"
#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/messages.h"
#include "engine/scene/world.h"
#include "engine/ui/graphic.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/text/shape.h"
#include "game/shell/graveyard.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/context/viewport_follower.h"

namespace game {

using engine::SceneObject;
using glm::vec3;

void ControlDoober(const DooberParams& params, SceneObject& object, int32_t index, UIDoober::Landed landed) {
  object.setParent(UIContext::Instance().DooberRoot.get(), engine::Keep::World);
  object.getOrAdd<UIDoober>().Collect(params, index, std::move(landed));
}

void DooberParams::SendTriggerToTarget() const {
  const std::string& trigger = TriggerNameToSendToEndTarget;
  if (trigger.empty()) return;
  engine::Animator* animator = EndTargetAnimator.get();
  if (!animator && EndTarget) animator = EndTarget->get<engine::Animator>();
  if (animator && animator->hasParameter(trigger)) animator->setTrigger(trigger);
  if (EndTarget) engine::callByName(EndTarget, trigger);
}

// An offset from the start, so that many icons don't look like one.
static vec3 patternOffset(const DooberParams& params, int32_t index) {
  // Twelve directions, 30 degrees apart: index 3 points along y, and index 12 has the direction of
  // index 0 again.
  float radius = params.PatternParam1, turn = glm::radians(30.0f * static_cast<float>(index % 12));
  switch (params.SpawnPattern) {
    case DooberSpawnPattern::Single:
      return vec3(0);
    case DooberSpawnPattern::CircleArea:
      turn = base::random().between(0.0f, glm::two_pi<float>());
      break;
    case DooberSpawnPattern::CircleEdge:
      break;
    case DooberSpawnPattern::Spiral:
      radius *= static_cast<float>(index);
      break;
  }
  return {radius * std::cos(turn), radius * std::sin(turn), 0};
}

// The visible area in the icon's parent space, a little smaller because of the icon's size.
static engine::Box visibleArea(const SceneObject& icon) {
  constexpr float kIconMargin = 40;
  const engine::Camera* camera = UIContext::Instance().UICamera.get();
  const SceneObject* parent = icon.parent();
  // Without a camera or a parent there are no limits, so the clamp in Collect() and the check in
  // begin() change nothing.
  if (!camera || !parent) return {glm::vec2(-INFINITY), glm::vec2(INFINITY)};
  const auto local = [&](const vec3& corner) {
    return glm::vec2(parent->transform().toLocal(camera->viewportToWorld(corner)));
  };
  return {local({0, 0, 0}) + kIconMargin, local({1, 1, 0}) - kIconMargin};
}

void UIDoober::Collect(DooberParams params, int32_t index, Landed landed) {
  // An icon sent off again before it has landed still owes its former caller a report; replacing
  // landed_ first would lose it.
  reportLanding();
  params_ = std::move(params);
  landed_ = std::move(landed);
  if (params_.StartTarget) transform().setPosition(PositionOnInterface(*params_.StartTarget));
  const vec3 start = transform().localPosition();
  glm::vec2 position(start + patternOffset(params_, index));
  const engine::Box area = visibleArea(object());
  // Only an icon that starts in view is kept in view; one that starts beyond the edge isn't pulled
  // to it.
  const bool startsVisible = glm::clamp(glm::vec2(start), area.low, area.high) == glm::vec2(start);
  if (startsVisible) position = glm::clamp(position, area.low, area.high);
  transform().setLocalPosition({position, start.z});
  // Without a motion, or with fewer than two keys in its position curve, the icon lands inside
  // this call, so the callback can run before Collect() returns.
  if (params_.Duration() <= 0) return arrive();
  flight_.Reset();
  flight_.Custom(
      object(), params_.Duration(), [this] { begin(); }, [this](float share) { move(share); }, 0, [this] { arrive(); });
}

// A control point that makes the path leave along an axis.
static vec3 endControlPoint(const vec3& end, const vec3& next, PushType push) {
  const vec3 away = end - next;
  if (push == PushType::NONE) return end + away;
  // With end (0, 0), next (-3, -4) and NATURAL, away is (3, 4) and its y is larger, so the control
  // point is (0, 10): twice the distance, on the side that faces away from next.
  const bool isSideways = push == PushType::X || (push == PushType::NATURAL && std::abs(away.x) > std::abs(away.y));
  const float length = 2 * glm::length(away);
  const float offset = (isSideways ? away.x : away.y) > 0 ? length : -length;
  return end + (isSideways ? vec3(offset, 0, 0) : vec3(0, offset, 0));
}

vec3 UIDoober::endPosition() {
  const vec3 here = transform().localPosition();
  // Puts the icon on the target for a moment, so that its transform converts the place to the
  // parent's space.
  transform().setPosition(PositionOnInterface(*params_.EndTarget));
  const vec3 there = transform().localPosition();
  transform().setLocalPosition(here);
  return there;
}

void UIDoober::begin() {
  // Without a target the flight ends at the parent's origin.
  const vec3 from = transform().localPosition(), to = params_.EndTarget ? endPosition() : vec3(0);
  pathEnd_ = to;
  targetMovement_ = vec3(0);
  // The side vector is at a right angle to the way and half as long. From (0, 0) to (100, 0) it is
  // (0, 50), so distance 0.5 and magnitude 1 give the point (50, 50).
  const vec3 direction = to - from, side(-direction.y / 2, direction.x / 2, 0);
  // The first entry keeps room for the control point before the start. It depends on the point
  // after the start, so it is filled in once that is known.
  std::vector<vec3> points{vec3(0), from};
  const engine::Box area = visibleArea(object());
  for (const DooberControlPoint& point : params_.DooberMotion->ControlPoints) {
    const vec3 along = from + direction * base::random().between(point.MinDistance, point.MaxDistance),
               beside = side * base::random().between(point.MinMagnitude, point.MaxMagnitude);
    const bool leavesScreen = glm::any(glm::lessThan(glm::vec2(along + beside), area.low)) ||
                              glm::any(glm::greaterThan(glm::vec2(along + beside), area.high));
    points.push_back(leavesScreen ? along - beside : along + beside);  // there is more room on the other side
  }
  points.push_back(to);
  points.front() = endControlPoint(points[1], points[2], params_.DooberMotion->PushTowardsAxes);
  points.push_back(endControlPoint(points.back(), points[points.size() - 2], params_.DooberMotion->PushTowardsAxes));
  path_.emplace(std::move(points));
  move(0);
  if (!params_.InflightSfx.empty()) RaiseAudio(params_.InflightSfx);
}

// Each curve is stretched over the whole flight.
void UIDoober::move(float share) {
  const auto sample = [share](const engine::Curve& curve) { return curve.at(share * curve.lastTime()); };
  const float way = std::clamp(sample(params_.DooberMotion->PositionCurve), 0.0f, 1.0f);
  // The path stays as built, and the target's movement is added in proportion to the way. If the
  // target has moved by 20, the icon is shifted by 10 when the way is 0.5, and by the full 20 at
  // the end.
  if (params_.EndTarget) targetMovement_ = endPosition() - pathEnd_;  // a button or counter may still be sliding in
  transform().setLocalPosition(path_->Interp(way) + targetMovement_ * way);
  if (params_.DooberMotion->ScaleCurve.keys().size() > 1) {
    const float size = sample(params_.DooberMotion->ScaleCurve);
    transform().setLocalScale({size, size, transform().localScale().z});
  }
  if (params_.DooberMotion->AlphaCurve.keys().size() > 1) {
    const float alpha = sample(params_.DooberMotion->AlphaCurve);
    if (auto* graphic = object().get<engine::Graphic>()) graphic->setAlpha(alpha);
    if (auto* group = object().get<engine::OpacityGroup>()) group->alpha = alpha;
  }
}

void UIDoober::reportLanding() {
  // Emptied before the call, so that a callback which destroys this icon or starts it anew doesn't
  // run twice.
  if (const auto landed = std::exchange(landed_, nullptr)) landed();
}

void UIDoober::arrive() {
  reportLanding();
  if (!params_.CollectSfx.empty()) RaiseAudio(params_.CollectSfx);
  params_.SendTriggerToTarget();
  const ModelRoot* root = params_.TempInventoryInfo ? ModelRoot::Current() : nullptr;
  if (root && root->InventoryHelper) root->InventoryHelper->Add(*params_.TempInventoryInfo);
  if (params_.KillDoober) Graveyard::Bury(object());
}

// DooberWorker destroys icons in the air when a dialog opens, and its run() waits until all have
// landed, so these must count too.
void UIDoober::onDestroyed() { reportLanding(); }

engine::Routine SpawnDoobers(DooberParams params, SpawnedDoobers options) {
  const auto shared = std::make_shared<const DooberParams>(std::move(params));
  const auto original = options.prefab ? options.prefab : engine::load<SceneObject>(shared->PrefabPath);
  const int32_t total = shared->NumDoobersToSpawn;
  for (int32_t spawned = 0; original && spawned < total;) {
    // 7 icons, 3 at a time, make batches of 3, 3 and 1. With a batch size of 0 the loop would
    // never advance, so the routine ends.
    const int32_t batch = std::min(total - spawned, shared->DoobersPerSpawn);
    if (batch <= 0) co_return;
    for (int32_t i = 0; i < batch; ++i) {
      const int32_t index = spawned * batch + i;
      SceneObject& icon = engine::copy(*original, UIContext::Instance().DooberRoot.get(), engine::Attach::Fresh);
      if (options.beforeSpawn) options.beforeSpawn(icon, *shared, index);
      ControlDoober(*shared, icon, index, [shared, index, reached = options.reached] {
        if (reached) reached(*shared, index);
      });
    }
    spawned += batch;
    if (spawned < total) co_yield engine::Seconds{shared->DelayBetweenSpawns};
  }
  if (original && shared->Duration() > 0) co_yield engine::Seconds{shared->Duration()};
}

engine::Routine SpawnDoobers(std::vector<DooberParams> kinds, float secondsBetween, SpawnedDoobers options) {
  // With kinds that fly 2 s and 0.5 s, started 1 s apart, this goes from 2 to 1 and stays there,
  // since the second flight is shorter; the routine then waits 1 s more.
  float left = 0;  // seconds until the last icon started so far arrives
  for (size_t i = 0; i < kinds.size(); ++i) {
    if (i > 0 && secondsBetween > 0) {
      co_yield engine::Seconds{secondsBetween};
      left = std::max(0.0f, left - secondsBetween);
    }
    UIContext::Instance().DooberRoot->root().start(SpawnDoobers(kinds[i], options));
    left = std::max(left, kinds[i].Duration());
  }
  if (left > 0) co_yield engine::Seconds{left};
}

}  // namespace game
