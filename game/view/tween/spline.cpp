/*
 * Evaluates a Catmull-Rom curve: each segment is a cubic over four neighbouring points and runs
 * between the middle two.
 */
#include "game/view/tween/spline.h"

#include "base/error/error.h"

namespace game {

CRSpline CRSpline::Through(const std::vector<glm::vec3>& path) {
  if (path.size() < 2) throw base::BadArgument("A path needs at least two points.");
  // Mirrors the second point about the first: a path from 0 to 2 gets -2 in front and 4 behind.
  std::vector<glm::vec3> points{2.0f * path[0] - path[1]};
  points.insert(points.end(), path.begin(), path.end());
  points.push_back(2.0f * path.back() - path[path.size() - 2]);
  return CRSpline(std::move(points));
}

glm::vec3 CRSpline::Interp(float t) const {
  const int stretches = static_cast<int>(points_.size()) - 3;
  // Written as a negation so that NaN is refused too.
  if (stretches < 1 || !(t >= 0)) throw base::OutOfRange("The position is outside the path.");
  // With two segments, t = 1 gives 2; the limit keeps index 1, and u = 1 is then the end of the
  // last segment.
  const int index = std::min(static_cast<int>(t * static_cast<float>(stretches)), stretches - 1);
  const float u = t * static_cast<float>(stretches) - static_cast<float>(index), u2 = u * u, u3 = u2 * u;
  const glm::vec3* p = &points_[static_cast<size_t>(index)];
  return p[0] * (u2 - 0.5f * u3 - 0.5f * u) + p[1] * (1.5f * u3 - 2.5f * u2 + 1) +
         p[2] * (0.5f * u + 2 * u2 - 1.5f * u3) + p[3] * (0.5f * u3 - 0.5f * u2);
}

}  // namespace game
