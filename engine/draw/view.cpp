#include "engine/draw/view.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/matrix.hpp>

#include "engine/draw/quality.h"

namespace engine {

GraphicsQuality& graphicsQuality() {
  static GraphicsQuality quality;
  return quality;
}

glm::mat4 lookMatrix(const glm::vec3& eye, const glm::vec3& forward, const glm::vec3& up) {
  const bool steep = glm::length(glm::cross(forward, up)) < 1e-5f;
  return glm::lookAtLH(eye, eye + forward, steep ? glm::vec3(0, 0, 1) : up);
}

glm::mat4 perspective(float degrees, float aspect, float near, float far) {
  return glm::perspectiveLH_NO(glm::radians(degrees), aspect, near, far);
}

glm::mat4 parallel(float height, float aspect, float near, float far) {
  const float y = height / 2, x = y * aspect;
  return glm::orthoLH_NO(-x, x, -y, y, near, far);
}

glm::mat4 shadowMatrix(const View& view, const glm::vec3& toSun) {
  // The corners of the view, cut where they leave the slab in which things stand, or at the greatest distance.
  constexpr float kGround = -1, kRoofs = 5;
  const glm::mat4 back = glm::inverse(view.projection * view.view);
  const glm::mat4 light = glm::lookAtLH(glm::vec3(0), -toSun, glm::vec3(0, 1, 0));
  glm::vec3 low(1e9f), high(-1e9f);
  for (int i = 0; i < 4; ++i) {
    const float x = i & 1 ? 1.0f : -1.0f, y = i & 2 ? 1.0f : -1.0f;
    glm::vec4 a = back * glm::vec4(x, y, -1, 1), b = back * glm::vec4(x, y, 1, 1);
    const glm::vec3 from = glm::vec3(a) / a.w, to = glm::vec3(b) / b.w;
    const glm::vec3 along = to - from;
    const float length = glm::length(along);
    const float reach = std::min(1.0f, view.shadowDistance / length);
    const auto at = [&](float height) {
      const float t = along.y < -1e-4f ? (height - from.y) / along.y : reach;
      return from + along * std::clamp(t, 0.0f, reach);
    };
    for (const glm::vec3& corner : {at(kRoofs), at(kGround)}) {
      const glm::vec3 p = light * glm::vec4(corner, 1);
      low = glm::min(low, p);
      high = glm::max(high, p);
    }
  }
  // Whole texels, so that edges of shadows do not crawl while the camera moves.
  const float size = std::ceil(std::max(high.x - low.x, high.y - low.y) * 1.02f + 0.5f);
  const float texel = size / static_cast<float>(view.shadowSize);
  const glm::vec2 centre = glm::floor(glm::vec2(low + high) * 0.5f / texel) * texel;
  const float h = size / 2;
  return glm::orthoLH_NO(centre.x - h, centre.x + h, centre.y - h, centre.y + h, low.z - 30, high.z + 2) * light;
}

Frustum::Frustum(const glm::mat4& m) {
  for (int i = 0; i < 3; ++i) {
    for (int side = 0; side < 2; ++side) {
      glm::vec4& plane = planes_[i * 2 + side];
      for (int c = 0; c < 4; ++c) plane[c] = m[c][3] + (side ? -m[c][i] : m[c][i]);
      plane /= glm::length(glm::vec3(plane));
    }
  }
}

bool Frustum::sees(const Bounds& bounds, const glm::mat4& world, const glm::vec3& reach) const {
  const glm::vec3 middle = bounds.centre(), half = bounds.half();
  const glm::vec3 x(world[0]), y(world[1]), z(world[2]);
  const glm::vec3 centre = glm::vec3(world[3]) + x * middle.x + y * middle.y + z * middle.z;
  const glm::vec3 ax = x * half.x, ay = y * half.y, az = z * half.z;
  const float radius = std::sqrt(glm::dot(ax, ax) + glm::dot(ay, ay) + glm::dot(az, az)) * 1.001f;
  for (const glm::vec4& plane : planes_) {
    const glm::vec3 n(plane);
    const float far = glm::dot(n, centre) + plane.w + std::max(0.0f, glm::dot(n, reach));
    if (far > radius) continue;  // most things lie well inside
    if (far < -std::abs(glm::dot(n, ax)) - std::abs(glm::dot(n, ay)) - std::abs(glm::dot(n, az))) return false;
  }
  return true;
}

}  // namespace engine
