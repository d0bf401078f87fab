/*
 * Moves the camera of the game board without drawing anything, by ticking it in fixed steps and
 * reading its focus, zoom and yaw. The game moves it with LookAtMe, Follow, ShowCloseUp and the
 * zoom calls, the player with Press, Drag, Damp and EndDrag, and many tests let one side interrupt
 * the other. The controller's test puts the same system on a scene object, feeds it finger and
 * wheel input and checks where the eye ends up. The last test needs only the settings, which turn
 * a wanted size into a zoom.
 */
#include "game/view/camera/gameboard_camera_system.h"

#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/device/screen.h"
#include "engine/scene/world.h"
#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

constexpr float kFrameSeconds = 0.02f;

// A camera whose focus is limited to -10 to 10 on both axes; the test of the border counts on that
// 10.
struct BoundedCamera : GameboardCameraSystem {
  BoundedCamera() {
    ClampFocusPoint = [](const glm::vec2& point) { return glm::clamp(point, glm::vec2(-10), glm::vec2(10)); };
    SetCameraFocus({0, 0});
  }
  void runSeconds(float seconds) {
    // Half a frame is taken off so that rounding in the sum can't add a tick: 0.1 seconds end at
    // 0.09, which gives five ticks, at 0 to 0.08.
    for (float elapsed = 0; elapsed < seconds - kFrameSeconds / 2; elapsed += kFrameSeconds) LateTick(kFrameSeconds);
  }
};

TEST(CameraSystem, GlidesToAPlaceAndTellsOnce) {
  BoundedCamera camera;
  int arrived = 0;
  camera.LookAtMe({4, 0}, 1, [&] { ++arrived; });
  camera.runSeconds(0.5f);
  // Halfway through the time the camera is at about 2.58, ahead of the 2 that a steady glide would
  // have reached.
  EXPECT_NEAR(camera.FocusPoint.Value().x, 4 * 0.6458f, 0.01f);
  camera.runSeconds(0.5f);
  EXPECT_NEAR(camera.FocusPoint.Value().x, 4, 1e-4f);
  // More ticks after the arrival, to show that the callback doesn't run again.
  camera.runSeconds(0.1f);
  EXPECT_EQ(arrived, 1);
}

TEST(CameraSystem, ReportsThatItHasArrivedEvenIfThatTakesNoTime) {
  BoundedCamera camera;
  int arrived = 0;
  camera.LookAtMe({4, 0}, 0, [&] { ++arrived; });
  camera.runSeconds(0.1f);
  EXPECT_EQ(arrived, 1) << "a story that waits for it would never continue";
  // The exact comparison would also fail on a NaN, which dividing zero by the duration of zero
  // would give.
  EXPECT_EQ(camera.FocusPoint.Value().x, 4);
}

TEST(CameraSystem, ACallbackMayBeginTheNextMove) {
  BoundedCamera camera;
  int second = 0;
  // The next move is set while the first is still reporting its end, so the system must not clear
  // its move after the callback returns.
  camera.LookAtMe({1, 0}, 0.1f, [&] { camera.LookAtMe({2, 0}, 0.1f, [&] { ++second; }); });
  camera.runSeconds(1);
  EXPECT_EQ(second, 1);
  EXPECT_NEAR(camera.FocusPoint.Value().x, 2, 1e-4f);
}

TEST(CameraSystem, ComingCloserChangesThePlayersZoomEvenIfTheCameraTurnsAway) {
  for (const bool turnsAway : {false, true}) {
    BoundedCamera camera;
    camera.LookAtMe({4, 0}, 0.6f);
    camera.ZoomInTo(0.5f, 0.6f);
    camera.runSeconds(0.3f);
    // The new glide starts halfway through the zoom and must not cut it off: in both rounds the
    // closeness has to end in Zoom, with nothing left in ExtraZoom.
    if (turnsAway) camera.LookAtMe({-4, 0}, 0.6f);
    camera.runSeconds(1);
    EXPECT_NEAR(camera.Zoom.Value(), 0.5f, 1e-4f);
    EXPECT_NEAR(camera.ExtraZoom.Value(), 0, 1e-4f) << "the extra zoom would never be reset";
    // A higher zoom is closer, so a call with 0.2 must not pull the camera back from 0.5.
    camera.ZoomInTo(0.2f, 0.6f);
    camera.runSeconds(1);
    EXPECT_NEAR(camera.Zoom.Value(), 0.5f, 1e-4f) << "the camera is already closer";
  }
}

TEST(CameraSystem, KeepsGlidingAfterAFastDragAndReturnsInsideTheBorder) {
  BoundedCamera camera;
  camera.Press();
  for (int i = 1; i <= 10; ++i) {
    // Drag takes the wanted focus itself, not a step, so ten ticks lead to 1.5 at an even speed.
    camera.Drag({0.15f * static_cast<float>(i), 0});
    camera.LateTick(kFrameSeconds);
  }
  camera.Damp();  // the fingers are still in the frame before they are lifted
  camera.LateTick(kFrameSeconds);
  camera.EndDrag();
  const float released = camera.FocusPoint.Value().x;
  glm::vec2 before = camera.FocusPoint.Value();
  // For half a second the camera may only go on or stand still; after that it must rest at exactly
  // the same point.
  for (int i = 0; i < 25; ++i) {
    camera.LateTick(kFrameSeconds);
    EXPECT_GE(camera.FocusPoint.Value().x, before.x - 1e-4f) << "the camera must not shake";
    before = camera.FocusPoint.Value();
  }
  EXPECT_GT(before.x, released + 0.5f);
  camera.runSeconds(0.2f);
  EXPECT_EQ(camera.FocusPoint.Value(), before);

  camera.Press();
  // The limit of 10 doesn't hold while the finger is down; it pulls the focus back only after
  // EndDrag.
  camera.Drag({12, 0});
  EXPECT_EQ(camera.FocusPoint.Value().x, 12) << "a finger may pull the board past the edge";
  camera.EndDrag();
  camera.runSeconds(0.6f);
  EXPECT_NEAR(camera.FocusPoint.Value().x, 10, 1e-3f);

  camera.LookAtMe({12, 0}, 0.1f);
  camera.runSeconds(0.2f);
  // Ticks after Kill must not apply the limit to a place that LookAtMe chose, so 12 stays although
  // it lies outside.
  camera.Kill();
  camera.runSeconds(0.6f);
  EXPECT_NEAR(camera.FocusPoint.Value().x, 12, 1e-3f) << "a place that the game shows must stay reachable";
}

TEST(CameraSystem, ThePlayerCanAlwaysLeaveWhatTheGameShows) {
  kit::Stage stage;
  BoundedCamera camera;
  camera.ShowCloseUp(engine::makeObject("Car"));
  camera.Press();
  EXPECT_FALSE(camera.followTransform);
  camera.ShowCloseUp(engine::makeObject("Car"));
  camera.Follow({9, 0});
  // Has to end both the close-up and the Follow, or either could draw the focus away from 3.
  camera.LookAtMe({3, 0}, 0.2f);  // the game shows something else
  camera.runSeconds(0.4f);
  EXPECT_FALSE(camera.followTransform);
  EXPECT_NEAR(camera.FocusPoint.Value().x, 3, 1e-4f);
  camera.SetExtraZoom(0.3f, 0.2f, true);
  camera.runSeconds(0.4f);
  camera.KeepExtraZoom(0.2f);
  // A frozen zoom ignores pinch and wheel, as the controller's test shows, so the player would be
  // stuck if this stayed true.
  EXPECT_FALSE(camera.zoomFrozen);
}

TEST(CameraSystem, CatchesUpWithWhatMovesUntilThePlayerTakesOver) {
  BoundedCamera camera;
  int ended = 0;
  for (int ride = 1; ride <= 2; ++ride) {
    const float start = camera.FocusPoint.Value().x;
    for (int frame = 1; frame <= 40; ++frame) {
      // Every frame brings a new target and a new callback, forty in a ride, yet the count may
      // rise by only one per ride.
      camera.Follow({0.1f * static_cast<float>(frame), 0}, [&] { ++ended; });
      camera.LateTick(kFrameSeconds);
      // The second ride starts at 4 while its first target is 0.1, so a camera that took over the
      // target at once would leap by 3.9.
      EXPECT_TRUE(frame > 1 || std::abs(camera.FocusPoint.Value().x - start) < 0.5f) << "it must glide, not jump";
    }
    EXPECT_NEAR(camera.FocusPoint.Value().x, 4, 1e-4f);
    camera.Press();
    EXPECT_EQ(ended, ride);
  }
}

TEST(CameraSystem, TurnsToTheNearestOfEightDirections) {
  // Only a yaw close to a multiple of 45 is drawn to it: 43 is 2 degrees away and turns to 45,
  // while 40 is 5 away and stays. 359 goes on to 360 rather than back to 0, which would be almost
  // a full turn.
  struct {
    float yaw, settled;
  } const cases[] = {{43, 45}, {40, 40}, {-44, -45}, {-22.5f, -22.5f}, {0, 0}, {359, 360}};
  for (const auto& [yaw, settled] : cases) {
    BoundedCamera camera;
    camera.SetYaw(yaw);
    camera.runSeconds(1);
    EXPECT_NEAR(camera.Yaw.Value(), settled, 1e-3f) << yaw;
  }
}

TEST(CameraSystem, TheTutorialBlocksOnlyThePlayersOwnMoves) {
  BoundedCamera camera;
  camera.IsHeldByTutorial = [] { return true; };
  camera.Press();
  // The player's drag is dropped without a trace, while the game's own LookAtMe below still works.
  camera.Drag({3, 0});
  EXPECT_EQ(camera.FocusPoint.Value().x, 0);
  camera.LookAtMe({3, 0}, 0.2f);
  camera.runSeconds(0.3f);
  EXPECT_NEAR(camera.FocusPoint.Value().x, 3, 1e-4f);
}

TEST(CameraController, TurnsTiltsAndZoomsWithTwoFingers) {
  kit::Stage stage;
  engine::SceneObject& eye = engine::makeObject("Eye");
  auto& settings = eye.add<GameboardCameraSettings>();
  settings.minPitch = 30, settings.maxPitch = 60, settings.pitchSpeed = 1;
  // The names go by zoom, not by size: zoom 0 is 70 away and zoom 1 is 10 away, so 0.5 is 40 away.
  settings.minZoomDistance = 70, settings.maxZoomDistance = 10, settings.distanceCurve = engine::Curve::linear();
  auto& controller = eye.add<GameboardCameraController>();
  stage.frame();
  GameboardCameraSystem& camera = controller.CameraSystem();

  const float yaw = camera.Yaw.Value();
  engine::PointerEvent pair;  // angle and distance
  // The angle is in radians: 0.5 is 28.648 degrees, and the yaw turns the opposite way.
  pair.pressPosition = {0, 200}, pair.position = {0.5f, 200};
  for (const float times : {1, 2}) {  // the second time, the fingers begin exactly as before
    // Starts a new gesture. Without it, the unchanged angle of the second round would count as no
    // movement, and the yaw would not turn again.
    controller.OnBeginTiltPeek();
    controller.OnTwistPinch(pair);
    EXPECT_NEAR(camera.Yaw.Value(), yaw - times * 28.648f, 0.01f);
  }
  // The frozen round comes first and must leave the zoom alone; the same inputs then work once
  // zoomFrozen is false.
  for (const bool isFrozen : {true, false}) {
    camera.zoomFrozen = isFrozen;
    float zoom = camera.Zoom.Value();
    pair.position.y += 100;
    controller.OnTwistPinch(pair);
    EXPECT_EQ(camera.Zoom.Value() == zoom, isFrozen);
    zoom = camera.Zoom.Value();
    controller.OnScroll({0, 0}, 100);
    EXPECT_EQ(camera.Zoom.Value() > zoom, !isFrozen) << "the wheel";
  }
  const glm::ivec2 screen = engine::screenSize();
  for (const int width : {2160, 1080, 540}) {
    engine::setScreenSize({width, 2 * width});
    camera.Zoom.SetValue(0.2f);
    pair.position = pair.pressPosition + glm::vec2(0, 100);
    controller.OnBeginTiltPeek();
    controller.OnTwistPinch(pair);
    // Spreading the fingers by 100 adds 0.1 at a width of 1080 or more. At 540 it counts twice, so
    // 0.2 becomes 0.4; a wider screen doesn't make it count less.
    EXPECT_NEAR(camera.Zoom.Value(), width < 1080 ? 0.4f : 0.3f, 1e-4f) << "the fingers have less room on " << width;
  }
  // The size belongs to the whole engine, so it is put back for the steps below and for other
  // tests.
  engine::setScreenSize(screen);

  camera.SetPitch(0);
  engine::PointerEvent middle;
  middle.pressPosition = {0, 0}, middle.position = {0, static_cast<float>(engine::screenSize().y) / 4};
  controller.OnBeginTiltPeek();
  // The same event twice must tilt no further than once, because the tilt is measured from the
  // press: a quarter of the screen's height gives half the range.
  for (int frame = 0; frame < 2; ++frame) controller.OnTiltPeek(middle);
  EXPECT_NEAR(camera.GetPitchPercent(), 0.5f, 0.01f);

  const auto expectView = [&](float pitch) {
    const engine::Transform& view = eye.transform();
    EXPECT_NEAR(view.localEuler().x, pitch, 0.01f);
    // Follows the line of sight down to height 0: from height 10 with a forward y of -0.5 that is
    // 20 steps along it. This point must be the focus, whatever the pitch and zoom.
    const glm::vec3 middle = view.position() - view.forward() * (view.position().y / view.forward().y);
    EXPECT_NEAR(glm::distance(glm::vec2(middle.x, middle.z), camera.FocusPoint.Value()), 0, 0.01f);
  };
  camera.Zoom.SetValue(0.5f);
  camera.SetCameraFocus({0.2f, 0.3f});
  expectView(camera.Pitch.Value());
  // A lower limit above the upper one: the view must stop at maxPitch, 60, and not at 70. No frame
  // runs in between, so the view follows each value at once.
  camera.MinPitch.SetValue(70);
  expectView(settings.maxPitch);
  const float height = eye.transform().position().y;
  camera.ExtraZoom.SetValue(0.2f);
  EXPECT_LT(eye.transform().position().y, height);
}

// At half the distance a thing looks twice as large; the camera can't get nearer than the minimum.
TEST(CameraSettings, TellTheZoomThatMakesThingsLarger) {
  kit::Stage stage;
  auto& camera = engine::makeObject("Eye").add<GameboardCameraSettings>();
  // With the same field of view at both ends, only the distance decides how large a thing looks.
  camera.minZoomFov = camera.maxZoomFov = 40;
  camera.minZoomDistance = 70;
  camera.maxZoomDistance = 10;
  camera.distanceCurve = engine::Curve::linear();
  // Zoom 0.5 is 40 away, and twice the size needs 20, which is (70 - 20) / 60 = 0.833. At 0.8 the
  // distance is 22, and a ninth of that is nearer than 10, so the result stops at 1.
  EXPECT_NEAR(camera.ZoomToSee(0.5f, 2), 0.833f, 0.01f);
  EXPECT_NEAR(camera.ZoomToSee(0.5f, 1), 0.5f, 0.01f);
  EXPECT_NEAR(camera.ZoomToSee(0.8f, 9), 1, 0.01f);
}

}  // namespace
}  // namespace game
