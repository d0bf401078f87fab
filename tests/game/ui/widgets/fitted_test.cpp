/*
 * Checks that a picture is enlarged until it covers the whole screen while keeping its
 * proportions, even if it sticks out on one axis.
 */
#include "game/ui/widgets/fitted.h"

#include <gtest/gtest.h>

#include "tests/kit/screens/screens.h"

namespace game {
namespace {

TEST(Fitted, APictureCoversScreensOfEveryShape) {
  kit::Screens shown;
  engine::SceneObject& screen = engine::makeObject("Screen", shown.canvas);
  auto& view = screen.add<engine::Rect>();
  engine::SceneObject& object = engine::makeObject("Street", &screen);
  auto& rect = object.add<engine::Rect>();
  auto& picture = object.add<engine::Picture>();
  object.add<RectToFullScreenImage>().ViewportRect = view;
  struct Case {
    glm::vec2 screen, picture, covers;
  };
  // The larger of the two scales wins. A 100 by 200 picture on a 600 by 800 screen needs 6 for the
  // width and 4 for the height, so it becomes 600 by 1200.
  for (const Case& one : {Case{{1000, 500}, {64, 64}, {1000, 1000}}, Case{{900, 1600}, {100, 100}, {1600, 1600}},
                          Case{{600, 800}, {100, 200}, {600, 1200}}}) {
    engine::Sprite sprite;
    sprite.size = one.picture;
    picture.setSprite(sprite);
    view.setSizeDelta(one.screen);
    // The new size is applied in the next frame, after both the sprite and the screen have
    // changed.
    shown.stage.frame();
    EXPECT_EQ(rect.size(), one.covers) << one.screen.x;
  }
}

}  // namespace
}  // namespace game
