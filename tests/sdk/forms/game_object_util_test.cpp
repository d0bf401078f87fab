/*
 * Checks the scene helpers, the timed value, the object list and the geometry helpers on small
 * inputs whose results can be worked out by hand. The first two tests begin with a stage, since
 * they make scene objects or let time pass through its frames. The last one is plain arithmetic
 * and needs no stage.
 */
#include "sdk/forms/game_object_util.h"

#include "base/io/files.h"
#include "engine/draw/particle_renderer.h"
#include "engine/scene/assets.h"
#include "sdk/device/list_of.h"
#include "sdk/forms/time_value.h"
#include "sdk/forms/vector_util.h"
#include "tests/kit/scene/stage.h"

using namespace sdk;

TEST(GameObjectUtil, CopiesTemplatesInTheirPlace) {
  kit::Stage stage;
  base::TempFolder folder;
  base::writeFile(folder.file("Tree.json"), R"({"name": "Tree", "position": [1, 2, 3]})");
  stage.app->assets().addFolder(folder.path());
  auto& parent = engine::makeObject("parent");
  parent.transform().setLocalPosition({10, 0, 0});
  // No Bush.json was written, so an unknown name gives null and adds nothing to the parent.
  EXPECT_EQ(GameObjectUtil::CreateFromPrefab("Bush", &parent), nullptr);
  const auto* first = GameObjectUtil::CreateFromPrefab("Tree", &parent);
  ASSERT_NE(first, nullptr);
  EXPECT_EQ(first->name(), "Tree_0");
  // The position from the file stays local: the parent's own x of 10 is not taken off or added.
  EXPECT_EQ(first->transform().localPosition(), glm::vec3(1, 2, 3));
  EXPECT_EQ(GameObjectUtil::CreateFromPrefab("Tree", &parent)->name(), "Tree_1");
  int count = 0;
  GameObjectUtil::RecurseGameObjects(parent, [&](engine::SceneObject&) { ++count; });
  // The parent is visited too, so it counts as one beside Tree_0 and Tree_1.
  EXPECT_EQ(count, 3);
  GameObjectUtil::DestroyChildren(parent);
  EXPECT_TRUE(parent.children().empty());

  TimeValue<int> level;
  stage.frames(10, 0.1);
  level.Set(1);
  stage.frames(5, 0.1);
  level.Set(1);
  // Setting an equal value does not restart the age: 5 frames of 0.1 s since the first Set give
  // 0.5. The value before it lasted the 10 frames since construction, which gives 1.
  EXPECT_NEAR(level.GetAge(), 0.5, 1e-4);
  EXPECT_NEAR(level.GetPreviousAge(), 1, 1e-4);
}

TEST(GameObjectUtil, HidesEffectsAndShowsThemAgain) {
  kit::Stage stage;
  auto& shown = engine::makeObject("fire").add<engine::ParticleRenderer>();
  auto& off = engine::makeObject("smoke").add<engine::ParticleRenderer>();
  // Switched off by hand before the helper runs, so showing the effects again must leave it off.
  off.setEnabled(false);
  GameObjectUtil::DisableParticleSystems();
  GameObjectUtil::DisableParticleSystems();  // finds none, but remembers the first ones
  EXPECT_FALSE(shown.enabled());
  GameObjectUtil::EnableParticleSystems();
  EXPECT_TRUE(shown.enabled());
  EXPECT_FALSE(off.enabled());

  auto& list = engine::makeObject("list").add<ListOf>();
  list.items = {shown.object(), off.object()};
  EXPECT_EQ(list.Count(), 2u);
  EXPECT_EQ(list.GetItem<engine::ParticleRenderer>(1), &off);
  EXPECT_EQ(list.GetItem<ListOf>(0), nullptr);
}

TEST(VectorUtil, MeasuresRectanglesAndPaths) {
  const Rect rect{{0, 0}, {10, 10}};
  // Outside, the offset is taken from the corner (10, 10): 5 - 10 = -5 and 15 - 10 = 5. A point
  // within the rectangle gives zero.
  EXPECT_EQ(VectorUtil::RectToPoint(rect, {5, 15}), glm::vec2(-5, 5));
  EXPECT_EQ(VectorUtil::RectToPoint(rect, {0, 9}), glm::vec2(0));
  EXPECT_EQ(VectorUtil::RectUnion(rect, {{-1, 3}, {2, 30}}), (Rect{{-1, 0}, {10, 30}}));
  const glm::vec2 path[] = {{0, 0}, {2, 0}, {2, 2}};
  // The whole part picks the piece from (2, 0) to (2, 2) and the rest goes half way along it. A
  // place past the end, such as 7, stays at the last point.
  EXPECT_EQ(VectorUtil::LerpListClamp(1.5, path), glm::vec2(2, 1));
  EXPECT_EQ(VectorUtil::LerpListClamp(7, path), glm::vec2(2, 2));
  EXPECT_NEAR(SpriteUtil::GetZSortingOrder(-50), -0.4, 1e-6);
  EXPECT_NEAR(SpriteUtil::GetSlopeLocalPosition({0, 50, 0}, 5).z, -0.2, 1e-6);
}
