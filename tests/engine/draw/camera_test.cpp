/*
 * Points are sent through a camera and compared with the matrices used for drawing, cameras
 * compete for layers, and a frame is redirected so that its world is drawn coarsely. The camera
 * tests need a Stage for their objects, while the last one fills the views of a Frame by hand.
 */
#include "engine/draw/camera.h"

#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/draw/coarse_world.h"
#include "engine/draw/quality.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

TEST(Camera, PointsGoToTheScreenAndBack) {
  const kit::Stage stage;
  setScreenSize({1080, 1920});
  // This size must be ignored: the checks below still count on 1080 x 1920, with 540 and 960 as
  // its halves.
  setScreenSize({0, 0});  // the window is minimised
  Camera& camera = makeObject("Camera").add<Camera>();
  for (const bool parallel : {false, true}) {
    camera.parallel = parallel;
    camera.height = 1422.22f;
    camera.fieldOfView = 27.5f;
    camera.transform().setPosition({3, 40, -20});
    camera.transform().setEuler({51, -15, 0});
    const glm::vec3 point{2, 1, 5}, seen = camera.worldToScreen(point);
    EXPECT_LT(glm::distance(camera.screenToWorld(seen), point), 0.01f);
    // After the division by w the picture reaches from -1 to 1, so an x of 0 lands on pixel (0 +
    // 1) * 540 = 540.
    const glm::vec4 clipPoint = camera.view().projection * camera.view().view * glm::vec4(point, 1);
    EXPECT_NEAR(seen.x, (clipPoint.x / clipPoint.w + 1) * 540, 0.1f) << "as it is drawn";
    EXPECT_NEAR(seen.y, (clipPoint.y / clipPoint.w + 1) * 960, 0.1f);
    const Ray ray = camera.ray(seen);
    // The foot of the perpendicular from the point to the ray. The formula holds only if the
    // direction has length 1.
    const glm::vec3 nearest = ray.from + ray.direction * glm::dot(point - ray.from, ray.direction);
    EXPECT_LT(glm::distance(nearest, point), 0.01f);
  }
}

TEST(Camera, AnObjectBelongsToTheFirstOneThatDrawsItsLayer) {
  const kit::Stage stage;
  Camera &portrait = makeObject("Portrait").add<Camera>(), &screen = makeObject("Screen").add<Camera>(),
         &board = makeObject("Board").add<Camera>();
  portrait.target = Texture::target(64, 64);
  portrait.setLayers({0});
  portrait.depth = -1;
  screen.setLayers({5});
  screen.depth = 1;
  board.setLayers({0, 17, 18});
  EXPECT_EQ(Camera::forLayer(18), &board);
  EXPECT_EQ(Camera::forLayer(5), &screen);
  // The portrait camera has a lower depth and draws layer 0 too, but into a texture, so it is main
  // only when the board is off.
  EXPECT_EQ(Camera::main(), &board) << "the player touches what is on the screen";
  board.setEnabled(false);
  EXPECT_EQ(Camera::main(), &portrait);
  portrait.setEnabled(false);
  // The camera "Screen" is still enabled, but one that draws only layer 5 does not count as main.
  EXPECT_EQ(Camera::main(), nullptr);
}

TEST(CoarseWorld, IsShownBehindASharpInterfaceAndLeavesPortraitsAlone) {
  // Puts the shared setting back even if an assertion ends the test early.
  const base::Hold restores([before = graphicsQuality()] { graphicsQuality() = before; });
  graphicsQuality().worldScale = 0.5f;
  setScreenSize({1080, 1920});
  Frame frame;
  frame.views.resize(3);
  View &portrait = frame.views[0], &world = frame.views[1], &interface = frame.views[2];
  // The third view keeps its default projection, which marks it as the interface.
  portrait.projection = world.projection = perspective(30, 1, 0.1f, 100);
  const auto canvas = portrait.target = Texture::target(64, 64);
  coarsenWorld(frame);
  EXPECT_EQ(portrait.target, canvas);
  ASSERT_TRUE(world.target);
  EXPECT_EQ(world.target->width(), 540);
  EXPECT_FALSE(interface.target);
  // The coarse picture of the world reaches the screen as the sky of the interface view.
  EXPECT_TRUE(interface.sky);
}

}  // namespace
}  // namespace engine
