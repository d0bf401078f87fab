#include "game/view/camera/gameboard_camera_system.h"

#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/scene/world.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

constexpr float kFrame = 0.02f;

struct Eye : GameboardCameraSystem {
  Eye() {
    ClampFocusPoint = [](const glm::vec2& at) { return glm::clamp(at, glm::vec2(-10), glm::vec2(10)); };
    SetCameraFocus({0, 0});
  }
  void run(float seconds) {
    for (float passed = 0; passed < seconds - kFrame / 2; passed += kFrame) LateTick(kFrame);
  }
};

TEST(CameraState, GlidesToAPlaceAndTellsOnce) {
  Eye eye;
  int arrived = 0;
  eye.LookAtMe({4, 0}, 1, [&] { ++arrived; });
  eye.run(0.5f);
  EXPECT_NEAR(eye.FocusPoint.Value().x, 4 * 0.6458f, 0.01f);
  eye.run(0.5f);
  EXPECT_NEAR(eye.FocusPoint.Value().x, 4, 1e-4f);
  eye.run(0.1f);
  EXPECT_EQ(arrived, 1);
}

TEST(CameraState, TellsAlsoOfAPlaceWhereItIsAtOnce) {
  Eye eye;
  int arrived = 0;
  eye.LookAtMe({4, 0}, 0, [&] { ++arrived; });
  eye.run(0.1f);
  EXPECT_EQ(arrived, 1) << "a story that waits for it would never continue";
  EXPECT_EQ(eye.FocusPoint.Value().x, 4);
}

TEST(CameraState, ACallbackMayBeginTheNextMove) {
  Eye eye;
  int second = 0;
  eye.LookAtMe({1, 0}, 0.1f, [&] { eye.LookAtMe({2, 0}, 0.1f, [&] { ++second; }); });
  eye.run(1);
  EXPECT_EQ(second, 1);
  EXPECT_NEAR(eye.FocusPoint.Value().x, 2, 1e-4f);
}

TEST(CameraState, ComingCloserChangesThePlayersZoomEvenIfTheCameraTurnsAway) {
  for (const bool turnsAway : {false, true}) {
    Eye eye;
    eye.LookAtMe({4, 0}, 0.6f);
    eye.ComeNear(0.5f, 0.6f);
    eye.run(0.3f);
    if (turnsAway) eye.LookAtMe({-4, 0}, 0.6f);
    eye.run(1);
    EXPECT_NEAR(eye.Zoom.Value(), 0.5f, 1e-4f);
    EXPECT_NEAR(eye.ExtraZoom.Value(), 0, 1e-4f) << "the extra zoom would never be reset";
    eye.ComeNear(0.2f, 0.6f);
    eye.run(1);
    EXPECT_NEAR(eye.Zoom.Value(), 0.5f, 1e-4f) << "the camera is already closer";
  }
}

TEST(CameraState, KeepsGlidingAfterAFastDragAndReturnsInsideTheBorder) {
  Eye eye;
  eye.Press();
  for (int i = 1; i <= 10; ++i) {
    eye.Drag({0.15f * static_cast<float>(i), 0});
    eye.LateTick(kFrame);
  }
  eye.Damp();  // the fingers are still in the frame before they are lifted
  eye.LateTick(kFrame);
  eye.EndDrag();
  const float released = eye.FocusPoint.Value().x;
  glm::vec2 before = eye.FocusPoint.Value();
  for (int i = 0; i < 25; ++i) {
    eye.LateTick(kFrame);
    EXPECT_GE(eye.FocusPoint.Value().x, before.x - 1e-4f) << "the camera must not shake";
    before = eye.FocusPoint.Value();
  }
  EXPECT_GT(before.x, released + 0.5f);
  eye.run(0.2f);
  EXPECT_EQ(eye.FocusPoint.Value(), before);

  eye.Press();
  eye.Drag({12, 0});
  EXPECT_EQ(eye.FocusPoint.Value().x, 12) << "a finger may pull the board past the edge";
  eye.EndDrag();
  eye.run(0.6f);
  EXPECT_NEAR(eye.FocusPoint.Value().x, 10, 1e-3f);

  eye.LookAtMe({12, 0}, 0.1f);
  eye.run(0.2f);
  eye.Kill();
  eye.run(0.6f);
  EXPECT_NEAR(eye.FocusPoint.Value().x, 12, 1e-3f) << "a place that the game shows must stay reachable";
}

TEST(CameraState, TurnsToTheNearestOfEightDirections) {
  struct {
    float yaw, settled;
  } const cases[] = {{43, 45}, {40, 40}, {-44, -45}, {-22.5f, -22.5f}, {0, 0}, {359, 360}};
  for (const auto& [yaw, settled] : cases) {
    Eye eye;
    eye.SetYaw(yaw);
    eye.run(1);
    EXPECT_NEAR(eye.Yaw.Value(), settled, 1e-3f) << yaw;
  }
}

TEST(CameraState, TheTutorialBlocksOnlyThePlayersOwnMoves) {
  Eye eye;
  eye.HeldByTutorial = [] { return true; };
  eye.Press();
  eye.Drag({3, 0});
  EXPECT_EQ(eye.FocusPoint.Value().x, 0);
  eye.LookAtMe({3, 0}, 0.2f);
  eye.run(0.3f);
  EXPECT_NEAR(eye.FocusPoint.Value().x, 3, 1e-4f);
}

// At half the distance a thing looks twice as large; the camera can't get nearer than the minimum.
TEST(CameraSettings, TellTheZoomThatMakesThingsLarger) {
  kit::Stage stage;
  auto& eye = engine::makeObject("Eye").add<GameboardCameraSettings>();
  eye.minZoomFov = eye.maxZoomFov = 40;
  eye.minZoomDistance = 70;
  eye.maxZoomDistance = 10;
  eye.distanceCurve = engine::Curve::linear();
  EXPECT_NEAR(eye.ZoomToSee(0.5f, 2), 0.833f, 0.01f);
  EXPECT_NEAR(eye.ZoomToSee(0.5f, 1), 0.5f, 0.01f);
  EXPECT_NEAR(eye.ZoomToSee(0.8f, 9), 1, 0.01f);
}

}  // namespace
}  // namespace game
