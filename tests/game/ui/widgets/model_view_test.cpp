/*
 * Shows several models in a flat rectangle and measures their vertices to check that each fits
 * inside and fills most of it. The measuring goes through all mesh parts of the model, in the
 * coordinates of the view.
 */
#include "game/ui/widgets/model_view.h"

#include <gtest/gtest.h>

#include "engine/draw/mesh_renderer.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

// The area on the screen that all its parts cover.
engine::Box boundsInView(const ModelView& view) {
  // Starts inside out, so the first vertex sets both corners.
  engine::Box box{glm::vec2(1e9f), glm::vec2(-1e9f)};
  view.Model()->each<engine::MeshFilter>([&](const engine::MeshFilter& part) {
    for (const engine::Vertex& vertex : part.mesh()->vertices()) {
      // Goes through world space, because each part has its own transform and the result must be
      // comparable with the rectangle's box.
      const glm::vec2 point = view.transform().toLocal(part.transform().toWorld(vertex.position));
      box.low = glm::min(box.low, point), box.high = glm::max(box.high, point);
    }
  });
  return box;
}

TEST(ModelView, FillsItsRectangleWithWhateverItShows) {
  kit::Screens screens;
  engine::SceneObject& object = engine::makeObject("House", screens.canvas);
  auto& rect = object.add<engine::Rect>();
  auto& view = object.add<ModelView>();
  for (const char* id : {"Prefabs/Buildings/house_1", "models/road_x", "CarSedan"}) {
    // It may be shown before it gets its size, or after that.
    for (const glm::vec2 size : {glm::vec2(140, 110), glm::vec2(90, 300), glm::vec2(90, 300)}) {
      view.Show(id);
      ASSERT_TRUE(view.Model()) << id;
      rect.setSizeDelta(size);
      const engine::Box box = boundsInView(view);
      // Allows the model to reach one unit past each edge.
      EXPECT_TRUE(rect.box().contains(box.low + 1.0f) && rect.box().contains(box.high - 1.0f)) << id;
      const glm::vec2 share = (box.high - box.low) / size;
      // One side is enough, since a model that keeps its proportions cannot fill both sides of a
      // tall, narrow rectangle.
      EXPECT_GT(std::max(share.x, share.y), 0.8f) << id;
    }
  }
  view.Show("");
  EXPECT_FALSE(view.Model());
}

}  // namespace
}  // namespace game
