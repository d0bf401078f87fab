// Where the board's camera looks, and how it moves: with the finger, gliding on after a drag, smoothly to a place, or
// along with a moving object. It is independent of the scene; the controller places the camera according to this state.
//
//   camera.LookAtMe({4, 1}, 0.8f, [] { open(); });   // glides there, then opens
//
// The focus is a point on the board: x and z of the world.
#pragma once

#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "base/data/hold.h"
#include "engine/scene/object.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/data/observable/observable.h"

namespace game {

// A smooth move: a polynomial of degree four over time.
struct CameraMove {
  glm::vec2 from{0}, velocity{0}, acceleration{0}, jerk{0}, jounce{0};
  float elapsedSeconds = 0, duration = 0;

  bool IsRunning() const { return elapsedSeconds < duration; }
  glm::vec2 Advance(float seconds);
  // Starts fast and comes to rest at the target.
  static CameraMove EaseOut(const glm::vec2& from, const glm::vec2& to, float seconds);
  // Continues at this velocity and comes to rest at the target.
  static CameraMove Glide(const glm::vec2& from, const glm::vec2& to, const glm::vec2& velocity, float seconds);
};

class GameboardCameraSystem {
 public:
  using Callback = std::function<void()>;

  Observable<glm::vec2> FocusPoint{glm::vec2(0)}, Offset{glm::vec2(0)};  // `Offset` is in fractions of the screen
  Observable<float> Pitch{0}, Yaw{0}, Zoom{0}, ExtraZoom{0};
  Observable<float> ExtraPitch{0};  // temporary extra tilt downwards; the player's own tilt stays
  Observable<float> MinPitch{0};    // degrees; keeps the sky out of close-ups
  // The camera's position and field of view after the current moves.
  Observable<glm::vec3> RawCameraPosition{glm::vec3(0)};
  Observable<float> RawFov{0};
  base::Event<> ResetZoom;

  // ---- set by the controller ----
  std::function<glm::vec2(const glm::vec2&)> ClampFocusPoint;
  std::function<float(float)> GetPitch, GetPitchPct;
  std::function<float(float zoom, float times)> ZoomToSee;
  std::function<void(engine::PointerEvent&)> EdgeDrag;
  // Set by `QuestStory`: whether it locks the camera.
  std::function<bool()> IsHeldByTutorial;
  // Keep the result while the camera shows something new: less important moves then leave it alone.
  base::Hold Present() { return presentations_.take(); }
  bool IsPresenting() const { return presentations_.held(); }
  bool IsCameraLockedForFTUE() const { return IsHeldByTutorial && IsHeldByTutorial(); }
  // True if the camera is free for moves by the game: not led by the player, the tutorial or something new.
  bool IsFree() const { return !IsDraggedOrFollowing() && !IsCameraLockedForFTUE() && !IsPresenting(); }

  // ---- moves of the game ----
  bool IsInitialized() const { return isInitialized_; }
  void SetCameraFocus(const glm::vec2& targetPosition);  // without a transition
  void LookAtMe(const glm::vec2& targetPosition, float tweenTime, Callback callback = {});
  // Call each frame with the position of the followed object.
  void Follow(const glm::vec2& newPosition, Callback callback = {});
  void StopFollowing();
  void SetCameraOffset(const glm::vec2& targetOffset, float tweenTime);
  void SetExtraZoom(float target, float duration, bool freezesZoom = false);
  void EndExtraZoom(float duration);  // does nothing while the camera is moving closer to something
  void SetPitch(float percent);
  void SetMinPitch(float degrees, float duration);  // 0: none
  float GetPitchPercent() const { return GetPitchPct ? GetPitchPct(Pitch.Value()) : 0.5f; }
  void SetYaw(float angle);
  float SnapYaw(float yaw) const;  // snaps to one of eight directions if it is near

  // ---- the player's touch ----
  void Press();
  void Drag(const glm::vec2& newPosition);
  void EndDrag() { isFocusDragged_ = false; }
  void Damp();  // call while the finger rests
  void Kill();  // stops all motion, for a tap
  bool IsDraggedOrFollowing() const { return isFocusDragged_ || isFollowing_; }
  bool IsMoving() const { return IsDraggedOrFollowing() || focus_.IsRunning(); }

  void LateTick(float seconds);  // call after each frame

  bool zoomFrozen = false;  // ignore the player's zoom gestures
  engine::Ref<engine::SceneObject> followTransform;
  glm::vec2 FocusTarget() const { return target_; }
  float ExtraZoomTarget() const { return zoom_.to; }
  float ExtraZoomStart() const { return zoom_.from; }
  void KeepExtraZoom(float duration);  // keeps the current extra zoom as the player's own, within their limits
  // Zooms in at least this far. Once that is reached, it stays as the player's own zoom, whatever else moves the
  // camera.
  void ZoomInTo(float zoom, float duration);
  // Goes to a place, or along with a moving object, near enough to tell one car from another.
  static constexpr float kCloseUpSeconds = 0.6f;
  void ShowCloseUp(const glm::vec3& position);
  void ShowCloseUp(engine::SceneObject& moving);

 private:
  static void callOnce(Callback& callback);
  enum class Glide : uint8_t { IfMoved, Always };
  void glide(const glm::vec2& newPoint, Glide when = Glide::IfMoved);
  void moveFocus(float seconds);
  void moveYaw(float seconds);
  void moveZoom(float seconds);

  bool isInitialized_ = false, isFocusDragged_ = false, isYawDragged_ = false, isFollowing_ = false;
  CameraMove focus_, offset_, minPitch_;
  glm::vec2 velocity_{0}, target_{0}, shownPosition_{0}, followStart_{0}, followPoint_{0};
  float shownZoom_ = 0;  // the zoom when the game showed `shownPosition_`
  float followSeconds_ = 0, frameSeconds_ = 1.0f / 60;
  float dragYaw_ = 0, yawSeconds_ = 0, recenterSeconds_ = 1;
  struct {
    float from = 0, to = 0, elapsedSeconds = 0, duration = 0.5f;
    bool becomesPlayersZoom = false;  // once reached, it is the player's own zoom
  } zoom_;
  Callback focusCallback_, followCallback_;
  base::HoldCounter presentations_;
};

}  // namespace game
