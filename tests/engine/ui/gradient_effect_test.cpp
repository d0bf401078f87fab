/*
 * Checks how a gradient recolors painted quads and cuts them at its keys. lights() paints a plain
 * quad, passes it to the effect directly and reports the red value by x position, so a test can
 * compare places and colors together. Another test puts a picture on the same object and sees the
 * effect through normal painting, and the last adds up the pieces to show that cutting keeps the
 * whole area.
 */
#include "engine/ui/gradient_effect.h"

#include <gtest/gtest.h>

#include "engine/ui/picture.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

class GradientMeshEffectTest : public testing::Test {
 protected:
  // The x positions of the corners, and how light they are there.
  std::map<int, int> lights() {
    painter.clear();
    painter.quad({{0, 0}, {0, 40}, {100, 40}, {100, 0}}, Color());
    // Each corner's texture coordinates are set to its position. Corners added by a cut must then
    // still match, which shows that the coordinates were divided in the same proportion.
    for (Vertex& corner : painter.vertices) corner.uv = corner.uv1 = corner.position;
    effect->change(painter);
    std::map<int, int> found;
    for (const Vertex& corner : painter.vertices) {
      // Corners at the same x share one entry, and the last one wins.
      found[static_cast<int>(std::lround(corner.position.x))] = corner.color.r;
      EXPECT_TRUE(corner.uv == glm::vec2(corner.position) && corner.uv1 == corner.uv) << "the picture is not moved";
    }
    return found;
  }
  kit::Stage stage;
  Painter painter;
  GradientMeshEffect* effect = &makeObject("Light").add<GradientMeshEffect>();
};

TEST_F(GradientMeshEffectTest, GivesEachKeyItsPlace) {
  using Lights = std::map<int, int>;
  effect->gradient = Gradient{{{0, {0, 0, 0}}, {0.5f, {1, 1, 1}}, {0.51f, {1, 1, 1}}, {1, {0, 0, 0}}}, {}};
  // The keys at 50 and 51 units are merged, so there is one cut between the two edges.
  EXPECT_EQ(lights(), (Lights{{0, 0}, {50, 255}, {100, 0}})) << "two keys closer than two units are one";
  effect->zoom = 2;
  // With zoom 2 the left edge shows the gradient at 0.25, halfway from black to white: 0.5 * 255
  // is about 128.
  EXPECT_EQ(lights().at(0), 128) << "only the middle half is visible";
  effect->zoom = 1;
  effect->gradient = Gradient{{{0.25f, {1, 1, 1}}, {0.5f, {0, 0, 0}}}, {{0.1f, 1}}};
  // The opacity key at 0.1 makes a cut at 10, too. Outside the color keys the nearest one
  // continues: white up to 25, black from 50 on.
  EXPECT_EQ(lights(), (Lights{{0, 255}, {10, 255}, {25, 255}, {50, 0}, {100, 0}}));
  effect->modifyVertices = false;
  // Without permission to add vertices, only the quad's own corners at 0 and 100 remain.
  EXPECT_EQ(lights().size(), 2u);
  effect->zoom = 0;
  EXPECT_EQ(lights(), (Lights{{0, 255}, {100, 255}})) << "there is nothing to show";
}

TEST_F(GradientMeshEffectTest, ColoursWhatItsObjectPaints) {
  auto& picture = effect->object().add<Picture>();
  picture.rect().setSizeDelta({100, 40});
  const auto lightAtTheRight = [&] {
    const std::vector<Vertex>& corners = picture.paintIfStale().vertices;
    const auto x = [](const Vertex& corner) { return corner.position.x; };
    return static_cast<int>(std::ranges::max_element(corners, {}, x)->color.r);
  };
  effect->gradient = Gradient{{{0, {1, 1, 1}}, {1, {0, 0, 0}}}, {}};
  EXPECT_EQ(lightAtTheRight(), 0);
  // The field is set without any call to the picture, which must repaint nevertheless. The right
  // edge now shows the gradient at 1 - 0.4 = 0.6, so 0.4 * 255 = 102.
  effect->offset = 0.4f;
  EXPECT_EQ(lightAtTheRight(), 102) << "the gradient has moved to the right";
  effect->setEnabled(false);
  EXPECT_EQ(lightAtTheRight(), 255);
}

TEST_F(GradientMeshEffectTest, CutsWholeShapesWithoutLosingAny) {
  effect->type = GradientMeshEffect::Type::Diagonal;
  effect->gradient = Gradient{{{0, {0, 0, 0}}, {0.3f, {1, 1, 1}}, {0.6f, {0, 0, 0}}, {1, {1, 1, 1}}}, {}};
  // Called only to fill the painter with the cut pieces.
  lights();
  float area = 0;
  const auto half = [](const glm::vec3& a, const glm::vec3& b, const glm::vec3& c) {
    return std::abs((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2;
  };
  const auto& v = painter.vertices;
  // Each group of four vertices is measured as two triangles. The sum must be that of the quad,
  // 100 * 40 = 4000; a lost piece would make it smaller and a doubled one larger.
  for (size_t i = 0; i < v.size(); i += 4)
    area += half(v[i].position, v[i + 1].position, v[i + 2].position) +
            half(v[i].position, v[i + 2].position, v[i + 3].position);
  EXPECT_NEAR(area, 4000, 1);
}

}  // namespace
}  // namespace engine
