/*
 * Checks that a placeholder gives way to a copy of one of its templates, at the same place and
 * under the same parent.
 */
#include <gtest/gtest.h>

#include "engine/scene/world.h"
#include "game/view/animation/random_start.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

using engine::SceneObject;

TEST(RandomStart, ARandomTemplateReplacesItsPlaceholder) {
  kit::Stage stage;
  SceneObject &tree = engine::World::makeTemplate("Tree"), &garden = engine::makeObject("Garden");
  SceneObject& placeholder = engine::makeObject("Place", &garden);
  placeholder.transform().setLocalPosition({2, 0, 1});
  // Both entries name one template, so the result does not depend on the random choice.
  placeholder.add<AttachRandomPrefab>().Prefabs = {engine::Ref<SceneObject>(&tree), engine::Ref<SceneObject>(&tree)};
  stage.frames(2);
  // A single child means that the placeholder itself is gone.
  ASSERT_EQ(garden.children().size(), 1u);
  EXPECT_TRUE(garden.children()[0]->name().starts_with("Tree"));
  EXPECT_EQ(garden.children()[0]->transform().position(), glm::vec3(2, 0, 1));
  engine::World::deleteTemplate(tree);
}

}  // namespace
}  // namespace game
