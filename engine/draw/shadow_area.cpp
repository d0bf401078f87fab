/*
 * Fits an orthographic light matrix around the part of a view that can show shadows, and keeps it
 * from frame to frame. `follow` widens the picture's view, computes a matrix for it and asks
 * `isMapUsable` whether the stored one still serves. If not, view, sun direction and matrix are
 * replaced together, since the test compares against all three.
 */
#include "engine/draw/shadow_area.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/matrix.hpp>

namespace engine {

// The corners of the view, cut at the height range of the city and at the shadow distance.
static std::array<glm::vec3, 8> shadowedCorners(const View& view) {
  constexpr float kGroundHeight = -1, kRoofHeight = 5;
  const glm::mat4 toWorld = glm::inverse(view.projection * view.view);
  std::array<glm::vec3, 8> corners;
  for (int i = 0; i < 4; ++i) {
    const float x = i & 1 ? 1.0f : -1.0f, y = i & 2 ? 1.0f : -1.0f;
    glm::vec4 a = toWorld * glm::vec4(x, y, -1, 1), b = toWorld * glm::vec4(x, y, 1, 1);
    const glm::vec3 from = glm::vec3(a) / a.w, to = glm::vec3(b) / b.w;
    const glm::vec3 along = to - from;
    const float length = glm::length(along);
    // Fraction of the ray within the shadow distance: 50 on a ray of 200 gives 0.25.
    const float reach = std::min(1.0f, view.shadowDistance / length);
    const auto pointAt = [&](float height) {
      // A ray from height 9 that falls by 20 meets the roofs at 0.2 and the ground at 0.5. A level
      // or rising ray meets neither, so it runs to its reach.
      const float t = along.y < -1e-4f ? (height - from.y) / along.y : reach;
      return from + along * std::clamp(t, 0.0f, reach);
    };
    corners[i * 2] = pointAt(kRoofHeight);
    corners[i * 2 + 1] = pointAt(kGroundHeight);
  }
  return corners;
}

glm::mat4 shadowMatrix(const View& view, const glm::vec3& toSun) {
  const glm::mat4 light = glm::lookAtLH(glm::vec3(0), -toSun, glm::vec3(0, 1, 0));
  glm::vec3 low(1e9f), high(-1e9f);
  for (const glm::vec3& corner : shadowedCorners(view)) {
    const glm::vec3 p = light * glm::vec4(corner, 1);
    low = glm::min(low, p);
    high = glm::max(high, p);
  }
  // Whole texels, so that edges of shadows do not crawl while the camera moves.
  const float size = std::ceil(std::max(high.x - low.x, high.y - low.y) * 1.02f + 0.5f);
  // With a size of 21 and 2100 texels, a texel is 0.01, and a centre of 3.456 snaps to 3.45.
  const float texel = size / static_cast<float>(view.shadowSize);
  const glm::vec2 centre = glm::floor(glm::vec2(low + high) * 0.5f / texel) * texel;
  const float h = size / 2;
  // Depth grows away from the sun, so the 30 lets in casters nearer to it than the corners are.
  return glm::orthoLH_NO(centre.x - h, centre.x + h, centre.y - h, centre.y + h, low.z - 30, high.z + 2) * light;
}

void ShadowArea::follow(const View& picture, const glm::vec3& toSun) {
  constexpr float kWideningFactor = 1.125f, kStepBackTiles = 1;
  View wider = picture;
  wider.sky = nullptr;
  wider.target = nullptr;
  wider.projection[0][0] /= kWideningFactor;
  wider.projection[1][1] /= kWideningFactor;
  wider.view[3][2] += kStepBackTiles;  // so that a low camera also gets what is right in front of it
  const glm::mat4 newMatrix = shadowMatrix(wider, toSun);
  if (isMapUsable(picture, wider, toSun, newMatrix)) return;
  view_ = wider;
  toSun_ = toSun;
  matrix_ = newMatrix;
}

bool ShadowArea::isMapUsable(const View& picture, const View& wider, const glm::vec3& toSun,
                             const glm::mat4& newMatrix) const {
  if (toSun != toSun_ || wider.layers != view_.layers || wider.shadowSize != view_.shadowSize ||
      wider.shadowDistance != view_.shadowDistance)
    return false;
  // After zooming in by more than this, shadow edges would look coarse.
  constexpr float kCoarserFactor = 1.2f;
  const auto scale = [](const glm::mat4& m) { return glm::length(glm::vec3(m[0][0], m[1][0], m[2][0])); };
  // The scale is 2 / size: going from 30 to 24 gives 1.25 and a new matrix, from 24 to 22 does
  // not.
  if (scale(newMatrix) > scale(matrix_) * kCoarserFactor) return false;
  const glm::mat4 coveredView = view_.projection * view_.view;
  const auto within = [](const glm::mat4& space, const glm::vec3& corner) {
    const glm::vec4 p = space * glm::vec4(corner, 1);
    return std::abs(p.x) <= p.w && std::abs(p.y) <= p.w && std::abs(p.z) <= p.w;
  };
  // Tests the picture's own corners, not the widened ones; the margin between them is the room to
  // move.
  return std::ranges::all_of(shadowedCorners(picture), [&](const glm::vec3& corner) {
    return within(matrix_, corner) && within(coveredView, corner);
  });
}

}  // namespace engine
