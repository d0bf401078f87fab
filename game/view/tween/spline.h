// A smooth curve through points. Each segment takes the same share of the time, whatever its length.
#pragma once

#include <glm/vec3.hpp>
#include <vector>

namespace game {

class CRSpline {
 public:
  // The curve does not pass through the first and the last point.
  explicit CRSpline(std::vector<glm::vec3> points) : points_(std::move(points)) {}
  // Adds end points, so that the curve passes through the whole path.
  static CRSpline Through(const std::vector<glm::vec3>& path);
  glm::vec3 Interp(float t) const;  // `t` from 0 to 1

 private:
  std::vector<glm::vec3> points_;
};

}  // namespace game
