// Where the board's camera looks, and how that moves: with the finger, gliding on after it, along an eased path to a
// place, or with something that drives. It knows no scene; the controller places the camera by what it says.
//
//   camera.LookAtMe({4, 1}, 0.8f, [] { open(); });   // glides there, then opens
//
// The focus is a place of the board: x and z of the world.
#pragma once

#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/scene/object.h"
#include "engine/ui/pointer/roles.h"
#include "game/data/observable/observable.h"

namespace game {

// One eased move: a polynomial of the fourth degree in the time since its start.
struct CameraMove {
  glm::vec2 from{0}, velocity{0}, acceleration{0}, jerk{0}, jounce{0};
  float time = 0, duration = 0;

  bool running() const { return time < duration; }
  glm::vec2 advance(float seconds);
  // Begins at speed and comes to rest on the target.
  static CameraMove easeOut(const glm::vec2& from, const glm::vec2& to, float seconds);
  // Goes on with this velocity and comes to rest on the target.
  static CameraMove glide(const glm::vec2& from, const glm::vec2& to, const glm::vec2& velocity, float seconds);
};

class GameboardCameraSystem {
 public:
  using Callback = std::function<void()>;

  Observable<glm::vec2> FocusPoint{glm::vec2(0)}, Offset{glm::vec2(0)};  // the latter in parts of the screen
  Observable<float> Pitch{0}, Yaw{0}, Zoom{0}, ExtraZoom{0};
  Observable<float> ExtraPitch{0};  // so much further down it looks for a moment; the player's own tilt stays
  // Where the camera will stand and how wide it will see once it has arrived.
  Observable<glm::vec3> RawCameraPosition{glm::vec3(0)};
  Observable<float> RawFov{0};
  base::Event<> ResetZoom;

  // ---- the controller answers these while there is one ----
  std::function<glm::vec2(const glm::vec2&)> ClampFocusPoint;
  std::function<float(float)> GetPitch, GetPitchPct;
  std::function<float(float zoom, float times)> ZoomToSee;
  std::function<void(engine::PointerEvent&)> EdgeDrag;
  // The tutorial answers whether it holds the camera; without one nobody does.
  std::function<bool()> HeldByTutorial;
  // Something new unfolds where the eye is, until then: whoever only looks back at a deed leaves it there.
  double PresentsUntil = 0;
  bool Presents() const;
  bool IsCameraLockedForFTUE() const { return HeldByTutorial && HeldByTutorial(); }
  // Neither the player leads it, nor a lesson, nor something new: the game may look at something of its own accord.
  bool IsFree() const { return !IsTaken() && !IsCameraLockedForFTUE() && !Presents(); }

  // ---- moves of the game ----
  bool IsInitialized() const { return initialized_; }
  void SetCameraFocus(const glm::vec2& targetPosition);  // at once
  void LookAtMe(const glm::vec2& targetPosition, float tweenTime, Callback callback = {});
  void Follow(const glm::vec2& newPosition, Callback callback = {});  // each frame, by what is followed
  void StopFollowing();
  void SetCameraOffset(const glm::vec2& targetOffset, float tweenTime);
  void SetExtraZoom(float target, float duration, bool freeze);
  void EndExtraZoom(float duration);  // unless the eye comes near to something by now
  void SetPitch(float percent);
  float GetPitchPercent() const { return GetPitchPct ? GetPitchPct(Pitch.Value()) : 0.5f; }
  void SetYaw(float angle);
  float SnapYaw(float yaw) const;  // near one of the eight directions: that one

  // ---- the player's finger ----
  void Press();
  void Drag(const glm::vec2& newPosition);
  void EndDrag() { drivingFocus_ = false; }
  void Damp();                                                  // the finger rests
  void Kill();                                                  // a tap stops all motion
  bool IsTaken() const { return drivingFocus_ || following_; }  // it goes where he, or what he follows, wants it

  void LateTick(float seconds);  // after every frame

  bool zoomFrozen = false;  // the player's fingers leave the zoom alone
  engine::Ref<engine::SceneObject> followTransform;
  glm::vec2 focusTarget() const { return target_; }
  float extraZoomTarget() const { return zoom_.to; }
  float extraZoomStart() const { return zoom_.from; }
  void TakeOverExtraZoom(float duration);  // as far as the player could have zoomed himself, it is his own now
  // So near at least. It is his own zoom once that is reached, whatever else moves the eye meanwhile.
  void ComeNear(float zoom, float duration);

 private:
  static void finish(Callback& callback);
  void glide(const glm::vec2& newPoint, bool damp);
  void moveFocus(float seconds);
  void moveYaw(float seconds);
  void moveZoom(float seconds);

  bool initialized_ = false, drivingFocus_ = false, drivingYaw_ = false, following_ = false;
  CameraMove focus_, offset_;
  glm::vec2 velocity_{0}, target_{0}, shown_{0}, followStart_{0}, followPoint_{0};
  float shownFrom_ = 0;  // the zoom then
  float followTime_ = 0, frame_ = 1.0f / 60;
  float dragYaw_ = 0, yawTime_ = 0, recenterTime_ = 1;
  struct {
    float from = 0, to = 0, time = 0, duration = 0.5f;
    bool staysHis = false;
  } zoom_;
  Callback focusCallback_, followCallback_;
};

}  // namespace game
