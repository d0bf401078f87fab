// Component of the board's camera: places it according to the camera system's state, and turns touches on the board
// into changes of that state. The ground point that was pressed stays under the finger.
#pragma once

#include "engine/draw/camera.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

class GameboardCameraController final : public engine::Component {
 public:
  GameboardCameraSystem& CameraSystem();  // the session's, or its own without a session

  std::optional<glm::vec3> GroundAt(const glm::vec2& screenPoint, float height = 0) const;  // null for the sky

  // ---- one touch ----
  void HandleDragBegin(const glm::vec2& pressPosition);
  void HandleDrag(engine::PointerEvent& event);
  void HandleDragEnd();
  void OnGameboardClick() { CameraSystem().Kill(); }
  void OnEdgeDrag(engine::PointerEvent& event);  // moves the board when something is dragged near the screen's edge

  // ---- two touches, and the wheel ----
  void OnBeginTiltPeek();
  void OnTiltPeek(const engine::PointerEvent& middle);
  void OnTwistPinch(const engine::PointerEvent& pair);  // position holds angle and distance
  void OnScroll(const glm::vec2& position, float scrollAmount);

  float EdgeDragThreshold = 0.5f;  // fraction of half the screen
  float EdgeDragScale = 0.25f;     // tiles per event

  void onCreated() override;
  void onStarted() override;
  void onLateUpdate() override;
  void onDestroyed() override;

 private:
  glm::vec2 boardPointAt(const glm::vec2& point) const;
  glm::vec2 clampToLand(const glm::vec2& focus, float belowShare) const;
  const GameboardCameraSettings* settings() const;
  glm::vec3 positionFor(const glm::vec2& focus, float zoom) const;
  void pullLockedCamera(const glm::vec3& pull);
  void placeCamera();
  float pitch() const;  // with all that the system adds to the player's own
  void updateRotation();
  void updateZoom();
  void zoomTowards(const glm::vec2& place, float zoom);
  float pitchForZoom();
  glm::vec2 edgeMagnitude(const glm::vec2& position) const;

  mutable engine::Ref<GameboardCameraSettings> settings_;
  std::unique_ptr<GameboardCameraSystem> ownSystem_;
  GameboardCameraSystem* system_ = nullptr;
  float startZoom_ = 0.5f, startYaw_ = 0;  // when two fingers were set down
  float peekedShare_ = 0;                  // of the whole pitch, changed by the two fingers so far
  std::optional<float> zoomPitch_;         // the part of the pitch that comes from the zoom
  struct {
    glm::vec2 range{0};  // start and end of the extra zoom
    float startPitch = 0;
  } gameZoom_;
  glm::vec2 pressPoint_{0};
  float pressedBeyondBorder_ = 0;  // tiles beyond the border at the press
  glm::vec3 pullOffset_{0};        // offset from the locked position, in tiles
  bool isPulled_ = false;          // the player is still pulling
  glm::ivec2 lastScreenSize_{0};
  struct {
    glm::vec2 pointer{-1};
    double turnedAt = 0;  // its last step
    glm::vec2 place{0};   // what the pointer showed when it began to turn
  } wheel_;
};

}  // namespace game

template <>
struct base::Fields<game::GameboardCameraController> {
  using C = game::GameboardCameraController;
  static constexpr Entry list[] = {field<&C::EdgeDragThreshold>("EdgeDragThreshold"),
                                   field<&C::EdgeDragScale>("EdgeDragScale")};
};
