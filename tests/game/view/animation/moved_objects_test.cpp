/*
 * Moves or touches an object, lets frames pass and compares the transform that the component
 * leaves behind.
 */
#include <gtest/gtest.h>

#include "game/view/animation/shadow_controller.h"
#include "game/view/animation/sway.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

using engine::SceneObject;

TEST(MovedObjects, AShadowFollowsOnTheGround) {
  kit::Stage stage;
  SceneObject &balloon = engine::makeObject("Balloon"), &shade = engine::makeObject("Shade");
  balloon.transform().setLocalPosition({1, 2, 1});
  auto& shadow = shade.add<ShadowController>();
  shadow.MirrorScale = true;
  shadow.Follow(balloon);
  balloon.transform().setLocalPosition({4, 9, 0});
  balloon.transform().setLocalEuler({0, 90, 0});
  balloon.transform().setLocalScale({2, 5, 3});
  stage.frame();
  // The balloon moved by (3, 7, -1); the shade takes x and z of that offset and keeps its own
  // height.
  EXPECT_EQ(shade.transform().localPosition(), glm::vec3(3, 0, -1));
  EXPECT_NEAR(shade.transform().localEuler().y, 90, 0.01f);
  // The balloon's z of 3 becomes the shade's y; its height of 5 has no effect.
  EXPECT_EQ(shade.transform().localScale(), glm::vec3(2, 3, 1));
}

TEST(MovedObjects, ATreeTouchedWhileItSwaysReturnsToItsPlace) {
  kit::Stage stage;
  SceneObject& tree = engine::makeObject("Tree");
  for (int touch = 0; touch < 2; ++touch) {
    tree.getOrAdd<Sway>().Touch({1, 0, 0});
    // After 0.15 seconds the second touch finds the tree tilted, and that pose must not become its
    // resting place.
    stage.frames(3, 0.05);
  }
  stage.frames(30, 0.1);
  EXPECT_EQ(tree.transform().rotation(), glm::quat(1, 0, 0, 0));
}

}  // namespace
}  // namespace game
