/*
 * Checks two ways in which a piece of the interface adapts: a layout picked by the screen's aspect
 * ratio, and a group that turns from a column into a row. The first test asks for the index
 * directly, while the other two let frames pass so that the components apply their layouts
 * themselves.
 */
#include "game/ui/widgets/adaptive.h"

#include <gtest/gtest.h>

#include "engine/device/screen.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

TEST(Adaptive, APieceUsesTheLayoutOfTheNearestScreenShape) {
  const kit::Stage stage;
  // The order in which the shapes are added gives the indices expected below.
  auto& adjust = engine::makeObject("Piece").add<UIAspectRatioAdjust>();
  for (const glm::vec2 shape : {glm::vec2(4, 3), glm::vec2(0, 1), glm::vec2(3, 4), glm::vec2(9, 16)})
    adjust._xform.push_back({._aspectRatio = shape});
  struct Case {
    float ratio;
    int exact, nearest;
  };
  // The ratios of the shapes are 1.333, 0, 0.75 and 0.5625. An exact match allows a small
  // difference: 0.745 is 0.005 away from 0.75 and passes, while 1.34 is almost 0.007 away from 4:3
  // and gives -1. For 0.46 the nearest is 0.5625, index 3.
  for (const Case& test : {Case{1.333f, 0, 0}, Case{1.34f, -1, 0}, Case{0.745f, 2, 2}, Case{0.46f, -1, 3}}) {
    adjust.RoundToClosestFit = false;
    EXPECT_EQ(adjust.GetXformIndex(test.ratio), test.exact) << test.ratio;
    adjust.RoundToClosestFit = true;
    EXPECT_EQ(adjust.GetXformIndex(test.ratio), test.nearest) << test.ratio;
  }
}

TEST(Adaptive, APieceStartsFromTheGivenLayout) {
  kit::Stage stage;
  auto& adjust = engine::makeObject("Piece").add<UIAspectRatioAdjust>();
  const glm::vec2 screen = engine::screen().size();
  // Uses the real size of the screen as its shape, so this layout is the one that applies.
  adjust._xform = {{._aspectRatio = screen, ._offset = {5, 0}}};
  EXPECT_FALSE(adjust.GetStartingLayout());
  adjust.SetStartingLayout({10, 20, 0}, glm::vec3(0), glm::vec3(1));
  stage.frame();
  EXPECT_EQ(adjust.GetStartingLayout()->_position, glm::vec3(10, 20, 0));
  // The offset is added to the starting position, 10 + 5 = 15, and the stored start stays as it
  // was given.
  EXPECT_EQ(adjust.transform().localPosition(), glm::vec3(15, 20, 0));
}

TEST(Adaptive, AColumnBecomesARowWhereThereIsWidth) {
  kit::Screens screens;
  engine::SceneObject& box = engine::makeObject("Box", screens.canvas);
  auto& rect = box.add<engine::Rect>();
  engine::SceneObject* parts[3];
  for (engine::SceneObject*& part : parts) {
    part = &engine::makeObject("Part", &box);
    part->add<engine::Rect>().setSizeDelta({50, 50});
  }
  auto& group = box.add<AdaptiveDirectionLayoutGroup>();
  // The group must leave the sizes of the parts alone, so they remain 50 by 50.
  group.sizesWidth = group.sizesHeight = false;
  auto& chooses = box.add<AdaptiveDirectionReorderer>();
  chooses.LayoutGroup = group;
  chooses.VerticalChildren = {parts[0], parts[1], parts[2]};
  // Leaves out the middle part and reverses the other two, so the row shows both which parts are
  // active and in what order.
  chooses.HorizontalChildren = {parts[2], parts[0]};
  int flips = 0;
  const auto subscription = group.OrientationChanging.on([&] { ++flips; });
  const auto positionOf = [&](int i) { return glm::vec2(parts[i]->transform().localPosition()); };

  // Taller than wide, so the parts share one x and follow each other downwards.
  rect.setSizeDelta({400, 500});
  screens.stage.frames(3);
  EXPECT_EQ(positionOf(0).x, positionOf(1).x);
  EXPECT_GT(positionOf(0).y, positionOf(1).y);
  rect.setSizeDelta({500, 400});
  screens.stage.frames(3);
  // A part that is missing from the list for the current direction is switched off.
  EXPECT_FALSE(parts[1]->activeSelf());
  EXPECT_LT(positionOf(2).x, positionOf(0).x);
  EXPECT_EQ(positionOf(2).y, positionOf(0).y);
  // Several frames pass at each size, but a layout in an unchanged direction raises no further
  // event.
  EXPECT_EQ(flips, 2);
}

}  // namespace
}  // namespace game
