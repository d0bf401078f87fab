/*
 * Starts bounces on a house while earlier ones are still running and checks that its scale ends
 * exactly where it began.
 */
#include "game/view/life/bounce.h"

#include <gtest/gtest.h>

#include "engine/scene/object.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(Bounces, EndAsLargeAsTheyBeganHoweverManyComeTogether) {
  kit::Stage stage;
  engine::SceneObject& house = engine::makeObject("House");
  const glm::vec3 size(1.2f);
  house.transform().setLocalScale(size);
  Bounce::Begin(house);
  stage.frames(4);
  for (int family = 0; family < 3; ++family) {
    Bounce::Welcome(house);
    // 1.2 * 1.25 = 1.5, reached at once and counted from the resting size, not from the scale of
    // the bounce under way.
    EXPECT_NEAR(house.transform().localScale().x, size.x * 1.25f, 1e-4f);
    stage.frames(4);
    Bounce::Begin(house);
  }
  stage.frames(60);
  EXPECT_EQ(house.transform().localScale(), size);
}

}  // namespace
}  // namespace game
