/*
 * Keeps the camera's state and advances it in LateTick. Calls such as LookAtMe, Drag and Follow
 * mostly prepare a move or set a target, and the next ticks carry it out. For the focus, following
 * goes before the finger, and the finger before a prepared move. A drag prepares its glide on
 * every step, so lifting the finger only has to clear a flag. Callbacks are emptied before they
 * run, which lets them start another move.
 */
#include "game/view/camera/gameboard_camera_system.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

namespace game {

namespace {
// Squared to compare without a root: the limit is 0.1 tile.
constexpr float kStillTilesSquared = 0.01f;   // shorter distances are ignored
constexpr float kFastestTilesPerSecond = 10;  // after a drag
constexpr float kGlideSeconds = 0.5f, kFollowSeconds = 0.5f, kRecenterSeconds = 0.5f;
constexpr float kSnapDegrees = 45, kEaseDegrees = 4;

float easeOut(float share) { return share * (2 - share); }
}  // namespace

glm::vec2 CameraMove::Advance(float seconds) {
  // Stopping at the duration makes the last step land on the end, however long the frame was. The
  // position is computed from the start of the move, so rounding errors do not add up.
  elapsedSeconds = std::min(elapsedSeconds + seconds, duration);
  const float t = elapsedSeconds;
  return from + velocity * t + acceleration * (t * t / 2) + jerk * (t * t * t / 6) + jounce * (t * t * t * t / 24);
}

// Three tiles in one second start at velocity 4 with jounce -24: the end is 4 - 24/24 = 3, and the
// speed there is 4 - 24/6 = 0. `seconds` must be above zero.
CameraMove CameraMove::EaseOut(const glm::vec2& from, const glm::vec2& to, float seconds) {
  CameraMove move{.from = from, .duration = seconds};
  move.velocity = (to - from) * (4.0f / 3 / seconds);
  move.jounce = move.velocity * (-6 / (seconds * seconds * seconds));
  return move;
}

// The coefficients make both speed and acceleration zero at the end. If the way is half of
// velocity times seconds, the first acceleration is zero, too: 10 tiles per second for 0.5 seconds
// over 2.5 tiles gives 120 - 120. The glide after a drag uses just that way unless the border
// shortens it.
CameraMove CameraMove::Glide(const glm::vec2& from, const glm::vec2& to, const glm::vec2& velocity, float seconds) {
  CameraMove move{.from = from, .velocity = velocity, .duration = seconds};
  const float square = seconds * seconds;
  move.acceleration = (to - from) * (12 / square) - velocity * (6 / seconds);
  move.jerk = -velocity * (6 / square) - move.acceleration * (4 / seconds);
  move.jounce = -move.acceleration * (2 / square) - move.jerk * (2 / seconds);
  return move;
}

// Clears the callback first, as it may start the next move.
void GameboardCameraSystem::callOnce(Callback& callback) {
  if (const Callback onDone = std::exchange(callback, {})) onDone();
}

void GameboardCameraSystem::SetCameraFocus(const glm::vec2& targetPosition) {
  StopFollowing();
  callOnce(focusCallback_);
  FocusPoint.SetValue(ClampFocusPoint ? ClampFocusPoint(targetPosition) : targetPosition);
  velocity_ = glm::vec2(0);
  isInitialized_ = true;
}

// Before the first focus there is no place to come from, so the camera jumps and the callback runs
// at once. The same branch keeps a zero time out of EaseOut's division.
void GameboardCameraSystem::LookAtMe(const glm::vec2& targetPosition, float tweenTime, Callback callback) {
  if (!isInitialized_ || tweenTime <= 0) {
    SetCameraFocus(targetPosition);
    return callOnce(callback);
  }
  StopFollowing();
  // Takes the camera from the finger: moveFocus would wait while the flag is set, and further Drag
  // calls are ignored until the next Press.
  isFocusDragged_ = isYawDragged_ = false;
  focus_ = CameraMove::EaseOut(FocusPoint.Value(), targetPosition, tweenTime);
  target_ = shownPosition_ = targetPosition;
  shownZoom_ = Zoom.Value();
  focusCallback_ = std::move(callback);
}

void GameboardCameraSystem::Press() {
  if (IsCameraLockedForFTUE()) return;
  velocity_ = glm::vec2(0);
  StopFollowing();
  isFocusDragged_ = true;
  // A move without duration is not running, so the focus stays under the finger.
  focus_.elapsedSeconds = focus_.duration = 0;
}

void GameboardCameraSystem::Drag(const glm::vec2& newPosition) {
  if (!isFocusDragged_ || IsCameraLockedForFTUE()) return;
  StopFollowing();
  callOnce(focusCallback_);
  // Must come before the focus is set, as the speed is measured from the old focus.
  glide(newPosition);
  FocusPoint.SetValue(newPosition);  // may be beyond the border while the player drags
}

// A resting finger is a step of zero, so each call lowers the average speed, by about a sixth at
// 60 frames per second. A long rest thus leaves no glide.
void GameboardCameraSystem::Damp() { glide(FocusPoint.Value(), Glide::Always); }

void GameboardCameraSystem::Kill() {
  if (IsCameraLockedForFTUE()) return;
  // Press clears the speed, so Damp's target is the present point, moved inside the border if
  // needed. Clearing the flag afterwards lets LateTick run that move.
  Press();
  Damp();
  isFocusDragged_ = false;
}

// Estimates the drag's speed, and prepares the move that follows when the finger is lifted.
void GameboardCameraSystem::glide(const glm::vec2& newPoint, Glide when) {
  const glm::vec2 step = newPoint - FocusPoint.Value();
  glm::vec2 frameVelocity = step / frameSeconds_;
  if (const float speed = glm::length(frameVelocity); speed > kFastestTilesPerSecond)
    frameVelocity *= kFastestTilesPerSecond / speed;
  // Running average: a frame of 1/60 second counts for a sixth, one of 0.1 second replaces the old
  // value. From rest, a frame at the limit of 10 gives about 1.7.
  velocity_ += (frameVelocity - velocity_) * std::min(1.0f, frameSeconds_ * 10);
  // Use the average speed, as there is often no movement in the frame where the finger is lifted.
  glm::vec2 target = newPoint + velocity_ * (0.5f * kGlideSeconds);
  // If the game has shown a place at the border, merely touching the screen must not move it.
  const glm::vec2 fromShownPlace = target - shownPosition_;
  // The zoom must be exactly the one at which the place was shown; after zooming, the border
  // counts again.
  const bool stays = glm::dot(fromShownPlace, fromShownPlace) <= kStillTilesSquared && Zoom.Value() == shownZoom_;
  if (ClampFocusPoint && !stays) target = ClampFocusPoint(target);
  const glm::vec2 way = target - newPoint;
  target_ = target;
  if (when == Glide::Always || glm::dot(way, way) > kStillTilesSquared) {
    focus_ = CameraMove::Glide(newPoint, target, velocity_, kGlideSeconds);
  } else {
    focus_ = {.from = newPoint};
    target_ = newPoint;
  }
}

void GameboardCameraSystem::Follow(const glm::vec2& newPosition, Callback callback) {
  callOnce(focusCallback_);
  // Only the first call sets the start. Later ones just change the point, so the catching up is
  // not restarted every frame.
  if (!isFollowing_) {
    followStart_ = FocusPoint.Value();
    isFollowing_ = true;
    followSeconds_ = 0;
  }
  followCallback_ = std::move(callback);
  followPoint_ = newPosition;
  glide(newPosition);
}

void GameboardCameraSystem::StopFollowing() {
  // Cleared before the callback runs, so that a new follow started there is not undone.
  followTransform = {};
  isFollowing_ = false;
  callOnce(followCallback_);
}

void GameboardCameraSystem::SetCameraOffset(const glm::vec2& targetOffset, float tweenTime) {
  if (tweenTime > 0.001f && isInitialized_) {
    offset_ = CameraMove::EaseOut(Offset.Value(), targetOffset, tweenTime);
  } else {
    // Drops a running move, which would overwrite the offset in the next tick.
    offset_ = {};
    Offset.SetValue(targetOffset);
  }
}

void GameboardCameraSystem::SetExtraZoom(float target, float duration, bool freezesZoom) {
  // Also resets `becomesPlayersZoom`, so a new extra zoom cancels a pending ZoomInTo.
  zoom_ = {ExtraZoom.Value(), target, 0, duration};
  zoomFrozen = freezesZoom;
}

void GameboardCameraSystem::EndExtraZoom(float duration) {
  if (!zoom_.becomesPlayersZoom) SetExtraZoom(0, duration);
}

void GameboardCameraSystem::KeepExtraZoom(float duration) {
  // The sum stays the same, so the picture does not jump. A zoom of 0.9 with 0.3 extra becomes 1
  // with 0.2 extra, which then eases to 0.
  const float total = Zoom.Value() + ExtraZoom.Value(), own = std::clamp(total, 0.0f, 1.0f);
  zoom_ = {total - own, 0, 0, duration};
  zoomFrozen = false;
  Zoom.SetValue(own);
  ExtraZoom.SetValue(total - own);
}

void GameboardCameraSystem::ZoomInTo(float zoom, float duration) {
  if (zoom <= Zoom.Value()) return;
  SetExtraZoom(zoom - Zoom.Value(), duration);
  // Set after SetExtraZoom, which clears it.
  zoom_.becomesPlayersZoom = true;
}

static constexpr float kCloseUpZoom = 0.56f;

void GameboardCameraSystem::ShowCloseUp(const glm::vec3& position) {
  ZoomInTo(kCloseUpZoom, kCloseUpSeconds);
  LookAtMe({position.x, position.z}, kCloseUpSeconds);
}

void GameboardCameraSystem::ShowCloseUp(engine::SceneObject& moving) {
  ZoomInTo(kCloseUpZoom, kCloseUpSeconds);
  // The reference alone does not move the focus; that takes calls of Follow.
  followTransform = engine::Ref<engine::SceneObject>(moving);
}

void GameboardCameraSystem::SetPitch(float percent) {
  if (GetPitch) Pitch.SetValue(GetPitch(percent));
}

void GameboardCameraSystem::SetMinPitch(float degrees, float duration) {
  // Starts where the limit begins to matter: with a pitch of 40 and no limit yet, a limit of 50
  // eases from 40, not from 0.
  const float now = std::max(MinPitch.Value(), std::min(degrees, Pitch.Value() + ExtraPitch.Value()));
  minPitch_ = CameraMove::EaseOut({now, 0}, {degrees, 0}, duration);
}

void GameboardCameraSystem::SetYaw(float angle) {
  Yaw.SetValue(angle);
  dragYaw_ = angle;
  isYawDragged_ = true;
  yawSeconds_ = 0;
  recenterSeconds_ = kRecenterSeconds;
}

// 42 becomes 45, while 41 stays, as it is a full 4 degrees away.
float GameboardCameraSystem::SnapYaw(float yaw) const {
  const float nearest = std::round(yaw / kSnapDegrees) * kSnapDegrees;  // halves are rounded away from zero
  return std::abs(nearest - yaw) < kEaseDegrees ? nearest : yaw;
}

void GameboardCameraSystem::LateTick(float seconds) {
  // The lower bound protects the division in glide(), the upper one keeps moves from leaping after
  // a stall.
  frameSeconds_ = std::clamp(seconds, 0.0001f, 0.1f);
  if (minPitch_.IsRunning()) MinPitch.SetValue(minPitch_.Advance(frameSeconds_).x);
  if (offset_.IsRunning()) Offset.SetValue(offset_.Advance(frameSeconds_));
  moveFocus(frameSeconds_);
  moveYaw(frameSeconds_);
  moveZoom(frameSeconds_);
}

void GameboardCameraSystem::moveFocus(float seconds) {
  if (isFollowing_) {
    followSeconds_ += seconds;
    const float share = easeOut(std::min(1.0f, followSeconds_ / kFollowSeconds));
    return FocusPoint.SetValue(followStart_ + (followPoint_ - followStart_) * share);
  }
  if (isFocusDragged_) return;
  if (focus_.IsRunning()) return FocusPoint.SetValue(focus_.Advance(seconds));
  // Reached in the tick after the last step, when the focus is already at its target.
  callOnce(focusCallback_);
  velocity_ = glm::vec2(0);
}

void GameboardCameraSystem::moveYaw(float seconds) {
  // The tick after a SetYaw is skipped, so turning towards the snapped angle waits until the
  // player's turning pauses.
  if (std::exchange(isYawDragged_, false)) return;
  const float snappedYaw = SnapYaw(dragYaw_);
  if (yawSeconds_ < recenterSeconds_) {
    yawSeconds_ = std::min(yawSeconds_ + seconds, recenterSeconds_);
    return Yaw.SetValue(dragYaw_ + (snappedYaw - dragYaw_) * easeOut(yawSeconds_ / recenterSeconds_));
  }
  dragYaw_ = snappedYaw;
  Yaw.SetValue(snappedYaw);
}

void GameboardCameraSystem::moveZoom(float seconds) {
  if (zoom_.to == ExtraZoom.Value()) {
    if (zoom_.becomesPlayersZoom) KeepExtraZoom(zoom_.duration);
    return;
  }
  // Sets the exact target once the time is up, as the comparison above needs equality.
  if (zoom_.elapsedSeconds >= zoom_.duration) return ExtraZoom.SetValue(zoom_.to);
  zoom_.elapsedSeconds = std::min(zoom_.elapsedSeconds + seconds, zoom_.duration);
  CameraMove move = CameraMove::EaseOut({zoom_.from, 0}, {zoom_.to, 0}, zoom_.duration);
  ExtraZoom.SetValue(move.Advance(zoom_.elapsedSeconds).x);
}

}  // namespace game
