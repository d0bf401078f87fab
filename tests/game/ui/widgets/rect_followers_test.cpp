/*
 * Checks components that derive a size, a scale or a camera's view from a rectangle. Each test
 * connects the component to its source, changes the source or what is fitted to it, and runs a
 * frame before it reads the result.
 */
#include "game/ui/widgets/rect_followers.h"

#include <gtest/gtest.h>

#include "engine/scene/layers.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

TEST(Fitted, APictureCoversScreensOfEveryShape) {
  kit::Screens screens;
  engine::SceneObject& screen = engine::makeObject("Screen", screens.canvas);
  auto& view = screen.add<engine::Rect>();
  engine::SceneObject& object = engine::makeObject("Street", &screen);
  auto& rect = object.add<engine::Rect>();
  auto& picture = object.add<engine::Picture>();
  object.add<RectToFullScreenImage>().ViewportRect = view;
  struct Case {
    glm::vec2 screen, picture, covers;
  };
  // The picture keeps its proportions and grows until both sides are covered, so the larger of the
  // two ratios counts. For a 600 by 800 screen and a 100 by 200 picture the ratios are 6 and 4,
  // and 6 gives 600 by 1200.
  for (const Case& test : {Case{{1000, 500}, {64, 64}, {1000, 1000}}, Case{{900, 1600}, {100, 100}, {1600, 1600}},
                           Case{{600, 800}, {100, 200}, {600, 1200}}}) {
    engine::Sprite sprite;
    sprite.size = test.picture;
    picture.setSprite(sprite);
    view.setSizeDelta(test.screen);
    screens.stage.frame();
    EXPECT_EQ(rect.size(), test.covers) << test.screen.x;
  }
}

TEST(Fitted, AModelKeepsItsProportions) {
  kit::Screens screens;
  engine::SceneObject &panel = engine::makeObject("Panel", screens.canvas), &vase = engine::makeObject("Vase", &panel);
  auto& rect = panel.add<engine::Rect>();
  auto& fitted = panel.add<RectTo3DTransformScaler>();
  fitted.NormalTransformToControl = vase;
  // The smaller ratio counts here, so that the model stays inside: 200 / 100 = 2 and 200 / 50 = 4
  // give 2. A side of 0 is left out, which gives 4 for {0, 50}, and with both sides 0 the scale is
  // 1.
  for (const auto& [reference, scale] :
       {std::pair{glm::vec2(100, 50), 2.0f}, {{50, 100}, 2.0f}, {{0, 50}, 4.0f}, {{0, 0}, 1.0f}}) {
    fitted.Reference2DRect = reference;
    // From the second pass on the rectangle is already 200 by 200. The detour over another size
    // makes sure that it really changes after the new reference is set.
    rect.setSizeDelta({100, 100});
    rect.setSizeDelta({200, 200});
    screens.stage.frame();
    EXPECT_EQ(vase.transform().localScale(), glm::vec3(scale)) << reference.x;
  }
}

TEST(Fitted, ACameraShowsItsPictureInAPieceOfTheInterface) {
  kit::Screens screens;
  auto& window = engine::makeObject("Window", screens.canvas).add<engine::Rect>();
  window.setSizeDelta({200, 100});
  engine::Camera& interfaceCamera = *engine::Camera::forLayer(engine::Layer::Interface);
  auto& camera = engine::makeObject("Eye").add<engine::Camera>();
  camera.parallel = true;
  camera.mask = 1;  // not the interface
  auto& fitted = camera.object().add<RectToCameraViewport>();
  fitted.ViewportRect = window;
  fitted.SetCameraPosition = true;
  screens.stage.frame();
  const auto corners = window.corners();
  EXPECT_NEAR(camera.height, corners[1].y - corners[0].y, 1e-3f);
  EXPECT_NEAR(camera.transform().position().x, (corners[0].x + corners[2].x) / 2, 1e-3f);

  // Or it keeps its view, and only its picture moves there.
  fitted.ParentCamera = interfaceCamera;
  fitted.SetCameraPosition = false;
  // A height that differs from the window's, so it would be overwritten if the camera were still
  // being fitted.
  camera.height = 7;
  screens.stage.frame();
  EXPECT_EQ(camera.height, 7);
  const glm::vec3 low = interfaceCamera.worldToViewport(corners[0]), high = interfaceCamera.worldToViewport(corners[2]);
  // The first two numbers are the lower left corner and the last two the size, measured in the
  // viewport of the parent camera.
  EXPECT_EQ(camera.part, glm::vec4(low.x, low.y, high.x - low.x, high.y - low.y));
}

}  // namespace
}  // namespace game
