/*
 * Checks how sprites become vertices and how their pixels share textures. One test paints a bar
 * with fixed borders and compares the bounds of several partial fills; the other makes many
 * sprites and then reads a pixel back from the shared texture.
 */
#include "engine/ui/paint/sprite.h"

#include <gtest/gtest.h>

#include <glm/common.hpp>
#include <glm/geometric.hpp>

namespace engine {
namespace {

Box boundsOf(const Painter& painter) {
  // It starts inside out, so the first vertex sets both corners. An empty painter leaves it that
  // way, which is why the empty fill is checked with empty().
  Box bounds{glm::vec2(1e9f), glm::vec2(-1e9f)};
  for (const Vertex& v : painter.vertices)
    bounds = {glm::min(bounds.low, glm::vec2(v.position)), glm::max(bounds.high, glm::vec2(v.position))};
  return bounds;
}

TEST(Sprite, CornersKeepTheirSizeAndABarFillsAcrossThem) {
  // The borders are 10 wide and 5 high. In a target of 200 by 30 they keep that size while the
  // middle stretches to 180 by 20, giving nine quads.
  const Sprite bar = makeSprite("bar", Image(40, 20), 1, {10, 5, 10, 5});
  Painter painter;
  paintSprite(painter, {{0, 0}, {200, 30}}, bar, {});
  ASSERT_EQ(painter.vertices.size(), 9 * 4u);
  EXPECT_EQ(painter.vertices[2].position, glm::vec3(10, 5, 0)) << "the corner below left";

  const std::pair<SpritePaint, Box> cases[] = {
      {{.kind = FillKind::Horizontal, .amount = 0.25f}, {{0, 0}, {50, 30}}},
      {{.kind = FillKind::Horizontal, .amount = 0.25f, .reversed = true}, {{150, 0}, {200, 30}}},
      {{.kind = FillKind::Vertical, .amount = 0.5f}, {{0, 0}, {200, 15}}},
      {{.kind = FillKind::Radial, .amount = 0.25f}, {{100, 15}, {200, 30}}},
  };
  for (const auto& [paint, expected] : cases) {
    painter.clear();
    paintSprite(painter, {{0, 0}, {200, 30}}, bar, paint);
    const Box bounds = boundsOf(painter);
    EXPECT_NEAR(glm::distance(bounds.low, expected.low) + glm::distance(bounds.high, expected.high), 0, 1e-3f)
        << static_cast<int>(paint.kind);
  }
  painter.clear();
  paintSprite(painter, {{0, 0}, {200, 30}}, bar, {.kind = FillKind::Horizontal, .amount = 0});
  EXPECT_TRUE(painter.empty());
}

TEST(Sprite, SmallPicturesShareATextureAndLargeOnesDoNot) {
  Image red(8, 8);
  // Sets red and opacity to 255, green and blue to 0.
  for (size_t i = 0; i < red.rgba.size(); ++i) red.rgba[i] = i % 4 == 0 || i % 4 == 3 ? 255 : 0;
  const Sprite a = makeSprite("a", red), b = makeSprite("b", Image(50, 50)),
               large = makeSprite("large", Image(1000, 20));
  // These come after the first sprites, so the pixel read below also shows that later additions
  // leave earlier pictures intact.
  for (int i = 0; i < 40; ++i) makeSprite("another", Image(90, 50));  // more than fit beside each other
  EXPECT_EQ(a.texture, b.texture);
  EXPECT_NE(a.texture, large.texture);
  const Texture& sheet = *a.texture;
  // Texture coordinates run upwards and the rows of pixels downwards, so y is turned over. The
  // index times four is the red byte.
  const auto x = static_cast<int>(a.uv.centre().x * sheet.width()),
             y = sheet.height() - 1 - static_cast<int>(a.uv.centre().y * sheet.height());
  EXPECT_EQ(sheet.pixels()[(y * sheet.width() + x) * 4], 255);
}

}  // namespace
}  // namespace engine
