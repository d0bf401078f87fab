/*
 * Follows a camera over the ground and checks the area that the shadow map covers. For each
 * position, the corners and edge middles of the picture are cast onto the ground and must lie
 * within the area's matrix.
 */
#include "engine/draw/shadow_area.h"

#include <gtest/gtest.h>

#include <glm/gtc/matrix_transform.hpp>
#include <set>

namespace engine {
namespace {

// Where a ray through the picture meets the ground.
glm::vec3 groundPoint(const View& view, float x, float y) {
  // Depth -1 and 1 are the two ends of the ray; the division by w brings them back into the world.
  const glm::mat4 toWorld = glm::inverse(view.projection * view.view);
  const glm::vec4 a = toWorld * glm::vec4(x, y, -1, 1), b = toWorld * glm::vec4(x, y, 1, 1);
  const glm::vec3 from = glm::vec3(a) / a.w, along = glm::vec3(b) / b.w - from;
  // Solves for y = 0, so the ray must not run level: from 40 with a drop of 80, half the way is
  // taken.
  return from - along * (from.y / along.y);
}

TEST(ShadowArea, ServesManyFramesOfAMovingCameraAndAlwaysCoversThePicture) {
  const glm::vec3 toSun = glm::normalize(glm::vec3(-0.7f, 0.58f, 0.42f)),
                  down = glm::normalize(glm::vec3(0.3f, -1, 0.6f));
  ShadowArea area;
  std::set<std::pair<float, float>> places;
  const auto follow = [&](const glm::vec3& eye) {
    View view;
    view.eye = eye;
    view.view = lookMatrix(view.eye, down);
    view.projection = perspective(27, 0.56f, 0.3f, 300);
    view.shadowDistance = 200;
    area.follow(view, toSun);
    // Counts the different places of the area: under 20 for 300 frames means it mostly stays put.
    places.emplace(area.matrix()[3][0], area.matrix()[3][1]);
    for (const float x : {-1.0f, 0.0f, 1.0f}) {
      for (const float y : {-1.0f, 1.0f}) {
        const glm::vec4 p = area.matrix() * glm::vec4(groundPoint(view, x, y), 1);
        ASSERT_LE(std::max({std::abs(p.x), std::abs(p.y), std::abs(p.z)}), 1) << "eye at " << eye.x << ", " << eye.y;
      }
    }
  };
  for (int i = 0; i < 300; ++i) follow({i * 0.05f, 40, i * 0.02f});
  EXPECT_LT(places.size(), 20u);
  // A larger scale in the matrix means a smaller area.
  const auto fineness = [&] { return std::abs(area.matrix()[0][0]); };
  const float wideFineness = fineness();
  for (int i = 0; i < 100; ++i) follow({15, 40 - i * 0.3f, 6});
  EXPECT_GT(fineness(), wideFineness * 1.3f) << "the edges are finer at close range";
}

}  // namespace
}  // namespace engine
