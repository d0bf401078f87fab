// Stands on the board's camera: places it by the state of the camera system, and turns fingers on the board into moves
// of that state. The point of the ground that was pressed stays under the finger.
#pragma once

#include "engine/draw/camera.h"
#include "engine/ui/pointer/roles.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

class GameboardCameraController final : public engine::Component {
 public:
  GameboardCameraSystem& CameraSystem();  // of the session; without one, its own

  std::optional<glm::vec3> groundAt(const glm::vec2& screenPoint, float height = 0) const;  // none: the sky

  // ---- one finger ----
  void HandleDragBegin(const glm::vec2& pressPosition);
  void HandleDrag(engine::PointerEvent& event);
  void HandleDragEnd();
  void OnGameboardClick() { CameraSystem().Kill(); }
  void OnEdgeDrag(engine::PointerEvent& event);  // something is dragged near the edge: the board comes towards it

  // ---- two fingers, and the wheel ----
  void OnBeginTiltPeek();
  void OnTiltPeek(const engine::PointerEvent& middle);
  void OnTwistPinch(const engine::PointerEvent& pair);  // angle and distance
  void OnScroll(const glm::vec2& position, float scrollAmount);

  float EdgeDragThreshold = 0.5f;  // of half the screen
  float EdgeDragScale = 0.25f;     // tiles an event

  void onCreated() override;
  void onStarted() override;
  void onLateUpdate() override;
  void onDestroyed() override;

 private:
  glm::vec2 handleAt(const glm::vec2& point) const;
  glm::vec2 overLand(const glm::vec2& focus) const;
  const GameboardCameraSettings* settings() const;
  glm::vec3 positionFor(const glm::vec2& focus, float zoom) const;
  void give(const glm::vec3& wanted);
  void place();
  float pitch() const;  // as it looks by now
  void turn();
  void zoom();
  float tiltByZoom();
  glm::vec2 edgeMagnitude(const glm::vec2& position) const;

  mutable engine::Ref<GameboardCameraSettings> settings_;
  std::unique_ptr<GameboardCameraSystem> own_;
  GameboardCameraSystem* system_ = nullptr;
  float startZoom_ = 0.5f, startYaw_ = 0, tilted_ = 0;
  std::optional<float> tilt_;  // by the zoom
  struct {
    glm::vec2 way{0};  // of the extra zoom
    float from = 0;    // the tilt then
  } led_;
  glm::vec2 pressPoint_{0};
  float pressedAway_ = 0;    // tiles from where the eye may rest
  glm::vec3 given_{0};       // tiles from where the tutorial holds the camera
  bool pulled_ = false;      // a finger still does
  glm::vec2 pairPress_{-1};  // of the pair of fingers that turns and zooms
};

void registerCameraTypes();

}  // namespace game

template <>
struct base::Fields<game::GameboardCameraController> {
  using C = game::GameboardCameraController;
  static constexpr Entry list[] = {field<&C::EdgeDragThreshold>("EdgeDragThreshold"),
                                   field<&C::EdgeDragScale>("EdgeDragScale")};
};
