/*
 * Moves a shadow by the target's change since Follow(), which records the starting poses of both.
 * The late update adds that change to the shadow's own start, so errors do not build up from frame
 * to frame. It writes only when the target's local pose has changed.
 */
#include "game/view/animation/shadow_controller.h"

#include <cmath>

namespace game {

ShadowController::Pose ShadowController::poseOf(const engine::Transform& transform) {
  return {transform.localPosition(), transform.localRotation(), transform.localScale()};
}

void ShadowController::onCreated() {
  if (Target) Follow(*Target);
}

void ShadowController::Follow(engine::SceneObject& target) {
  Target = engine::Ref<engine::SceneObject>(&target);
  initialPose_ = poseOf(transform());
  initialTargetPose_ = poseOf(target.transform());
  // The default pose has a scale of zero, so a target of normal size counts as changed in the next
  // late update.
  lastTargetPose_ = {};
}

void ShadowController::onLateUpdate() {
  const Pose now = Target ? poseOf(Target->transform()) : lastTargetPose_;
  if (!Target || now == lastTargetPose_) return;
  lastTargetPose_ = now;
  const glm::vec3 movement = now.position - initialTargetPose_.position;
  transform().setLocalPosition(initialPose_.position + glm::vec3(movement.x, 0, movement.z));
  // Heading around the vertical axis, taken from where the forward direction points. The target's
  // tilt is not copied to the shadow.
  const auto yaw = [](const glm::quat& rotation) {
    const glm::vec3 forward = rotation * glm::vec3(0, 0, 1);
    return std::atan2(forward.x, forward.z);
  };
  transform().setLocalRotation(
      glm::angleAxis(yaw(now.rotation) - yaw(initialTargetPose_.rotation), glm::vec3(0, 1, 0)) * initialPose_.rotation);
  // The shadow lies flat, so its y scale is the target's z scale.
  if (MirrorScale)
    transform().setLocalScale(
        {initialPose_.scale.x * now.scale.x, initialPose_.scale.y * now.scale.z, initialPose_.scale.z});
}

}  // namespace game
