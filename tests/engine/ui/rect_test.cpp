/*
 * Checks where rects end up: by their anchors, mirrored for the other reading direction, scaled to
 * the screen, and arranged by layouts. Positions of a rect follow its parent at once, while sizes
 * given by a layout change only in the next frame or in layoutNow(), so the tests step a frame
 * before they read those. Expected numbers are in units of the canvas, with the origin in its
 * middle.
 */
#include "engine/ui/rect.h"

#include <gtest/gtest.h>

#include "engine/ui/label.h"
#include "engine/ui/layout_groups.h"
#include "tests/kit/interface/interface.h"

namespace engine {
namespace {

// Left, bottom, width and height in the world, as integers.
std::string describeRect(const SceneObject& object) {
  // Corner 0 is the lower left and corner 2 the upper right, so the object needs a Rect that is
  // not turned for the size to be right.
  const auto corners = object.get<Rect>()->corners();
  const glm::vec2 size = corners[2] - corners[0];
  const auto rounded = [](float n) { return std::to_string(std::lround(n)); };
  return rounded(corners[0].x) + "," + rounded(corners[0].y) + " " + rounded(size.x) + "x" + rounded(size.y);
}

TEST(Rect, FollowsItsAnchorsAndIsAlwaysUpToDate) {
  kit::Interface ui({800, 1422});
  ui.canvas->design = {0, 0};
  ui.show(R"({"name": "Panel", "Rect": {"anchors": "top left", "place": [20, -20], "size": [440, 100]}, "children": [
    {"name": "Bar", "Rect": {"anchors": "wide bottom", "place": [0, 8], "size": [-40, 20]}},
    {"name": "Icon", "Rect": {"anchors": "centre", "size": [64, 64]}},
    {"name": "Inside", "Rect": {"anchors": "fill", "inset": [10, 20, 30, 40]}}]})");
  ui.frame();
  // The canvas reaches from -400 to 400 and from -711 to 711. The left edge is -400 + 20 = -380,
  // the top 711 - 20 = 691, and the bottom 100 below that.
  EXPECT_EQ(describeRect(ui.find("Panel")), "-380,591 440x100");
  // Stretched across the panel, a size of -40 means 40 less than its width, 20 on each side.
  EXPECT_EQ(describeRect(ui.find("Bar")), "-360,599 400x20");
  EXPECT_EQ(describeRect(ui.find("Icon")), "-192,609 64x64");
  // The insets are left, bottom, right and top: 440 - 10 - 30 = 400 wide and 100 - 20 - 40 = 40
  // high.
  EXPECT_EQ(describeRect(ui.find("Inside")), "-370,611 400x40");

  // Everything within one update, without waiting for a frame.
  Rect &panel = *ui.find("Panel").get<Rect>(), &icon = *ui.find("Icon").get<Rect>();
  // The first argument is the axis, 0 for width. The panel hangs from its upper left corner, so
  // its left edge stays and the bar shrinks to 200 - 40 = 160.
  panel.setSize(0, 200);
  EXPECT_EQ(describeRect(ui.find("Bar")), "-360,599 160x20");
  icon.transform().setPosition({0, 0, 0});  // after a manual move it keeps its distance from the anchors
  const glm::vec3 anchored = icon.anchored();
  panel.setSize(1, 300);
  EXPECT_EQ(icon.anchored(), anchored);
  // Moving to another parent and back with Keep::World must leave the icon where it is, although
  // its anchors refer to a different rect in between.
  icon.object().setParent(&ui.canvas->object(), Keep::World);
  const std::string before = describeRect(icon.object());
  icon.object().setParent(&panel.object(), Keep::World);
  EXPECT_EQ(describeRect(icon.object()), before);
  icon.setPivot({0, 1});
  // The offsets are those of the lower left and upper right corners from the anchor. With the
  // pivot in the upper left corner the distance becomes zero.
  icon.setOffsets({0, -64}, {64, 0});
  EXPECT_EQ(icon.anchored(), glm::vec3(0)) << "the upper left corner is on the anchor";

  // The copy drops the bar's distance of 8 from the bottom but keeps its size rule, so it is as
  // wide as the bar.
  SceneObject& newChild = copy(ui.find("Bar"), &panel.object(), Attach::Fresh);
  EXPECT_EQ(newChild.get<Rect>()->anchored(), glm::vec3(0)) << "a new child is placed on its anchors";
  EXPECT_EQ(newChild.get<Rect>()->size(), glm::vec2(160, 20));
}

TEST(Rect, IsMirroredForLanguagesThatRunFromRightToLeft) {
  kit::Interface ui({800, 1422});
  ui.canvas->design = {0, 0};
  // The setting is global. It stays on while the tree is built and laid out, and goes off before
  // the checks so that later tests are not mirrored.
  mirrorInterface(true);
  ui.show(R"({"name": "Panel", "Rect": {"anchors": "top left", "place": [20, -20], "size": [440, 100]}, "children": [
    {"name": "Inside", "Rect": {"anchors": "fill", "inset": [10, 0, 30, 0]}},
    {"name": "Badge", "Rect": {"anchors": "right", "pivot": [1, 0.5], "size": [40, 40]}},
    {"name": "Star", "Rect": {}, "rotation": [0, 0, 12]},
    {"name": "Row", "Rect": {"anchors": "fill"}, "LineLayout": {}, "children": [
      {"name": "First", "Rect": {"size": [50, 50]}}, {"name": "Second", "Rect": {"size": [70, 50]}}]}]})");
  ui.frame();
  mirrorInterface(false);
  // The distance of 20 now counts from the right: 400 - 20 - 440 = -60.
  EXPECT_EQ(describeRect(ui.find("Panel")), "-60,591 440x100");
  // Left and right insets change places, so 30 is kept free on the left.
  EXPECT_EQ(describeRect(ui.find("Inside")), "-30,591 400x100");
  EXPECT_EQ(describeRect(ui.find("Badge")), "-60,621 40x40");
  EXPECT_NEAR(ui.find("Star").transform().localEuler().z, 360 - 12, 0.01);
  const auto left = [&](const char* name) { return ui.find(name).get<Rect>()->corners()[0].x; };
  // The row starts at its right edge, 380: the first child begins at 380 - 50 = 330 and the second
  // at 330 - 70 = 260.
  EXPECT_FLOAT_EQ(left("First"), 330);
  EXPECT_FLOAT_EQ(left("Second"), 260);
}

TEST(Canvas, ShowsAtLeastItsDesignOnEveryScreen) {
  // The first screen has the shape of the design. A taller one keeps the width of 800 and gains
  // height, 800 * 2340 / 1080 = 1733.3. A wider one keeps the height and gains width, 1422.22 *
  // 1536 / 2048 = 1066.7.
  const std::pair<glm::ivec2, glm::vec2> cases[] = {
      {{1080, 1920}, {800, 1422.22f}}, {{1080, 2340}, {800, 1733.3f}}, {{1536, 2048}, {1066.7f, 1422.22f}}};
  for (const auto& [pixels, units] : cases) {
    const kit::Interface ui(pixels);
    const glm::vec2 size = ui.canvas->object().get<Rect>()->size();
    EXPECT_NEAR(size.x, units.x, 0.1f);
    EXPECT_NEAR(size.y, units.y, 0.1f);
    EXPECT_EQ(ui.canvas->camera()->height, size.y) << "one unit of the interface is one unit of the world";
  }
}

TEST(Layout, ABubbleGrowsWithItsTextUpToItsLimit) {
  kit::Interface ui({800, 1422});
  ui.show(R"({"name": "Bubble", "Rect": {}, "FitSize": {"width": true, "widest": 150}, "Label": {"text": "Hello"}})");
  ui.frame();
  EXPECT_LT(ui.find("Bubble").get<Rect>()->size().x, 150);
  ui.find("Bubble").get<Label>()->setText("one two three four five six seven eight nine ten");
  ui.frame();
  EXPECT_EQ(ui.find("Bubble").get<Rect>()->size().x, 150);
  // Filling the parent overrides both the text's width and the limit of 150.
  ui.find("Bubble").get<FitSize>()->fillsParent = true;
  ui.frame();
  EXPECT_EQ(ui.find("Bubble").get<Rect>()->size(), ui.canvas->object().get<Rect>()->size());
}

TEST(Layout, RowsFollowTheirContentInOnePass) {
  kit::Interface ui({800, 1422});
  ui.show(R"({"name": "List", "Rect": {"anchors": "top", "size": [400, 0]}, "FitSize": {},
    "LineLayout": {"vertical": true, "spacing": 10, "padding": {"left": 20, "right": 20, "top": 5, "bottom": 5}}, "children": [
      {"name": "Text", "Rect": {}, "Label": {"size": 27, "text": "one two three four five six seven eight nine ten eleven twelve"}},
      {"name": "Row", "Rect": {}, "LineLayout": {"spacing": 4}, "children": [
        {"name": "Fixed", "Rect": {}, "LayoutWish": {"liked": [60, 40]}},
        {"name": "Rest", "Rect": {}, "LayoutWish": {"stretch": [1, 0], "liked": [0, 30]}},
        {"name": "Hidden", "active": false, "Rect": {}, "LayoutWish": {"liked": [500, 500]}},
        {"name": "Badge", "Rect": {"size": [7, 7]}, "LayoutWish": {"ignored": true}}]}]})");
  ui.frame();
  Rect &list = *ui.find("List").get<Rect>(), &text = *ui.find("Text").get<Rect>();
  // 400 less the padding of 20 on both sides.
  EXPECT_EQ(text.size().x, 360);
  const auto lines = ui.find("Text").get<Label>()->placed().lines.size();
  EXPECT_GT(lines, 1u);
  EXPECT_NEAR(text.size().y, lines * 27 * 1.25f, 1) << "the height follows from the width";
  EXPECT_EQ(ui.find("Fixed").get<Rect>()->size(), glm::vec2(60, 40));
  // Only one gap of 4 is taken off: the hidden child and the ignored badge use neither room nor
  // spacing.
  EXPECT_EQ(ui.find("Rest").get<Rect>()->size().x, 360 - 60 - 4);
  EXPECT_EQ(ui.find("Badge").get<Rect>()->size(), glm::vec2(7, 7));
  // The row is as high as its tallest child, 40. The gap between text and row adds 10, the padding
  // above and below another 10.
  EXPECT_NEAR(list.size().y, text.size().y + 40 + 10 + 10, 0.1f);

  ui.find("Text").get<Label>()->setText("short");
  EXPECT_GT(text.size().y, 60) << "sizes only change in the layout pass";
  ui.frame();
  EXPECT_NEAR(list.size().y, 27 * 1.25f + 40 + 10 + 10, 1);
  ui.find("Hidden").setActive(true);
  // Lays the list out at once, without a frame. The child that has just appeared makes its row 500
  // high.
  layoutNow(list.object());
  EXPECT_EQ(ui.find("Row").get<Rect>()->size().y, 500);
}

TEST(Layout, ARowKeepsToItsSide) {
  kit::Interface ui({800, 1422});
  ui.show(R"({"name": "Row", "Rect": {"size": [300, 50]}, "LineLayout": {"spacing": 20}, "children": [
    {"name": "A", "Rect": {}, "LayoutWish": {"liked": [40, 40]}}, {"name": "B", "Rect": {}, "LayoutWish": {"liked": [40, 40]}}]})");
  for (const float side : {0.0f, 0.5f, 1.0f}) {
    ui.find("Row").get<LineLayout>()->align = glm::vec2(side, 0);
    ui.frame();
    // Two children of 40 and a gap of 20 take 100 of the 300, so 200 are free. The alignment
    // decides how much of that lies on the left: none, 100 or all.
    EXPECT_EQ(ui.find("A").get<Rect>()->corners()[0].x, -150 + 200 * side);
  }
}

TEST(Layout, GridsFillLineByLine) {
  kit::Interface ui;
  ui.show(
      R"({"name": "Grid", "Rect": {"size": [330, 0]}, "FitSize": {}, "GridLayout": {"cellSize": [100, 50], "spacing": [10, 5], "align": [0.5, 0]},
    "children": [{"name": "A", "Rect": {}}, {"name": "B", "Rect": {}}, {"name": "C", "Rect": {}}, {"name": "D", "Rect": {}}]})");
  ui.frame();
  // Two lines of 50 with a gap of 5.
  EXPECT_EQ(ui.find("Grid").get<Rect>()->size(), glm::vec2(330, 105));
  // 50 + 5 for the first line and 25 to the middle of the second.
  EXPECT_EQ(ui.find("D").get<Rect>()->anchored().y, -80) << "the middle of the cell, measured from the top";
  // Three cells would fit, as 3 * 100 + 2 * 10 = 320, but four children are divided evenly. Two
  // cells take 210, which leaves 60 on each side, and the middle of the first cell is 50 further.
  EXPECT_EQ(ui.find("C").get<Rect>()->anchored().x, 60 + 50) << "two rows of two, not three and one";
  ui.find("D").setSiblingIndex(0);
  ui.frame();
  EXPECT_EQ(ui.find("D").get<Rect>()->anchored().y, -25) << "it comes first now";
  ui.find("D").setSiblingIndex(2);
  ui.frame();
  // The order is now A, B, D, C, so D opens the second line.
  EXPECT_EQ(ui.find("D").get<Rect>()->anchored(), glm::vec3(60 + 50, -80, 0)) << "now B is in the first row";
  ui.find("D").setActive(false);
  ui.frame();
  // The three that are left fit into one line of 320.
  EXPECT_EQ(ui.find("Grid").get<Rect>()->size().y, 50);
  ui.find("Grid").get<GridLayout>()->padding = {.left = 12, .right = 4};
  ui.frame();
  EXPECT_EQ(ui.find("Grid").get<Rect>()->size().y, 105) << "three cells no longer fit beside each other";
  // The padding leaves 330 - 16 = 314, less than the 320 for three cells. Two cells take 210 of
  // it, so 52 are free on each side.
  EXPECT_EQ(ui.find("A").get<Rect>()->anchored().x, 12 + 52 + 50) << "in the middle of what the padding leaves";
}

}  // namespace
}  // namespace engine
