/*
 * Builds left-handed camera matrices and tests boxes against a view. The matrices map depth to -1
 * to 1, which the plane extraction in Frustum relies on. A box is rejected only when it lies
 * wholly behind one plane, so some boxes near the corners pass although nothing of them shows.
 */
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
  // Looking straight up or down makes this cross product zero and leaves lookAtLH without a side
  // axis, so z serves as up then.
  const bool isSteep = glm::length(glm::cross(forward, up)) < 1e-5f;
  return glm::lookAtLH(eye, eye + forward, isSteep ? glm::vec3(0, 0, 1) : up);
}

glm::mat4 perspective(float degrees, float aspect, float near, float far) {
  return glm::perspectiveLH_NO(glm::radians(degrees), aspect, near, far);
}

glm::mat4 orthographic(float height, float aspect, float near, float far) {
  const float y = height / 2, x = y * aspect;
  return glm::orthoLH_NO(-x, x, -y, y, near, far);
}

Frustum::Frustum(const glm::mat4& m) {
  for (int i = 0; i < 3; ++i) {
    for (int side = 0; side < 2; ++side) {
      glm::vec4& plane = planes_[i * 2 + side];
      // Row 3 plus or minus row i states w + x >= 0 and w - x >= 0 as planes that face inwards.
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
    // A reach that leads inwards shifts the box towards the visible side; one that leads outwards
    // counts as 0.
    const float distance = glm::dot(n, centre) + plane.w + std::max(0.0f, glm::dot(n, reach));
    if (distance > radius) continue;  // fast path: most things are well inside
    if (distance < -std::abs(glm::dot(n, ax)) - std::abs(glm::dot(n, ay)) - std::abs(glm::dot(n, az))) return false;
  }
  return true;
}

}  // namespace engine
